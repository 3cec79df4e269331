#pragma once

#include "core/hooks.h"

namespace vortikal {

/// What one action does between the press of the left button on an item and its release. The place is that of GLUT's
/// events.
struct EditTool {
  int action;  ///< of EditAction
  int items;   ///< kinds of HoverItem that it works on
  void (*press)(int x, int y) = nullptr;
  void (*motion)(int x, int y) = nullptr;
  void (*release)(int x, int y) = nullptr;
};
/// Null when the action does nothing with such an item.
const EditTool* find_edit_tool(int action, int item_kind);

/// The end of the spring that pulls a bead moves by itself: +1 towards the viewer, -1 away, 0 it follows the mouse.
void set_pull_depth(int direction, int x, int y);
/// Lets go of whatever is being dragged.
void drop_dragged_items();

// Worms join here.

/// The angles theta, phi and tau (radians) of the segment so many steps behind the one at a bead; null: there is none.
extern Slot<double*(int bead, int steps)> worm_angles_at_bead;
/// Builds all worms anew in the link.
extern Slot<void()> rebuild_worms;
/// The angle that `kPivotAction` turns now: 0 theta, 1 phi, 2 tau; and whether the segments behind turn too.
struct PivotChoice {
  int angle = 0;
  bool to_end = false;
};
extern PivotChoice pivot_choice;

void register_edit_tools();

}  // namespace vortikal
