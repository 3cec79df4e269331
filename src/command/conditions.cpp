#include "command/conditions.h"

#include <string>
#include <vector>

#include "core/strings.h"

namespace vortikal {

namespace {
std::vector<std::pair<std::string, double (*)()>> conditions;
}

void register_condition(std::string_view word, double (*value)()) { conditions.emplace_back(word, value); }

std::optional<double> keyword_value(std::string_view word) {
  for (const auto& [keyword, value] : conditions)
    if (word == keyword) return value();
  for (const auto& [keyword, value] : conditions)
    if (word.size() >= 4 && match_abbrev(word, keyword)) return value();
  return {};
}

}  // namespace vortikal
