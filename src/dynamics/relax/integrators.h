#pragma once

#include "core/hooks.h"
#include "core/vector.h"

namespace vortikal {

enum ForceType { kVelocityDynamics = 1, kOverdamped = 2, kAlongZ = 64 };
extern int force_type;  ///< of ForceType; with any other value beads go on moving as they did before

/// Chooses how beads move from `force_type` and the r-mass switch.
void choose_integrator();
/// The overdamped way, with or without r-masses.
void choose_overdamped_integrator();
/// Where the chosen integrator wants to put a bead, at most `max-dr` away. Velocity dynamics changes its velocity.
Vector3 candidate_position(int bead);

/// Beads that are glued together: pulls and pushes them and moves them at once, whatever is in their way.
void move_clusters();
/// Wall or container, while `wall` is on.
void apply_wall();
/// Beads inside scenery objects turn back.
void apply_scenery_obstacles();
extern Slot<bool(const Vector3&)> point_in_obstacle;  ///< filled while scenery objects are obstacles

/// The container of `wall`, also a tool of other commands.
struct UtilitySphere {
  Vector3 centre;
  double radius = 6;
  bool operator==(const UtilitySphere&) const = default;
};
extern UtilitySphere utility_sphere;

}  // namespace vortikal
