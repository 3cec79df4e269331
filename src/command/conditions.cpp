/*
 * Keeps a table of condition words, each with a function that measures its number, and looks words
 * up in it for `if` and `until`.
 */
#include "command/conditions.h"

#include <cmath>
#include <vector>

#include "command/options.h"
#include "core/output.h"

namespace vortikal {

bool sequence_ran_out = false;

namespace {
using ConditionValue = double (*)();
std::vector<OptionWord<ConditionValue>> conditions;

const ConditionValue* find(std::string_view word) {
  const ConditionValue* whole = find_option(conditions, word, match_whole);
  // A whole match wins over an abbreviation. A word of up to three letters gets no second search,
  // so it can't hit a longer one.
  return whole || word.size() < 4 ? whole : find_option(conditions, word);
}
}  // namespace

void register_condition(std::string_view word, double (*value)()) {
  conditions.push_back({word, value});
}

bool is_condition(std::string_view word) {
  return find(word) != nullptr;
}
std::optional<double> keyword_value(std::string_view word) {
  const ConditionValue* measure = find(word);
  if (!measure) return {};
  const ErrorWatch errors;
  const double value = (*measure)();
  if (errors.failed() || std::isnan(value)) return {};
  return value;
}

}  // namespace vortikal
