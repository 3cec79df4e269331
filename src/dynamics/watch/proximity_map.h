#pragma once

#include "render/appearance/colour.h"

namespace vortikal {

enum MapMode { kMapEdges = 1, kMapBeads = 2, kMapLattice = 4, kMapAngle = 8 };
enum HeatMapScheme { kHeatmapHsv, kHeatmapGrey, kHeatmapHsvAlt, kHeatmapSteps, kHeatmapBandHsv };

/// The map of distances between all pairs of cylinders or beads: cell (i, j) shows that of item i and item j.
struct ProximityMap {
  int mode = kMapEdges;
  int bead_limit = 1500;
  int n = 0;  ///< beads of the link when the map was last asked for; below 4 there is no map
  bool selected = false;
  int cx = 0, cy = 0;   ///< the selected cell
  bool on_top = false;  ///< the window comes to the front whenever it changes

  // Colours.
  HeatMapScheme scheme = kHeatmapHsv;
  double cldist = 20;               ///< the distance where schemes 0 to 2 end
  double hstart = 0, hrange = 258;  ///< hues in degrees
  double M = 0.2;                   ///< width of a step
  int steps = 9;
  double D = 8, W = 2.5;  ///< centre and half the width of the band

  // View: in cells, degrees, and a factor.
  double xoff = 0, yoff = 0, angle = 0, scale = 1;
};
extern ProximityMap proximity_map;

/// Takes the link as it is now while the window is open. For everybody who moves beads.
void map_update();
/// There is a map, and it is that of the present link.
bool has_map();
double map_distance(int i, int j);
/// Where the edge that begins at a bead ends. The last bead of an open component begins none and stands for itself.
int map_edge_end(int bead);
Colour map_colour(double distance);
/// "edges", "beads", "lattice" or "angle".
const char* map_item_word();
/// Moves the selected cell to the neighbour with the largest or the smallest distance.
void map_gradient_step(bool to_larger);

void register_map_commands();

}  // namespace vortikal
