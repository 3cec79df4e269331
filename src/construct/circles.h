#pragma once

#include "core/vector.h"

namespace vortikal {

/// A closed circle in the plane of two perpendicular unit vectors; false after a message.
bool construct_unknot(int beads, const Vector3& e1, const Vector3& e2, const Vector3& centre, double radius);
/// The fibre over a point of the sphere with these angles in radians, from the z axis and about it: `N-torus` beads on
/// a circle in space. Any two fibres are linked once.
bool construct_hopf_fibre(double polar, double azimuth);
/// Puts the fibre over its direction in the place of every bead of the link.
bool construct_hopf_fibres();

void register_circle_commands();

}  // namespace vortikal
