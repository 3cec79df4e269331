#pragma once

#include <vector>

#include "core/vector.h"

namespace vortikal {

struct Circle {
  Vector3 centre;
  double radius = 1;
};

/// Lays a plane map out: every node becomes a circle that touches those of its neighbours. The outline is a convex
/// polygon.
class CirclePacking {
 public:
  /// Of these nodes; the faces bring more of their own.
  explicit CirclePacking(int nodes) : wanted_(nodes), count_(nodes) {}
  /// The nodes around a face, which lies on their left. A node may come more than once. Exactly one face is the outer
  /// one.
  void add_face(const std::vector<int>& border, bool outer = false);
  /// The circles of the wanted nodes.
  std::vector<Circle> solve();

 private:
  struct Triangle {
    int a, b, c;  ///< counter-clockwise
  };
  void fit_radii();
  void place();

  int wanted_, count_;
  std::vector<Triangle> triangles_;
  std::vector<int> outline_;
  std::vector<Circle> circles_;
};

}  // namespace vortikal
