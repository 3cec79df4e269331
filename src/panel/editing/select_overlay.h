#pragma once

#include "core/vector.h"

namespace vortikal {

/// A filled arc from the direction a to the direction b, both of length 1.
void draw_angle_arc(const Vector3& centre, const Vector3& a, const Vector3& b, double radius);

/// Marks what the next click would change, with the handles of components and lines of text. Part of every frame.
void register_selection_overlay();

}  // namespace vortikal
