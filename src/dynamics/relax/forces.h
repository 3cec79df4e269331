#pragma once

#include <vector>

#include "core/hooks.h"
#include "core/kept_beads.h"
#include "core/vector.h"

namespace vortikal {

/// Derived from `hooke`, `charge`, `tinc` and `power` at the start of every step.
struct ForceConstants {
  double spring_k = 0.05, charge_k = 1.5, time_step = 0.75, repulsion_exponent = 3;
};
extern ForceConstants force_constants;
void derive_force_constants();

/// Adds all enabled terms to `link.force`, in their order; `plugin` is called among them while `extforce` is on.
void apply_force_terms(void (*plugin)());
void apply_velforce();
/// Fills `link.force` for the link as it lies, with all terms but chance and the plug-in.
void measure_forces();
/// Before a frame shows forces: a link that doesn't relax gets those that act on it as it lies.
void refresh_shown_forces();
/// The pull of the mouse on one bead, while `drag` is on.
void apply_mouse_spring();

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

// Anchors pull beads back to their places.

extern std::vector<Vector3> anchor_positions;
/// Makes sure that there is an anchor for every bead. A bead that none was set for carries its anchor along.
void anchors_alloc();
/// The anchors of the beads from first on below last, in steps, become the beads' present places.
void set_anchors(int first, int last, int step = 1);
/// Set before a change that belongs to a run: the next `knot_changed` leaves the anchors to the beads that have them.
extern bool keep_anchors_once;

// What other modules own or set.

extern Vector3 gravity_direction;  ///< of length 1
/// The bead that the mouse pulls. The spring's other end is link.position[link.bead_capacity].
struct MouseSpring {
  KeptBead bead = -1;  ///< -1: none
  Vector3 drift;       ///< unit vector along which the other end moves by itself, or zero
};
extern MouseSpring mouse_spring;
extern Slot<void()> mouse_spring_drifted;  ///< the spring's end has moved by itself

/// Start values of everything that moves beads.
void reset_forces();
void register_forces();

}  // namespace vortikal
