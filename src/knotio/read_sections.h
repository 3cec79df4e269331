#pragma once

#include <string_view>

namespace vortikal {

/// What a knot file begins with.
inline constexpr std::string_view kKnotFileMagic = "Vortikal 1.0";
/// Appends what a knot file holds to the link and to `load_state`. False after a message; the link may then hold a
/// part.
bool read_sections(std::string_view file);

}  // namespace vortikal
