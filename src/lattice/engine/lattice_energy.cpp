/*
 * Gives two lattice sites an energy by their distance along the axes, an exponentially damped
 * 1/distance term plus an extra for neighbours, and sums it for one site or for the knot's first
 * component. Pairs are looked up in a table, which has to be refilled whenever the parameters
 * change.
 */
#include "lattice/engine/lattice_energy.h"

#include <array>
#include <cmath>
#include <cstdlib>

#include "core/output.h"

namespace vortikal {

namespace {

LatticeEnergyParameters values;

double energy_at(int distance) {
  return values.A * std::exp(-values.kappa * distance) / distance + (distance == 1 ? values.nu : 0);
}

/// By distance, as moves ask for it millions of times.
using EnergyTable = std::array<double, 1024>;
EnergyTable make_table() {
  EnergyTable table{};
  for (int d = 1; d < std::ssize(table); ++d) table[d] = energy_at(d);
  return table;
}
// Must stand below `values`, from which it is filled at the start.
EnergyTable energy_table = make_table();

}  // namespace

const LatticeEnergyParameters& lattice_energy_parameters() {
  return values;
}
void set_lattice_energy_parameters(const LatticeEnergyParameters& parameters) {
  values = parameters;
  energy_table = make_table();
}

// Place 0 of the table stays 0, so a site adds nothing with itself.
double pair_energy(const IntVector3& s, const IntVector3& t) {
  const IntVector3 d = s - t;
  const int distance = std::abs(d.x) + std::abs(d.y) + std::abs(d.z);
  return distance < std::ssize(energy_table) ? energy_table[distance] : energy_at(distance);
}
// Includes the starts of both a and b. b must be in a's ring, or the walk never ends. The free end
// of an open arc is added whichever edge b is.
double site_energy(const CubicLatticeKnot& engine, const IntVector3& site, int a, int b) {
  double sum = pair_energy(site, engine.edges[a].start);
  while (a != b) {
    a = engine.next(a);
    sum += pair_energy(site, engine.edges[a].start);
  }
  const LatticeComponent& c = engine.component_of(b);
  return c.open ? sum + pair_energy(site, engine.end_of(c.last)) : sum;
}
// Neighbours along the knot are left out, also the first and last site of a ring: a unit square
// has just its two diagonals, each at distance 2.
double lattice_energy(const CubicLatticeKnot& engine) {
  if (engine.components.empty()) return 0;
  std::vector<IntVector3> w;
  const LatticeComponent& c = engine.components[0];
  for (int i = 0, e = c.first; i < c.nedges; ++i, e = engine.next(e)) w.push_back(engine.edges[e].start);
  if (c.open) w.push_back(engine.end_of(c.last));
  double sum = 0;
  for (std::size_t i = 0; i < w.size(); ++i)
    for (std::size_t j = i + 2; j < w.size(); ++j)
      if (c.open || i > 0 || j + 1 < w.size()) sum += pair_energy(w[i], w[j]);
  return sum;
}
std::string energy_blurt_values() {
  return text_printf("A = %f, kappa = %f, nu = %f", values.A, values.kappa, values.nu);
}

}  // namespace vortikal
