/*
 * Turns the diagram of one closed component into crossing data and lets the converter VX-alex make
 * of it either a script for an algebra program or the value at one point. A polynomial goes on
 * through the chosen engine, whose marked lines are printed; a value needs no engine. The optional
 * results are empty on failure, and the callers then just stop. The engine table, the chosen
 * engine and the scratch base are shared by the options and last from one command to the next.
 */
#include "dynamics/invariants/alexander.h"

#include <cmath>
#include <cstdlib>
#include <optional>
#include <string>
#include <utility>
#include <vector>

#include "command/command.h"
#include "command/conditions.h"
#include "command/options.h"
#include "core/files.h"
#include "core/link.h"
#include "core/output.h"
#include "core/strings.h"
#include "dynamics/measures/crossings.h"
#include "dynamics/measures/data_recording.h"
#include "platform/process.h"

namespace vortikal {

namespace {

/// An algebra program that the user has.
struct Engine {
  const char *name, *option, *variable, *unknot;
  std::string location = {};
};
// alexander_options relies on this order, Maple at 0 and Mathematica at 1. The last text is the
// ready answer for diagrams with fewer than three crossings.
Engine engines[] = {{"Maple", "-maple", "VORTIKAL_MAPLE_LOCATION", " poly is [1]\n Det = 1\n"},
                    {"Mathematica", "-mathm", "VORTIKAL_MATHEMATICA_LOCATION", " poly is {1}\n Det = 1\n"}};
// Points into the table, so a location that is set later is seen through it.
Engine* engine = &engines[0];
std::string scratch_base;

// Runs once, before the first option is handled, so a location given by command replaces the one
// from the environment.
void read_environment() {
  static bool read = false;
  if (std::exchange(read, true)) return;
  for (Engine& e : engines)
    if (const char* location = std::getenv(e.variable); location && e.location.empty()) e.location = location;
}

/// Passes the crossings to our converter; nothing after a message.
std::optional<std::string> run_converter(const std::string& pairs, const std::vector<std::string>& options) {
  const std::string path = find_file_or_complain("VX-alex", FileUse::Execute);
  if (path.empty()) return {};
  std::vector<std::string> words{path};
  words.insert(words.end(), options.begin(), options.end());
  const ProcessResult result = run_program(words, pairs);
  // Output counts only from a run that started, wasn't stopped and ended with status 0; a partial
  // answer is dropped.
  if (result.started && !result.interrupted && result.status == 0) return result.output;
  report_messagef("!the program `VX-alex' %s", result.interrupted ? "was stopped" : "failed");
  return {};
}

/// With a scratch base the user finds the crossings and the converter's answer in two files. A base that begins with
/// '*' is for looking at them only: no engine runs.
bool keep_scratch_files(const std::string& pairs, const std::string& answer) {
  if (scratch_base.empty()) return true;
  std::string base = scratch_base;
  // The star is replaced in the copy alone, because the return below still has to see it. The base
  // *ab writes _ab-A.txt and _ab-B.txt and then holds the engine back. A failed write doesn't
  // change the result.
  if (base[0] == '*') base[0] = '_';
  if (write_whole_file(base + "-A.txt", pairs) && write_whole_file(base + "-B.txt", answer) && par.verbose)
    output_textf("scratch files `%s-A.txt' and `%s-B.txt' created\n", base.c_str(), base.c_str());
  return scratch_base[0] != '*';
}

/// The crossings of a knot as the program `VX-alex` reads them; empty with fewer than three, which can't knot it.
/// Nothing after a message when the link isn't one closed component.
std::optional<std::string> crossing_pairs() {
  if (link.component_count != 1 || !link.component[0].closed) {
    report_message(link.component_count != 1 ? "!must be a proper knot" : "not defined for open-ended knots");
    return {};
  }
  const std::optional<XingList> list = xing_check_link() ? link_diagram() : std::nullopt;
  if (!list) return {};
  const int n = list->count();
  // An empty text is an answer, unlike an empty optional: the callers take it for the unknot.
  if (n < 3) return "";
  std::vector<int> next_under(n), in_order;  // lower passages are numbered from 1 along the knot
  // Walks along the knot. A lower passage appends its crossing to in_order; an upper one notes the
  // number of the lower passage that comes next, and the modulo leads from behind the last one
  // back to 1. With n = 3, an upper passage after two lower ones gets 2 % 3 + 1 = 3, and after
  // three it gets 3 % 3 + 1 = 1.
  for (int bead = 0; bead < link.bead_count; ++bead)
    for (int id : list->along(bead)) {
      if (list->xings[id].under_cyl == bead)
        in_order.push_back(id);
      else
        next_under[id] = int(in_order.size()) % n + 1;
    }
  std::string text = text_printf("\n%d\n", n);
  // Row k belongs to lower passage k. It holds the number of the lower passage that follows on the
  // strand crossing above, then the sign.
  for (int id : in_order) text += text_printf("%d %d\n", next_under[id], list->xings[id].sign);
  return text;
}

void show_polynomial() {
  const std::optional<std::string> pairs = crossing_pairs();
  if (!pairs) return;
  // The unknot is answered before the location is looked at, so it needs neither converter nor
  // engine.
  if (pairs->empty()) return output_text(engine->unknot);
  if (engine->location.empty()) {
    report_messagef("!%s executable cannot be found.", engine->name);
    return report_messagef(
        "Use command `alex %s the-executable'. Without it `determinant' gives the value at -1,\nand `homfly' a "
        "polynomial that tells more knots apart.",
        string_to_lower(engine->name).c_str());
  }
  const std::optional<std::string> script = run_converter(*pairs, {engine->option});
  if (!script) return;
  // The scratch files are written first, so they exist also when a star or a Debug above 3 keeps
  // the engine from starting.
  if (!keep_scratch_files(*pairs, *script) || par.Debug > 3) return output_textf("not calling %s\n", engine->name);
  if (par.Debug) output_textf("opening pipe with >> %s <<.\n", engine->location.c_str());
  // The script goes to the engine as its input. Of what the engine prints, only lines that begin
  // with the mark are shown, with the mark cut off; greetings and prompts vanish.
  const ProcessResult result = run_program({engine->location}, *script, {}, [](std::string_view line) {
    constexpr std::string_view kMark = "Vortikal";
    if (line.starts_with(kMark)) output_text(std::string(line.substr(kMark.size())) + "\n");
    return true;
  });
  if (!result.started) return report_message("!can't open pipe!");
  if (result.interrupted || result.status != 0) report_messagef("!%s has not come to its end", engine->name);
}

struct Evaluation {
  std::string digits;  ///< the value, which may have any size
  std::string shown;   ///< all that the converter says
};
/// Nothing after a message.
std::optional<Evaluation> value_at(int point) {
  const std::optional<std::string> pairs = crossing_pairs();
  if (!pairs) return {};
  if (pairs->empty()) return Evaluation{"1", "1\n"};
  const std::optional<std::string> answer = run_converter(*pairs, {"-numeric", std::to_string(point)});
  if (!answer) return {};
  // The result is ignored: no engine follows here, so a star makes no difference.
  keep_scratch_files(*pairs, *answer);
  std::string digits;
  // Cuts each line at its first character that isn't a digit; the last line with something left
  // wins. The line "12 x" gives 12, while one that begins with a blank gives nothing.
  for (const std::string& line : string_split(*answer, "\n"))
    if (const std::string start = line.substr(0, line.find_first_not_of("0123456789")); !start.empty()) digits = start;
  if (!digits.empty()) return Evaluation{digits, *answer};
  report_message("!the program `VX-alex' gave no value");
  return {};
}

/// Prints the absolute value of the polynomial at this point, and records it.
void show_value(int point) {
  if (par.verbose >= 2) output_textf("computing absolute value of Alexander polynomial evaluated at %d\n", point);
  Measurement measurement("DE");
  const std::optional<Evaluation> value = value_at(point);
  if (!value) return;
  output_text(value->shown);
  // Reached only with a value, so a failed run leaves the measurement unanswered.
  measurement.answered();
  data_record_digits('D', value->digits);
  data_record_digits('E', value->digits);
}

// The command.

void alexander_options(const CommandWords& line) {
  // Two letters would fit both names, so "map" or "mat" is the least that tells them apart.
  if (line.word(1).size() < 3) return report_message("!Unknown option, choose one of (maple mathematica).");
  const bool maple = match_abbrev_nocase(line.word(1), "maple");
  Engine& e = engines[maple ? 0 : 1];
  if (line.count() == 1) {
    if (e.location.empty()) return output_textf("No %s executable location set.\n", e.name);
    return output_textf("Current %s executable is `%s'.\n", e.name, e.location.c_str());
  }
  // The optional third word names the system that the path is meant for. Its case is ignored for
  // Maple but counts for Mathematica.
  const auto matches = maple ? match_abbrev_nocase : match_abbrev;
  if (line.count() == 3 && !matches(line.word(3), "macos")) return;  // for another system
  e.location = line.word(2);
  if (par.verbose) output_textf("Setting %s executable to `%s'.\n", e.name, e.location.c_str());
}

void choose_engine(const CommandWords& line) {
  // The first fitting name wins, so "ma" picks Maple.
  for (Engine& e : engines)
    if (match_abbrev_nocase(line.word(2), e.name)) {
      engine = &e;
      return;
    }
  report_message("!Unknown option, choose one of:  maple  mathematica ");
}

void alexander_to_file(const CommandWords& line) {
  if (line.count() < 2) return report_message("!needs a filename!");
  // The value at -2 is asked for only when the one at -1 is there, so a failure isn't reported
  // twice and no file is written.
  const std::optional<Evaluation> at_1 = value_at(-1), at_2 = at_1 ? value_at(-2) : std::nullopt;
  if (!at_2) return;
  write_whole_file(line.word(2),
                   text_printf("%s %s %d\n", at_1->digits.c_str(), at_2->digits.c_str(), data_recording()));
}

// Without exactly one name the base becomes _VX-alex.
void set_scratch_base(const CommandWords& line) {
  scratch_base = line.count() == 2 ? line.word(2) : "_VX-alex";
}

const OptionWord<> kOptions[] = {{"maple", alexander_options}, {"mathematica", alexander_options},
                                 {"use", choose_engine},       {"quote", [](const CommandWords&) {}},
                                 {"id", alexander_to_file},    {"scratch", set_scratch_base}};

// Options come first. Then a single integer asks for the value at that point, and other lines,
// such as an empty one or two numbers, print the polynomial.
void alexander_command(const CommandWords& line) {
  read_environment();
  if (run_option(kOptions, line, match_abbrev_nocase)) return;
  if (line.count() != 1 || line.kind(1) != kInteger) return show_polynomial();
  if (line.integer(1) == 0) return report_message("!value should be non-zero");
  show_value(line.integer(1));
}

}  // namespace

void register_alexander_commands() {
  register_command("alexander,alex", alexander_command);
  register_command("determinant,det", [](const CommandWords&) { show_value(-1); });
  // Gives 1 when the determinant differs from 1, 0 when it is 1, and NaN when no value could be
  // found.
  register_condition("knotted", [] {
    const std::optional<Evaluation> determinant = value_at(-1);
    return determinant ? double(determinant->digits != "1") : std::nan("");
  });
}

}  // namespace vortikal
