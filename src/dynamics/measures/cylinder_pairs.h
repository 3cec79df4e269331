#pragma once

#include <algorithm>
#include <vector>

#include "core/link.h"
#include "core/parallel.h"

namespace vortikal {

/// A cylinder with all that a loop over many pairs needs.
struct Cylinder {
  Vector3 start, end;
  int bead, next, component;
};
/// Those of all components, without the gaps of open ones.
std::vector<Cylinder> all_cylinders();

inline bool share_a_bead(const Cylinder& a, const Cylinder& b) {
  return a.next == b.bead || b.next == a.bead;
}

enum class PairSet { All, BetweenComponents };

/// The sum of f(a, b) over all pairs of cylinders that share no bead. It uses all processor cores and doesn't depend on
/// their number.
template <class Sum, class Function>
Sum sum_over_pairs(PairSet set, Function f) {
  const std::vector<Cylinder> cylinders = all_cylinders();
  const int n = int(cylinders.size());
  const auto row = [&](int i) {
    const Cylinder a = cylinders[i];
    Sum sum{};
    int j = i + 1;
    if (set == PairSet::BetweenComponents)
      j = int(std::partition_point(cylinders.begin() + i, cylinders.end(),
                                   [&](const Cylinder& b) { return b.component == a.component; }) -
              cylinders.begin());
    for (; j < n; ++j)
      if (!share_a_bead(a, cylinders[j])) sum += f(a, cylinders[j]);
    return sum;
  };
  return parallel_sum<Sum>(n, row, n > 50);
}

/// Two cylinders and their smallest distance; 1e18 and -1 when there are none.
struct CylinderPair {
  double distance = 1e18;
  int a = -1, b = -1;
  Vector3 near_a, near_b;  ///< where they are closest
};
/// Which pairs a search for the closest one leaves out beside those that share a bead.
struct PairFilter {
  bool skip_beyond_ends = false;    ///< pairs of which one lies wholly beyond an end of the other, along its line
  int only_with_component = -1;     ///< pairs that aren't of this component and another one
  bool between_components = false;  ///< pairs of one component
};
/// The first of the closest pairs, in the order of their beads.
CylinderPair closest_pair(const PairFilter& filter = {});
/// The same for a measure: when there is no such pair, a message tells why.
CylinderPair closest_pair_or_complain(PairFilter filter = {});

}  // namespace vortikal
