#pragma once

#include "render/appearance/colour.h"

namespace vortikal {

/// Lifts the whole grid along z.
extern double grid_raise;

/// A square grid from -size to size at the height that `grid` gave, with so many major steps and minor ones in each.
void draw_rect_grid(PackedColour major, PackedColour minor, int majors, int minors, double size);

void register_axes_and_grid();

}  // namespace vortikal
