/*
 * Cuts the scene with a plane that the mouse or the `clipplane` command can move and turn. The
 * plane is shared state: the draw hooks give it to OpenGL around the scene, and leave_shown_part
 * applies the same cut to line segments on the processor. For the mouse, passive motion finds out
 * whether the pointer is over the handle, a press there starts a drag and records where things
 * stood, and motion works out the plane from that record until the button is released.
 */
#include "render/specials/clip_plane.h"

#include <utility>

#include <GL/freeglut.h>

#include "app/shell/display.h"
#include "app/shell/modes.h"
#include "app/shell/windows.h"
#include "command/command.h"
#include "command/lending.h"
#include "command/options.h"
#include "command/reset.h"
#include "core/geometry.h"
#include "core/numbers.h"
#include "core/output.h"
#include "core/parameters.h"
#include "core/program.h"
#include "render/camera/camera.h"
#include "render/camera/trackball.h"
#include "render/draw/draw_knot.h"
#include "render/draw/line_pen.h"
#include "render/specials/axes_and_grid.h"
#include "render/specials/special_items.h"
#include "render/specials/utility_sphere.h"

namespace vortikal {

namespace {

/// What lies on the normal's side is shown.
struct ClipPlane {
  Vector3 point, normal{0, 0, 1};
  bool on = false;
  bool operator==(const ClipPlane&) const = default;
};
ClipPlane plane;

struct Handle {
  bool hovered = false;
  enum { Free, Turning, Moving } drag = Free;
  Vector3 press;    ///< of the mouse, as GLUT counts
  Vector3 place;    ///< the plane's point in the window at the press
  Matrix4 turned;   ///< the plane's frame on the screen
  // The transpose of the view's turn, which for a pure rotation is its inverse.
  Matrix4 to_link;  ///< from the screen to the link
};
Handle handle;

// Takes the xy plane to the clip plane and the z axis to its normal; elements 8 to 10 are the
// normal, which clip_plane_motion reads back.
Matrix4 plane_frame() {
  Vector3 u, v;
  vec_unit_perp(u, v, plane.normal);
  return mat4_transpose(mat4_from_axes(u, v));
}

/// What lies in the plane stays, as axes and the grid often do.
double hair() {
  return 1e-5 / par.vscale;
}

/// The view's matrix is on, so that the plane keeps its place in the link.
void apply_clip_plane() {
  if (!plane.on) return;
  const Vector3& n = plane.normal;
  // OpenGL keeps the points where n.x * x + n.y * y + n.z * z plus the last number is not
  // negative. leave_shown_part uses the same sum, so the two must change together.
  const double equation[] = {n.x, n.y, n.z, hair() - vec_dot(plane.point, n)};
  glClipPlane(GL_CLIP_PLANE0, equation);
  glEnable(GL_CLIP_PLANE0);
}

void draw_clip_plane() {
  glPushAttrib(GL_ENABLE_BIT);
  // Else the plane would cut its own handle in half.
  glDisable(GL_CLIP_PLANE0);
  glPushMatrix();
  glTranslated(plane.point.x, plane.point.y, plane.point.z);
  glMultMatrixd(plane_frame().m.data());
  const PackedColour colour = anaglyph_greys ? 0xff999999 : handle.hovered ? 0xffffaa66 : 0xffaa7733;
  // The 0 for minors is raised to 1 there, so each line counts as major and the minor colour goes
  // unused. 19 steps give 20 lines each way, with none through the middle.
  draw_rect_grid(colour, 0, 19, 0, par.grsize);
  gl_colour_packed(colour);
  if (handle.drag == Handle::Free) {
    const LinePen pen;
    draw_sphere_latlong();
  }
  glPopMatrix();
  glPopAttrib();
}

// The mouse.

void clip_plane_passive(int x, int y) {
  if (!plane.on || handle.drag != Handle::Free) return;
  constexpr double kReach = 1;  // the radius of the handle
  // The mouse has no depth of its own, so it is given that of the plane's point; the distance is
  // then measured in the link's units and the handle keeps its size there.
  const double depth = view_project(plane.point).z;
  const Vector3 mouse = view_unproject({double(within_half(x)), double(windows[kViewWindow].height - y), depth});
  const bool near = vec_dist(mouse, plane.point) < kReach;
  // A redraw is asked for only when the pointer enters or leaves the handle, not at each motion.
  if (near != std::exchange(handle.hovered, near)) redisplay_view();
}

bool clip_plane_mouse(const MouseEvent& event) {
  // Buttons above the right one, as GLUT reports the wheel, are left to others.
  if (!plane.on || mode_has_own_picture() || event.button > GLUT_RIGHT_BUTTON) return false;
  // A release is taken only if it ends a drag, so that other handlers still get theirs.
  if (event.state == GLUT_UP) return std::exchange(handle.drag, Handle::Free) != Handle::Free;
  // Brings the hovering up to date for the place of the press, as the last passive motion may be
  // out of date.
  clip_plane_passive(event.x, event.y);
  if (!handle.hovered) return false;
  const bool turn = event.button == GLUT_LEFT_BUTTON && input_modifiers() != GLUT_ACTIVE_SHIFT;
  handle.drag = turn ? Handle::Turning : Handle::Moving;
  const int x = within_half(event.x);
  handle.press = {double(x), double(event.y), 0};
  handle.place = view_project(plane.point);
  handle.turned = view_turn() * plane_frame();
  handle.to_link = mat4_transpose(view_turn());
  if (turn)
    trackball_begin_matrix(round_to_int(handle.place.x), windows[kViewWindow].height - round_to_int(handle.place.y),
                           handle.turned, x, event.y);
  return true;
}

bool clip_plane_motion(int x, int y) {
  if (handle.drag == Handle::Free) return false;
  x = within_half(x);
  if (handle.drag == Handle::Moving) {
    // Counted from the press and not from the last motion, so rounding doesn't add up. Window
    // heights grow upwards and mouse heights downwards, hence the swapped difference in y.
    plane.point = view_unproject(handle.place + Vector3{x - handle.press.x, handle.press.y - y, 0});
  } else {
    trackball_drag_matrix(x, y);
    const Matrix4 frame = handle.to_link * handle.turned;
    // Brought back to length 1, which the margin from hair() and the distances in leave_shown_part
    // rely on.
    plane.normal = vec_unit({frame[8], frame[9], frame[10]});
  }
  return true;
}

// The command.

void switch_plane(bool on) {
  plane.on = on;
  // Ends a drag under way and forgets the hovering, so that a plane switched on again starts with
  // a free handle.
  handle = {};
}

const OptionWord<> kOptions[] = {
    {"reset", [](const CommandWords&) { plane.point = kOrigin, plane.normal = kAxisZ; }},
    {"flip",
     [](const CommandWords&) { plane.normal = kOrigin - plane.normal; }},  // a minus sign alone would print as -0
    {"normal",
     [](const CommandWords& line) {
       // A direction that comes out as zero is passed over and the old normal stays.
       if (const Vector3 normal = vec_unit(line.vector(2)); normal != kOrigin) plane.normal = normal;
     }},
    {"random", [](const CommandWords&) { plane.normal = vec_random_unit(); }},
    {"point", [](const CommandWords& line) { plane.point = line.vector(2); }},
    {"toggle", [](const CommandWords&) { switch_plane(!plane.on); }},
    {"on", [](const CommandWords&) { switch_plane(true); }},
    {"off", [](const CommandWords&) { switch_plane(false); }},
};

void clipplane_command(const CommandWords& line) {
  if (!program.graphics) return;
  if (line.count() == 0) {
    const auto& [p, n, on] = plane;
    return output_textf("clipplane point %f %f %f\nclipplane normal  %f %f %f\n", p.x, p.y, p.z, n.x, n.y, n.z);
  }
  if (!run_option(kOptions, line)) return report_messagef("!unknown option `%s'", line.word(1).c_str());
}

}  // namespace

// False if the whole segment is hidden; else the hidden end is moved onto the boundary.
bool leave_shown_part(Vector3& from, Vector3& to) {
  if (!plane.on) return true;
  const auto height = [](const Vector3& p) { return vec_dot(p - plane.point, plane.normal) + hair(); };
  const double a = height(from), b = height(to);
  if (a < 0 && b < 0) return false;
  // Heights of -1 and 3 give 1/4, the share of the way at which the height is 0. After the test
  // above at most one end is hidden, so the divisor isn't 0 and the second cut never sees a moved
  // start.
  if (a < 0) from = vec_lerp(from, to, a / (a - b));
  if (b < 0) to = vec_lerp(from, to, a / (a - b));
  return true;
}

void register_clip_plane() {
  register_command("clipplane,clip", clipplane_command);
  register_special_item(kSpecialClipPlane, ItemLight::Flat, draw_clip_plane);
  on_draw(DrawStep::ClipPlaneOn, apply_clip_plane);
  on_draw(DrawStep::ClipPlaneOff, [] { glDisable(GL_CLIP_PLANE0); });
  on_passive_motion(clip_plane_passive);
  on_mouse(InputStep::Selection, clip_plane_mouse);
  on_motion(InputStep::Selection, clip_plane_motion);
  // Resets the plane and the drag together, so that no drag goes on with the old record.
  add_reset_hook(ResetStep::Specials, [] {
    plane = {};
    handle = {};
  });
  lend_with_link(plane);
}

}  // namespace vortikal
