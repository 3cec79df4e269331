#pragma once

#include <cstdint>

#include "core/vector.h"
#include "dynamics/measures/cylinder_pairs.h"

namespace vortikal {

// Extents. All are zero for an empty link. What is flat or round but for rounding is exactly so here.

struct Box {
  Vector3 low, high;
};
struct Extent {
  Box box;
  Vector3 centroid;   ///< mean of the beads
  double radius = 0;  ///< largest distance of a bead from it
};
Box knot_bbox();
Extent knot_bbox_centroid_radius();
Extent component_bbox_centroid_radius(int component);  ///< zero for a component that isn't there, as the next two
Box component_bbox(int component);
Vector3 component_centroid(int component);
struct Range {
  double smallest = 0, largest = 0;
};
Range knot_axis_distance_range();         ///< of the beads from the z axis
Range knot_distance_range_from_origin();  ///< of the cylinders from the origin

// Edges and angles.

struct EdgeStats {
  double total = 0, mean = 0;
  double ratio = 0;  ///< longest / shortest
};
EdgeStats component_edge_stats(int component, bool print = false);
double knot_total_length();
/// In degrees between the directions to the next and the previous bead; 180 is straight.
double bead_angle(int bead);

// Distances of cylinders.

/// The closest two cylinders that aren't neighbours.
CylinderPair closest_cylinder_pair();
/// Like its distance, without pairs of which one lies wholly beyond an end of the other; no number when there is none.
double min_nonadjacent_distance();
double inverse_thickness();

double component_rog(int component);  ///< radius of gyration
double first_component_rog();

/// The commands `angle`, `length`, `thickness` and their like.
void register_geometry_commands();

}  // namespace vortikal
