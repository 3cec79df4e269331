#pragma once

#include <optional>
#include <string_view>

namespace vortikal {

/// Adds a word (a literal) for `if` and `until`, with the function that gives its number; not 0 is true.
/// Words match on at least four letters, shorter ones whole.
void register_condition(std::string_view word, double (*value)());
bool is_condition(std::string_view word);
/// Nothing for an unknown word, and when its function reports an error or gives no number: then no condition is true.
std::optional<double> keyword_value(std::string_view word);

/// Set when a sequence had no further knot to give. It ends the `until` loops that are running then.
extern bool sequence_ran_out;

}  // namespace vortikal
