/*
 * Carries out commands that decide about other lines, keep them for later, or change parameters
 * and notes. register_language_commands ties the names to the handlers. `if` and `until` parse
 * their words into a Condition, measure it and give a line back to execute_command, so another
 * command can stand inside; `param` does the same with an assignment that it builds. Between
 * commands, `functions` is lent with the link, `scene_meta` is registered as a belonging, and
 * `keep_view` steers reset_parameters.
 */
#include <cstdint>
#include <map>
#include <optional>
#include <utility>

#include "command/command.h"
#include "command/conditions.h"
#include "command/language.h"
#include "command/meta.h"
#include "command/parameters.h"
#include "command/reset.h"
#include "command/trust.h"
#include "core/belongings.h"
#include "core/borrowing.h"
#include "core/files.h"
#include "core/fingerprint.h"
#include "core/output.h"
#include "core/plain_files.h"
#include "core/program.h"
#include "core/strings.h"
#include "core/time.h"

namespace vortikal {

MetaList scene_meta;
Slot<void(const CommandWords&)> read_parameter_file;

namespace {

// Set by `reset keepview` and cleared nowhere, so it holds for later resets until the program
// ends.
bool keep_view = false;

// Number 3 of `plain` and number 3 of `c` are two different lines. The comparison covers both
// tables and `silent`; lending uses it to see whether anything has changed.
struct Functions {
  std::map<int, StoredLine> plain, c;
  bool silent = false;
  bool operator==(const Functions&) const = default;
} functions;

/// Each is lent by itself. None is ever deleted.
Functions merged(const Functions& now, const Functions& before, const Functions& other) {
  // With before {1: a}, now {1: a, 2: b} and other {1: c} the result is {1: c, 2: b}. A number
  // missing from `now` would come back from `other`, so this relies on nothing being deleted.
  Functions result = other;
  if (now.silent != before.silent) result.silent = now.silent;
  for (const auto table : {&Functions::plain, &Functions::c})
    for (const auto& [number, line] : now.*table)
      if (const auto old = (before.*table).find(number); old == (before.*table).end() || old->second != line)
        (result.*table)[number] = line;
  return result;
}

// `if` and `until`: WORD "LINE" or WORD < N "LINE".

struct Condition {
  std::string word, sign;
  double number = 0;
  std::string line, otherwise;
};

bool parse_condition(const CommandWords& words, Condition& condition) {
  condition.word = words.word(1);
  // The sign may stand at its number; a script in its place is a line.
  const std::string& second = words.word(2);
  // find_first_not_of gives npos for an empty word or one of signs only, and min turns that into
  // the size. `<5` gives 1 and leaves `5` as the number; a lone `<` also gives 1, which is its
  // size, so the number is the next word.
  const std::size_t length = std::min(second.find_first_not_of("<>="), second.size());
  const CommandWords joined{"", second.substr(length)};
  const bool script = length == 1 && second.size() > 1 && second[0] == '<' && !joined.numeric(1);
  int line = 2;
  if (length && !script) {
    condition.sign = second.substr(0, length);
    condition.number = length < second.size() ? joined.real(1) : words.real(3);
    // The line is word 3 in `if W <5 LINE` and word 4 in `if W < 5 LINE`.
    line = length < second.size() ? 3 : 4;
  }
  // Just two quoted words at the end are a line and its alternative. In any other form the rest is
  // one line.
  const bool two = words.count() == line + 1 && words.quoted(line) && words.quoted(line + 1);
  condition.line = two ? words.word(line) : words.line_from(line);
  if (two) condition.otherwise = words.word(line + 1);
  if (condition.line.empty() || condition.sign.size() > 1)
    return report_failure(text_printf("!usage: %s CONDITION \"LINE\" or %s CONDITION < NUMBER \"LINE\"",
                                      words.word(0).c_str(), words.word(0).c_str()));
  return is_condition(condition.word) || report_failure("!unknown condition: `" + condition.word + "'");
}
/// Nothing when it can't be measured.
std::optional<bool> test_condition(const Condition& condition) {
  const std::optional<double> answer = keyword_value(condition.word);
  // Unmeasured differs from false: `if` then runs neither line, while `until` still runs its own.
  if (!answer) return {};
  const double value = *answer;
  if (condition.sign == "<") return value < condition.number;
  if (condition.sign == ">") return value > condition.number;
  if (condition.sign == "=") return value == condition.number;
  return value != 0;
}

void if_command(const CommandWords& line) {
  Condition condition;
  if (!parse_condition(line, condition)) return;
  if (const std::optional<bool> holds = test_condition(condition))
    execute_command(*holds ? condition.line : condition.otherwise);
}
void until_command(const CommandWords& line) {
  Condition condition;
  if (!parse_condition(line, condition)) return;
  if (!condition.otherwise.empty()) return report_message("!usage: until CONDITION \"LINE\"");
  // A sequence that ran out earlier must not end this loop before its first round.
  sequence_ran_out = false;
  std::uint64_t unmeasured_link = 0;
  for (;;) {
    const std::optional<bool> holds = test_condition(condition);
    if (holds.value_or(false) || lines_must_stop() || sequence_ran_out) return;
    if (!holds) {
      const std::uint64_t link_now = link_fingerprint();
      // Two unmeasured rounds in a row with the same link could go on for ever, so the second ends
      // the loop. The first only notes the fingerprint and lets the line run, which may make the
      // condition measurable.
      if (link_now == std::exchange(unmeasured_link, link_now))
        return report_message("!`until' ends, since its line leaves the link as it is");
    }
    execute_command(condition.line);
    pump_window_events();
  }
}

void echo_command(const CommandWords& line) {
  if (line.word(1) == "-f") return output_text("\t");
  const bool open = line.word(1) == "-n";
  output_text(line.text_from(open ? 2 : 1) + (open ? "" : "\n"));
}

void param_command(const CommandWords& line) {
  std::string name = line.word(1);
  // Index of the first word of the value. A name of two words moves it to 3, and a separate `=`
  // one further.
  int value = 2;
  // Some names are two words.
  if (line.count() >= 2 && find_parameter(name + " " + line.word(2))) name += " " + line.word(value++);
  if (line.count() >= value) {
    // The value may hold a sign of its own: `param hooke = 2` means the same as `param hooke 2`.
    if (line.word(value) == "=") ++value;
    if (!find_parameter(name)) return report_messagef("!unknown parameter: `%s'", name.c_str());
    // Goes through an ordinary assignment: `param hooke = 2` runs `hooke = "2"`. The quotes hold a
    // value of several words together.
    return execute_command(name + " = \"" + line.text_from(value) + "\"");
  }
  bool found = false;
  for (const ParameterRecord& parameter : parameter_table())
    if (line.count() == 0 || match_abbrev(name, parameter.name)) {
      output_text(param_text(parameter) + "\n");
      found = true;
    }
  if (!found) report_messagef("!unknown parameter: `%s'", name.c_str());
}

void alias_command(const CommandWords& line) {
  if (line.count() == 0) return report_message("!usage: alias NAME TEXT");
  // With a name alone the text is empty, and define_alias forgets the alias.
  define_alias(line.word(1), line.line_from(2));
}

bool harmless_alias(const CommandWords& line) {
  // What the user types must go on meaning what it meant.
  return !is_command(line.word(1)) && !is_users_alias(line.word(1));
}

void read_command(const CommandWords& line) {
  if (line.count() == 0) return;
  if (line.count() == 1) return void(read_command_file(line.word(1)));
  if (line.count() == 2 && line.word(2) == "silent") {
    // Lives until the return, so only this script is muted.
    const SilentScope silence;
    return void(read_command_file(line.word(1)));
  }
  read_parameter_file(line);
}

void reset_command(const CommandWords& line) {
  if (match_abbrev(line.word(1), "keepview")) {
    keep_view = true;
    return output_text("not allowing change of view parameters in reset\n");
  }
  if (match_abbrev(line.word(1), "sliders")) return update_sliders();
  if (line.count() && !match_abbrev(line.word(1), "all"))
    return report_messagef("!unknown option `%s'", line.word(1).c_str());
  reset_all();
}

void reset_parameters() {
  // param_init overwrites the values, so whatever must survive is taken from this copy.
  const ParameterValues old = par;
  param_init();
  par.nbeads = old.nbeads;
  par.ncomps = old.ncomps;
  if (!reset_is_users()) {
    param_put_back(old);
    // Must follow param_put_back, which could otherwise bring old values of these back.
    par.HVA = par.extforce = 0;                        // what follows needs a link, and its own forces
    par.scmode = old.scmode, par.ccmode = old.ccmode;  // colours that come with it stand in for the user's
  }
  // A reset that isn't the user's keeps these three even without keep_view; the scale and shift
  // below need keep_view.
  if (keep_view || !reset_is_users()) par.fov = old.fov, par.v_dist = old.v_dist, par.aspect = old.aspect;
  if (!keep_view) return;
  par.vscale = old.vscale;
  par.trx = old.trx, par.try_ = old.try_, par.trz = old.trz;
}

void meta_command(const CommandWords& line) {
  const std::string& word = line.word(1);
  if (word == "-init") return meta_clear();
  if (word == "-date") return meta_set("CreationDate", date_string());
  if (word == "-info" || word.empty()) {
    for (const auto& [name, value] : scene_meta) output_text(name + " = " + value + "\n");
    return;
  }
  // `meta Title My knot` stores "My knot" under "Title"; a name alone stores an empty text.
  meta_set(word, line.text_from(2));
}

void func_command(const CommandWords& line) {
  if (line.word(1) == "silent") {
    functions.silent = true;
    return;
  }
  const bool run = line.word(1) == "exec";
  const bool second = line.word(run ? 2 : 1) == "c";
  auto& table = second ? functions.c : functions.plain;
  // The number is word 1 in `func 3`, word 2 in `func c 3` and `func exec 3`, and word 3 in `func
  // exec c 3`.
  const int number = 1 + run + second;
  if (line.kind(number) != kInteger) return report_message("!usage: func [c] NUMBER \"LINE\" or func exec [c] NUMBER");
  const int key = line.integer(number);
  if (run) {
    const auto found = table.find(key);
    if (found == table.end()) return report_messagef("!no function with number %d", key);
    // A copy, since the line may itself call `func` and replace this entry while it runs.
    const StoredLine kept = found->second;
    return kept.run_at_click();
  }
  table[key] = StoredLine(line.line_from(number + 1));
  if (!functions.silent) output_textf("function %d is `%s'\n", key, table[key].text().c_str());
}

/// A precondition at the head of a script.
void require_command(const CommandWords& line) {
  // The second word is read as a number only after the first fits; otherwise a word that is no
  // number would end the handler before stop_script.
  if (line.word(1) == "cPanelTabLayout" && line.integer(2) == 7) return;
  report_messagef("!this script requires `%s', which is not to be had", line.text_from(1).c_str());
  stop_script();
}

}  // namespace

bool reset_keeps_view() {
  return keep_view;
}

void meta_set(const std::string& name, const std::string& value) {
  scene_meta[name] = value;
}
void meta_set_number(const std::string& name, double number) {
  // %g keeps six significant digits: 1234567 is stored as 1.23457e+06.
  meta_set(name, text_printf("%g", number));
}

void register_language_commands() {
  register_command("if", if_command, kHarmless);
  register_command("until", until_command, kHarmless);
  register_command("echo", echo_command, kHarmless);
  register_command("param,par", param_command, kHarmless);
  register_command("alias", alias_command, harmless_alias);
  register_command("read", read_command, kHarmless);
  // Has no test, like `func` and `date` below, so no line of it counts as harmless.
  register_command("reset", reset_command);
  register_command("meta", meta_command, kHarmless);
  register_command(
      "nop", [](const CommandWords&) {}, kHarmless);
  register_command("func", func_command);
  register_command("require", require_command, kHarmless);
  register_command("date", [](const CommandWords&) { output_text(date_string() + "\n"); });
  // The copy and the new values in reset_parameters must be the user's own, not those changed for
  // the glasses.
  add_reset_hook(ResetStep::Parameters, [] { without_glasses(reset_parameters); });
  register_lending();
  // Lending merges with the `merged` above, found through the type Functions and preferred to the
  // template. Changes are thus kept number by number, not as a whole table.
  lend_with_link([] { return functions; },
                 [](const Functions& other) {
                   functions = other;
                   for (auto* table : {&functions.plain, &functions.c})
                     for (auto& [number, line] : *table) line.revive();
                 });
  register_belonging({.forget = meta_clear});  // copies of the link hold it by themselves
  writing_allowed = may_write_files;
  // Asks for the level at each call, so a later change of it counts.
  only_plain_files = [] { return secure_level() >= 2; };
}

}  // namespace vortikal
