#pragma once

#include <optional>
#include <utility>

#include "core/parameters.h"

namespace vortikal {

/// Chooses what the meridian of torus knots and all coordinates of Lissajous knots follow: 0 sine and cosine, 1
/// triangles, 2 squares, 3 triangles of growing frequency.
void set_torus_function(int choice);
/// The wave that stands for the cosine.
double torus_cosine(double x);

struct TorusSize {
  double R = par.R_torus, d = par.d_torus;          ///< radii of the core circle and of the tube
  double phi = par.phi_torus, rot = par.rot_torus;  ///< turns along the meridian and about the axis, in degrees
};
/// The torus knot or link that runs p times about the axis and q times about the core. Without a number of beads there
/// are `N-torus`, or as many as the knot needs. Without a size, fewer than 1 bead means the latter, and fewer than 0
/// also at least `N-torus` for each component.
void construct_torus_knot(int p, int q, std::optional<int> beads, const std::optional<TorusSize>& size = {});
/// p and q of the n-th torus knot by crossing number, a random one for n below 1.
std::pair<int, int> numbered_torus_knot(int n);
/// Replaces the link by that knot and gives p and q.
std::pair<int, int> construct_numbered_torus_knot(int n);

void register_torus_commands();

}  // namespace vortikal
