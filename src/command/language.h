#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "command/command.h"
#include "core/hooks.h"

namespace vortikal {

// Where the command language calls other modules.

extern bool lua_line_mode;  ///< typed lines, or those of the script, are Lua
extern Slot<void(std::string_view)> run_lua_line;
extern Slot<void(const CommandWords&)> after_command;        ///< without a word for an assignment
extern Slot<void()> update_sliders;                          ///< the control panel reads its values again
extern Slot<std::string()> last_button_label;                ///< shown beside an unknown command
extern Slot<bool(std::string_view)> run_internal_file;       ///< ":NAME"; false after a message
extern Slot<void(const CommandWords&)> read_parameter_file;  ///< `read FILE V1 V2 ...`
extern Slot<bool(const CommandWords&)> delete_beads;         ///< bead forms of `delete`; false for an unknown one

/// What stands for a script while its lines run, one level deeper.
class RunningScript {
 public:
  ~RunningScript();
  explicit operator bool() const { return bool(level_); }

 private:
  NestingLevel level_;
};
struct Script {
  std::string text;
  bool own;  ///< the program's, whoever named it: it runs as `OwnLines`
};
void run_script_lines(const Script& script);
/// A command file, with or without its ".vxc"; nothing after a message.
std::optional<Script> find_and_read_script(std::string_view name);
/// Ends the script that is running, after a message of the caller's own.
void stop_script();
/// What the present line still changes behind this command is a step of its own for `undo`.
void begin_undo_step_behind();
/// Stops every line, script and repeat that is still running.
bool lines_must_stop();
/// The alias was made by a line that may do more than a stranger's.
bool is_users_alias(std::string_view name);
/// Defines a user alias; an empty text forgets it.
void define_alias(const std::string& name, const std::string& text);
/// A blank, '%', '#' and ';' become '#' and two hexadecimal digits, so that a path is one word. Readers of scripts undo
/// it.
std::string escape_command_word(std::string_view text);
std::string unescape_command_word(std::string_view text);

void register_core_commands();
void register_language_commands();

}  // namespace vortikal
