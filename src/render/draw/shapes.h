#pragma once

#include <functional>

#include "core/vector.h"

namespace vortikal {

// Solids about the origin with their corners at distance 1, and their edges. They come in the colour and material that
// are current, and only with graphics.

void draw_solid_tetrahedron();
void draw_solid_octahedron();
void draw_solid_dodecahedron();
void draw_solid_icosahedron();
void draw_wire_unit_cube();
void draw_wire_octahedron();
void draw_wire_dodecahedron();
void draw_wire_icosahedron();
/// Moves what is drawn to a place and makes it so many times as large.
void draw_placed(const Vector3& at, double size, const std::function<void()>& draw_shape);
/// A cube whose corners have this distance from the origin.
void draw_cube_sized(double size);

void draw_solid_sphere(double radius, int slices, int stacks);
/// The base lies in the plane z = 0, the tip at +z. Without the cap it is open.
void draw_solid_cone(double base, double height, int slices, int stacks, bool cap = true);

/// The edges of an icosahedron when on, else of a tetrahedron.
void draw_rotor_marker(const Vector3& position, double size, bool on);
/// A row of every shape, as edges and as solids.
void draw_shape_sample();

}  // namespace vortikal
