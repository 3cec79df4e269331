/*
 * Drags the bead or cylinder under the mouse and takes neighbours or the whole component along. A
 * press stores the item and its place in `grab`, each motion aims at a point reckoned from that
 * press, and the release empties the item, whose kind 0 means that nothing is held. A displacement
 * passes through the constraints before beads move, and the map and the link are updated after it.
 */
#include "panel/editing/edit_movement.h"

#include <algorithm>
#include <string>
#include <utility>
#include <vector>

#include "core/link.h"
#include "core/output.h"
#include "dynamics/watch/proximity_map.h"
#include "panel/editing/edit_mode.h"
#include "panel/editing/edit_settings.h"
#include "panel/editing/select_picking.h"
#include "render/camera/camera.h"

namespace vortikal {

namespace {

struct {
  HoverItem item;
  Vector3 from;    ///< its place at the press
  Vector3 window;  ///< the same in the view window
  int x = 0, y = 0;
} grab;

/// The part of a displacement that the constraint allows.
Vector3 apply_movement_constraint(Vector3 v) {
  for (int axis = 0; axis < 3; ++axis)
    if (movement_is_blocked(axis)) v[axis] = 0;
  return v;
}

/// Moves the ends of a cylinder, or a bead that is both, and this many neighbours on each side, each by `factor` times
/// what the one before it moved. No bead moves twice.
void move_region(int back, int forth, Vector3 delta, int neighbours, double factor) {
  // `left` counts the beads not yet moved, so the two walks can't overlap in a ring: with 4 beads
  // and a start at 0 they move 0, then 3 and 1, then 2, and stop.
  const ComponentRecord& c = link.component[component_of_bead(back)];
  int left = c.beads();
  auto move = [&](int bead) {
    if (bead >= 0 && left > 0) link.position[bead] += delta, --left;
  };
  auto step = [&](int bead, int end, const std::vector<int>& to) {
    // Past the end of an open component a walk becomes -1, which `move` skips, while the other
    // walk goes on.
    return bead < 0 || (!c.closed && bead == end) ? -1 : to[bead];
  };
  for (int i = 0; i <= neighbours && left > 0 && (back >= 0 || forth >= 0); ++i) {
    move(back);
    if (forth != back) move(forth);
    back = step(back, c.first, link.prev);
    forth = step(forth, c.last, link.next);
    delta *= factor;
  }
}

}  // namespace

void edit_press(int x, int y) {
  if (!hover_item.is_strand()) return;
  grab = {hover_item, hover_item.place(), view_project(hover_item.place()), x, y};
}
void edit_release() {
  grab.item = {};
}
const Vector3* edit_grab_point() {
  return grab.item.kind ? &grab.from : nullptr;
}

void edit_drag_motion(int x, int y) {
  if (!grab.item.kind) return;
  const Vector3 place = grab.item.place();
  // GLUT counts y downwards and the window upwards, hence the swapped difference. The depth stays
  // that of the press.
  const Vector3 mouse = view_unproject(grab.window + Vector3{double(x - grab.x), double(grab.y - y), 0});
  Vector3 delta = apply_movement_constraint(mouse - place);
  // Brings the target back to the old distance from the origin: from (3, 0, 0) towards (3, 4, 0)
  // the bead gets to (1.8, 2.4, 0). A target at the origin has no direction to scale.
  if (edit_settings.constraint & kFixedRadius && !vec_is_zero(place + delta))
    delta = vec_length(place) * vec_unit(place + delta) - place;
  if (delta == kOrigin) return;

  edit_checkpoint();
  const int first = grab.item.index, second = grab.item.kind == kCylinderItem ? link.next[first] : first;
  // Factor 1 and as many neighbours as the link has beads shift the component rigidly; `left` ends
  // the walk.
  if (edit_settings.moves == 1)
    move_region(first, second, delta, link.bead_count, 1);
  else
    move_region(first, second, delta, std::max(par.roisize, 0), par.roidecay);
  map_update();
  knot_moved();
}

bool movement_is_blocked(int axis) {
  constexpr int kBlocking[] = {kFixedX | kFixedXY | kFixedZX, kFixedY | kFixedXY | kFixedYZ,
                               kFixedZ | kFixedYZ | kFixedZX};
  return edit_settings.constraint & kBlocking[axis];
}

void show_movement_constraints() {
  static bool first = true;
  if (std::exchange(first, false)) return;
  if (edit_settings.constraint == kFreeMovement) return output_text("\nmovement constraints off\n");
  std::string text = "\nmovement constraints on, no movement in: ";
  constexpr const char* kAxes[] = {"x direction  ", "y direction  ", "z direction  "};
  for (int axis = 0; axis < 3; ++axis)
    if (movement_is_blocked(axis)) text += kAxes[axis];
  if (edit_settings.constraint & kFixedRadius) text += "r direction (radius)  ";
  output_text(text + "\n");
}

}  // namespace vortikal
