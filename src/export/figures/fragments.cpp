/*
 * Works out where the pieces of a figure lie: points and parts of a stroke's Bezier curve, its
 * lengthened painted form, and the depth key used to order pieces.
 */
#include "export/figures/fragments.h"

#include "core/geometry.h"
#include "core/parameters.h"

namespace vortikal {

std::array<Vector3, 5> curve_points(const std::array<Vector3, 4>& c) {
  std::array<Vector3, 5> points;
  for (int i = 0; i < 5; ++i) points[i] = bezier_point(c, i / 4.0);
  return points;
}

std::array<Vector3, 4> curve_part(const std::array<Vector3, 4>& c, double t0, double t1) {
  // The blossom of the curve: linear in each of its three arguments.
  const auto at = [&](double r, double s, double t) {
    const Vector3 a = vec_lerp(c[0], c[1], r), b = vec_lerp(c[1], c[2], r), d = vec_lerp(c[2], c[3], r);
    return vec_lerp(vec_lerp(a, b, s), vec_lerp(b, d, s), t);
  };
  return {at(t0, t0, t0), at(t0, t0, t1), at(t0, t1, t1), at(t1, t1, t1)};
}

std::array<Vector3, 4> painted_curve(const psoutFragment& f) {
  std::array<Vector3, 4> c = f.corner;
  // Moves the end away from its handle along the tangent: with psfudge 0.1, an end at 0 and its
  // handle at 10, it goes to -1.
  if (f.joins_before) c[0] += par.psfudge * (c[0] - c[1]);
  if (f.joins_behind) c[3] += par.psfudge * (c[3] - c[2]);
  return c;
}

double fragment_key(const psoutFragment& f) {
  // This is 400 times the mean depth plus 400, the scale that marks use too.
  return 100 * (f.corner[0].z + f.corner[1].z + f.corner[2].z + f.corner[3].z) + 400;
}

}  // namespace vortikal
