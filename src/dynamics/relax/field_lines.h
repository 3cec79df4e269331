#pragma once

#include "core/vector.h"

namespace vortikal {

/// Draws the field lines and their start points, in model coordinates.
void field_draw_lines();
/// The magnetic field of a current of 1 along all cylinders of the link.
Vector3 field_at_point(const Vector3& point);
void register_field_commands();

}  // namespace vortikal
