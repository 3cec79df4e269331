#pragma once

namespace vortikal {

/// Keeps at least one path point and two sides, and draws the link anew. For every page with sliders of tube counts.
void tube_counts_changed();
/// Keeps styles apart that hide each other: tubes and lines, beads and points. For check boxes of drawing layers.
void drawing_mode_changed(int old_layers, int* layers);
/// The two usual ways to show the link. The view and the panel follow.
void show_beads_and_cylinders();
void show_smooth_tubes();

void register_main_panel();

}  // namespace vortikal
