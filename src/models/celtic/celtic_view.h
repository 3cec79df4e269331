#pragma once

namespace vortikal {

// The view window as a drawing board for Celtic knots: the mouse marks what is under it, and a click sets or removes
// a breakline there.

/// While the window shows the grid: traces the knot of a new one, and zooms out when the window is too small for it.
void celtic_show_new_grid();
/// Does what a click on this point of the grid does.
void celtic_click_at(double x, double y);

/// What the page of the control panel does when it is shown and left.
void celtic_enter();
void celtic_leave();

void register_celtic_view();

}  // namespace vortikal
