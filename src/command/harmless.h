#pragma once

#include <string_view>

#include "command/command.h"
#include "command/options.h"

namespace vortikal {

// For the tests that tell which lines of a command may come from a stranger. They name what is allowed, so an option
// that is added later is refused until somebody has thought about it.

/// The word is one of a list with blanks between them.
inline bool is_among(std::string_view word, std::string_view list) {
  for (const std::string& listed : string_split(list, " "))
    if (word == listed) return true;
  return false;
}

/// The row of the handler's own table that a typed word stands for is one of the list.
template <class Table>
bool option_among(const Table& table, std::string_view typed, std::string_view list, WordMatch match = match_abbrev) {
  for (const auto& option : table)
    if (match(typed, option.word)) return is_among(option.word, list);
  return false;
}

/// For a command that only prints, unless an argument names a file to write or changes a setting.
inline bool without_arguments(const CommandWords& line) {
  return line.count() == 0;
}

}  // namespace vortikal
