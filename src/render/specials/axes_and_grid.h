#pragma once

#include "render/appearance/colour.h"

namespace vortikal {

/// Lifts the whole grid along z.
extern double grid_raise;

/// While it lives, lines have soft edges and shine through by their alpha.
class SoftLines {
 public:
  explicit SoftLines(double width);
  ~SoftLines();
  SoftLines(const SoftLines&) = delete;
  SoftLines& operator=(const SoftLines&) = delete;
};

/// A square grid from -size to size in the plane z = 0, with so many major steps and minor ones in each.
void draw_rect_grid(PackedColour major, PackedColour minor, int majors, int minors, double size);

void register_axes_and_grid();

}  // namespace vortikal
