#pragma once

#include <complex>
#include <vector>

#include "core/vector.h"

namespace vortikal {

/// Rolls the x axis round the y axis and leaves this gap between the ends of the link.
void wrap_link_around_y(double gap);
/// Maps the square from -1 - i to 1 + i onto the unit disk and keeps angles.
std::complex<double> conformal_square_to_disk(std::complex<double> point);

/// One edge (0 or 1) of the ribbon that `warp install` took from the link; both have as many points. Empty without one.
const std::vector<Vector3>& warping_link_edge(int edge);

void register_warp_command();

}  // namespace vortikal
