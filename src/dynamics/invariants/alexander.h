#pragma once

#include <optional>
#include <string>

namespace vortikal {

/// The crossings of a knot as the program `VX-alex` reads them; empty with fewer than three, which can't knot it.
/// Nothing after a message when the link isn't one closed component.
std::optional<std::string> crossing_pairs();

void register_alexander_commands();

}  // namespace vortikal
