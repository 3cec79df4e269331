#pragma once

#include <utility>
#include <vector>

#include "lattice/engine/edge_map.h"

namespace vortikal {

// Moves that let two strands pass through each other, and so may change the knot type. They leave frozen edges alone.

using EdgePair = std::pair<int, int>;

/// The middle of another dip that hooks through the dip around e's start; -1: none.
int is_tight_clasp(const CubicLatticeKnot& engine, const EdgeMap& map, int e);
/// A parallel edge two steps aside with room between and around them; -1: none.
int is_parsite(const CubicLatticeKnot& engine, const EdgeMap& map, int e);

/// Every clasp once.
std::vector<EdgePair> find_tight_clasps(const CubicLatticeKnot& engine);
/// Every edge that has a partner, with it.
std::vector<EdgePair> find_parsites(const CubicLatticeKnot& engine);

/// Undoes a clasp near a random edge; the knot loses four edges. False: there is none.
bool bfacf_strand_pass(CubicLatticeKnot& engine);
/// Winds a strand near a random edge of a knot once round its partner at a parallel site, with ten edges more.
bool clk_random_parsite_pass(CubicLatticeKnot& engine);

}  // namespace vortikal
