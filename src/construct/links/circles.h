#pragma once

#include "core/vector.h"

namespace vortikal {

/// A closed circle in the plane of two perpendicular unit vectors; false after a message.
bool construct_unknot(int beads, const Vector3& e1, const Vector3& e2, const Vector3& centre, double radius);
/// The same behind the link, which must have room for it.
void append_circle(int beads, const Vector3& e1, const Vector3& e2, const Vector3& centre, double radius);

void register_circle_commands();

}  // namespace vortikal
