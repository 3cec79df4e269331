/*
 * Splits the faces of an icosahedron again and again, moves each new corner out to the unit sphere
 * and hands the finished triangles to a hook. One stopwatch runs through all twenty faces, so the
 * limit holds for the whole sphere. When it is passed, false travels up through the recursion and
 * ends the walk.
 */
#include "render/specials/icosphere.h"

#include <GL/gl.h>

#include "core/output.h"
#include "core/time.h"

namespace vortikal {

namespace {

constexpr double X = 0.525731112119133606, Z = 0.850650808352039932;
constexpr Vector3 kCorners[] = {{-X, 0, Z}, {X, 0, Z},   {-X, 0, -Z}, {X, 0, -Z}, {0, Z, X},  {0, Z, -X},
                                {0, -Z, X}, {0, -Z, -X}, {Z, X, 0},   {-Z, X, 0}, {Z, -X, 0}, {-Z, -X, 0}};
constexpr int kFaces[][3] = {{0, 4, 1}, {0, 9, 4},  {9, 5, 4},  {4, 5, 8},  {4, 8, 1},  {8, 10, 1}, {8, 3, 10},
                             {5, 3, 8}, {5, 2, 3},  {2, 7, 3},  {7, 10, 3}, {7, 6, 10}, {7, 11, 6}, {11, 0, 6},
                             {0, 1, 6}, {6, 1, 10}, {9, 0, 11}, {9, 11, 2}, {9, 2, 5},  {7, 2, 11}};

struct Walk {
  const TriangleHook& hook;
  double limit;
  Stopwatch watch;

  // Makes three triangles at the corners and one in the middle, all turning the same way as their
  // parent. Depth 2 gives 16 for a face and 320 in all.
  bool icosphere_subdivide_face(int depth, const Vector3& a, const Vector3& b, const Vector3& c) {
    if (watch.seconds() > limit) return false;
    if (depth <= 0) {
      hook(a, b, c);
      return true;
    }
    const Vector3 ab = vec_unit(a + b), bc = vec_unit(b + c), ca = vec_unit(c + a);
    return icosphere_subdivide_face(depth - 1, a, ab, ca) && icosphere_subdivide_face(depth - 1, ab, b, bc) &&
           icosphere_subdivide_face(depth - 1, ca, bc, c) && icosphere_subdivide_face(depth - 1, ca, ab, bc);
  }
};

}  // namespace

bool icosphere_subdivide(int depth, const TriangleHook& hook, double seconds) {
  Walk walk{hook, seconds, {}};
  for (int i = 19; i >= 0; --i) {
    const auto& [a, b, c] = kFaces[i];
    // Swapping the last two corners makes the triangles run counterclockwise when seen from
    // outside.
    if (walk.icosphere_subdivide_face(depth, kCorners[a], kCorners[c], kCorners[b])) continue;
    report_message("icosahedron subdivision timeout");
    return false;
  }
  return true;
}

void icosphere_triangles(int depth, bool normals) {
  glBegin(GL_TRIANGLES);
  icosphere_subdivide(depth, [normals](const Vector3& a, const Vector3& b, const Vector3& c) {
    for (const Vector3& corner : {a, b, c}) {
      // On a unit sphere a corner is its own normal.
      if (normals) glNormal3d(corner.x, corner.y, corner.z);
      glVertex3d(corner.x, corner.y, corner.z);
    }
  });
  glEnd();
}

}  // namespace vortikal
