#pragma once

#include <optional>

namespace vortikal {

/// Frequencies and phases, in radians, of a curve in the cube of half-width `R-torus`. The waves are those of
/// set_torus_function. With a second frequency in z, that coordinate is the mean of two waves.
struct Lissajous {
  int nx = 0, ny = 0, nz = 0;
  double phi_x = 0, phi_y = 0;
  int nz2 = 0;
  double phi_z = 0;
  bool two_modes = false;
};
/// Without a number of beads there are `N-torus`, or as many as the curve needs.
void construct_lissajous(const Lissajous& curve, std::optional<int> beads);

void register_lissajous_commands();

}  // namespace vortikal
