/*
 * Provides the commands `conway` and `tangle`. The latter runs an option if its first word is one
 * in full, and else joins its words into an expression for tangle_evaluate. The former first
 * brackets negative numbers where needed, has conway_to_tcalc translate the notation into a
 * calculator expression, adapts this to the sense, prints it and evaluates it. The options also
 * save and restore the geometry settings on a stack of their own, apart from that of the tangles.
 */
#include "tangle/calculator/commands.h"

#include <algorithm>
#include <ranges>
#include <string>
#include <tuple>
#include <vector>

#include "command/command.h"
#include "command/options.h"
#include "command/reset.h"
#include "construct/links/conway_notation.h"
#include "core/output.h"
#include "core/parameters.h"
#include "core/strings.h"
#include "tangle/calculator/calculator.h"
#include "tangle/calculator/operations.h"
#include "tangle/calculator/tangle.h"
#include "tangle/calculator/templates.h"
#include "tangle/solver/rational.h"

namespace vortikal {

namespace {

/// All that decides on the shape of a result.
auto geometry() {
  // Gives references, so the same list serves to save and to restore: pushing it copies the
  // values, and assigning to it writes the variables.
  return std::tie(tangle_padding, par.tgvas, par.tgspace, par.tgfuzz, par.tg1offset, par.tgzlow, par.tgzhigh);
}
// The types must follow the order in geometry(): the padding flag first, then the six parameters.
// The newest entry is at the back.
std::vector<std::tuple<bool, double, double, double, double, double, double>> TCSettingsStack;

void list_templates(const CommandWords&) {
  for (const TangleTemplate& pattern : tangle_templates)
    output_textf("template: command: %c, nhold: %d\n", pattern.command, int(pattern.holders.size()));
  output_textf("number of installed tangle templates is %d\n", int(tangle_templates.size()));
}

void choose_sense(const CommandWords& line) {
  if (match_abbrev(line.word(2), "math"))
    tangle_sense = TangleSense::Math;
  else if (match_abbrev(line.word(2), "biology"))
    tangle_sense = TangleSense::Biology;
  else
    report_message("!unrecognized option, should be one of: math   biology");
}

void clear_stack(const CommandWords&) {
  // remove_first_tangle gives the number of tangles left, which is 0 after the last one and for an
  // empty stack alike, so the loop ends in both cases.
  while (remove_first_tangle()) {
  }
}

void push_geometry(const CommandWords&) {
  TCSettingsStack.push_back(geometry());
}
void pop_geometry(const CommandWords&) {
  if (TCSettingsStack.empty()) return report_message("!nothing to pop");
  geometry() = TCSettingsStack.back();
  TCSettingsStack.pop_back();
}

void choose_padding(const CommandWords& line) {
  // Without a number the setting is just reported; with one, everything but 0 switches it on.
  if (line.count() == 2) tangle_padding = line.integer(2);
  output_textf("tangle padding %s\n", tangle_padding ? "on" : "off");
}

constexpr OptionWord<> kOptions[] = {{"template", list_templates}, {"sense", choose_sense},
                                     {"clear", clear_stack},       {"push", push_geometry},
                                     {"pop", pop_geometry},        {"padding", choose_padding}};

/// "3 2 2" is "322".
std::string joined_words(const CommandWords& line) {
  std::string text;
  for (int i = 1; i <= line.count(); ++i) text += line.word(i);
  std::erase(text, ' ');  // within quotation marks
  return text;
}

/// Options are written out, since any shorter word is an expression.
void tangle_command(const CommandWords& line) {
  if (line.word(0) == "tang") return report_message("!abbreviation `tang' has been removed, use `tangle' instead");
  // With whole words, "clear" empties the stack while "cl" goes to the evaluator as an expression.
  if (!run_option(kOptions, line, match_whole)) tangle_evaluate(joined_words(line));
}

/// As above, but "3 -2" is "3(-2)", since "3-2" is "3-" times 2. In such a row every number has its own sign; else a
/// minus in front is that of the whole tangle: "-2 1" is "-21", the mirror image of "21".
std::string conway_symbol(const CommandWords& line) {
  constexpr char kBlank = '\n';
  std::string text;
  for (int i = 1; i <= line.count(); ++i) text += (i > 1 ? std::string{kBlank} : "") + line.word(i);
  // Blanks inside quotation marks become the same separator as the gaps between words, so both
  // ways of typing a row are split alike below.
  std::ranges::replace(text, ' ', kBlank);  // within quotation marks
  // A minus counts as a sign just in front of a digit; a lone "-" or one before a letter is left
  // as it is.
  const auto negative = [](const std::string& n) { return n.size() > 1 && n[0] == '-' && n[1] >= '0' && n[1] <= '9'; };

  std::string symbol;
  for (std::size_t at = 0, end; at < text.size(); at = end + 1) {
    end = std::min(text.find_first_of(",.:*()[]", at), text.size());
    // What follows a closing bracket directly belongs to that group, so the first piece of such a
    // row is never put in brackets.
    const bool after_group = at > 0 && (text[at - 1] == ')' || text[at - 1] == ']');
    std::vector<std::string> row = string_split(text.substr(at, end - at), {&kBlank, 1}, !after_group);
    // One negative number after the first piece is enough to bracket the negative ones of the row:
    // "-3 -2" becomes "(-3)(-2)", while "-2 1" has none there and stays "-21". The closing bracket
    // goes behind the digits, so "-2+" turns into "(-2)+".
    if (std::ranges::any_of(row | std::views::drop(1), negative))
      for (std::string& number : row | std::views::drop(after_group ? 1 : 0))
        if (negative(number))
          number = "(" + number.insert(std::min(number.find_first_not_of("0123456789", 1), number.size()), ")");
    for (const std::string& number : row) symbol += number;
    // Keeps the separator that ended the row; at the end of the text this is empty.
    symbol += text.substr(end, 1);
  }
  return symbol;
}

void conway_command(const CommandWords& line) {
  // Tested before the notation is read, because the word would otherwise be translated as one.
  if (match_abbrev(line.word(1), "template")) {
    choose_template_files(line.word(2));
    return output_textf("template name suffix set to `%s'\n", line.word(2).c_str());
  }
  if (line.count() == 0) return report_message("needs the Conway notation");
  std::optional<std::string> expression = conway_to_tcalc(conway_symbol(line));
  if (!expression) return;
  // Whole tangles follow the sense, but the half-twists of "+" and "-" don't.
  if (tangle_sense == TangleSense::Biology)
    for (char& c : *expression) c = c == '+' ? '-' : c == '-' ? '+' : c;
  output_text("tangle " + *expression + "\n");
  // The last character is the operator applied last. If it names a polyhedron but an installed
  // template that is not from a file answers to it, the user is told which of them is used.
  const char command = expression->back();
  std::string polyhedron;
  if (const TangleTemplate* pattern = installed_template(command);
      pattern && !pattern->from_file && lookup_basic_polyhedron(command, &polyhedron))
    output_textf("`%c' is your own template in place of the polyhedron %s\n", command, polyhedron.c_str());
  evaluate_own_expression(*expression);
}

bool harmless_conway(const CommandWords& line) {
  return !match_abbrev(line.word(1), "template");  // which chooses files; all else is a notation
}

}  // namespace

void register_tangle_commands() {
  register_command("conway", conway_command, harmless_conway);
  // The predicate searches the options with the same match_whole as the command does, so both
  // agree on which lines are options and which are expressions.
  register_command("tangle,tang", tangle_command,
                   [](const CommandWords& line) { return !find_option(kOptions, line.word(1), match_whole); });
  // Switches just the padding off. TCSettingsStack is left alone, so settings pushed before a
  // reset can still be popped after it.
  add_reset_hook(ResetStep::Tangles, [] { tangle_padding = false; });
}

}  // namespace vortikal
