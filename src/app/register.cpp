/*
 * Sets up the shell's commands and its watch for changes by calling one registration function
 * after another, in a fixed order.
 */
#include "app/changes.h"
#include "app/help.h"
#include "app/modes.h"
#include "app/modules.h"
#include "app/preferences.h"
#include "app/timers.h"
#include "app/view_window.h"
#include "app/windows.h"

namespace vortikal {

void register_shell_commands() {
  register_program_commands();
  register_timer_commands();
  register_change_watch();
  register_key_commands();
  register_layout_command();
  register_help_command();
  register_preference_commands();
}

}  // namespace vortikal
