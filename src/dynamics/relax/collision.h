#pragma once

#include <array>
#include <vector>

#include "core/vector.h"

namespace vortikal {

enum CollisionMode { kAllowCollisions = 1, kNoCollisions = 2, kFastNoCollisions = 4 };
extern int collision_mode;  ///< of CollisionMode
/// Component k is tested against itself while entry k modulo 6 is not 0.
using SelfAvoidTable = std::array<int, 6>;
extern SelfAvoidTable self_avoid_table;

/// Whether the segment from a candidate position of the bead to its neighbour keeps the distance `close` from every
/// cylinder that touches neither. For single questions: it looks at the whole link.
bool move_is_safe(const Vector3& candidate, int bead, int neighbour, int component);
/// Whether all cylinders keep that distance as they are.
bool is_safe();

/// Moves every bead to its candidate position where the collision mode allows it. A bead moves at once: later ones see
/// it. Counts the refused moves.
void move_beads();
/// How far a bead may slide between two tests: a step below `close` can't carry a strand from one side of another to a
/// safe place on the other side.
double slide_step();
/// Moves beads to their targets one after the other in small steps, as far as the collision mode allows.
struct Slide {
  int bead;
  Vector3 target;
  bool arrived = false;
};
void slide_beads(std::vector<Slide>& slides);
/// Moves a component as a whole, as far as the collision mode and the other components allow. Who has far to go needs
/// several calls.
void slide_component(int component, const Vector3& shift);
/// Splits the cylinders that held beads back in the last step, as far as their halves can still move.
void split_stuck_cylinders();

}  // namespace vortikal
