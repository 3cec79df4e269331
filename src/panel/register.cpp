#include "app/modules.h"
#include "panel/command_buttons.h"
#include "panel/main_panel.h"
#include "panel/panel_command.h"
#include "panel/panel_pages.h"
#include "panel/panel_window.h"

namespace vortikal {

void register_panel_modules() {
  register_panel_window();
  register_panel_commands();
  register_command_buttons();
  register_main_panel();
  register_panel_pages();
}

}  // namespace vortikal
