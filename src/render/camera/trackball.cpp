/*
 * Turns mouse drags into changes of the view's rotation, zoom and shift. A press stores the place,
 * the zoom and the shift, and every motion computes zoom and shift afresh from these, so no
 * rounding adds up. Rotation instead goes step by step, from the last point on a sphere to the
 * present one. After each change the hooks run, so that others can follow the view. The same
 * sphere also serves callers that turn a matrix of their own.
 */
#include "render/camera/trackball.h"

#include <algorithm>
#include <cmath>

#include <GL/freeglut.h>

#include "app/shell/modes.h"
#include "app/shell/windows.h"
#include "command/command.h"
#include "command/options.h"
#include "command/reset.h"
#include "core/numbers.h"
#include "core/output.h"
#include "core/parameters.h"
#include "core/program.h"
#include "render/camera/camera.h"
#include "render/camera/rotate.h"

namespace vortikal {

HookList<TrackballStep> trackball_hooks;
Slot<bool(int, int)> trackball_press_hook;

namespace {

// With 300 pixels to a doubling, a drag of 150 pixels to the left zooms by 2^-0.5, about 0.71.
constexpr double kPixelsPerDoubling = 300, kUnitsPerPixel = 0.01;

struct TrackballState {
  bool on = true, scale = true, translate = true, rotate = true;
  int constraint = 0, constraint_axis = 0;
};
TrackballState allowed;

// These pointers are read at each press and written during drags, so whatever they point to must
// outlive the binding.
struct Targets {
  double *zoom = &par.vscale, *x = &par.trx, *y = &par.try_, *z = &par.trz;
} target;

/// A sphere in the middle of the window that the mouse turns.
struct Sphere {
  double scale = 1, centre_x = 0, centre_y = 0;
  Vector3 previous;

  Sphere() = default;
  Sphere(double cx, double cy) : centre_x(cx), centre_y(cy) {
    const WindowRecord& window = windows[kViewWindow];
    // The lower bound of 1 avoids a division by zero for a window without a size. In a window of
    // 800 by 600, a place 300 pixels right of the centre gets px = 0.5.
    scale = 1.0 / std::max(std::min(window.mouse_width, window.mouse_height), 1);
  }
  /// Points beyond the rim lie on it: there the scene turns about an axis in the screen.
  Vector3 point(int x, int y) const {
    // Window coordinates run downwards, so y is subtracted the other way round to make up
    // positive.
    const double px = (x - centre_x) * scale, py = scale * (centre_y - y);
    return {px, py, std::sqrt(1 - std::min(1.0, px * px + py * py))};
  }
  /// The turn from the last point to this one: an axis of the screen, and an angle in degrees.
  double turn(int x, int y, Vector3& axis) {
    const Vector3 now = point(x, y), cross = vec_cross(previous, now);
    double angle = std::asin(std::min(vec_length(cross), 1.0));
    if (vec_dot(previous, now) < 0) angle += kPi / 2;
    // Moving the stored point on makes each call return only the increment since the call before.
    previous = now;
    axis = vec_unit(cross);
    // With a gain of 1, an arc of 10 degrees on the sphere turns the scene by 30. Without movement
    // the cross product is zero and gives no axis, which is why callers test the axis before
    // turning.
    return 3 * par.tbgain * angle / kDegree;
  }
};

enum class DragKind { None, Rotate, Zoom, Shift };
struct Drag {
  DragKind what = DragKind::None;
  int press_x = 0, press_y = 0;
  double zoom = 1;  ///< at the press, as the shift
  Vector3 shift;    ///< to the right, up and to the viewer
  Sphere sphere;
  Matrix4* matrix = nullptr;  ///< another one than the view's
} drag;

// The transpose undoes window_to_view(), so the shift is remembered along the window's axes.
// shift_to() goes the opposite way when it writes the targets.
void trackball_start_drag(int x, int y) {
  drag.press_x = x, drag.press_y = y;
  drag.zoom = *target.zoom;
  drag.shift = mat4_transform_point(mat4_transpose(window_to_view()), {*target.x, *target.y, *target.z});
}
// The depth stays as it was at the press, since a drag moves the scene only within the plane of
// the screen.
void shift_to(double x, double y) {
  const Vector3 shift = mat4_transform_point(window_to_view(), {x, y, drag.shift.z});
  *target.x = shift.x, *target.y = shift.y, *target.z = shift.z;
}

// Pressed at x = 100 with zoom 0.5, a mouse at x = 400 gives factor 2 and zoom 1. A shift of (3,
// 1) becomes (6, 2), which keeps the same part of the scene in the middle.
void zoom_step(int x) {
  const double factor = std::exp2((x - drag.press_x) / kPixelsPerDoubling), zoom = drag.zoom * factor;
  if (zoom == *target.zoom) return;
  *target.zoom = zoom;
  // The picture grows about the middle of the window.
  if (drag.zoom != 0) shift_to(drag.shift.x * factor, drag.shift.y * factor);
  trackball_hooks.run_step(TrackballStep::Zoomed);
  trackball_hooks.run_step(TrackballStep::Moved);
}

// Fifty pixels to the right shift the scene by 0.5 from where it was at the press.
void shift_step(int x, int y) {
  shift_to(drag.shift.x + (x - drag.press_x) * kUnitsPerPixel, drag.shift.y + (drag.press_y - y) * kUnitsPerPixel);
  trackball_hooks.run_step(TrackballStep::Moved);
}

void rotation_step(int x, int y) {
  Vector3 axis;
  double degrees = drag.sphere.turn(x, y, axis);
  // A constrained drag keeps the part of the turn that lies along the permitted axis: if the
  // mouse's axis is 60 degrees away from it, half the angle remains.
  if (allowed.constraint) {
    Vector3 only;
    only[allowed.constraint_axis] = 1;
    // The link's axis as it stands on the screen.
    if (allowed.constraint == 1) only = vec_unit(mat4_transform_point(view_turn(), only));
    degrees *= vec_dot(axis, only);
    axis = only;
  }
  if (vec_length2(axis) > 0) turn_view_on_screen(axis, degrees);
  trackball_hooks.run_step(TrackballStep::Moved);
}

// Shift makes the left button zoom, Ctrl or Alt makes it shift. Two modifiers together match no
// case and leave it the left button, and the other buttons ignore modifiers.
int button_by_modifiers(int button) {
  if (button != GLUT_LEFT_BUTTON) return button;
  switch (input_modifiers() & (GLUT_ACTIVE_SHIFT | GLUT_ACTIVE_CTRL | GLUT_ACTIVE_ALT)) {
    case GLUT_ACTIVE_SHIFT:
      return GLUT_RIGHT_BUTTON;
    case GLUT_ACTIVE_CTRL:
    case GLUT_ACTIVE_ALT:
      return GLUT_MIDDLE_BUTTON;
    default:
      return button;
  }
}

}  // namespace

// With a width of 1000 and a mouse width of 500, x = 620 becomes 120. Where both widths are equal
// nothing is subtracted, even when a drag leaves the window.
int within_half(int x) {
  const WindowRecord& window = windows[kViewWindow];
  return x >= window.mouse_width && window.mouse_width < window.width ? x - window.mouse_width : x;
}

void trackball_mouse(int button, int state, int x, int y) {
  if (!allowed.on) return;
  button = button_by_modifiers(button);
  // The hook sees x before it is folded into one half. It is asked about presses only, so a
  // release still goes on to end the drag.
  if (state == GLUT_DOWN && button <= GLUT_RIGHT_BUTTON && trackball_press_hook(button, x)) return;
  trackball_mouse_plain(button, state, within_half(x), y);
}

void trackball_mouse_plain(int button, int state, int x, int y) {
  if (button > GLUT_RIGHT_BUTTON) return;  // the wheel
  if (state == GLUT_UP) {
    if (drag.what == DragKind::Zoom) set_view_cursor(0);
    drag.what = DragKind::None;
    trackball_hooks.run_step(TrackballStep::Released);
    return;
  }
  // The start is recorded before the kind of drag is known, because zooming and shifting both
  // measure from it.
  trackball_start_drag(x, y);
  if (button == GLUT_RIGHT_BUTTON) {
    if (!allowed.scale) return;
    drag.what = DragKind::Zoom;
    if (program.graphics) glutSetCursor(GLUT_CURSOR_LEFT_RIGHT);
  } else if (button == GLUT_MIDDLE_BUTTON) {
    if (allowed.translate) drag.what = DragKind::Shift;
  } else if (allowed.rotate) {
    drag.what = DragKind::Rotate;
    const WindowRecord& window = windows[kViewWindow];
    drag.sphere = Sphere(window.mouse_width / 2.0, window.mouse_height / 2.0);
    // Without this first point the first motion would be measured from a zero vector.
    drag.sphere.previous = drag.sphere.point(x, y);
  }
}

// The switches are tested again at each motion, so turning a gesture off also stops a drag that
// has begun.
void trackball_motion(int x, int y) {
  if (!allowed.on) return;
  x = within_half(x);
  if (drag.what == DragKind::Zoom && allowed.scale) zoom_step(x);
  if (drag.what == DragKind::Shift && allowed.translate) shift_step(x, y);
  if (drag.what == DragKind::Rotate && allowed.rotate) rotation_step(x, y);
}

void trackball_bind_targets(double* zoom, double* x, double* y, double* z) {
  target = {zoom, x, y, z};
}

// The axis must be 0, 1 or 2, as rotation_step() uses it as an index.
void trackball_constrain_axis(int mode, int axis) {
  allowed.constraint = mode, allowed.constraint_axis = axis;
}

// The address of the matrix is kept, so the matrix must live as long as the drag. The sphere is
// shared with the view's rotation, and the two kinds of drag must not overlap.
void trackball_begin_matrix(int centre_x, int centre_y, Matrix4& matrix, int x, int y) {
  drag.matrix = &matrix;
  drag.sphere = Sphere(centre_x, centre_y);
  drag.sphere.previous = drag.sphere.point(x, y);
}

// Needs trackball_begin_matrix() first. The switches, the constraint and the hooks play no part
// here.
void trackball_drag_matrix(int x, int y) {
  Vector3 axis;
  const double degrees = drag.sphere.turn(x, y, axis);
  if (vec_length2(axis) > 0) turn_on_screen(*drag.matrix, axis, degrees);
}

namespace {

// Assigning the defaults also frees a constrained rotation and turns the whole trackball on again.
void trackball_enable_all() {
  allowed = {};
}

void switch_gesture(bool& gesture, const char* name, const CommandWords& line) {
  if (!set_bool_switch(gesture, line, 2, name))
    report_messagef("!unknown option `%s'", line.word(line.count()).c_str());
}
const OptionWord<> kTrackmouseOptions[] = {
    {"rotate", [](const CommandWords& line) { switch_gesture(allowed.rotate, "rotate", line); }},
    {"translate", [](const CommandWords& line) { switch_gesture(allowed.translate, "translate", line); }},
    {"scale", [](const CommandWords& line) { switch_gesture(allowed.scale, "scale", line); }},
    {"reset", [](const CommandWords&) { trackball_enable_all(); }},
    {"init", [](const CommandWords&) { trackball_enable_all(); }}};

void trackmouse_command(const CommandWords& line) {
  if (run_option(kTrackmouseOptions, line)) return;
  if (line.count() > 1 || !set_bool_switch(allowed.on, line, 1, "trackmouse"))
    return report_messagef("!unknown option `%s'", line.word(line.count()).c_str());
  // A bare `trackmouse` goes on through the three gestures, after the main switch.
  if (line.count() > 0) return;
  switch_gesture(allowed.rotate, "rotate", line);
  switch_gesture(allowed.translate, "translate", line);
  switch_gesture(allowed.scale, "scale", line);
}

}  // namespace

void register_trackball() {
  register_command("trackmouse", trackmouse_command);
  add_reset_hook(ResetStep::Trackball, trackball_enable_all);
  InteractionModeRecord viewing;
  // Entering normal viewing binds the view's own parameters again, whatever another mode had
  // bound.
  viewing.enter = [] { trackball_bind_targets(&par.vscale, &par.trx, &par.try_, &par.trz); };
  viewing.mouse = trackball_mouse;
  viewing.motion = trackball_motion;
  register_interaction_mode(kViewing, viewing);
}

}  // namespace vortikal
