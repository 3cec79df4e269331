#pragma once

#include "core/vector.h"

namespace vortikal {

/// Average crossing number over all directions, exact; also sets `last_space_writhe`.
double acn_exact();
double space_writhe_exact();
struct Entanglement {
  double acn = 0, space_writhe = 0;
};
Entanglement acn_writhe_exact();
/// Without crossings of a component with itself.
Entanglement acn_writhe_between_components();
/// By the Gauss integral between midpoints; with each cylinder split into 1 to 16 parts, of all pairs or of different
/// components only. All set `last_space_writhe`.
double acn_sgauss(int splits);
double acn_sgauss_intercomponent(int splits);
double last_space_writhe();

/// The mean number of crossings over random directions, 500 of them for less than one.
double acn_brute_force(int views, bool print = false);
/// The mean number of bridges over random directions; more views than the threshold print nothing.
double average_bridge_number(int views, int quiet_threshold = 10);
/// The Gauss linking integral of every pair of components.
void print_component_gauss_linking();
/// The most cylinders that one of 108 planes perpendicular to the direction cuts.
int max_plane_intersections(const Vector3& direction);

void register_crossing_measure_commands();

}  // namespace vortikal
