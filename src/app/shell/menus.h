#pragma once

#include <string>

#include "core/hooks.h"

namespace vortikal {

/// Draws the control panel into the view, over the frame of every mode and below the menu.
extern Slot<void()> draw_panel_overlay;

// The pop-up menu: the right button opens it, in the view when it is clicked and not dragged. It is drawn into the
// window's own picture, since GLUT's menus stay black without a graphics card.

/// Adds a line to the menu "Colour scheme"; at most 20.
void add_colour_scheme_menu_entry(const std::string& label, const std::string& command);

// For the windows. Places are those of GLUT's events.

void open_menu(int window, int x, int y);
void draw_menu(int window);  ///< over the finished picture of the current window
/// These are true when the event was for the menu.
bool menu_takes_mouse(int window, int button, int state, int x, int y);
bool menu_takes_motion(int window, int x, int y);
bool menu_takes_escape();

}  // namespace vortikal
