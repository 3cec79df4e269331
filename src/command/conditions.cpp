#include "command/conditions.h"

#include <cmath>
#include <string>
#include <vector>

#include "core/output.h"
#include "core/strings.h"

namespace vortikal {

bool sequence_ran_out = false;

namespace {
using ConditionValue = double (*)();
std::vector<std::pair<std::string, ConditionValue>> conditions;

ConditionValue find(std::string_view word) {
  for (const auto& [keyword, value] : conditions)
    if (word == keyword) return value;
  for (const auto& [keyword, value] : conditions)
    if (word.size() >= 4 && match_abbrev(word, keyword)) return value;
  return nullptr;
}
}  // namespace

void register_condition(std::string_view word, double (*value)()) {
  conditions.emplace_back(word, value);
}

bool is_condition(std::string_view word) {
  return find(word) != nullptr;
}
std::optional<double> keyword_value(std::string_view word) {
  const ConditionValue measure = find(word);
  if (!measure) return {};
  const ErrorWatch errors;
  const double value = measure();
  if (errors.failed() || std::isnan(value)) return {};
  return value;
}

}  // namespace vortikal
