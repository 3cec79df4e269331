#pragma once

#include <iterator>
#include <string_view>

#include "command/command.h"
#include "core/strings.h"

namespace vortikal {

/// A row of a table of option words: the word, and what it stands for. That is a handler unless the table says
/// otherwise: a value, or a small struct of the module's own.
template <class Meaning = CommandHandler>
struct OptionWord {
  std::string_view word;
  Meaning meaning;
};
template <>
struct OptionWord<CommandHandler> {
  std::string_view word;
  CommandHandler meaning;
  std::string_view numbers = {};  ///< those that must follow, as the usage names them: "WIDTH HEIGHT"
};

/// How a typed word is held against a word of a table.
using WordMatch = bool (*)(std::string_view typed, std::string_view word);
inline bool match_whole(std::string_view typed, std::string_view word) {
  return typed == word;
}

/// The meaning of the first word that matches, so the order of a table decides what an abbreviation stands for. Null
/// when there is none.
template <class Table>
auto find_option(const Table& table, std::string_view typed, WordMatch match = match_abbrev)
    -> decltype(&std::begin(table)->meaning) {
  for (const auto& option : table)
    if (match(typed, option.word)) return &option.meaning;
  return nullptr;
}

/// Whether the numbers of a row stand behind the option word. False after the usage.
bool numbers_follow(const CommandWords& line, std::string_view option, std::string_view numbers);

/// Runs the handler that the first argument names. False when there is none; what is said then is the command's affair.
template <class Table>
bool run_option(const Table& table, const CommandWords& line, WordMatch match = match_abbrev) {
  for (const auto& option : table) {
    if (!match(line.word(1), option.word)) continue;
    if (numbers_follow(line, option.word, option.numbers)) option.meaning(line);
    return true;
  }
  return false;
}

}  // namespace vortikal
