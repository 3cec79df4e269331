#pragma once

#include <string_view>
#include <vector>

#include "panel/toolkit/page_builder.h"

namespace vortikal {

/// Keeps at least one path point and two sides. For every page with sliders of tube counts.
void tube_counts_changed();
/// Keeps styles apart that hide each other: tubes and lines, beads and points. For check boxes of drawing layers.
void drawing_mode_changed(int old_layers, int* layers);
/// The two usual ways to show the link.
void show_beads_and_cylinders();
void show_smooth_tubes();
/// Boxes for some of the `special_modes`.
void add_special_item_boxes(const PageBuilder& page, std::string_view labels, std::vector<int> bits, double x, double y,
                            double height);

void register_main_panel();

}  // namespace vortikal
