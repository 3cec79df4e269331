#pragma once

#include "core/vector.h"

namespace vortikal {

// Moving a bead or a cylinder with the mouse, together with its neighbours or its whole component.

/// Takes hold of the item under the mouse.
void edit_press(int x, int y);
void edit_drag_motion(int x, int y);
void edit_release();
/// The place from which the item is being moved; null while none is.
const Vector3* edit_grab_point();

/// Nothing moves along the axis 0, 1 or 2.
bool movement_is_blocked(int axis);
/// Tells the user; says nothing the first time.
void show_movement_constraints();

}  // namespace vortikal
