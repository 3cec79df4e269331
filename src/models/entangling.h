#pragma once

#include <string>
#include <string_view>

namespace vortikal {

/// The line as it may be shown and kept: without the pass phrase that `entangling -password` sets.
std::string without_pass_phrase(std::string_view line);
/// `entangling` drives trials of the outside constructor `carc` and counts them.
void register_entangling_commands();

}  // namespace vortikal
