/*
 * Carries out the mouse's editing actions. `kTools` ties each action to the kinds of item it
 * accepts and to its handlers for press, motion and release, and `find_edit_tool` picks the entry.
 * A press notes the item or the starting values, motions work from these, and the release finishes
 * the edit. Clicks share `pressed`, while the length, spring and worm drags each keep a small
 * record of their own. `drop_dragged_items` ends a drag without the release handler, so nothing is
 * joined then.
 */
#include "panel/editing/edit_tools.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>

#include <GL/freeglut.h>

#include "app/shell/modes.h"
#include "app/shell/windows.h"
#include "construct/shaping/bead_edits.h"
#include "construct/shaping/cutting.h"
#include "core/link.h"
#include "core/numbers.h"
#include "core/output.h"
#include "core/program.h"
#include "core/time.h"
#include "dynamics/relax/collision.h"
#include "dynamics/relax/forces.h"
#include "dynamics/relax/safety.h"
#include "panel/editing/edit_joining.h"
#include "panel/editing/edit_loop.h"
#include "panel/editing/edit_mode.h"
#include "panel/editing/edit_movement.h"
#include "panel/editing/edit_settings.h"
#include "panel/editing/select_picking.h"
#include "render/camera/camera.h"

namespace vortikal {

Slot<double*(int, int)> worm_angles_at_bead;
Slot<void()> rebuild_worms;
PivotChoice pivot_choice;

namespace {

HoverItem pressed;

void remember_press(int, int) {
  pressed = hover_item;
}
/// Off the item the click is called off.
void track_pressed_item(int x, int y) {
  find_hover_item(x, y);
  // Forgetting the item makes the comparison at the release fail. Coming back to it before the
  // release makes the click count again.
  if (!(hover_item == pressed)) forget_hover_item();
}

// Clicks.

void delete_item(int, int) {
  if (!(hover_item == pressed)) return;
  if (pressed.kind == kCylinderItem) {
    cut_at_bead(pressed.index);
  } else if (delete_bead_default(pressed.index)) {
    knot_changed();
  } else {
    // The first reason that holds is the one reported. With dbmin = 3 a component of 3 beads is
    // already too small to lose one; the 1 keeps the last bead even if dbmin is 0.
    const bool too_few = link.component[component_of_bead(pressed.index)].beads() <= std::max(par.dbmin, 1);
    const std::string why = too_few                       ? text_printf("a component keeps dbmin = %d beads", par.dbmin)
                            : bead_is_held(pressed.index) ? "a tangle holder has it"
                            : is_safe()                   ? "a strand is in the way"
                                                          : "strands are nearer than `close'";
    report_messagef("bead %d can't be deleted: %s", pressed.index, why.c_str());
  }
}

void split_item(int, int) {
  if (hover_item == pressed) split_cylinder(pressed.index, 1);
}

void add_loop_here(int, int) {
  // Takes the item of the press, wherever the button is released, so this tool needs no motion
  // handler.
  add_loop(pressed);
}

void flex_release(int, int) {
  // The bead under the mouse at the release counts, not that of the press; the motion handler
  // keeps `hover_item` current until then.
  if (hover_item.kind == kBeadItem && can_flex_bead(hover_item.index)) flex_at_bead(hover_item.index);
}

// Moving.

void move_drag_button(int x, int y) {
  edit_press(x, y);
  find_join_candidate();
}
void move_drag_motion(int x, int y) {
  edit_drag_motion(x, y);
  find_join_candidate();
}
void move_drag_release(int, int) {
  edit_release();
  // Comes after the item is let go, and uses the candidate that the last press or motion found.
  join_candidate_ends();
}

// Changing a cylinder's length.

struct {
  int x = 0;
  Vector3 middle, half;
} length_drag;

void length_drag_button(int x, int) {
  // Set before the test for a bead, because the motion handler looks at this kind to ignore such a
  // drag.
  pressed = hover_item;
  if (pressed.kind == kBeadItem)
    return output_text("\n\n *** Not implemented for beads yet, try clicking on a cylinder.\n\n");
  // `half` leads from the cylinder's first end to its middle. Both stay as they were at the press,
  // so each motion starts from the original length and rounding doesn't add up.
  length_drag = {x, pressed.place(), pressed.place() - link.position[pressed.index]};
  output_text("\n\n *** Move mouse to the left to decrease length, to the right to increase length.\n\n");
  glutSetCursor(GLUT_CURSOR_LEFT_RIGHT);
}
void length_drag_motion(int x, int) {
  if (pressed.kind != kCylinderItem) return;
  edit_checkpoint();
  // 200 pixels to the right double the length, 200 to the left halve it. The factor is always
  // positive, so the ends can't change sides.
  const Vector3 half = std::exp2((x - length_drag.x) / 200.0) * length_drag.half;
  link.position[pressed.index] = length_drag.middle - half;
  link.position[link.next[pressed.index]] = length_drag.middle + half;
  knot_moved();
}

// Pulling a bead while the link relaxes. The spring's end moves in the plane through the bead that lies parallel to the
// screen.

struct {
  Vector3 window;  ///< the spring's end in the view window
  int depth = 0;
} pull;

Vector3& spring_end() {
  // The end of the spring is stored in the same array as the beads, at the index `bead_capacity`.
  return link.position[link.bead_capacity];
}
void aim_spring(int x, int y) {
  // Turns GLUT's y, counted from the top, into the window's, counted from the bottom. The depth in
  // `window.z` is left alone.
  pull.window.x = x, pull.window.y = windows[kViewWindow].height - y;
  // While the end drifts, the mouse's place is only noted and doesn't move it.
  if (pull.depth == 0) spring_end() = view_unproject(pull.window);
}

void spring_drag_button(int x, int y) {
  mouse_spring.bead = hover_item.index;
  spring_end() = hover_item.place();
  // Must come before `aim_spring`, which replaces x and y but needs the bead's depth from here.
  pull.window = view_project(spring_end());
  // The depth direction outlasts a drag; calling this again works out the drift for the place of
  // the new press.
  set_pull_depth(pull.depth, x, y);
  aim_spring(x, y);
  find_join_candidate();
}
void spring_drag_motion(int x, int y) {
  aim_spring(x, y);
  find_join_candidate();
}
void spring_drag_release(int, int) {
  mouse_spring.bead = -1;
  join_candidate_ends();
}

// Turning a worm.

struct {
  int x = 0;
  double angle = 0, time = 0;
} pivot;

void pivot_drag_button(int x, int) {
  pressed = hover_item;
  const double* angles = worm_angles_at_bead(pressed.index, 0);
  if (!angles) return;
  pivot_choice.to_end = input_modifiers() & GLUT_ACTIVE_SHIFT;
  pivot = {x, angles[pivot_choice.angle], elapsed_seconds()};
}
void pivot_drag_motion(int x, int) {
  // 108 pixels turn by one radian, and the result is wrapped into one full turn: 0.2 moved 54
  // pixels to the left gives -0.3, stored as about 5.98.
  const double angle = fmod_floor(pivot.angle + (x - pivot.x) / 108.0, 2 * kPi);
  // The segments end where the slot returns null. With `to_end` all of them get the same angle,
  // not the same change.
  for (int i = 0; double* angles = worm_angles_at_bead(pressed.index, i); ++i) {
    angles[pivot_choice.angle] = angle;
    if (!pivot_choice.to_end) break;
  }
}
/// A short click chooses the next angle.
void pivot_drag_release(int x, int) {
  if (!worm_angles_at_bead(pressed.index, 0)) return;
  if (elapsed_seconds() - pivot.time < 0.2 && std::abs(x - pivot.x) <= 9)
    pivot_choice.angle = (pivot_choice.angle + 1) % 3;
  else
    rebuild_worms();
}

constexpr int kStrand = kBeadItem | kCylinderItem;
// Handlers left out are null. Length accepts beads too, so that a press on one can explain itself.
// The three pulling actions share their handlers and differ only by the depth set through
// `set_pull_depth`.
const EditTool kTools[] = {{kMoveAction, kStrand, move_drag_button, move_drag_motion, move_drag_release},
                           {kDeleteAction, kStrand, remember_press, track_pressed_item, delete_item},
                           {kSplitAction, kCylinderItem, remember_press, track_pressed_item, split_item},
                           {kLoopAction, kStrand, remember_press, nullptr, add_loop_here},
                           {kLengthAction, kStrand, length_drag_button, length_drag_motion},
                           {kFlexAction, kBeadItem, nullptr, find_hover_item, flex_release},
                           {kPivotAction, kBeadItem, pivot_drag_button, pivot_drag_motion, pivot_drag_release},
                           {kPullAwayAction, kBeadItem, spring_drag_button, spring_drag_motion, spring_drag_release},
                           {kPullTowardsAction, kBeadItem, spring_drag_button, spring_drag_motion, spring_drag_release},
                           {kPullAction, kBeadItem, spring_drag_button, spring_drag_motion, spring_drag_release}};

}  // namespace

const EditTool* find_edit_tool(int action, int item_kind) {
  for (const EditTool& tool : kTools)
    if (tool.action == action) return tool.items & item_kind ? &tool : nullptr;
  return nullptr;
}

void set_pull_depth(int direction, int x, int y) {
  pull.depth = direction;
  mouse_spring.drift = direction ? direction * direction_to_viewer(x, y) : kOrigin;
}

void drop_dragged_items() {
  edit_release();
  pressed = {};
  join_candidate = {};
  mouse_spring.bead = -1;
}

void register_edit_tools() {
  // After a drift the window place is taken anew, so that the mouse goes on at the depth reached
  // and not at that of the press.
  mouse_spring_drifted = [] { pull.window = view_project(spring_end()); };
}

}  // namespace vortikal
