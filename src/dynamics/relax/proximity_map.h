#pragma once

namespace vortikal {

/// The map of distances between all pairs of beads or cylinders, in a window of its own.
bool map_is_open();
/// Computes the map for the present link.
void map_compute();
/// The same while the window is open; for everybody who moves beads.
void map_update();
double map_distance(int i, int j);
void register_map_commands();

}  // namespace vortikal
