#pragma once

#include <string>

#include "lattice/engine/engine.h"

namespace vortikal {

/// Every pair of vertices that aren't neighbours on the ring has the energy A exp(-kappa d) / d at the distance d along
/// the axes, and nu more at distance 1.
struct LatticeEnergyParameters {
  double A = 0.01, kappa = 0.32, nu = -0.26;
};
const LatticeEnergyParameters& lattice_energy_parameters();
void set_lattice_energy_parameters(const LatticeEnergyParameters& parameters);

double pair_energy(const IntVector3& s, const IntVector3& t);
/// Of a site with the starts of the edges from a on to b.
double site_energy(const CubicLatticeKnot& engine, const IntVector3& site, int a, int b);
/// Of the first component.
double lattice_energy(const CubicLatticeKnot& engine);
/// "A = %f, kappa = %f, nu = %f"
std::string energy_blurt_values();

}  // namespace vortikal
