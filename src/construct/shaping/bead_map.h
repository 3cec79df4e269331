#pragma once

#include <functional>
#include <vector>

#include "core/link.h"

namespace vortikal {

/// The places of all beads.
std::vector<Vector3> bead_places();

using SpaceMap = std::function<Vector3(const Vector3&)>;
/// Moves every bead to where the function sends it; none, with a message, when one of these places is no number.
void map_beads(const SpaceMap& map);
/// The same for a map that bends space: cylinders get beads where they would otherwise, being straight, pass through
/// other strands. Where the map folds or tears space, the user is told.
void bend_space(const SpaceMap& map);

}  // namespace vortikal
