#pragma once

#include <cstdint>
#include <initializer_list>
#include <string>
#include <string_view>
#include <vector>

#include "core/vector.h"

namespace vortikal {

/// What a word of a command line can be read as. Bits 0 and 1 mean "a number".
enum ValueKind { kNothing = 0, kReal = 1, kInteger = 2, kWord = 4, kBadRandom = 8 };
inline constexpr int kNumeric = 3;

struct Value {
  int integer = 0;  ///< of a real number, the truncated one
  double real = 0;
  ValueKind kind = kNothing;
};
/// 12, 1e-5, 2/5, pi, on, \ri[1/6] ...
Value parse_value(std::string_view word);

/// The words of one command line. Word 0 is the command, word(1) the first argument. What isn't there reads as "", 0,
/// 0.0 and kNothing, so handlers need not count before they look. A word that begins with a letter is a number only
/// when it is `pi`; on, yes and their like are words that read as 1 and 0. Any other word that is read as a number ends
/// the handler with a message, so a handler reads its numbers before it changes anything.
class CommandWords {
 public:
  CommandWords() = default;
  CommandWords(std::initializer_list<std::string> words);
  /// Bit n of `quoted`: word n stood in double quotes.
  explicit CommandWords(std::vector<std::string> words, std::uint64_t quoted = 0);
  int count() const { return int(words_.size()) - 1; }  ///< number of arguments
  const std::string& word(int n) const;
  int integer(int n) const { return number(n).integer; }
  double real(int n) const { return number(n).real; }
  Vector3 vector(int n) const { return {real(n), real(n + 1), real(n + 2)}; }  ///< of three arguments from n on
  ValueKind kind(int n) const { return value(n).kind; }
  bool numeric(int n) const { return kind(n) & kNumeric; }
  bool quoted(int n) const { return quoted_ >> n & 1; }
  /// All of these arguments exist and are numbers.
  bool numeric(int first, int last) const;
  /// The line without its first n words, so that word(n) becomes word(0).
  CommandWords behind(int n) const;
  /// The arguments from n on with blanks between them.
  std::string text_from(int n) const;
  /// The line that the arguments from n on stand for: one is a whole line, of several the quoted ones stay quoted.
  std::string line_from(int n) const;

 private:
  const Value& value(int n) const;
  const Value& number(int n) const;
  std::vector<std::string> words_;
  std::vector<Value> values_;
  std::uint64_t quoted_ = 0;
};

using CommandHandler = void (*)(const CommandWords& line);

/// Tells whether a line of a command may come from a stranger: from a knot file, another program, the current folder.
using HarmlessTest = bool (*)(const CommandWords& line);
/// Every line of the command is harmless: it has no option word that sets something for later lines.
inline constexpr HarmlessTest kHarmless = [](const CommandWords&) { return true; };

/// Enters every name of a comma-separated list, the full name first. A later registration of a name replaces the
/// earlier. Without a test, no line of the command is harmless.
void register_command(std::string_view names, CommandHandler handler, HarmlessTest harmless = nullptr);
bool is_command(std::string_view name);
std::vector<std::string> command_names();

/// Runs a line of the command language, with all it may hold: repeats, `;`, comments, assignments, aliases,
/// redirection.
void execute_command(std::string_view line);
void execute_commandf(const char* format, ...) __attribute__((format(printf, 1, 2)));
/// Runs a line that the user typed: an edit before it can be undone, and in Lua line mode it goes to Lua.
void execute_typed_line(std::string_view line);
/// Runs one command from words that are taken as they are. For everything that comes from outside, like file names.
void run_command(const CommandWords& words);
/// Runs the lines of a script: "NAME", ":NAME" an internal file, "&NAME" in the preferences folder. False when it can't
/// be read.
bool read_command_file(std::string_view name);
/// Runs a script that the program opens by itself. Neither it nor the scripts that it names, at once or in lines that
/// it stores, come from the current folder.
bool read_own_script(std::string_view name);

/// How deep lines, aliases, scripts and internal files may run each other. False after a message; the lines of one
/// level then don't run.
class NestingLevel {
 public:
  NestingLevel();
  ~NestingLevel();
  explicit operator bool() const { return allowed_; }

 private:
  bool allowed_;
};

/// The switch words of many commands. Without an argument it prints the state; "toggle", "on", "off" or a number change
/// it. False for another word, which changes and prints nothing.
bool set_bool_switch(bool& flag, const CommandWords& line, int argument, std::string_view name);
bool set_int_switch(int& flag, const CommandWords& line, int argument, std::string_view name);

/// A user's alias, such as `~clickOnColour`, that the program runs at an event when it is defined.
void run_hook_alias(std::string_view name, const std::string& arguments);

}  // namespace vortikal
