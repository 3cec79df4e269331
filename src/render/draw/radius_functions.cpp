/*
 * Turns the words of `surface radfunction` into a list of stack operations, runs that list to get
 * a tube radius, and keeps the colours that the user gave to beads. The depth of the stack is
 * counted while the words are read, so running needs no checks. Colours are held twice: by typed
 * bead number, which serves later links too, and by bead of the present link, filled from the
 * former on demand. A version number goes up with each `surface` command, each reset and, while
 * the program uses T, each query.
 */
#include "render/draw/radius_functions.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <map>
#include <optional>
#include <string>
#include <vector>

#include "command/command.h"
#include "command/reset.h"
#include "core/belongings.h"
#include "core/link.h"
#include "core/numbers.h"
#include "core/output.h"
#include "core/program.h"
#include "core/strings.h"
#include "core/waves.h"
#include "render/appearance/colour.h"
#include "render/draw/draw_knot.h"

namespace vortikal {

namespace {

constexpr int kStackSize = 16;
// Neither push nor pop looks at the bounds. They rely on set_rfunc having counted the depth for
// the whole program.
struct RadiusStack {
  double value[kStackSize];
  int size = 0;
  double& top(int below = 0) { return value[size - 1 - below]; }
  void push(double x) { value[size++] = x; }
  double pop() { return value[--size]; }
};

struct Operator {
  std::string_view name;
  int needs;    ///< values on the stack
  int changes;  ///< the size of the stack by this much
  void (*run)(RadiusStack&);
};

/// One word of the program: an operator, or a number to push.
struct CalcNode {
  const Operator* op = nullptr;
  double number = 0;
};

struct RadiusProgram {
  std::vector<CalcNode> program;  ///< every operator finds its values, and they never exceed the stack
  double time = 0;                ///< since `timer start`, of the frame that is drawn
};
RadiusProgram surface;
std::map<int, Vector3> named_colours;  ///< by the numbers of beads that the user typed; each new link gets them
struct BeadColour {
  Vector3 colour;
  bool named;  ///< by the user; the beads behind it have the same up to the next one
};
std::vector<std::optional<BeadColour>> surface_colours;  ///< by bead; empty until somebody asks for those of a new link
int version = 0;

template <double (*function)(double)>
void apply(RadiusStack& s) {
  s.top() = function(s.top());
}
template <double (*function)(double, double)>
void combine(RadiusStack& s) {
  // The value pushed last is the right operand: `5 3 sub` pops 3 and replaces 5 by 5 - 3 = 2.
  const double last = s.pop();
  s.top() = function(s.top(), last);
}
// Operators that have no result for some input leave a value as it is: `sqrt` a negative one,
// `div` by 0 the dividend.
const Operator kOperators[] = {
    {"cos", 1, 0, apply<[](double x) { return std::cos(x); }>},
    {"sin", 1, 0, apply<[](double x) { return std::sin(x); }>},
    {"csaw", 1, 0, apply<csaw_wave>},
    {"ssaw", 1, 0, apply<ssaw_wave>},
    {"csquare", 1, 0, apply<csquare_wave>},
    {"ssquare", 1, 0, apply<ssquare_wave>},
    {"sqrt", 1, 0, apply<[](double x) { return x >= 0 ? std::sqrt(x) : x; }>},
    {"clamp", 1, 0, apply<[](double x) { return x < 0   ? 0.0
                                                : x < 1 ? x
                                                        : 1.0; }>},
    {"add", 2, -1, combine<[](double a, double b) { return a + b; }>},
    {"sub", 2, -1, combine<[](double a, double b) { return a - b; }>},
    {"mul", 2, -1, combine<[](double a, double b) { return a * b; }>},
    {"div", 2, -1, combine<[](double a, double b) { return b != 0 ? a / b : a; }>},
    {"dup", 1, 1, [](RadiusStack& s) { s.push(s.top()); }},
    {"exch", 2, 0, [](RadiusStack& s) { std::swap(s.top(), s.top(1)); }},
    {"min", 2, -1, combine<[](double a, double b) { return std::min(a, b); }>},
    {"max", 2, -1, combine<[](double a, double b) { return std::max(a, b); }>},
    {"pi", 0, 1, [](RadiusStack& s) { s.push(kPi); }},
    {"piby4", 0, 1, [](RadiusStack& s) { s.push(kPi / 4); }},
    {"piby2", 0, 1, [](RadiusStack& s) { s.push(kPi / 2); }},
    {"twopi", 0, 1, [](RadiusStack& s) { s.push(2 * kPi); }},
    {"arc", 0, 1, [](RadiusStack& s) { s.push(par.HVB); }},
    {"vcA", 0, 1, [](RadiusStack& s) { s.push(par.vcA); }},
    {"vcphi", 0, 1, [](RadiusStack& s) { s.push(par.vcphi); }},
    {"vcn", 0, 1, [](RadiusStack& s) { s.push(par.vcn); }},
    {"cyl", 0, 1, [](RadiusStack& s) { s.push(par.sradius / tube_radius_factor); }},
    {"T", 0, 1, [](RadiusStack& s) { s.push(surface.time); }},
};

/// The number that a word begins with; 0 when there is none.
double leading_number(std::string_view word) {
  // std::from_chars reads a minus sign but refuses a plus sign.
  if (word.starts_with('+')) word.remove_prefix(1);
  double number = 0;
  std::from_chars(word.data(), word.data() + word.size(), number);
  return std::isfinite(number) ? number : 0;
}

/// Appends a word; false after a message.
bool set_rfunc(const std::string& word, int& size) {
  // In the middle of a line this drops the words before it and counts from an empty stack again.
  if (word == "init") {
    surface.program.clear();
    size = 0;
    return true;
  }
  const auto op = std::ranges::find(kOperators, word, &Operator::name);
  const bool number = op == std::end(kOperators);
  // The first character decides: `.5x` passes and gives 0.5, a lone `-` passes and gives 0.
  if (number && word.find_first_of("+-.0123456789") != 0) {
    report_messagef("!parameter `%s' is not a number", word.c_str());
    return false;
  }
  if (!number && size < op->needs) {
    report_messagef("!stack underflow for `%s' command", word.c_str());
    return false;
  }
  // Tested before each word is appended, whether or not it makes the stack grow, so the depth
  // stays within 16.
  if (size == kStackSize) {
    report_message("!Stack overflow.\n");
    return false;
  }
  surface.program.push_back(number ? CalcNode{nullptr, leading_number(word)} : CalcNode{op, 0});
  size += number ? 1 : op->changes;
  return true;
}

// The words start at 2, behind `radfunction`. For `T sin 0.2 mul 1 add` the depth goes 1, 1, 2, 1,
// 2, 1. A bad word clears everything, so that no half-read program runs; without words the program
// is empty and the variable radius is off.
void set_radius_program(const CommandWords& line) {
  int size = 0;
  surface.program.clear();
  for (int i = 2; i <= line.count(); ++i)
    if (!set_rfunc(line.word(i), size)) return surface.program.clear();
}

// Colours a bead and those behind it, up to the next named one or the end of the component. With
// beads 3 and 7 named in a component from 0 to 9, the first covers 3 to 6 and the second 7 to 9,
// in whichever order they are given.
void colour_from(int bead, const Vector3& colour) {
  if (!valid_bead(bead)) return;
  surface_colours.resize(link.bead_count);
  surface_colours[bead] = {colour, true};
  const int component = component_of_bead(bead), last = component < 0 ? bead : link.component[component].last;
  for (int b = bead + 1; b <= last && !(surface_colours[b] && surface_colours[b]->named); ++b)
    surface_colours[b] = {colour, false};
}

// Having entries is the mark that the link has its colours. If none of the named beads exists in
// it, the list stays empty and the next call tries again.
void colour_new_link() {
  if (!surface_colours.empty()) return;
  for (const auto& [bead, colour] : named_colours) colour_from(bead, colour);
}

void set_surface_colours(const CommandWords& line) {
  if (match_abbrev(line.word(2), "init")) {
    named_colours.clear();
    return surface_colours.clear();
  }
  if (line.count() < 3) return report_message("!needs a bead and its colour");
  for (int i = 2; i < line.count(); i += 2) line.integer(i);  // ends here at a word that is no number
  // Must come before the new colours: once one of them has made the list non-empty, the older
  // named ones would no longer be filled in.
  colour_new_link();
  for (int i = 2; i < line.count(); i += 2) {
    const int bead = line.integer(i);
    // Numbers beyond the present beads but within the capacity are remembered for later links;
    // colour_from passes over them for now.
    if (bead < 0 || bead >= link.bead_capacity) continue;
    const auto spec = [&] {
      const SilentScope silence;
      return parse_colour_spec(line.word(i + 1));
    }();
    // An unreadable colour skips its own pair only, and the pairs after it still count.
    if (!spec) continue;
    const Colour& c = spec->colour;
    colour_from(bead, named_colours[bead] = {c.red, c.green, c.blue});
    output_textf("colour at bead #%d set to (%.2f, %.2f, %.2f)\n", bead, c.red, c.green, c.blue);
  }
}

void set_surface_properties(const CommandWords& line) {
  ++version;
  const std::string& word = line.word(1);
  if (match_abbrev(word, "radfunction")) return set_radius_program(line);
  // Only the radius program goes; the colours stay until `surface colour init` or a reset.
  if (word == "init") return surface.program.clear();
  if (match_abbrev(word, "colour") || match_abbrev(word, "color")) return set_surface_colours(line);
  report_messagef("!unknown option `%s', choose one of: init radfunc colour", word.c_str());
}

/// Copies of a named bead only look like it.
void surface_colours_follow(int old_bead_count, const NewBeadNumber& number) {
  bead_values<surface_colours>().follow(old_bead_count, number);
  // A bead keeps its name only where its origin has gone. If old bead 4 is the origin of new beads
  // 8 and 9 and number(4) is 8, then 9 has the colour but counts as unnamed, so a later colour
  // from in front may run over it.
  for (int b = 0; b < std::ssize(surface_colours); ++b)
    if (surface_colours[b] && number(number.origins[b]) != b) surface_colours[b]->named = false;
}

void surface_reset_functions() {
  surface = {};
  named_colours.clear();
  surface_colours.clear();
  ++version;
}

}  // namespace

bool variable_radius_mode() {
  return !surface.program.empty();
}

// Call this only while variable_radius_mode() is true, because an empty program leaves value[0]
// unset. The result is the lowest value of the stack, so `1 2` gives 1 times the factor and the 2
// is ignored.
double run_radius_program() {
  RadiusStack stack;
  for (const CalcNode& step : surface.program) step.op ? step.op->run(stack) : stack.push(step.number);
  return stack.value[0] * tube_radius_factor;
}

// The pointer leads into the list and is good only until that is resized or cleared.
const Vector3* surface_colour(int bead) {
  colour_new_link();
  if (bead < 0 || bead >= int(surface_colours.size()) || !surface_colours[bead]) return nullptr;
  return &surface_colours[bead]->colour;
}

// Colours alone do not count: without a radius program the answer is false.
bool surface_has_colours() {
  colour_new_link();
  return variable_radius_mode() && !surface_colours.empty();
}

// With T in the program two calls in a row give different numbers, so a caller should ask once and
// keep the answer for its comparison.
int surface_version() {
  const auto uses_time = [](const CalcNode& step) { return step.op && step.op->name == "T"; };
  if (std::any_of(surface.program.begin(), surface.program.end(), uses_time)) ++version;
  return version;
}

void set_surface_time(double seconds) {
  surface.time = seconds;
}

void register_radius_functions() {
  register_command("surface,surf", set_surface_properties);
  Belonging colours = bead_values<surface_colours>();
  colours.follow = surface_colours_follow;
  register_belonging(colours);
  add_reset_hook(ResetStep::DrawFunction, surface_reset_functions);
}

}  // namespace vortikal
