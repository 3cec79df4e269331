#pragma once

#include "core/geometry.h"
#include "core/hooks.h"

namespace vortikal {

// The mouse callbacks of normal viewing, also for modes that leave an event to the view: the left button turns, the
// right one zooms, the middle one shifts.

void trackball_mouse(int button, int state, int x, int y);
void trackball_motion(int x, int y);
/// The press and release alone: no modifier keys, and also while `trackmouse` is off.
void trackball_mouse_plain(int button, int state, int x, int y);

/// In split stereo the right half of the window works like the left one: where in its half a place of the mouse lies.
int within_half(int x);

/// The variables that zooming and shifting change.
void trackball_bind_targets(double* zoom, double* x, double* y, double* z);
/// Mode 0 frees the rotation, 1 lets the view turn only about the link's axis 0, 1 or 2, 2 only about the screen's.
void trackball_constrain_axis(int mode, int axis);

/// Turns any rotation matrix with the mouse, about a point of the window.
void trackball_begin_matrix(int centre_x, int centre_y, Matrix4& matrix, int x, int y);
void trackball_drag_matrix(int x, int y);

/// Called whenever the mouse moves the view, when that changed the zoom, and when the button is released.
enum class TrackballStep { Moved, Zoomed, Released };
extern HookList<TrackballStep> trackball_hooks;
/// May take a press away from the view, with the button that the modifier keys have made of it.
extern Slot<bool(int button, int x)> trackball_press_hook;

void register_trackball();

}  // namespace vortikal
