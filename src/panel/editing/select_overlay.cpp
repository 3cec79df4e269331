/*
 * Shows in the view what the current action would do to the item under the mouse. On each frame
 * draw_selection_overlay saves the GL state, marks components, and lets the table kHoverDrawers
 * choose the function that fits the action. Those functions read the shared hover_item,
 * join_candidate and mouse_spring, draw their marks at once, but put their text into queues. The
 * text is therefore written near the end, after the drawers have run and before the GL state is
 * restored.
 */
#include "panel/editing/select_overlay.h"

#include <algorithm>
#include <cmath>
#include <string>
#include <utility>

#include <GL/gl.h>

#include "app/shell/display.h"
#include "construct/shaping/bead_edits.h"
#include "core/link.h"
#include "core/numbers.h"
#include "core/output.h"
#include "dynamics/relax/forces.h"
#include "panel/editing/edit_joining.h"
#include "panel/editing/edit_loop.h"
#include "panel/editing/edit_mode.h"
#include "panel/editing/edit_movement.h"
#include "panel/editing/edit_settings.h"
#include "panel/editing/edit_tools.h"
#include "panel/editing/select_command.h"
#include "panel/editing/select_highlight.h"
#include "panel/editing/select_marks.h"
#include "panel/editing/select_picking.h"
#include "panel/toolkit/panel_window.h"
#include "render/camera/camera.h"

namespace vortikal {

namespace {

constexpr Tint kHovered{1, 0.8, 0.5}, kHoveredCylinder{0, 1, 1}, kHeld{1, 0, 0}, kTarget{1, 1, 0}, kJoining{0, 1, 0},
    kWhite{1, 1, 1}, kOrange{1, 0.6, 0};

// What each action shows about the item under the mouse.

void help(const char* button_up, const char* button_down) {
  // One of the two texts is queued, depending on whether a mouse button is held at this moment.
  add_help_line(mouse_button_down() ? button_down : button_up);
}

void draw_join_hint() {
  // A relaxing link moves while the mouse rests.
  if (edit_grab_point() || mouse_spring.bead.number() >= 0) find_join_candidate();
  // A candidate found earlier may name beads that have gone since, so both are checked before they
  // index the positions.
  if (!join_candidate || !valid_bead(join_candidate.a) || !valid_bead(join_candidate.b)) return;
  add_help_line("Release mouse to join beads.");
  const Vector3 &a = link.position[join_candidate.a], &b = link.position[join_candidate.b];
  for (const int end : {join_candidate.a, join_candidate.b})
    draw_mark(end, link.position[end], 2.4 * std::max(par.cradius, par.bradius), kJoining);
  draw_marked_line(a, b);
}

void draw_cylinder_length_line() {
  // Callers pass through here whatever the item is, so a bead has to be turned away before its
  // index is read as a cylinder.
  if (hover_item.kind != kCylinderItem || !(edit_settings.show & kShowLength)) return;
  const int bead = hover_item.index;
  add_info_line(text_printf("length = %.3f", vec_dist(link.position[bead], link.position[link.next[bead]])));
}

double degrees_between(const Vector3& a, const Vector3& b) {
  // Rounding can bring the product of two unit vectors slightly above 1 or below -1, where acos
  // gives NaN.
  return std::acos(std::clamp(vec_dot(a, b), -1.0, 1.0)) / kDegree;
}
void draw_bead_angles() {
  const int bead = hover_item.index;
  // An angle needs a neighbour on both sides.
  if (hover_item.kind != kBeadItem || bead_is_open_end(bead)) return;
  const Vector3& at = link.position[bead];
  const Vector3 back = vec_unit(link.position[link.prev[bead]] - at),
                on = vec_unit(link.position[link.next[bead]] - at);
  // outside_tube with size 0 gives 1.4 times the drawn radius. For a radius of 1 the arc reaches
  // 1.05, just out of the tube; for 0.5 it would be 0.525, and the minimum of 1 applies.
  const double radius = std::max(1.0, 0.75 * outside_tube(bead, 0));
  if (edit_settings.show & kShowEdgeAngle) {
    // Measured between the directions to the two neighbours: 180 degrees on a straight strand.
    add_info_line(text_printf("edge angle = %.3f deg", degrees_between(back, on)));
    use_tint(kHeld);
    draw_angle_arc(at, back, on, radius);
  }
  if (edit_settings.show & kShowTurningAngle) {
    // With the backward direction reversed this is the bend from the way the strand arrives: 0 on
    // a straight strand. It and the edge angle add up to 180, so an edge angle of 120 goes with a
    // turning angle of 60.
    add_info_line(text_printf("turning angle = %.3f deg", degrees_between(-back, on)));
    use_tint(kJoining);
    draw_angle_arc(at, -back, on, radius);
  }
}

/// Where the constraint lets the item go.
void draw_axis_cross(const Vector3& at) {
  if (edit_settings.constraint == kFreeMovement) return;
  constexpr double kArm = 1.5;
  glColor3d(1, 0.6, 0.2);
  const Vector3 axes[] = {kAxisX, kAxisY, kAxisZ};
  // A blocked axis gets no line, so the lines that are left are the directions in which the item
  // can go.
  for (int axis = 0; axis < 3; ++axis)
    if (!movement_is_blocked(axis)) draw_marked_line(at - kArm * axes[axis], at + kArm * axes[axis]);
}

void draw_position(const Vector3& at) {
  if (!(edit_settings.show & kShowPosition)) return;
  add_info_line(
      text_printf("%d: x = %.3f, y = %.3f, z = %.3f, r = %.3f", hover_item.index, at.x, at.y, at.z, vec_length(at)));
  add_info_line(text_printf("component #%d", hover_item.component()));
  // The displacement needs the place where the item was grabbed, so without a grab the lines end
  // here.
  if (!edit_grab_point()) return;
  const Vector3 d = at - *edit_grab_point();
  add_info_line(text_printf("dx = %.3f,  dy = %.3f, dz = %.3f, dr = %.3f", d.x, d.y, d.z, vec_length(d)));
}

// Serves both moving and changing lengths. The position, the join hint and the length are shown
// for both.
void draw_hover_move() {
  const bool cylinder = hover_item.kind == kCylinderItem;
  const Vector3 at = hover_item.place();
  if (cylinder)
    draw_cylinder_mark(hover_item.index, cylinder_mark_size(), kHoveredCylinder);
  else
    draw_mark(hover_item.index, at, bead_mark_size(), kHovered);
  draw_position(at);
  draw_join_hint();
  draw_cylinder_length_line();
  // Angles and the axis cross belong to moving. When lengths are changed, a bead is marked but
  // gets no help text, since that help speaks of cylinders.
  if (edit_action() == kMoveAction) {
    draw_bead_angles();
    draw_axis_cross(at);
    help("Click to move", "Move to new position (may change knot type)");
  } else if (cylinder) {
    help("Click to change cylinder length", "Mouse left to reduce length, mouse right to increase");
  }
}

/// A red cross that faces the viewer.
void draw_deletion_cross(const Vector3& at) {
  const double length = outside_tube(hover_item.index, 3 * std::max(par.bradius, par.cradius)), width = 0.05 * length;
  const auto [right, up, towards] = get_view_axes();
  // The diagonals of the screen, divided by the square root of 2 to have length 1. The centre is
  // shifted towards the viewer by 0.2 or more, beyond the tube's radius, or the tube would hide
  // the cross.
  const Vector3 a = (right + up) / std::sqrt(2), b = (up - right) / std::sqrt(2),
                centre = at + outside_tube(hover_item.index, 0.2) * towards;
  use_tint(kHeld);
  glBegin(GL_QUADS);
  // The second bar takes -a as its across direction, not a. Both quads then wind the same way
  // round, and culling treats them alike.
  for (const auto& [along, across] : {std::pair{a, b}, {b, -a}}) {
    gl_vertex(centre - length * along - width * across), gl_vertex(centre + length * along - width * across);
    gl_vertex(centre + length * along + width * across), gl_vertex(centre - length * along + width * across);
  }
  glEnd();
}
void draw_hover_delete() {
  if (hover_item.kind == kCylinderItem) {
    draw_cylinder_mark(hover_item.index, 2 * par.cradius, kOrange);
    help("Click to cut string", "Release button to cut string");
  } else {
    draw_mark(hover_item.index, hover_item.place(), 2 * par.bradius, kOrange);
    help("Click to delete bead", "Release button to delete bead");
  }
  // Drawn for beads and cylinders alike; for a cylinder the place is its middle.
  draw_deletion_cross(hover_item.place());
}

void draw_hover_split() {
  if (hover_item.kind != kCylinderItem) return;
  add_help_line("Click to split cylinder");
  draw_cylinder_mark(hover_item.index, cylinder_mark_size(), kTarget);
  draw_mark(hover_item.index, hover_item.place(), cylinder_mark_size(), kTarget);
  draw_cylinder_length_line();
}

void draw_hover_loop() {
  const LoopFrame loop = compute_loop_frame(hover_item);
  constexpr Tint kGreen{0.2, 1, 0.2};
  // The last round asks for bead(loop.beads), one beyond the last marked bead, so the frame must
  // give a place for that index too.
  for (int i = 0; i < loop.beads; ++i) {
    // These beads aren't in the link yet and have no tube to stand out from, hence draw_shape and
    // not draw_mark.
    draw_shape(loop.bead(i), par.bradius * select_scale, kGreen, draw_wire_icosahedron);
    draw_marked_line(loop.bead(i), loop.bead(i + 1));
    draw_marked_line(loop.bead(i), loop.centre);
  }
  add_help_line("Click to add loop.");
}

void draw_hover_flex() {
  const int bead = hover_item.index;
  if (hover_item.kind != kBeadItem || !can_flex_bead(bead)) return;
  const Vector3 &at = link.position[bead], &prev = link.position[link.prev[bead]],
                &next = link.position[link.next[bead]];
  // The bead is mirrored through the midpoint of its neighbours. With neighbours at (0,0,0) and
  // (2,0,0), a bead at (1,1,0) goes to (1,-1,0). The two edge lengths change places, so their sum
  // stays the same.
  const Vector3 target = prev + next - at;
  draw_mark(bead, at, 2 * par.bradius, kWhite);
  draw_mark(bead, target, 2 * par.bradius, kOrange);
  draw_marked_line(next, target);
  draw_marked_line(target, prev);
  if (!mouse_button_down()) add_help_line("Click to flex bead");
  add_info_line(text_printf("Current location: %f %f %f", at.x, at.y, at.z));
  add_info_line(text_printf("Flex to : %f %f %f", target.x, target.y, target.z));
}

void draw_hover_pivot() {
  // A null pointer stands for an item without angles, and then nothing is drawn.
  const double* angles = hover_item.kind == kBeadItem ? worm_angles_at_bead(hover_item.index, 0) : nullptr;
  if (!angles) return;
  constexpr const char* kNames[] = {"theta", "phi", "tau"};
  draw_mark(hover_item.index, hover_item.place(), 2 * par.bradius, kWhite);
  if (!mouse_button_down())
    add_help_line(std::string("Click and drag to modify ") + kNames[pivot_choice.angle] +
                  (pivot_choice.to_end ? " (to end)" : ""));
  // The angles are kept in radians and shown in degrees.
  add_info_line(text_printf("%d: theta = %f, phi = %f, tau = %f", hover_item.index, angles[0] / kDegree,
                            angles[1] / kDegree, angles[2] / kDegree));
}

/// The spring that pulls a bead; true while there is one.
bool draw_spring(void (*end_shape)(), double end_size) {
  const int pulled = mouse_spring.bead.number();
  if (pulled < 0) return false;
  // The free end of the spring is stored in the position array itself, at index bead_capacity,
  // behind the places for beads. The array must therefore have at least one more element than that
  // capacity.
  const Vector3 &bead = link.position[pulled], &end = link.position[link.bead_capacity];
  draw_mark(pulled, bead, bead_mark_size(), kHeld);
  draw_mark(pulled, end, end_size, kTarget, end_shape);
  // The colour is set for each end, so with smooth shading the line runs from yellow at the free
  // end to red at the bead.
  glBegin(GL_LINES);
  use_tint(kTarget), gl_vertex(end);
  use_tint(kHeld), gl_vertex(bead);
  glEnd();
  return true;
}
void draw_hover_spring() {
  // As long as a spring pulls, the item under the mouse gets no mark of its own; draw_spring has
  // already marked the pulled bead.
  if (!draw_spring(draw_wire_icosahedron, bead_mark_size()) && hover_item.kind == kBeadItem)
    draw_mark(hover_item.index, hover_item.place(), bead_mark_size(), kWhite);
  draw_join_hint();
}
/// Cubes tell that the spring's end moves by itself.
void draw_hover_depth_spring() {
  if (draw_spring(draw_wire_unit_cube, 2 * par.bradius) || hover_item.kind != kBeadItem) return;
  const bool nearer = edit_action() == kPullTowardsAction;
  // Yellow for pulling towards the viewer, cyan for pushing away.
  draw_mark(hover_item.index, hover_item.place(), 2 * par.bradius, nearer ? kTarget : kHoveredCylinder,
            draw_wire_unit_cube);
}

struct HoverDrawer {
  int action;
  void (*draw)();
};
// An action without an entry shows nothing. Two actions may share a function, which then asks
// edit_action() where they differ.
const HoverDrawer kHoverDrawers[] = {{kMoveAction, draw_hover_move},
                                     {kDeleteAction, draw_hover_delete},
                                     {kSplitAction, draw_hover_split},
                                     {kLoopAction, draw_hover_loop},
                                     {kLengthAction, draw_hover_move},
                                     {kFlexAction, draw_hover_flex},
                                     {kPivotAction, draw_hover_pivot},
                                     {kPullAwayAction, draw_hover_depth_spring},
                                     {kPullTowardsAction, draw_hover_depth_spring},
                                     {kPullAction, draw_hover_spring}};

void draw_hover_item() {
  // The index of a handle is a component. It has to be dealt with before the drawers, which use
  // the index as a bead.
  if (hover_item.kind == kHandleItem) {
    const bool selected = link.component[hover_item.index].selected();
    return add_help_line(selected ? "Click to unselect this component." : "Click to select this component.");
  }
  // While a command waits for a bead to flex, its preview takes the place of the panel's action.
  const int action = select_state() == kFlexPicking ? int(kFlexAction) : edit_action();
  for (const HoverDrawer& drawer : kHoverDrawers)
    if (drawer.action == action) drawer.draw();
}

void draw_selection_overlay() {
  // The drawing below changes lighting, clipping, culling, depth test and colour; what follows in
  // the frame must not inherit that.
  glPushAttrib(GL_ENABLE_BIT | GL_CURRENT_BIT | GL_LINE_BIT | GL_COLOR_BUFFER_BIT | GL_POLYGON_BIT);
  glDisable(GL_LIGHTING);
  // The marks stay whole where the clip plane cuts the link.
  glDisable(GL_CLIP_PLANE0);
  draw_proximity_pair();
  const bool edits = manipulating();
  const bool over_handle = edits && hover_item.kind == kHandleItem;
  // A handle under the mouse decides which component is highlighted; otherwise
  // component_under_mouse() does.
  draw_component_highlight(over_handle ? hover_item.index : component_under_mouse());
  // Testing hover_item also checks it against the present link, so an item whose bead has been
  // removed since the mouse last moved isn't drawn.
  if ((edits || select_state() == kFlexPicking) && hover_item) {
    draw_hover_item();
  } else if (edits && !mouse_button_down() && current_panel() == panel_mask(kEditPanel)) {
    add_help_line("Click on a bead or a cylinder to edit it");
    add_help_line("Click on background for usual view change operations");
    add_help_line("Click on component handles to select component (Ctrl-A selects all, Ctrl-Z toggles selected)");
    add_help_line("DEL deletes selected components, SHIFT-DEL keeps selected");
  }
  if (edits && handles_are_shown()) draw_component_handles();
  if (edits) draw_sphere_handles();
  // Has to follow the calls that queue text, or their lines would appear one frame late.
  draw_text_lines();
  draw_selection_label();
  glPopAttrib();
}

}  // namespace

void draw_angle_arc(const Vector3& centre, const Vector3& a, const Vector3& b, double radius) {
  const double angle = std::acos(std::clamp(vec_dot(a, b), -1.0, 1.0));
  // The unit vector at right angles to a, in the plane of both and on the side of b. For a = x and
  // b = y the inner product is z, and z cross x gives y.
  const Vector3 across = vec_cross(vec_unit(vec_cross(a, b)), a);
  // About a tenth of a radian per step: a right angle gives 1.571 * 10.2 = 16.02, so 16 steps.
  // Small angles still get two.
  const int steps = std::max(int(angle * 10.2), 2);
  glPushAttrib(GL_ENABLE_BIT);
  // Which side of the arc faces the viewer depends on the camera, so both are drawn.
  glDisable(GL_CULL_FACE);
  glBegin(GL_TRIANGLE_FAN);
  gl_vertex(centre);
  for (int i = 0; i <= steps; ++i) {
    const double t = angle * i / steps;
    gl_vertex(centre + radius * (std::cos(t) * a + std::sin(t) * across));
  }
  glEnd();
  glPopAttrib();
}

void register_selection_overlay() {
  on_draw(DrawStep::SceneObjects, draw_selection_overlay);
}

}  // namespace vortikal
