/*
 * Speaks text by handing it to an external speech program, and offers the command `say` as the
 * user's way to it. The command either changes the settings kept in `speech` or, while speech is
 * on, passes its words to say_text. Other code may call say_text directly: it follows the chosen
 * voice and the background setting but speaks even when the command is switched off.
 * register_say_commands must run before the command and its reset hook take effect.
 */
#include "bridge/sound/speech.h"

#include <algorithm>
#include <vector>

#include "command/command.h"
#include "command/options.h"
#include "command/reset.h"
#include "core/files.h"
#include "core/output.h"
#include "core/parameters.h"
#include "platform/process.h"

namespace vortikal {

namespace {

struct SpeechState {
  bool on = false;
  bool background = false;  // doesn't wait for the end of the speech
  std::string voice;        // empty: the program's own
} speech;

void say_command(const CommandWords& line) {
  static constexpr OptionWord<> kOptions[] = {
      {"-on", [](const CommandWords&) { speech.on = true; }},
      {"-off", [](const CommandWords&) { speech.on = false; }},
      {"-voice", [](const CommandWords& words) { speech.voice = words.word(2); }},
      {"-bg", [](const CommandWords&) { speech.background = true; }}};
  if (line.word(1).starts_with('-')) {
    run_option(kOptions, line);
    return;
  }
  // An option has returned by now, so a text typed after `say` can't begin with a dash.
  if (!speech.on || line.count() == 0) return;
  std::string text = line.text_from(1);
  // These characters stand for spaces: `good_day` is spoken as "good day".
  std::replace_if(
      text.begin(), text.end(), [](char c) { return c == '_' || c == '`'; }, ' ');
  say_text(text);
}

// The chosen voice outlives a reset. Nothing else clears `background`, since `-bg` has no opposite
// option.
void say_reset_hook() {
  speech.on = speech.background = false;
}

}  // namespace

// The order of the names is the order of preference. When none is found the result is still a
// name, so callers never get an empty program.
std::string speech_program() {
  for (const char* name : {"say", "espeak-ng", "espeak"})
    if (!find_file_path(name, FileUse::Execute).empty()) return name;
  return "say";
}

void say_text(const std::string& text) {
  std::vector<std::string> arguments{speech_program()};
  if (!speech.voice.empty()) arguments.insert(arguments.end(), {"-v", speech.voice});
  arguments.push_back(text.starts_with('-') ? " " + text : text);  // a text is never an option
  if (par.verbose >= 2 && !speech.on) {
    std::string echo;
    for (const std::string& argument : arguments) echo += (echo.empty() ? "" : " ") + argument;
    output_text(echo + "\n");
  }
  if (speech.background)
    start_program(arguments);
  else
    run_program(arguments);
}

void register_say_commands() {
  register_command("say", say_command);
  add_reset_hook(ResetStep::Others, say_reset_hook);
}

}  // namespace vortikal
