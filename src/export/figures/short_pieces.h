#pragma once

#include <vector>

#include "export/figures/stroke_crossings.h"

namespace vortikal {

/// The figure with its strands cut into pieces shorter than wide, farthest first, for strokes that have no right order
/// themselves. The crossings are those of the strands.
std::vector<psoutFragment> short_pieces_in_order(const std::vector<psoutFragment>& fragments,
                                                 const std::vector<StrokeCrossing>& crossings);

}  // namespace vortikal
