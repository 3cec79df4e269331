#pragma once

#include "lattice/engine/engine.h"

namespace vortikal {

// Monte Carlo moves. None of them lets a strand pass through another, and a move that is refused changes nothing. The
// chances of the three elementary moves depend on the change of length, so that the lengths follow the fugacity z.

enum LatticeMethod { kBfacf = 1, kKjc = 2, kMove0Only = 4, kBfacfQ = 8, kBfacfX = 16, kPivot = 32 };
/// Attempts one move of a random edge; whether one was made.
using LatticeStep = bool (*)(CubicLatticeKnot&);
LatticeStep lattice_step_of(int method);

bool perform_move(CubicLatticeKnot& engine);
bool perform_move_kjc(CubicLatticeKnot& engine);
bool perform_move_move0_only(CubicLatticeKnot& engine);
/// Weighs a polygon of length n by n^(q - 1) too.
bool perform_move_q(CubicLatticeKnot& engine);
/// Like perform_move, but no two edges may lie over each other in the xy plane.
bool x_perform_move(CubicLatticeKnot& engine);
/// Turns or mirrors a whole arc about the line through its ends.
bool perform_move_pivot(CubicLatticeKnot& engine);

/// The chances of perform_move_q.
inline constexpr int kMostQLengths = 16'008;
void init_probabilities_q(CubicLatticeKnot& engine, bool verbose, double z, double q);
/// What x_perform_move needs to know of the projection.
void init_plattice(CubicLatticeKnot& engine);

}  // namespace vortikal
