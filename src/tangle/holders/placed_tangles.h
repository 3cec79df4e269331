#pragma once

#include <vector>

#include "core/vector.h"

namespace vortikal {

/// A tangle that a template has put into the link, as a circle around the beads that came with it.
struct PlacedTangleHolder {
  double radius = 0;
  Vector3 centre;
};
/// As the beads lie now.
std::vector<PlacedTangleHolder> tangleHolderForDisplay();

/// For a new link: the number of the tangle that each bead came with, from 1 on, or 0; and how large the circles are.
void place_tangles(const std::vector<int>& tangle_of_bead, const std::vector<double>& radii);

void register_placed_tangles();

}  // namespace vortikal
