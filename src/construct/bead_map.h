#pragma once

#include <vector>

#include "core/link.h"

namespace vortikal {

/// The places of all beads.
inline std::vector<Vector3> bead_places() {
  return {link.position.begin(), link.position.begin() + link.bead_count};
}

/// Moves every bead to where the function sends it. The caller takes the undo step.
template <class Function>
void map_beads(Function function) {
  for (int b = 0; b < link.bead_count; ++b) link.position[b] = function(link.position[b]);
  knot_moved();
}

}  // namespace vortikal
