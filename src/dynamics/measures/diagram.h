#pragma once

#include "dynamics/measures/crossing_search.h"
#include "dynamics/measures/crossings.h"

namespace vortikal {

/// The diagram with these crossing pairs, in which every strand meets its crossings in the right order. Loops and
/// overlaps without any area, which only the tilted picture shows, are taken out.
XingList build_diagram(const std::vector<Vector3>& points, const std::vector<CrossingPair>& pairs);

}  // namespace vortikal
