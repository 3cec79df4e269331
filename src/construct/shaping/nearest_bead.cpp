/*
 * Answers nearest-point queries on a shrinking set with a tree of boxes. The constructor sorts the
 * point numbers into nested ranges, each split at the median of its longest side. Removal lowers
 * the count of points left from a leaf up to the root, and the search skips boxes that are empty
 * or too far. The points are held by reference, so the caller's vector must outlive the object and
 * keep its values.
 */
#include "construct/shaping/nearest_bead.h"

#include <algorithm>
#include <cmath>
#include <numeric>
#include <utility>

namespace vortikal {

namespace {

constexpr int kLeafSize = 8;

double distance_to_box(const Vector3& p, const Vector3& low, const Vector3& high) {
  // On each axis only the part beyond the box counts, so a point inside gets 0. The result is
  // squared, like the distances in search.
  return vec_length2(vec_max(vec_max(low - p, p - high), kOrigin));
}

}  // namespace

NearestBead::NearestBead(const std::vector<Vector3>& points)
    : points_(points), order_(points.size()), leaf_(points.size()), removed_(points.size()) {
  std::iota(order_.begin(), order_.end(), 0);
  nodes_.push_back({.begin = 0, .end = int(points.size()), .left = int(points.size()), .parent = -1});
  for (int i = 0; i < std::ssize(nodes_); ++i) {
    Node& node = nodes_[i];
    const auto begin = order_.begin() + node.begin, end = order_.begin() + node.end;
    if (begin == end) return;
    node.low = node.high = points[*begin];
    node.first = *std::min_element(begin, end);
    for (auto at = begin; at != end; ++at) {
      node.low = vec_min(node.low, points[*at]);
      node.high = vec_max(node.high, points[*at]);
      // Nodes are handled from the root downwards, so the last one to write here is the leaf.
      leaf_[*at] = i;
    }
    if (end - begin <= kLeafSize) continue;
    const Vector3 size = node.high - node.low;
    const int axis = size.x >= size.y && size.x >= size.z ? 0 : size.y >= size.z ? 1 : 2;
    const auto middle = begin + (end - begin) / 2;
    std::nth_element(begin, middle, end,
                     [&](int a, int b) { return std::pair(points[a][axis], a) < std::pair(points[b][axis], b); });
    // These are copied because push_back may move nodes_ and leave the reference node dangling.
    const int first = node.begin, half = int(middle - order_.begin()), last = node.end;
    node.child = int(nodes_.size());
    nodes_.push_back({.begin = first, .end = half, .left = half - first, .parent = i});
    nodes_.push_back({.begin = half, .end = last, .left = last - half, .parent = i});
  }
}

void NearestBead::remove(int point) {
  // Each point may be removed only once: a second call would lower the counts again and hide
  // points that are still left.
  removed_[point] = true;
  for (int node = leaf_[point]; node >= 0; node = nodes_[node].parent) --nodes_[node].left;
}

int NearestBead::nearest(const Vector3& to) const {
  int best = -1;
  double distance = HUGE_VAL;  // beads may lie at infinity
  search(0, to, best, distance);
  return best;
}

void NearestBead::search(int index, const Vector3& to, int& best, double& distance) const {
  const Node& node = nodes_[index];
  if (node.left == 0) return;
  const double box = distance_to_box(to, node.low, node.high);
  // At equal distance the box may still hold a lower number, so it is skipped only when its lowest
  // number is above the best. Removal doesn't update first, which therefore is just a lower bound.
  if (box > distance || (box == distance && best >= 0 && node.first > best)) return;
  if (node.child < 0) {
    for (int i = node.begin; i < node.end; ++i) {
      const int point = order_[i];
      const double d = vec_dist2(points_[point], to);
      // Testing best >= 0 lets a first point at infinite distance be taken.
      if (removed_[point] || d > distance || (d == distance && point > best && best >= 0)) continue;
      best = point;
      distance = d;
    }
    return;
  }
  const Node &a = nodes_[node.child], &b = nodes_[node.child + 1];
  const bool a_first = distance_to_box(to, a.low, a.high) <= distance_to_box(to, b.low, b.high);
  search(node.child + !a_first, to, best, distance);
  search(node.child + a_first, to, best, distance);
}

}  // namespace vortikal
