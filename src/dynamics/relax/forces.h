#pragma once

#include <array>
#include <vector>

#include "core/hooks.h"
#include "core/vector.h"

namespace vortikal {

/// Derived from `hooke`, `charge`, `tinc` and `power` at the start of every step.
struct ForceConstants {
  double spring_k = 0.05, charge_k = 1.5, time_step = 0.75, repulsion_exponent = 3;
};
extern ForceConstants force_constants;
void derive_force_constants();

enum ForceType { kVelocityDynamics = 1, kOverdamped = 2, kAlongZ = 64 };
extern int force_type;  ///< of ForceType; with any other value beads go on moving as before

/// Adds all enabled terms to `link.force`, in their order.
void apply_force_terms();
void apply_elecforce();
void apply_aelecforce();
/// Beads that are glued together: pulls, pushes and moves them at once.
void move_clusters();

// Laws between two points or beads. Spring laws pull the first to the second, the repulsion pushes it away.

Vector3 spring_force_between(const Vector3& p, const Vector3& q);
Vector3 pair_spring_force(int i, int j);
Vector3 pair_rest_spring_force(int i, int j);
Vector3 pair_repulsion_force(int i, int j);
/// The sum over all beads of the repulsion law; it points from the point to the beads.
Vector3 elec_force_at_point(const Vector3& point);
double elec_pair_potential(const Vector3& p, const Vector3& q);
/// The exact force of the cylinder E on the ends of the cylinder F. The result is its energy when wanted, else 0.
double cylinder_pair_force(const Vector3& e0, const Vector3& e1, const Vector3& f0, const Vector3& f1, Vector3& on_f0,
                           Vector3& on_f1, bool want_energy);

// Moving.

/// Chooses how beads move from `force_type` and the r-mass switch.
void choose_integrator();
/// Where the chosen integrator wants to put a bead; never farther away than `max-dr`.
Vector3 candidate_position(int bead);
/// Wall or container, then the scenery's obstacles.
void apply_wall();
void apply_scenery_obstacles();

// Anchors: one for each bead.

extern std::vector<Vector3> anchor_positions;
/// Makes an anchor for every bead.
void anchors_alloc();

// What other modules own or set.

extern Vector3 gravity_direction;  ///< of length 1
/// The utility sphere serves as container.
struct UtilitySphere {
  Vector3 centre;
  double radius = 6;
};
extern UtilitySphere utility_sphere;
/// The bead that the mouse pulls while `drag` is on. The spring's other end is link.position[link.bead_capacity].
struct MouseSpring {
  int bead = -1;  ///< -1: none
  Vector3 drift;  ///< unit vector along which the other end moves by itself, or zero
};
extern MouseSpring mouse_spring;
extern Slot<void(int on)> set_drag_mode_hook;         ///< called in every step with `drag`
extern Slot<void()> mouse_spring_drifted;             ///< the spring's end has moved by itself
extern Slot<bool(const Vector3&)> point_in_obstacle;  ///< filled while scenery objects are obstacles

/// Start values of everything here.
void reset_forces();
void register_forces();

}  // namespace vortikal
