#pragma once

#include <unordered_map>

#include "lattice/engine/engine.h"

namespace vortikal {

/// Finds the edges of a knot by their starts, for searches over the whole knot. It holds until the next move.
class EdgeMap {
 public:
  explicit EdgeMap(const CubicLatticeKnot& engine) : engine_(engine) {
    by_site_.reserve(std::size_t(engine.edges_in_use));
    engine.for_each_edge([&](int e) { by_site_.emplace(engine.index(engine.edges[e].start), e); });
  }
  /// -1: none.
  int starting_at(const IntVector3& site) const {
    if (!engine_.size.contains(site)) return -1;
    const auto found = by_site_.find(engine_.index(site));
    return found == by_site_.end() ? -1 : found->second;
  }

 private:
  const CubicLatticeKnot& engine_;
  std::unordered_map<std::size_t, int> by_site_;
};

}  // namespace vortikal
