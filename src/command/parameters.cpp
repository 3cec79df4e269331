/*
 * Finds, reads, writes, prints and watches the program's parameters. The table is built from
 * core/parameters.def, and its rows point into the global par, so they hold no values themselves.
 * Values travel as doubles: param_get widens what a row points to, and param_set checks a double
 * and narrows it to the row's kind. For lines of secure level 2, param_may_be_bound decides what
 * may be set, and param_put_back restores what only the user sets.
 */
#include "command/parameters.h"

#include <algorithm>
#include <bit>
#include <climits>
#include <cmath>
#include <cstdint>
#include <cstdlib>

#include "command/command.h"
#include "command/trust.h"
#include "core/link.h"
#include "core/output.h"
#include "core/strings.h"

namespace vortikal {

Slot<bool(std::string_view, std::uint32_t*)> parse_colour_hook;

const std::vector<ParameterRecord>& parameter_table() {
  // Built at the first call and kept, so pointers to its rows stay valid. A second name becomes a
  // row of its own with the same value pointer.
  static const std::vector<ParameterRecord> table{
#define PARAMETER(member, kind, setter, start, name, meaning) \
  {name, ParameterKind::kind, Setter::setter, &par.member, meaning},
#define SECOND_NAME(member, kind, setter, name, meaning) \
  {name, ParameterKind::kind, Setter::setter, &par.member, meaning},
#include "core/parameters.def"
#undef PARAMETER
#undef SECOND_NAME
  };
  return table;
}

const ParameterRecord* find_parameter(std::string_view word, bool warn) {
  const ParameterRecord* found = nullptr;
  std::string others;
  for (const ParameterRecord& parameter : parameter_table()) {
    // An exact name wins at once and without a warning, even if earlier rows fitted as
    // abbreviations.
    if (parameter.name == word) return &parameter;
    if (!match_abbrev(word, parameter.name)) continue;
    // The first fit in table order is kept. Later ones are listed for the warning only if they
    // point to another member, since a second name of the same one isn't ambiguous.
    if (!found)
      found = &parameter;
    else if (parameter.value != found->value)
      others += " " + std::string(parameter.name);
  }
  if (warn && !others.empty())
    report_messagef("`%s' is taken as %s, it could also be%s", std::string(word).c_str(),
                    std::string(found->name).c_str(), others.c_str());
  return found;
}

bool param_may_be_bound(const ParameterRecord& parameter) {
  // One value of 4dsm makes the next frame write a figure.
  if (secure_level() < 2 || (parameter.setter == Setter::Anyone && parameter.value != &par.p4dsm)) return true;
  report_messagef("!not allowed: this line may not set `%s'", std::string(parameter.name).c_str());
  return false;
}
void param_put_back(const ParameterValues& old) {
#define PARAMETER(member, kind, setter, start, name, meaning) \
  if (Setter::setter == Setter::User) par.member = old.member;
// Expands to nothing, because the PARAMETER row already restores the member.
#define SECOND_NAME(member, kind, setter, name, meaning)
#include "core/parameters.def"
#undef PARAMETER
#undef SECOND_NAME
}

void param_set(const ParameterRecord& parameter, double value) {
  const bool colour_mode = parameter.value == &par.p4dsm && value < 100;
  // Setting the present value again needs no permission and gives no message.
  if (!colour_mode && value != param_get(parameter) && !param_may_be_bound(parameter)) return;
  const bool whole = parameter.kind != ParameterKind::Real;
  const double most = parameter.kind == ParameterKind::Colour ? UINT_MAX : INT_MAX;
  // Converting a double that is out of range to an integer is undefined, so it is refused here.
  // 3000000000 is too much for an Integer but fits a Colour.
  if (!std::isfinite(value) || (whole && std::fabs(value) > most))
    return report_messagef("!absurd value of `%g' for `%s' ignored", value, std::string(parameter.name).c_str());
  // Only a message, when the value stops being positive; it is stored all the same.
  if (parameter.value == &par.close && par.close > 0 && value <= 0)
    report_message("!strands can pass through each other while `close' isn't above 0");
  switch (parameter.kind) {
    case ParameterKind::Integer:
      *static_cast<int*>(parameter.value) = int(value);
      break;
    case ParameterKind::Truth:
      *static_cast<int*>(parameter.value) = value != 0;
      break;
    case ParameterKind::Real:
      *static_cast<double*>(parameter.value) = value;
      break;
    // A negative colour is taken as the bits of an int: -1 gives 0xffffffff. The lower bound keeps
    // the conversion to int in range, as the check above lets through values down to -UINT_MAX.
    case ParameterKind::Colour:
      *static_cast<std::uint32_t*>(parameter.value) =
          value < 0 ? std::uint32_t(int(std::fmax(value, INT_MIN))) : std::uint32_t(value);
  }
  if (parameter.value == &par.cyl_rad) par.cradius = par.sradius = par.cyl_rad;
  par.nbeads = link.bead_count, par.ncomps = link.component_count;  // they tell of the link, whatever a script says
}
void param_set(std::string_view name, double value) {
  if (const ParameterRecord* parameter = find_parameter(name))
    param_set(*parameter, value);
  else
    report_messagef("!unknown parameter: `%s'", std::string(name).c_str());
}

// A double holds every int and std::uint32_t exactly, so nothing is lost on the way.
double param_get(const ParameterRecord& parameter) {
  switch (parameter.kind) {
    case ParameterKind::Real:
      return *static_cast<const double*>(parameter.value);
    case ParameterKind::Colour:
      return *static_cast<const std::uint32_t*>(parameter.value);
    default:
      return *static_cast<const int*>(parameter.value);
  }
}

namespace {

/// With as many digits as bring the value back, and a point.
std::string real_text(double value) {
  // 0.5 comes back from `0.500000`. 1e-9 would print as zero, so the loop goes on to
  // `1.00000e-09`. 17 digits are enough for any double, and # keeps the point.
  std::string text = text_printf("%f", value);
  for (int digits = 6; digits <= 17 && std::strtod(text.c_str(), nullptr) != value; ++digits)
    text = text_printf("%#.*g", digits, value);
  return text;
}

}  // namespace

std::string param_text(const ParameterRecord& parameter) {
  const std::string name(parameter.name);
  const double value = param_get(parameter);
  switch (parameter.kind) {
    case ParameterKind::Integer:
      return text_printf("%s = %d", name.c_str(), int(value));
    case ParameterKind::Truth:
      return name + " = " + (value != 0 ? "true" : "false");
    case ParameterKind::Colour:
      return text_printf("%s = 0x%x", name.c_str(), unsigned(value));
    default:
      return name + " = " + real_text(value);
  }
}

void param_init() {
  // Assigns in place, so the table's pointers into par stay valid.
  par = {};
}

bool ParameterWatch::changed() {
  // The first question is always answered with true. It also fills the list, whose zeros the loop
  // below replaces at once.
  const bool first = seen_.empty();
  if (first) {
    unwatched_.insert(unwatched_.end(), {&par.dirty, &par.locdirty, &par.fps, &par.npoly});
    for (const ParameterRecord& parameter : parameter_table())
      if (!std::ranges::count(unwatched_, parameter.value)) seen_.emplace_back(&parameter, 0);
  }
  bool changed = first;
  // Doesn't stop at the first change: each value must be brought up to date, or the next question
  // would report an old change again.
  for (auto& [parameter, value] : seen_) {
    const double now = param_get(*parameter);
    // By bits, or a NaN would be a change for ever.
    changed |= std::bit_cast<std::uint64_t>(now) != std::bit_cast<std::uint64_t>(value);
    value = now;
  }
  return changed;
}

}  // namespace vortikal
