/*
 * Keeps an L-system of its own and has the constructor "lsys" draw it, instead of rewriting the
 * text here. legacy_lsystem_command sorts its words into rules, options and numbers of
 * generations; a number leads to produce, which turns the system into words for run_constructor.
 * The state in `old` lasts between commands, so axiom and rules have to be set before a number is
 * given, and a signed number counts from the last drawing.
 */
#include "construct/growth/legacy_lsystem.h"

#include <cctype>
#include <vector>

#include "command/options.h"
#include "construct/growth/lsystem.h"
#include "construct/links/constructors.h"
#include "construct/shaping/transform.h"
#include "core/files.h"
#include "core/output.h"
#include "core/parameters.h"
#include "core/strings.h"

namespace vortikal {

namespace {

constexpr std::size_t kLongestLine = 500;  ///< what goes to the constructor as words

struct {
  LSystem system;
  bool two_passes = false;  ///< always
  int generations = 0;      ///< of the last drawing
} old;

void print_axiom() {
  output_text(old.system.axiom.empty() ? "no axiom set\n" : "axiom: " + old.system.axiom + "\n");
}
// Prints nothing for a letter without a rule.
void print_rule(char letter) {
  const auto rule = old.system.rules.find(letter);
  if (rule != old.system.rules.end()) output_textf("rule: %c --> %s\n", letter, rule->second.c_str());
}
void print_all() {
  print_axiom();
  output_textf("delta = %f\nalpha = %f\n", old.system.delta, old.system.alpha);
  for (const auto& rule : old.system.rules) print_rule(rule.first);
}

// With a letter alone it only shows the rule. The range leaves out blanks and control characters,
// and also the zero character that an empty word would yield.
void define_rule(const CommandWords& line) {
  const char letter = line.word(1)[0];
  if (letter < '!' || letter > '~') return report_messagef("!alarming value of `%c' seen for production LHS", letter);
  if (line.count() > 1) old.system.rules[letter] = line.word(2);
  print_rule(letter);
}

/// Long systems, and those with characters that a line of words changes, go through a file.
bool needs_two_passes() {
  std::string all = old.system.axiom;
  std::size_t length = all.size();
  for (const auto& [letter, text] : old.system.rules) {
    // The letters are searched too, since a rule may replace one of the bad characters.
    all += letter + text;
    // Counts three characters beyond the text of each rule. An axiom of 1 and one rule of 496 give
    // 500 and still fit; a rule of 497 needs two passes.
    length += text.size() + 3;
  }
  const bool bad = all.find_first_of("%&\\") != std::string::npos;
  if (par.Debug && bad) output_text("bad character seen\n");
  if (par.Debug && length > kLongestLine) output_textf("lengths is %zu\n", length);
  return bad || length > kLongestLine;
}

// Hands the number of generations, both angles and, in a single pass, the axiom and rules to the
// constructor. An empty axiom is refused before anything is changed.
void produce(int generations) {
  if (old.system.axiom.empty()) return report_message("!no axiom set");
  const bool two_passes = needs_two_passes() || old.two_passes;
  // The order of these words is fixed: options added into one number, caller, generations, delta,
  // alpha. Axiom and rules may only follow them.
  std::vector<std::string> words{std::to_string((par.Debug ? kDebugging : 0) + (two_passes ? kTwoPasses : 0)),
                                 std::to_string(kConstructorCaller), std::to_string(generations),
                                 text_printf("%f", old.system.delta), text_printf("%f", old.system.alpha)};
  // With two passes the system itself is left out of the words; kTwoPasses in the first word tells
  // the constructor so.
  if (!two_passes) {
    words.push_back(old.system.axiom);
    for (const auto& [letter, text] : old.system.rules) words.insert(words.end(), {std::string(1, letter), text});
  }
  // Stored before the run, so a later +1 counts from this number even if the constructor fails.
  old.generations = generations;
  run_constructor("lsys", words);
}

/// As it must stand in a script to be read as one word.
std::string script_word(const std::string& text) {
  return text.find_first_of("; %") == std::string::npos ? text : '"' + text + '"';
}

// Writes either commands that set up the system again, or the bare axiom with one rule to a line.
void write_lsystem(const CommandWords& line, bool as_script) {
  if (old.system.axiom.empty()) return report_message("!No axiom set");
  const std::string name = add_extension(".vxc", line.count() > 1 ? line.word(2) : "lsys");
  OutputFile file(name);
  if (!file) return;
  if (as_script) {
    // Starting with init keeps rules that were set earlier from mixing with those of the script.
    file.write("lsys init\nlsys axiom " + script_word(old.system.axiom) + "\n");
    file.printf("lsys delta %f\nlsys alpha %f\n", old.system.delta, old.system.alpha);
    for (const auto& [letter, text] : old.system.rules)
      file.write("lsys " + script_word({letter}) + " " + script_word(text) + "\n");
  } else {
    file.write(old.system.axiom + "\n");
    for (const auto& [letter, text] : old.system.rules) file.printf("%c %s\n", letter, text.c_str());
  }
  // Success is reported only once the commit has gone through.
  if (file.commit()) output_textf("L-system written to file `%s'\n", name.c_str());
}

// Works directly on the field it is given; without a value it only prints.
void set_angle(const CommandWords& line, const char* name, double& angle) {
  if (line.count() > 1) angle = line.real(2);
  output_textf("%s = %f\n", name, angle);
}

const OptionWord<> kOptions[] = {
    {"axiom",
     [](const CommandWords& line) {
       if (line.count() > 1) old.system.axiom = line.word(2);
       print_axiom();
     }},
    {"delta", [](const CommandWords& line) { set_angle(line, "delta", old.system.delta); }},
    {"alpha", [](const CommandWords& line) { set_angle(line, "alpha", old.system.alpha); }},
    {"twopass",
     [](const CommandWords& line) {
       if (line.count() > 1) old.two_passes = match_abbrev(line.word(2), "on");
       output_textf("twopass is %s\n", old.two_passes ? "on" : "off");
     }},
    {"save", [](const CommandWords& line) { write_lsystem(line, true); }},
    {"rules", [](const CommandWords& line) { write_lsystem(line, false); }},
    {"init", [](const CommandWords&) { old.system = {}; }},
    {"anewsud",
     [](const CommandWords& line) {
       run_constructor(
           "lsys", {std::to_string(kRandomWalk), std::to_string(kConstructorCaller), std::to_string(line.integer(2))});
     }},
};

}  // namespace

// The order of the tests decides what a word means. A single character that is no digit is a rule
// before it can be an abbreviated option, so `a` never means axiom, while `5` goes on to be a
// number of generations.
void legacy_lsystem_command(const CommandWords& line) {
  const std::string& word = line.word(1);
  if (line.count() == 0) return print_all();
  // The cast is needed because isdigit is undefined for negative values of char.
  if (word.size() == 1 && !std::isdigit((unsigned char)word[0])) return define_rule(line);
  if (run_option(kOptions, line)) return;
  if (line.count() > 1 || line.kind(1) != kInteger)
    return report_message("!Incorrect (and alarming) usage of command!");
  if (word[0] != '+' && word[0] != '-') return produce(line.integer(1));
  // After a drawing with 3 generations, +2 draws 5 and -1 draws 2; -4 is refused.
  const int generations = old.generations + line.integer(1);
  if (generations < 0)
    return report_messagef("!increment would lead to negative number (%d), which would be distressing", generations);
  produce(generations);
}

void draw_walk_by_constructor(const std::string& path) {
  // If the constructor fails, the present link is not moved.
  if (!run_constructor("lsys", {std::to_string(kWalkFromFile), std::to_string(kConstructorCaller), path})) return;
  centre_link();
  // Comes last, because centring could take the walk off the lattice again.
  translate_to_lattice();
}

}  // namespace vortikal
