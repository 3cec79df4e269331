/*
 * Takes lines of text apart and runs them as commands. A typed line or a line of a script reaches
 * execute_command, run_line splits it at `;` and repeats it for `#N`, and run_piece tries each
 * piece as an assignment, an alias and finally a registered command, whose handler is started by
 * run_handler. Aliases and scripts feed lines back into the same path, so NestingLevel counts the
 * depth. The loops ask lines_must_stop between steps, which is how the depth limit, stop_script
 * and an interrupt by the user end everything that is under way.
 */
#include "command/command.h"

#include <algorithm>
#include <cstdlib>
#include <map>
#include <ranges>
#include <utility>

#include "command/language.h"
#include "command/parameters.h"
#include "command/trust.h"
#include "core/files.h"
#include "core/kept.h"
#include "core/link.h"
#include "core/output.h"
#include "core/program.h"
#include "core/strings.h"

namespace vortikal {

// While this is true, typed lines and lines of scripts go to run_lua_line instead of
// execute_command.
bool lua_line_mode = false;
Slot<void(std::string_view)> run_lua_line;
Slot<void(const CommandWords&)> after_command;
Slot<void()> update_sliders;
Slot<std::string()> last_button_label;
Slot<bool(std::string_view)> run_internal_file;

namespace {

// run_piece keeps one bit per word in a 64-bit mask, so kMostWords must not rise above 64.
constexpr int kMostWords = 54, kLongestWord = 258, kDeepest = 40;

struct Command {
  CommandHandler handler;
  // May be empty; at secure level 2 and above such a command is refused whatever its arguments
  // are.
  HarmlessTest harmless;
};
std::map<std::string, Command, std::less<>> commands;

struct Alias {
  StoredLine text;
  bool running = false;  // an alias isn't expanded inside its own text
};
std::map<std::string, Alias, std::less<>> aliases;
/// A stranger's ends with his link.
Alias* find_alias(std::string_view name) {
  // An alias that has outlived its link stays in the map but counts as absent here, so look
  // aliases up through this function and not in the map.
  const auto found = aliases.find(name);
  return found == aliases.end() || found->second.text.outlived() ? nullptr : &found->second;
}

// The number of NestingLevel objects alive; 0 means that no line is running.
int depth = 0;
bool unwinding = false;  // the depth limit was passed: everything up to the typed line stops
// How many of the running scripts still have to end. Each takes one off as it ends, so the scripts
// around them go on.
int scripts_to_stop = 0;
bool rest_of_line_is_step = false;  // see begin_undo_step_behind

bool blank(char c) {
  return c == ' ' || c == '\t';
}
std::string_view trim_left(std::string_view text) {
  while (!text.empty() && blank(text.front())) text.remove_prefix(1);
  return text;
}
// Control characters up to code 13 go as well, which removes the carriage return of a line that
// ended in CR LF.
std::string_view trim_right(std::string_view text) {
  while (!text.empty() && (blank(text.back()) || (unsigned char)text.back() <= 13)) text.remove_suffix(1);
  return text;
}

/// Where a character first stands outside double quotes, or first begins a word there.
std::size_t find_unquoted(std::string_view text, char wanted, bool begins_word = false) {
  // After a quote that is never closed, the rest of the text counts as quoted and nothing is found
  // in it.
  bool quoted = false;
  for (std::size_t i = 0; i < text.size(); ++i) {
    if (text[i] == '"') quoted = !quoted;
    if (!quoted && text[i] == wanted && (!begins_word || i == 0 || blank(text[i - 1]))) return i;
  }
  return text.npos;
}

struct Word {
  std::string text;
  bool quoted = false;  // from its first letter on
};
// Quotes may stand inside a word and are dropped: `a"b c"d` is the one word `ab cd`, with `quoted`
// false because its first letter stands outside. An empty pair of quotes gives an empty word.
std::vector<Word> split_words(std::string_view text) {
  std::vector<Word> words;
  while (!(text = trim_left(text)).empty()) {
    Word word{"", text.front() == '"'};
    while (!text.empty() && !blank(text.front())) {
      if (text.front() != '"') {
        word.text += text.front();
        text.remove_prefix(1);
        continue;
      }
      // Without a closing quote the word takes everything up to the end of the text; both limits
      // keep the positions inside it.
      const std::size_t end = std::min(text.find('"', 1), text.size());
      word.text += text.substr(1, end - 1);
      text.remove_prefix(std::min(end + 1, text.size()));
    }
    words.push_back(std::move(word));
  }
  return words;
}

/// Carries out `name = value` and its kin. False when the text is no assignment.
bool run_assignment(std::string_view text) {
  const std::size_t sign = find_unquoted(text, '=');
  if (sign == text.npos || sign == 0) return false;
  char change = 0;
  std::string_view name = text.substr(0, sign);
  // For `name += 3` the text before the sign is `name +`; the operator is cut off first, then the
  // blank before it. The name can't be empty here, since a sign at position 0 has returned.
  if (std::string_view("+-*/").find(name.back()) != std::string_view::npos) {
    change = name.back();
    name.remove_suffix(1);
  }
  name = trim_right(name);
  const ParameterRecord* parameter = find_parameter(name, true);
  if (!parameter) {
    const std::string first(name.substr(0, name.find(' ')));
    // Only a single unknown word before the sign is reported as a parameter. With several words,
    // or with a command or alias in front, the `=` belongs to an argument, as in `say a=b`, and
    // the caller must go on with the text.
    if (name.empty() || first.size() != name.size() || is_command(first) || find_alias(first)) return false;
    report_messagef("!unknown parameter: `%s'", first.c_str());
    return true;
  }
  std::string word;
  for (const Word& part : split_words(text.substr(sign + 1))) word += (word.empty() ? "" : " ") + part.text;
  const Value value = parse_value(word);
  double number = value.real;
  std::uint32_t colour;
  // A colour may be given as a number or as a name; the hook is asked only when the value isn't
  // numeric.
  if (parameter->kind == ParameterKind::Colour && !(value.kind & kNumeric) && parse_colour_hook(word, &colour)) {
    number = colour;
  } else if (!(value.kind & kNumeric)) {
    report_messagef("!bad value `%s' for parameter `%s'", word.c_str(), std::string(parameter->name).c_str());
    return true;
  }
  const double present = param_get(*parameter);
  if (change == '+') number = present + number;
  if (change == '-') number = present - number;
  if (change == '*') number = present * number;
  if (change == '/') number = present / number;
  param_set(*parameter, number);
  // No handler runs for an assignment, so the hook is called here with an empty line.
  after_command({});
  return true;
}

/// Every command runs through here. False when it was stopped half-way.
bool run_handler(const Command& command, const CommandWords& line) {
  if (secure_level() >= 2 && !(command.harmless && command.harmless(line))) {
    // The option is named only if the command has a test, because then another option might have
    // been allowed.
    const std::string option = command.harmless && line.count() ? " " + line.word(1) : "";
    report_messagef("!not allowed: this line may not use `%s%s'", line.word(0).c_str(), option.c_str());
    return true;
  }
  const bool whole = run_guarded(line.word(0), [&] { command.handler(line); });
  // This runs even when the handler was stopped half-way, as it may have changed something before.
  after_command(line);
  return whole;
}

void complain_about_unknown(const CommandWords& line) {
  const std::string &word = line.word(0), label = last_button_label();
  const ParameterRecord* const parameter = line.count() == 1 ? find_parameter(word) : nullptr;
  // Somebody typed a parameter and a value without the sign. The name must match in full, since
  // find_parameter may return a record whose name differs from the word.
  if (parameter && parameter->name == word)
    return report_messagef("!unknown command: `%s', set the parameter with `%s = %s'", word.c_str(), word.c_str(),
                           line.word(1).c_str());
  // Both formats use up two strings; without a button the second is the empty label, which prints
  // nothing.
  report_messagef(label.empty() ? "!unknown command: `%s'%s" : "!unknown command: `%s' (button `%s')", word.c_str(),
                  label.c_str());
}

/// One command without `;`: comment, assignment, alias, redirection, handler.
void run_piece(std::string_view text) {
  // A `%` starts a comment only at the beginning of a word outside quotes, so `50%` stays whole.
  text = trim_right(trim_left(text.substr(0, find_unquoted(text, '%', true))));
  if (text.empty()) return;
  // The first piece that isn't empty takes the flag, so the request opens one undo step and not
  // one for each later piece.
  if (std::exchange(rest_of_line_is_step, false)) undo_pending = true;
  const bool script = text.front() == '<';
  // A piece that starts with `<` names a file, and an equals sign in that name must not make it an
  // assignment.
  if (!script && run_assignment(text)) return;

  std::vector<Word> words = split_words(text.substr(script));
  if (words.empty()) return;
  if (Alias* const found = script ? nullptr : find_alias(words[0].text); found && !found->running) {
    // The copy is needed because the alias may redefine or delete itself while its text runs. For
    // the same reason it is looked up again afterwards, before the mark is cleared.
    const StoredLine line = found->text;
    // While the mark is set, the name falls through to the commands, so an alias may bear the name
    // of a command and call it.
    found->running = true;
    line.run_at_click(text.substr(std::min(text.find_first_of(" \t"), text.size())));
    if (Alias* const still = find_alias(words[0].text)) still->running = false;
    return;
  }

  // A final > or >> with a file name, in one word or two.
  std::string file_name;
  bool redirect = false, append = false;
  // The first round looks for `>file` in the last word, the second for a bare `>` in the word
  // before it. The bound on `back` leaves at least one word as the command, and a quoted `>` is
  // ordinary text.
  for (std::size_t back = 1; back <= 2 && back < words.size() && !redirect; ++back) {
    const Word& word = words[words.size() - back];
    if (word.quoted || !word.text.starts_with('>')) continue;
    append = word.text.starts_with(">>");
    file_name = word.text.substr(append ? 2 : 1);
    if (file_name.empty() != (back == 2)) continue;
    if (back == 2) file_name = words.back().text;
    redirect = true;
    words.resize(words.size() - back);
  }

  if (script && !redirect) return void(read_command_file(words[0].text));
  // With a redirection the script runs as the command `read`, so that its output goes through the
  // same steps as that of a handler.
  if (script) words = {{"read"}, words[0]};

  if (int(words.size()) > kMostWords) return report_messagef("!too many words, a line can hold %d", kMostWords);
  std::vector<std::string> plain;
  std::uint64_t quoted = 0;
  for (Word& word : words) {
    if (word.text.size() > kLongestWord)
      return report_messagef("!too long a word of %zu characters, at most %d are possible", word.text.size(),
                             kLongestWord);
    quoted |= std::uint64_t(word.quoted) << plain.size();
    plain.push_back(std::move(word.text));
  }
  const CommandWords line(std::move(plain), quoted);
  const auto command = commands.find(line.word(0));
  if (command == commands.end()) return complain_about_unknown(line);
  if (!redirect) {
    run_handler(command->second, line);
  } else {
    OutputFile file(file_name, append);
    if (!file) return;
    const ErrorWatch errors;
    // Comparing positions shows whether the command wrote anything. After an error the file is
    // kept only if it did, or if the position can't be told, which ftell reports as a negative
    // number.
    const long start = std::ftell(file.stream());
    bool whole;
    {
      // The inner block ends the redirection before the file is measured and committed.
      const OutputRedirection redirection(file.stream());
      whole = run_handler(command->second, line);
    }
    // A command that was refused has no answer to put in the place of the old one.
    if (whole && (!errors.failed() || start < 0 || std::ftell(file.stream()) != start)) file.commit();
  }
}

/// A leading #N repeats the whole rest; then the pieces run one by one, each of which may be repeated itself.
void run_line(std::string_view text, bool whole) {
  // `whole` says that the text may still hold several pieces. `#3 a; b` repeats both pieces three
  // times, while in `a; #2 b; c` only b runs twice, because it was split off before its count was
  // read.
  text = trim_left(text);
  if (text.starts_with('#')) {
    // strtol needs a terminated string, which a view doesn't promise; the copy has to hold only
    // the count.
    const std::string start(text.substr(0, 40));
    char* end;
    const long times = std::strtol(start.c_str() + 1, &end, 10);
    if (end == start.c_str() + 1) return report_messagef("!bad repeat count: `%s'", start.c_str());
    // Each count takes a level of its own, so a long chain such as `#2 #2 #2` meets the depth
    // limit too. A count of 0 or below runs nothing.
    const NestingLevel level;
    for (long i = 0; level && i < times && !lines_must_stop(); ++i) {
      run_line(text.substr(std::size_t(end - start.c_str())), whole);
      pump_window_events();
    }
    return;
  }
  if (!whole) return run_piece(text);
  for (;;) {
    // Comments are cut later, in run_piece, so a `%` ends only its own piece and what follows the
    // next `;` still runs.
    const std::size_t end = find_unquoted(text, ';');
    run_line(text.substr(0, end), false);
    if (end == text.npos || lines_must_stop()) return;
    text.remove_prefix(end + 1);
  }
}

}  // namespace

void register_command(std::string_view names, CommandHandler handler, HarmlessTest harmless) {
  // The names are separated by commas and share one handler. A name registered again replaces the
  // earlier entry.
  for (const std::string& name : string_split(names, ",")) commands[name] = {handler, harmless};
}
bool is_command(std::string_view name) {
  return commands.contains(name);
}
std::vector<std::string> command_names() {
  const auto names = std::views::keys(commands);
  return {names.begin(), names.end()};
}

void execute_command(std::string_view line) {
  line = trim_left(trim_right(line));
  // Comments and the names of scripts are in any language, as are all further words.
  const bool command = !line.starts_with('%') && !line.starts_with('<');
  // For a comment or a script the tested part is empty, so the check below passes.
  const std::string_view first_word = line.substr(0, command ? line.find_first_of(" \t;") : 0);
  if (std::ranges::any_of(first_word, [](char c) { return c & 0x80; }))
    return report_message("!a command has only plain ASCII characters");
  const std::string kept(line);  // the command may change the text that it came from
  const NestingLevel level;
  if (level) run_line(kept, true);
}
void execute_commandf(const char* format, ...) {
  va_list arguments;
  va_start(arguments, format);
  const std::string line = text_vprintf(format, arguments);
  va_end(arguments);
  execute_command(line);
}
void execute_typed_line(std::string_view line) {
  // An interrupt left from an earlier line would make lines_must_stop end this one after its first
  // piece.
  clear_user_interrupt();
  forget_last_message();
  const OwnLines users(false);
  undo_pending = true;
  run_guarded("this line", [&] { lua_line_mode ? run_lua_line(line) : execute_command(line); });
}
void begin_undo_step_behind() {
  // Outside a running line there is no rest to mark, and the flag would wrongly reach the next
  // typed line.
  rest_of_line_is_step = depth > 0;
}
// Takes words that are already separate: quotes, `;`, `%`, `=` and redirections in them have no
// special meaning, and aliases aren't expanded.
void run_command(const CommandWords& words) {
  const auto command = commands.find(words.word(0));
  if (command == commands.end()) return complain_about_unknown(words);
  const NestingLevel level;
  if (!level) return;
  run_handler(command->second, words);
}

bool lines_must_stop() {
  return unwinding || scripts_to_stop || user_interrupt_requested();
}
void stop_script() {
  // Takes effect at the next lines_must_stop and lasts until the innermost RunningScript ends. Two
  // calls end two nested scripts.
  ++scripts_to_stop;
}

// The depth is raised even when the level is refused, because the destructor lowers it in either
// case. The 41st level is the first to be refused, and `unwinding` keeps the levels that fail
// after it from repeating the message.
NestingLevel::NestingLevel() : allowed_(++depth <= kDeepest) {
  if (allowed_ || unwinding) return;
  unwinding = true;
  report_messagef("!too deep: more than %d lines and scripts run each other", kDeepest);
}
NestingLevel::~NestingLevel() {
  // Only the end of the outermost level clears the stop requests; clearing them earlier would let
  // the outer loops go on.
  if (--depth == 0) unwinding = rest_of_line_is_step = false, scripts_to_stop = 0;
}

RunningScript::~RunningScript() {
  if (scripts_to_stop) --scripts_to_stop;
}
void run_script_lines(const Script& script) {
  const OwnLines own(script.own);
  const RunningScript running;
  // A script starts with command lines, whatever mode its caller was in.
  const Kept mode(lua_line_mode, false);
  std::string_view text = script.text;
  while (running && !text.empty() && !lines_must_stop()) {
    const std::size_t end = std::min(text.find('\n'), text.size());
    // The mode is asked again for each line, since the line before may have switched it.
    lua_line_mode ? run_lua_line(text.substr(0, end)) : execute_command(text.substr(0, end));
    text.remove_prefix(std::min(end + 1, text.size()));
  }
  // The script ended inside a Lua block, which has to be closed while the mode is still on.
  if (lua_line_mode) execute_command("lua end");
}
std::optional<Script> find_and_read_script(std::string_view name) {
  const std::string plain = unescape_command_word(name);
  const FileUse use = running_own_lines() ? FileUse::Own : FileUse::Text;
  std::string path;
  // The name as given goes before the one with the extension, and both go before the unescaped
  // forms; the first file found wins. A message comes only when all four have failed.
  for (const std::string& candidate :
       {std::string(name), add_extension(".vxc", name), plain, add_extension(".vxc", plain)})
    if (path.empty()) path = find_file_path(candidate, use);
  if (path.empty()) path = find_file_or_complain(name, use);
  if (path.empty()) return {};
  std::optional<std::string> content = read_whole_file(path);
  if (!content) return {};
  // Left in place, the mark would be part of the first word, and execute_command would refuse it
  // as not ASCII.
  if (content->starts_with("\xef\xbb\xbf")) content->erase(0, 3);  // a byte order mark
  // A zero byte marks the content as something other than text. The script counts as own if the
  // lines that call it do, or if the file is a shipped one.
  if (content->find('\0') == content->npos) return Script{std::move(*content), running_own_lines() || is_shipped(path)};
  report_messagef("!`%s' is not a command file", path.c_str());
  return {};
}
bool read_command_file(std::string_view name) {
  if (name.starts_with(':')) return run_internal_file(name.substr(1));
  const std::optional<Script> script = find_and_read_script(name);
  if (script) run_script_lines(*script);
  // Tells whether the script was found and read, not whether its lines succeeded or ran to the
  // end.
  return script.has_value();
}
bool read_own_script(std::string_view name) {
  const OwnLines own;
  return read_command_file(name);
}

void define_alias(const std::string& name, const std::string& text) {
  if (text.empty())
    aliases.erase(name);
  else
    aliases[name] = {StoredLine(text)};
}
bool is_users_alias(std::string_view name) {
  const Alias* alias = find_alias(name);
  return alias && !alias->text.strangers();
}
void run_hook_alias(std::string_view name, const std::string& arguments) {
  // An alias that came from a stranger never runs as a hook. The name is put in front so that the
  // line passes through the usual alias expansion with its arguments.
  if (is_users_alias(name)) execute_command(std::string(name) + " " + arguments);
}

// Makes one word of a text that holds characters with a meaning in a line: `a b` becomes `a#20b`.
// The `#` itself is escaped as `#23`, so that unescape_command_word can restore the text.
std::string escape_command_word(std::string_view text) {
  std::string out;
  for (char c : text)
    if (std::string_view(" %#;\"").find(c) != std::string_view::npos)
      out += text_printf("#%02x", (unsigned char)c);
    else
      out += c;
  return out;
}
std::string unescape_command_word(std::string_view text) {
  std::string out;
  for (std::size_t i = 0; i < text.size(); ++i) {
    // A `#` without two hexadecimal digits behind it is kept as it stands, so `a#2` and `a#zz`
    // come back unchanged.
    if (text[i] == '#' && i + 2 < text.size() && std::isxdigit((unsigned char)text[i + 1]) &&
        std::isxdigit((unsigned char)text[i + 2])) {
      out += char(std::strtol(std::string(text.substr(i + 1, 2)).c_str(), nullptr, 16));
      i += 2;
    } else {
      out += text[i];
    }
  }
  return out;
}

}  // namespace vortikal
