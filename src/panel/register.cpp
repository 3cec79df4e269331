/*
 * Connects the parts of the control panel to the program by calling the register function of each,
 * from the window and its commands through the pages and editing to the selection. A new part
 * takes effect only once its call is added here.
 */
#include "app/modules.h"
#include "panel/catalogue_panel.h"
#include "panel/command_buttons.h"
#include "panel/edit_keys.h"
#include "panel/edit_mode.h"
#include "panel/edit_page.h"
#include "panel/edit_settings.h"
#include "panel/edit_tools.h"
#include "panel/main_panel.h"
#include "panel/panel_command.h"
#include "panel/panel_pages.h"
#include "panel/panel_window.h"
#include "panel/select_command.h"
#include "panel/select_overlay.h"

namespace vortikal {

void register_panel_modules() {
  register_panel_window();
  register_panel_commands();
  register_command_buttons();
  register_main_panel();
  register_panel_pages();
  register_catalogue_panel();
  register_edit_settings();
  register_edit_mode();
  register_edit_tools();
  register_edit_keys();
  register_edit_page();
  register_select_commands();
  register_selection_overlay();
}

}  // namespace vortikal
