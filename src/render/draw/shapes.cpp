/*
 * Draws solids as filled faces or as edges with immediate OpenGL calls. The polyhedra are built at
 * first use from corners and index lists and then kept in static variables; the dodecahedron and
 * the sphere of 80 triangles are derived from the icosahedron. Solid spheres and cones are
 * computed anew at each call, as a list of circles about the z axis that draw_turned joins with
 * triangles. Place and size come from the matrix that draw_placed sets around a shape.
 */
#include "render/draw/shapes.h"

#include <cmath>
#include <vector>

#include <GL/freeglut.h>

#include "core/geometry.h"
#include "core/numbers.h"
#include "core/program.h"

namespace vortikal {

namespace {

/// A face: its corners, counter-clockwise seen from outside, and where it looks.
struct Face {
  std::vector<int> corners;
  Vector3 normal;
};
struct Solid {
  std::vector<Vector3> corners;
  std::vector<Face> faces;
};

// The normal of a face comes from its first three corners alone, so a face must be flat, and the
// order of its indices decides which way it looks.
Solid make_solid(std::vector<Vector3> corners, const std::vector<std::vector<int>>& faces) {
  Solid solid{std::move(corners), {}};
  for (const std::vector<int>& face : faces) {
    const Vector3 &a = solid.corners[face[0]], &b = solid.corners[face[1]], &c = solid.corners[face[2]];
    solid.faces.push_back({face, triangle_normal(a, b, c)});
  }
  return solid;
}

const Solid& tetrahedron() {
  static const Solid solid = make_solid(
      {{0, 0, -1}, {0, 0.942809, 0.333333}, {0.816497, -0.471405, 0.333333}, {-0.816497, -0.471405, 0.333333}},
      {{0, 1, 2}, {0, 2, 3}, {0, 3, 1}, {1, 3, 2}});
  return solid;
}

const Solid& cube() {
  // This is 1 / sqrt(3), which puts the corners at distance 1: 3 * 0.57735² = 1.
  constexpr double a = 0.577350;
  static const Solid solid =
      make_solid({{a, a, a}, {-a, a, a}, {-a, -a, a}, {a, -a, a}, {a, -a, -a}, {a, a, -a}, {-a, a, -a}, {-a, -a, -a}},
                 {{0, 1, 2, 3}, {3, 4, 5, 0}, {0, 5, 6, 1}, {1, 6, 7, 2}, {2, 7, 4, 3}, {4, 7, 6, 5}});
  return solid;
}

const Solid& octahedron() {
  static const Solid solid =
      make_solid({{0, 0, 1}, {1, 0, 0}, {0, 1, 0}, {-1, 0, 0}, {0, -1, 0}, {0, 0, -1}},
                 {{0, 1, 2}, {0, 2, 3}, {0, 3, 4}, {0, 4, 1}, {1, 4, 5}, {1, 5, 2}, {2, 5, 3}, {3, 5, 4}});
  return solid;
}

const Solid& icosahedron() {
  // Two poles and two rings of five at z = ±1 / sqrt(5), the lower ring turned by 36 degrees
  // against the upper one. The order of the faces matters beyond this function, because
  // dodecahedron() numbers its corners by it.
  static const Solid solid =
      make_solid({{0, 0, 1},
                  {0, 0.894427, 0.447213},
                  {-0.850650, 0.276393, 0.447213},
                  {-0.525731, -0.723607, 0.447213},
                  {0.525731, -0.723607, 0.447213},
                  {0.850650, 0.276393, 0.447213},
                  {0.525731, 0.723607, -0.447213},
                  {-0.525731, 0.723607, -0.447213},
                  {-0.850650, -0.276393, -0.447213},
                  {0, -0.894427, -0.447213},
                  {0.850650, -0.276393, -0.447213},
                  {0, 0, -1}},
                 {{0, 1, 2},  {0, 2, 3},  {0, 3, 4},  {0, 4, 5},   {0, 5, 1},  {1, 5, 6},  {1, 6, 7},
                  {1, 7, 2},  {2, 7, 8},  {2, 8, 3},  {3, 8, 9},   {3, 9, 4},  {4, 9, 10}, {4, 10, 5},
                  {5, 10, 6}, {7, 6, 11}, {7, 11, 8}, {6, 10, 11}, {8, 11, 9}, {9, 11, 10}});
  return solid;
}

/// Its corners are the middles of the icosahedron's faces, its faces surround the icosahedron's corners.
const Solid& dodecahedron() {
  static const Solid solid = [] {
    std::vector<Vector3> corners;
    // Corner i is the normal of the icosahedron's face i. The index lists below hold only for that
    // order of faces.
    for (const Face& face : icosahedron().faces) corners.push_back(face.normal);
    return make_solid(corners, {{0, 1, 2, 3, 4},
                                {4, 5, 6, 7, 0},
                                {0, 7, 8, 9, 1},
                                {1, 9, 10, 11, 2},
                                {2, 11, 12, 13, 3},
                                {3, 13, 14, 5, 4},
                                {6, 15, 16, 8, 7},
                                {5, 14, 17, 15, 6},
                                {8, 16, 18, 10, 9},
                                {10, 18, 19, 12, 11},
                                {12, 19, 17, 14, 13},
                                {15, 17, 19, 18, 16}});
  }();
  return solid;
}

/// The icosahedron with every face cut into four.
const Solid& geodesic_sphere() {
  static const Solid solid = [] {
    std::vector<Vector3> corners = icosahedron().corners;
    std::vector<std::vector<int>> faces;
    const auto middle = [&](int a, int b) {
      // The middle of an edge lies inside the sphere and is pushed out to distance 1.
      const Vector3 point = vec_unit(corners[a] + corners[b]);
      // Two faces share each edge, so its middle may be there already. The search skips the 12
      // corners of the icosahedron, which are no middles. In the end there are 12 + 30 = 42
      // corners.
      for (int i = 12; i < int(corners.size()); ++i)
        if (vec_dist2(corners[i], point) < 1e-6) return i;
      corners.push_back(point);
      return int(corners.size()) - 1;
    };
    for (const Face& face : icosahedron().faces) {
      const int a = face.corners[0], b = face.corners[1], c = face.corners[2];
      const int ab = middle(a, b), bc = middle(b, c), ca = middle(c, a);
      // Three triangles at the corners and one in the middle, each turning the same way as the
      // whole face, so that their normals look outwards too. 20 faces give 80.
      for (const std::vector<int>& part : {std::vector{a, ab, ca}, {b, bc, ab}, {c, ca, bc}, {ab, bc, ca}})
        faces.push_back(part);
    }
    return make_solid(corners, faces);
  }();
  return solid;
}

void draw(const Solid& solid) {
  if (!program.graphics) return;
  for (const Face& face : solid.faces) {
    // One normal for the whole face, so it has a single shade up to its edges.
    glNormal3d(face.normal.x, face.normal.y, face.normal.z);
    glBegin(GL_POLYGON);
    for (int i : face.corners) glVertex3d(solid.corners[i].x, solid.corners[i].y, solid.corners[i].z);
    glEnd();
  }
}

void draw_edges(const Solid& solid) {
  if (!program.graphics) return;
  glPolygonMode(GL_FRONT_AND_BACK, GL_LINE);
  draw(solid);
  // Put back to filled, or whatever is drawn next would show as edges too.
  glPolygonMode(GL_FRONT_AND_BACK, GL_FILL);
}

/// The first one is the y axis.
Vector3 slice_direction(int slice, int slices) {
  // The remainder gives the last slice exactly the angle of the first, so that rounding leaves no
  // gap at the seam.
  return vec_from_cylindrical(1, kPi / 2 + 2 * kPi * (slice % slices) / slices, 0);
}

/// A circle about the z axis, and the normal where it meets the y axis.
struct Parallel {
  double radius, z;
  double normal_out, normal_z;
};

/// The surface between circles that follow each other upwards. No triangle is without area: those would pass the
/// culling of the silhouette. Both halves of a quad end in the same corner, which gives them one shade where shading is
/// flat.
void draw_turned(const std::vector<Parallel>& parallels, int slices) {
  const auto corner = [&](const Parallel& p, int slice) {
    const Vector3 out = slice_direction(slice, slices);
    glNormal3d(p.normal_out * out.x, p.normal_out * out.y, p.normal_z);
    glVertex3d(p.radius * out.x, p.radius * out.y, p.z);
  };
  glBegin(GL_TRIANGLES);
  for (std::size_t i = 1; i < parallels.size(); ++i) {
    const Parallel &low = parallels[i - 1], &high = parallels[i];
    for (int j = 0; j < slices; ++j) {
      // At a pole, where a radius is 0, one of the two triangles would have no area and is left
      // out. A sphere of 4 stacks and 8 slices has 8 triangles in its bottom and top bands and 16
      // in each of the two between.
      if (low.radius != 0) corner(low, j), corner(low, j + 1), corner(high, j);
      if (high.radius != 0) corner(low, j + 1), corner(high, j + 1), corner(high, j);
    }
  }
  glEnd();
}

void draw_solid_unit_cube() {
  draw(cube());
}
void draw_solid_geodesic_sphere80() {
  draw(geodesic_sphere());
}
void draw_wire_tetrahedron() {
  draw_edges(tetrahedron());
}
void draw_wire_geodesic_sphere80() {
  draw_edges(geodesic_sphere());
}
void draw_wire_sphere(double radius, int slices, int stacks) {
  if (program.graphics) glutWireSphere(radius, slices, stacks);
}

}  // namespace

void draw_placed(const Vector3& at, double size, const std::function<void()>& draw_shape) {
  if (!program.graphics) return;
  glPushMatrix();
  // Moved first and scaled second: GL then applies the scale to the shape about its own origin,
  // and `at` is not multiplied by it.
  glTranslated(at.x, at.y, at.z);
  glScaled(size, size, size);
  draw_shape();
  glPopMatrix();
}

void draw_solid_tetrahedron() {
  draw(tetrahedron());
}
void draw_solid_octahedron() {
  draw(octahedron());
}
void draw_solid_dodecahedron() {
  draw(dodecahedron());
}
void draw_solid_icosahedron() {
  draw(icosahedron());
}
void draw_wire_unit_cube() {
  draw_edges(cube());
}
void draw_wire_octahedron() {
  draw_edges(octahedron());
}
void draw_wire_dodecahedron() {
  draw_edges(dodecahedron());
}
void draw_wire_icosahedron() {
  draw_edges(icosahedron());
}

void draw_cube_sized(double size) {
  draw_placed(kOrigin, size, draw_solid_unit_cube);
}

void draw_solid_sphere(double radius, int slices, int stacks) {
  if (!program.graphics) return;
  std::vector<Parallel> parallels;
  for (int i = 0; i <= stacks; ++i) {
    // In floating point sin(pi) is not quite 0, and draw_turned recognises a pole by a radius of
    // exactly 0. The circles run from z = -radius upwards, the order that makes the triangles face
    // outwards.
    const double out = i == stacks ? 0 : std::sin(kPi * i / stacks), z = -std::cos(kPi * i / stacks);
    parallels.push_back({radius * out, radius * z, out, z});
  }
  draw_turned(parallels, slices);
}
void draw_solid_cone(double base, double height, int slices, int stacks, bool cap) {
  const double slant = std::hypot(base, height);
  // A cone without any extent has no side to take a normal from, and the division by slant below
  // would fail.
  if (!program.graphics || slant == 0) return;
  std::vector<Parallel> parallels;
  // The normal stands at right angles to the side: base 3 and height 4 give a slant of 5 and the
  // normal (0.8, 0.6), and with the side's direction (-3, 4) that makes -2.4 + 2.4 = 0.
  for (int i = 0; i <= stacks; ++i)
    parallels.push_back({base * (stacks - i) / stacks, height * i / stacks, height / slant, base / slant});
  draw_turned(parallels, slices);
  // The disc goes from radius 0 out to the base at the same height. This order of circles turns
  // its triangles to face down, away from the tip.
  if (cap) draw_turned({{0, 0, 0, -1}, {base, 0, 0, -1}}, slices);
}

void draw_rotor_marker(const Vector3& position, double size, bool on) {
  draw_placed(position, size, on ? draw_wire_icosahedron : draw_wire_tetrahedron);
}

void draw_shape_sample() {
  if (!program.graphics) return;
  void (*const rows[][7])() = {
      {draw_wire_tetrahedron, draw_wire_unit_cube, draw_wire_octahedron, draw_wire_dodecahedron, draw_wire_icosahedron,
       draw_wire_geodesic_sphere80, [] { draw_wire_sphere(1, 20, 20); }},
      {draw_solid_tetrahedron, draw_solid_unit_cube, draw_solid_octahedron, draw_solid_dodecahedron,
       draw_solid_icosahedron, draw_solid_geodesic_sphere80, [] { draw_solid_sphere(1, 20, 20); }}};
  // The edges are drawn without light. It comes on after the first row, for the solids, and stays
  // on at the end.
  glDisable(GL_LIGHTING);
  for (const auto& row : rows) {
    // Both rows take the same seven places, from x = -8 to x = 10, so each solid lies within its
    // own edges.
    for (int i = 0; i < 7; ++i) draw_placed({-8.0 + 3 * i, 0, 0}, 1, row[i]);
    glEnable(GL_LIGHTING);
  }
}

}  // namespace vortikal
