#pragma once

#include <vector>

#include "command/command.h"

namespace vortikal {

/// The components that an argument names: "all", "last", "ntlast", a number from 0 or a component's name. Empty after a
/// message when there is none.
std::vector<int> chosen_components(const CommandWords& line, int argument);

}  // namespace vortikal
