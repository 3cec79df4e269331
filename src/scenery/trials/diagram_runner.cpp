/*
 * Tests the way from a code to a knot and back, and draws the outcome on the screen. The start
 * function loads the file into `run` and installs the step as idle function; each step takes one
 * line, builds the knot with the `diagram` command, reads its code back and compares. The rest of
 * the input and both counts live in `run` between steps.
 */
#include "scenery/trials/diagram_runner.h"

#include <cstdio>
#include <sstream>
#include <vector>

#include "app/shell/modes.h"
#include "command/command.h"
#include "core/borrowing.h"
#include "core/files.h"
#include "core/output.h"
#include "core/program.h"
#include "core/strings.h"
#include "dynamics/measures/knot_codes.h"
#include "dynamics/relax/collision.h"
#include "panel/text/txt_objects.h"

namespace vortikal {

namespace {

struct DiagramTestState {
  std::istringstream lines;
  int passed = 0, failed = 0;
  bool under_way = false;
} run;

constexpr char kTextGroup[] = "778";  ///< so that the user's own texts stay
constexpr char kSeparators[] = " \t,";

bool is_digit(char c) {
  return c >= '0' && c <= '9';
}
bool is_blank_char(char c) {
  return std::string_view(" \b\t\n\r").find(c) != std::string_view::npos;
}

/// What a code consists of: its numbers, and one character between them.
std::string squeeze_code(const std::string& text) {
  // A character stays if it is a digit or a minus, or if it stands right before a number, so only
  // the last of several separators is kept: `4,  -6` becomes `4 -6`. Blanks alone give an empty
  // code.
  std::string code;
  for (std::size_t i = std::min(text.find_first_not_of(' '), text.size()); i < text.size(); ++i) {
    const char c = text[i], next = i + 1 < text.size() ? text[i + 1] : '\0';
    if (is_digit(c) || c == '-' || is_digit(next) || (is_blank_char(c) && next == '-')) code += c;
  }
  return code;
}

/// What comes from the file goes to the commands as words, whatever it holds.
void show_text(const char* height, const std::string& text) {
  run_command({"txt", "c", height, text});
}

/// The texts tell about the last knot of the file, and go with it.
constexpr Borrower kDiagramRun{.give_back =
                                   [] {
                                     // The second function given to set_idle_function clears this
                                     // flag, and without the flag the idle function is left as it
                                     // is.
                                     if (run.under_way) set_idle_function(nullptr);
                                     txt_delete_group(kTextGroup);
                                   },
                               .ends_at = kNewLink};

void diagram_test_step() {
  const OwnWork own(&kDiagramRun);
  std::string line;
  if (!std::getline(run.lines, line)) return set_idle_function(nullptr);
  int a, b, behind = 0;
  // %n isn't counted in the result, so 2 means that both numbers were read. For `  3  1 4 6 2`,
  // behind becomes 6 and ` 4 6 2` is left as the code. An empty line is bad input too and ends the
  // run.
  if (std::sscanf(line.c_str(), "%d %d%n", &a, &b, &behind) != 2) {
    report_message("!bad input");
    return set_idle_function(nullptr);
  }
  const std::string target = squeeze_code(line.substr(behind));
  const std::vector<std::string> numbers = string_split(target, kSeparators);
  std::vector<std::string> words{"diagram"};
  words.insert(words.end(), numbers.begin(), numbers.end());
  run_command(CommandWords(words));
  const std::string result = squeeze_code(dowker_code_into());
  const bool safe = is_safe();

  txt_delete_group(kTextGroup);
  execute_commandf("txt push;txt group %s", kTextGroup);
  execute_commandf("txt right;txt font 4;txt c -40 %d", a);
  execute_commandf("txt left;txt font 3;txt c -45 %d", b);
  execute_command("txt lineskip -22;txt font 4;txt centre");
  show_text("30", result);
  execute_command("txt font 3;txt c a result;txt font 4;txt centre");
  show_text("a", target);
  execute_command("txt font 3;txt c a target");

  // Lists of numbers are compared, not texts, so `4,6,2` and `4 6 2` agree. A knot with the right
  // code still fails if it isn't safe.
  if (string_split(result, kSeparators) == numbers && safe) {
    ++run.passed;
  } else {
    ++run.failed;
    std::fprintf(stderr, "\n%d %d: safe is %d\n%s\n%s\n\n", a, b, safe, target.c_str(), result.c_str());
  }
  execute_commandf("txt font 4;txt left;txt 10 20 \"%d pass\"", run.passed);
  execute_commandf("txt right;txt -10 20 \"%d fail\"", run.failed);
  execute_command("txt pop");
  execute_command("disp t");
}

}  // namespace

void diagram_test_start(const std::string& name) {
  if (!program.graphics) return report_message("!nuthin' yet");
  end_borrowing(kDiagramRun);
  const auto content = read_whole_file(find_file_or_complain(name));
  if (!content) return;
  // Members not named here take their defaults, so both counts restart at 0.
  run = {std::istringstream(*content)};
  read_own_script("init-diagram-test.vxc");
  borrow_scene(kDiagramRun);
  set_idle_function(diagram_test_step, [] { run.under_way = false; });
  // Set after set_idle_function, so that a clearing of the flag during that call can't undo it.
  run.under_way = true;
}

}  // namespace vortikal
