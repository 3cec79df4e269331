#pragma once

#include "command/command.h"
#include "core/vector.h"

namespace vortikal {

// Trials that measure forces.

/// The time of ten rounds of the full repulsion.
void time_repulsion();
/// How much of the repulsion of each bead comes from near ones.
void compare_repulsions();
/// The exponent by which the force between two beads grows, or with repulsion falls, with their distance. Puts a new
/// knot in place of the link.
void measure_exponent(Vector3 (*pair_force)(int i, int j), bool repulsion);

/// Runs the user's alias `~record` with the next number when the two components of a small link have come apart, and
/// keeps the second.
void record_separation();
/// Ends the program when a component has three beads or fewer.
void trap_small_components();
/// Moves a lattice link until its first two components have about this length, and stops when the user asks or when
/// nothing moves.
void reach_lattice_length(int beads);

}  // namespace vortikal
