#pragma once

#include <optional>
#include <string>
#include <vector>

namespace vortikal {

/// Puts the command-line options into `shell_options`. Gives an exit status when the program shall end at once: after
/// `-help`, or after a message about a wrong option.
std::optional<int> read_options(const std::vector<std::string>& options);
std::string version_text();

}  // namespace vortikal
