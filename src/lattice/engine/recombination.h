#pragma once

#include <string>
#include <vector>

#include "lattice/engine/strand_passage.h"

namespace vortikal {

// Recombination: where two opposite sides of a unit square are edges of the knot, the other two sides take their place.
// This splits a component, joins two, or turns a part of one round.

/// Which pairs of edges count as sites.
struct RecombinationRules {
  bool direct = true;       ///< the edges run in opposite directions, else in the same one
  bool limiting = false;    ///< links only join their components
  int least = 0, most = 0;  ///< steps between the edges; most 0: any
};
extern RecombinationRules recombination_rules;

/// Every site once.
std::vector<EdgePair> recombo_scan_sites(const CubicLatticeKnot& engine);

/// False when nothing has changed. When the edges don't form a site, or the engine would become inconsistent, a text
/// tells why, and the engine must not be used any more.
struct Recombined {
  bool done = false;
  std::string failure = {};
};
Recombined perform_recombination(CubicLatticeKnot& engine, int e1, int e2);

}  // namespace vortikal
