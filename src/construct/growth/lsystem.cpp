/*
 * Rewrites the axiom of an L-system by its rules and lets a turtle draw the result.
 * lsystem_command either hands the whole line to the legacy form or changes the system kept here;
 * a number of generations sends it through lsystem_rewrite, turtle_run and load_turtle_drawing.
 * The last text and turtle are kept, so that `produce` and `state` can show them later.
 */
#include "construct/growth/lsystem.h"

#include <array>

#include "command/command.h"
#include "command/options.h"
#include "construct/growth/legacy_lsystem.h"
#include "construct/growth/turtle.h"
#include "core/output.h"
#include "core/program.h"
#include "core/strings.h"

namespace vortikal {

namespace {

constexpr std::size_t kLongestShown = 29;

LSystem lsystem;
std::string produced;
Turtle last_turtle;
// Picks which of two separate systems the command works on; switching changes neither.
bool legacy = false;

void print_lsystem() {
  output_text(lsystem.axiom.empty() ? "no axiom\n" : "axiom: " + lsystem.axiom + "\n");
  if (lsystem.rules.empty()) output_text("no rules\n");
  for (const auto& [letter, text] : lsystem.rules) output_textf("%c -> %s\n", letter, text.c_str());
  output_textf("delta = %f\nalpha = %f\n", lsystem.delta, lsystem.alpha);
}

void lsystem_produce(int generations) {
  std::optional<std::string> text = lsystem_rewrite(lsystem, generations);
  if (!text) return report_messagef("!production exceeds size limit (%d)", lsystem.limit);
  // Replaced only after the rewriting has succeeded, so `produce` still shows the former text when
  // the limit was exceeded.
  produced = std::move(*text);
  if (produced.size() <= kLongestShown) output_text(produced + "\n");
  output_textf("production length is %zu\n", produced.size());
  const Knot drawing = turtle_run(last_turtle, produced, lsystem.alpha, lsystem.delta);
  if (load_turtle_drawing(drawing))
    output_text(count_noun(drawing.numEdges(), "edge") + " in " + count_noun(drawing.numFilaments(), "filament") +
                "\n");
}

void define_production(const CommandWords& line) {
  for (char c : line.word(2))
    if (c < 33 || c > 126) return output_textf("bad character `%c' seen\n", c);
  const char letter = line.word(1)[0];
  std::string& text = lsystem.rules[letter];
  text.clear();
  // Words are joined without blanks: `F F+ F` gives F -> F+F.
  for (int i = 2; i <= line.count(); ++i) text += line.word(i);
  output_textf("%c -> %s\n", letter, text.c_str());
}

void choose_form(bool old) {
  // Compares with the old setting, so it must come before the assignment.
  output_textf("%susing %s L-systems\n", legacy == old ? "already " : "", old ? "legacy" : "new");
  legacy = old;
}

const OptionWord<> kOptions[] = {
    {"init", [](const CommandWords&) { lsystem = {}; }},
    {"show", [](const CommandWords&) { print_lsystem(); }},
    {"axiom", [](const CommandWords& line) { lsystem.axiom = line.word(2); }},
    {"delta",
     [](const CommandWords& line) {
       if (line.count() == 2) lsystem.delta = line.real(2);
     }},
    {"alpha",
     [](const CommandWords& line) {
       if (line.count() == 2) lsystem.alpha = line.real(2);
     }},
    {"limit",
     [](const CommandWords& line) {
       if (line.count() >= 2) lsystem.limit = line.integer(2);
       output_textf("size limit is %d\n", lsystem.limit);
     }},
    {"produce", [](const CommandWords&) { output_text(produced + "\n"); }},
    {"state",
     [](const CommandWords&) {
       print_vec(last_turtle.state.position);
       output_text("\n");
     }},
};

void lsystem_command(const CommandWords& line) {
  const std::string& word = line.word(1);
  // Tested before the legacy form gets the line, or `new` could not lead back from it.
  if (word == "new" || word == "old") return choose_form(word == "old");
  if (legacy) return legacy_lsystem_command(line);
  if (line.count() == 0) return print_lsystem();
  // Options must be written in full, so a short word such as `a` is left to be a letter or an
  // axiom.
  if (run_option(kOptions, line, match_whole)) return;
  if (word.size() == 1 && line.count() > 1) return define_production(line);
  if (line.count() > 1 || line.kind(1) == kReal) return report_message("!incorrect usage of this command");
  if (line.kind(1) == kInteger) return lsystem_produce(line.integer(1));
  // Any other single word becomes the axiom and is drawn as it stands, without rewriting.
  lsystem.axiom = word;
  lsystem_produce(0);
}

}  // namespace

// Replaces all letters of a generation at once and copies those without a rule. With F -> F+F the
// axiom F grows to 3 characters, then 7. Zero generations give back the axiom; an empty result
// means that the limit was exceeded.
std::optional<std::string> lsystem_rewrite(const LSystem& system, int generations) {
  // The table points into the rules of `system`, which do not change meanwhile. The casts to
  // unsigned char keep the index within 0 to 255.
  std::array<const std::string*, 256> rule{};
  for (const auto& [letter, text] : system.rules) rule[(unsigned char)letter] = &text;
  std::string text = system.axiom, next;
  for (int n = 0; n < generations; ++n) {
    next.clear();
    for (char letter : text) {
      if (const std::string* replacement = rule[(unsigned char)letter])
        next += *replacement;
      else
        next += letter;
      // Checked after every letter, so the text outgrows the limit by at most one replacement
      // before it is given up.
      if (long(next.size()) > system.limit) return {};
    }
    if (next == text) break;  // and all later ones are the same
    std::swap(text, next);
    end_if_interrupted();
  }
  return text;
}

void register_lsystem_command() {
  register_command("lsystem,lsys", lsystem_command);
  // Returns false while the new form is in use, which leaves the walk to the caller. In the legacy
  // form it returns true even if the constructor failed, since the comma drops that outcome.
  walk_by_constructor = [](const std::string& path) { return legacy && (draw_walk_by_constructor(path), true); };
}

}  // namespace vortikal
