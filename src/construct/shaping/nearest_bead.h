#pragma once

#include <vector>

#include "core/vector.h"

namespace vortikal {

/// A set of points that loses one after the other and finds the nearest of those left.
class NearestBead {
 public:
  explicit NearestBead(const std::vector<Vector3>& points);
  void remove(int point);
  /// The lowest number among equal distances; -1 when none is left.
  int nearest(const Vector3& to) const;

 private:
  /// A box of the points order_[begin] to order_[end - 1], halved until few are left.
  struct Node {
    Vector3 low = {}, high = {};
    int begin, end, left;
    int parent, child = -1;  ///< the second child follows the first
    int first = 0;           ///< the lowest of these points
  };
  void search(int node, const Vector3& to, int& best, double& distance) const;

  const std::vector<Vector3>& points_;
  std::vector<int> order_, leaf_;
  std::vector<Node> nodes_;
  std::vector<bool> removed_;
};

}  // namespace vortikal
