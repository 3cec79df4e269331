#pragma once

#include <string_view>

#include "command/command.h"
#include "core/strings.h"

namespace vortikal {

// For the tests that tell which lines of a command may come from a stranger. They name what is allowed, so an option
// that is added later is refused until somebody has thought about it.

/// The word is one of a list with blanks between them.
inline bool is_among(std::string_view word, std::string_view list) {
  for (const std::string& listed : string_split(list, " "))
    if (word == listed) return true;
  return false;
}

/// For a command whose option words set something that the user's later lines meet: numbers only, or nothing.
inline bool only_numbers(const CommandWords& line) {
  return line.count() == 0 || line.numeric(1, line.count());
}

}  // namespace vortikal
