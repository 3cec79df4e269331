#pragma once

#include "export/figures/postscript_prolog.h"

namespace vortikal {

// Where the pieces of a figure lie.

inline Vector3 flat(const Vector3& p) {
  return {p.x, p.y, 0};
}
/// The points of a stroke's curve that tell where it runs.
std::array<Vector3, 5> curve_points(const std::array<Vector3, 4>& curve);
/// The part of a Bezier curve from t0 to t1.
std::array<Vector3, 4> curve_part(const std::array<Vector3, 4>& curve, double t0, double t1);
/// A stroke's curve as it is painted: it reaches a little into its neighbours.
std::array<Vector3, 4> painted_curve(const psoutFragment& stroke);
/// A piece's key from its corners.
double fragment_key(const psoutFragment& fragment);

}  // namespace vortikal
