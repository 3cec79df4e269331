#pragma once

#include "knotio/objects/knot.h"

namespace vortikal {

/// The medial axis: a line inside a closed plane curve that keeps as far as it can from the curve and from itself. It
/// grows at both ends in steps of 0.2.
extern Filament workbench_filament;
extern bool medial_axis_messages;  ///< each step is told

void medial_axis_init();
/// False when there is no place to go. With `straight` also when it would have to turn sharply or to leave the middle.
bool medial_axis_step(const Filament& border, bool at_end, bool straight);
/// Leaves the first point of the border behind.
void medial_axis_start(const Filament& border);
/// Grows both ends as far as they go.
void medial_axis_trace(const Filament& border);

}  // namespace vortikal
