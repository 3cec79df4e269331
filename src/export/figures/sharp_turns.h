#pragma once

#include <vector>

#include "export/figures/stroke_crossings.h"

namespace vortikal {

// Sharp turns. Where a strand turns back in the picture, the thick stroke of its upper part, which is there to part it
// from other strands, would cut off its own lower part. So that part's thin stroke is painted again.

/// The parts to paint again after each piece. The strokes come in their own order, as they were before any was cut, and
/// the pieces in that of painting.
std::vector<std::vector<psoutFragment>> parts_cut_off(const std::vector<psoutFragment>& strokes,
                                                      const std::vector<psoutFragment>& pieces);
/// Whether another strand runs over such a part.
bool runs_below(const psoutFragment& part, const std::vector<StrokeCrossing>& crossings);

}  // namespace vortikal
