/*
 * Cuts the secret part out of a command line before it is shown or kept, by the pairs of command
 * and option registered here.
 */
#include "command/secrets.h"

#include <algorithm>
#include <utility>
#include <vector>

#include "core/strings.h"

namespace vortikal {

namespace {

std::vector<std::pair<std::string, std::string>> secret_options;

}  // namespace

void register_secret_option(std::string_view command, std::string_view option) {
  secret_options.emplace_back(command, option);
}

std::string without_secrets(std::string_view line) {
  constexpr std::string_view kBetween = " \t\"";
  std::string shown(line);
  // The command is looked for anywhere in the line, not only at its start. The option word itself
  // stays, and ` ...` replaces the rest.
  for (const auto& [command, option] : secret_options)
    for (std::size_t at = 0; (at = shown.find(command, at)) != shown.npos;) {
      // Steps past the match; the search ends only because no registered command is empty.
      at += command.size();
      const std::size_t word = std::min(shown.find_first_not_of(kBetween, at), shown.size());
      const std::size_t end = std::min(shown.find_first_of(kBetween, word), shown.size());
      // What follows can hold blanks, quotes and ';', so that all of it goes.
      if (end < shown.size() && match_abbrev(shown.substr(word, end - word), option))
        shown.replace(end, shown.npos, " ...");
    }
  return shown;
}

}  // namespace vortikal
