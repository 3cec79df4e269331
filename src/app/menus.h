#pragma once

#include <string>

namespace vortikal {

/// The pop-up menus, on the right button of the Command Window, and of the view window while Ctrl is held.
void init_menus();
/// Adds a line to the menu "Colour scheme"; at most 20.
void add_colour_scheme_menu_entry(const std::string& label, const std::string& command);

}  // namespace vortikal
