#pragma once

#include <vector>

#include "export/figures/figure.h"
#include "export/figures/postscript_prolog.h"

namespace vortikal {

// What a figure is made of.

/// The surface of the tubes, as the view draws it.
std::vector<psoutFragment> draw_quads(bool broken);
/// Strokes along the strands, one round each bead.
std::vector<psoutFragment> psout_draw_beads();
/// Comments that tell the depth and, where they are wanted, the crossings and clusters. The scale is that of the page.
void add_marks(std::vector<psoutFragment>& fragments, double scale);
FigureExtent extent_of(const std::vector<psoutFragment>& fragments);

}  // namespace vortikal
