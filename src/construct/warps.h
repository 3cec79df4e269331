#pragma once

#include <complex>

namespace vortikal {

/// Rolls the x axis round the y axis and leaves this gap between the ends of the link; false after a message.
bool wrap_link_around_y(double gap);
/// Maps the square from -1 - i to 1 + i onto the unit disk and keeps angles.
std::complex<double> conformal_square_to_disk(std::complex<double> point);

void register_warp_command();

}  // namespace vortikal
