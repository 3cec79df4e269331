#pragma once

#include "core/hooks.h"

namespace vortikal {

/// Keeps at least one path point and two sides, and draws the link anew. For every page with sliders of tube counts.
void tube_counts_changed();
/// Keeps styles apart that hide each other: tubes and lines, beads and points. For check boxes of drawing layers.
void drawing_mode_changed(int old_layers, int* layers);
/// The two usual ways to show the link. The view and the panel follow.
void show_beads_and_cylinders();
void show_smooth_tubes();

// Where later modules join. Buttons that need them are grey until then.

struct ZooRequest {
  int first, rows, columns, layout;
};
extern Slot<void(const ZooRequest&)> zoo_grid_start_table;  ///< knots of the catalogue
extern Slot<void(const ZooRequest&)> zoo_grid_start_built;  ///< torus knots
extern int* zoo_show_labels;
extern int* special_items;  ///< a bit for each extra of the scene, such as axes

void register_main_panel();

}  // namespace vortikal
