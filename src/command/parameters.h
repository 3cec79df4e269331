#pragma once

#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "core/hooks.h"
#include "core/parameters.h"

namespace vortikal {

/// Who may set a parameter: also lines of secure level 2, or not.
enum class Setter { User, Anyone };

struct ParameterRecord {
  std::string_view name;
  ParameterKind kind;
  Setter setter;
  void* value;  ///< an int, a double or a std::uint32_t, by kind
  std::string_view meaning;
};
const std::vector<ParameterRecord>& parameter_table();

/// By exact name, else the first one that the word begins; null for none. An abbreviation that fits several is warned
/// about when asked.
const ParameterRecord* find_parameter(std::string_view word, bool warn = false);
/// Whether the running line may hand the parameter to what sets it later, like a slider; false after a message.
bool param_may_be_bound(const ParameterRecord& parameter);
/// Gives back their values to the parameters that only the user sets.
void param_put_back(const ParameterValues& old);
/// Sets, if that is allowed, with its side effects: cyl-rad also sets cradius and sradius.
void param_set(const ParameterRecord& parameter, double value);
void param_set(std::string_view name, double value);
double param_get(const ParameterRecord& parameter);
/// "name = value" without a newline, as the parameter is declared.
std::string param_text(const ParameterRecord& parameter);
/// Gives every parameter its start value.
void param_init();

/// Tells who shows something whether a parameter has changed since the last question.
class ParameterWatch {
 public:
  /// Leaves out what drawing sets by itself, and these.
  explicit ParameterWatch(std::vector<const void*> unwatched = {}) : unwatched_(std::move(unwatched)) {}
  bool changed();

 private:
  std::vector<const void*> unwatched_;
  std::vector<std::pair<const ParameterRecord*, double>> seen_;
};

/// Reads a colour, by name or in another written form, for a colour parameter.
extern Slot<bool(std::string_view text, std::uint32_t* colour)> parse_colour_hook;

}  // namespace vortikal
