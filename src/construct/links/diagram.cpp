/*
 * Turns the words of a `diagram` line into the even labels of a Dowker code and hands them, as
 * text, to an outside program. The labels come from the loaded knot, from letters or from numbers.
 * The settings last from one command to the next and go in front of the labels. When the knot or
 * the letters yield no code, the command ends before the program runs.
 */
#include "construct/links/diagram.h"

#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include <sys/utsname.h>

#include "command/command.h"
#include "construct/links/constructors.h"
#include "construct/links/dt_diagram.h"
#include "core/bounds.h"
#include "core/link.h"
#include "core/output.h"
#include "core/strings.h"
#include "dynamics/measures/knot_codes.h"

namespace vortikal {

namespace {

struct DiagramSettings {
  int refinement = 2;  ///< beads for each piece of the drawing
  bool relax = false, align = false;
};
DiagramSettings settings;

using Code = std::vector<std::string>;  ///< even numbers

void run_diagram_constructor(const Code& code) {
  // Zeroed first, so that the program's name just gets an empty ending should the call fail.
  utsname machine{};
  ::uname(&machine);
  // Both switches travel in one number, relaxing as 1 and aligning as 2; together they give 3.
  std::vector<std::string> arguments{std::to_string(kConstructorCaller),
                                     std::to_string(settings.relax + 2 * settings.align),
                                     std::to_string(settings.refinement)};
  arguments.insert(arguments.end(), code.begin(), code.end());
  const std::string name = std::string("diagram-") + machine.machine;
  if (par.Debug) {
    std::string text = "construct " + name;
    for (const std::string& argument : arguments) text += " " + argument;
    std::printf("comment: >>> %s <<<\n", text.c_str());
  }
  run_constructor(name, arguments);
}

/// Of the loaded knot, as `dowker' prints it; empty after a message.
Code code_of_link() {
  const auto refuse = [](const char* message) {
    report_message(message);
    return Code();
  };
  if (link.component_count == 0) return refuse("!nothing loaded");
  if (link.component_count > 1) return refuse("!only works for proper knots");
  if (!link.component[0].closed) return refuse("!component must be closed");
  std::optional<XingList> list = xing_check_link() ? link_diagram() : std::nullopt;
  if (!list) return {};
  if (list->count() == 0) return refuse("!the knot has no crossings to draw");
  label_passages(*list);
  // This must come before the loop, which halves the odd label of each crossing to find its place:
  // 1, 3, 5 go to 0, 1, 2. With two even labels the place would be wrong or past the end.
  if (!parity_is_good(*list)) return {};
  Code code(list->xings.size());
  for (const XingRecord& xing : list->xings) {
    const int over = xing.dt_over, under = -xing.dt_under;  // one is odd, the other one even
    // The even label becomes negative where the odd passage runs above: over 1 and under 4 put -4
    // first, over 4 and under 3 put 4 second.
    code[std::size_t(over % 2 ? over : under) / 2] = std::to_string(over % 2 ? -under : over);
  }
  return code;
}

/// a stands for 2, B for -4 and so on; empty after a message.
Code code_of_letters(const std::string& word) {
  if (word.size() < 3) {
    report_messagef("DT code `%s' is too short", word.c_str());
    return {};
  }
  Code code;
  for (char c : word) {
    // Setting this bit turns capitals into small letters and moves no other character into the
    // range a to z, so the check below refuses the rest.
    const int place = (c | 0x20) - 'a' + 1;
    if (place < 1 || place > 26) {
      report_messagef("!bad value of `%c' in DT code", c);
      return {};
    }
    code.push_back(std::to_string(c >= 'a' ? 2 * place : -2 * place));
  }
  return code;
}

/// Tables print a code as [4, 6, 2].
Code code_of_numbers(const CommandWords& line) {
  Code code;
  // Brackets and commas are cut away however the words are split, so "[4, 6, 2]" and "4 6 2" give
  // the same list.
  for (int i = 1; i <= line.count(); ++i)
    for (std::string& number : string_split(line.word(i), " ,[](){}")) code.push_back(std::move(number));
  return code;
}
bool holds_numbers(std::string_view word) {
  return !word.empty() && word.find_first_not_of("+-0123456789 ,[](){}") == word.npos;
}

// Without exactly one value the setting is only shown, and a refused value leaves it unchanged.
void set_refinement(const CommandWords& line) {
  if (line.count() == 2 && line.integer(2) < 2)
    return report_message("!Absurd value for refinement, ignoring request...");
  if (line.count() == 2 && !count_in_bounds("the refinement", line.real(2), 2, kMostRefinement)) return;
  if (line.count() == 2) settings.refinement = line.integer(2);
  output_textf("refine level set to %d\n", settings.refinement);
}
void set_switch(const CommandWords& line, const char* name, bool& on) {
  if (line.count() == 2) on = line.integer(2) != 0;
  output_textf("%s %s\n", name, on ? "on" : "off");
}

void diagram_command(const CommandWords& line) {
  static bool introduced = false;
  if (par.verbose && !std::exchange(introduced, true)) output_text("An outside constructor draws the diagram.\n");
  const std::string& word = line.word(1);
  if (line.count() == 0)
    return output_text(
        "Usage: diagram DOWKER_CODE\n       for example one of\n       diagram 4 6 2\n       diagram bca\n"
        "       for the trefoil\n       or\n       diagram .\n       to use the currently loaded knot\n");
  if (line.count() > 1) {
    // These need a second word: "relax" alone is read as a code of letters.
    if (word == "refine") return set_refinement(line);
    if (word == "relax") return set_switch(line, "relaxing", settings.relax);
    if (word == "align") return set_switch(line, "aligning", settings.align);
  }
  Code code;
  if (line.count() == 1 && !holds_numbers(word)) {
    code = word == "." ? code_of_link() : code_of_letters(word);
    if (code.empty()) return;
    std::string text = "diagram";
    for (const std::string& number : code) text += " " + number;
    // The code is shown as numbers, in a form that can be typed as a command.
    if (par.verbose > 1) output_text(text + "\n");
  } else {
    code = code_of_numbers(line);
  }
  run_diagram_constructor(code);
}

}  // namespace

void register_diagram_command() {
  register_command("diagram,diag", diagram_command);
}

}  // namespace vortikal
