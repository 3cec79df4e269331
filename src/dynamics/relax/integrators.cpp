/*
 * Turns the force on a bead into a move and sends beads back from walls, containers and obstacles.
 * One function pointer holds the current law of motion: the choose functions set it from
 * `force_type` and the r-mass switch, and candidate_position calls it without changing the
 * position itself. In a step clusters are moved here first; walls and containers come after the
 * other beads have moved, and correct positions through slide_beads or turn velocities. The
 * overdamped laws ignore velocities.
 */
#include "dynamics/relax/integrators.h"

#include <cmath>

#include "core/link.h"
#include "dynamics/relax/collision.h"
#include "dynamics/relax/forces.h"
#include "dynamics/relax/masses.h"

namespace vortikal {

int force_type = kOverdamped;
UtilitySphere utility_sphere;
Slot<bool(const Vector3&)> point_in_obstacle;

namespace {

Vector3 capped_move(const Vector3& move) {
  const double length = vec_length(move);
  if (!std::isfinite(length)) return kOrigin;
  // The direction stays: with `max-dr` 0.5 a move of length 2 is multiplied by 0.25. A negative
  // limit counts as 0, or the bead would go backwards.
  return length > par.max_dr ? move * (std::fmax(par.max_dr, 0) / length) : move;
}

Vector3 integrate_overdamped(int i) {
  return capped_move(link.force[i] * force_constants.time_step);
}
Vector3 integrate_overdamped_mass(int i) {
  return capped_move(link.force[i] * (force_constants.time_step * link.rmass[i]));
}
Vector3 move_accelerated(int i, const Vector3& acceleration) {
  Vector3& velocity = link.velocity[i];
  // The move is made from the new velocity: from rest, acceleration 2 and time step 0.1 give
  // velocity 0.2 and a move of 0.02. The cap shortens just the move, not the velocity.
  velocity += acceleration * force_constants.time_step;
  // With too large a time step it swings up beyond all numbers; then the bead starts again from rest.
  if (!std::isfinite(vec_length(velocity))) velocity = kOrigin;
  return capped_move(velocity * force_constants.time_step);
}
Vector3 integrate_velocity(int i) {
  return move_accelerated(i, link.force[i]);
}
Vector3 integrate_velocity_mass(int i) {
  return move_accelerated(i, link.force[i] * link.rmass[i]);
}
Vector3 integrate_z_only(int i) {
  return {0, 0, integrate_overdamped(i).z};  // the cap holds for the full move
}

using BeadIntegrator = Vector3 (*)(int bead);
BeadIntegrator integrator = integrate_overdamped;

Vector3 pair_force_in_clusters(int i, int j) {
  const int a = link.cluster[i], b = link.cluster[j];
  // The sum is zero for opposite numbers: cluster 2 is drawn to -2 by springs, pushed away from 3,
  // and feels nothing from its own beads.
  return a == b ? kOrigin : a + b == 0 ? pair_spring_force(i, j) : pair_repulsion_force(i, j);
}

/// The shapes of the container, by `walindex`. Frozen beads stay where they are.
void apply_container(int shape) {
  const auto& [centre, radius] = utility_sphere;
  std::vector<Slide> slides;
  for (int i = 0; i < link.bead_count; ++i) {
    const Vector3 from_centre = link.position[i] - centre;
    const double distance = vec_length(from_centre);
    if (shape == 101 && distance >= radius && link.rmass[i] != 0)
      slides.push_back({i, centre + (radius - 0.01) * vec_unit(from_centre)});
    // A bead exactly at the centre has no direction outwards, so it leaves along x.
    if (shape == 102 && distance <= radius && link.rmass[i] != 0)
      slides.push_back({i, centre + (radius + 0.01) * (distance > 0 ? vec_unit(from_centre) : kAxisX)});
    if (shape == 103 && distance >= radius) link.velocity[i] = -link.velocity[i];
    if (shape == 104 && distance > radius) link.velocity[i] = -par.par0 * vec_unit(link.position[i]);
  }
  slide_beads(slides);
}

}  // namespace

// rmass_command calls this under any `force_type`; with velocity dynamics or motion along z,
// choose_integrator puts theirs back in the next step.
void choose_overdamped_integrator() {
  integrator = mass_switches.on ? integrate_overdamped_mass : integrate_overdamped;
}
void choose_integrator() {
  if (force_type == kVelocityDynamics) integrator = mass_switches.on ? integrate_velocity_mass : integrate_velocity;
  if (force_type == kAlongZ) integrator = integrate_z_only;
  if (force_type == kOverdamped) choose_overdamped_integrator();
}
Vector3 candidate_position(int bead) {
  return link.position[bead] + integrator(bead);
}

void move_clusters() {
  if (!link.cluster_count) return;
  // All forces come before the first move: beads that are glued together stay so only as they feel the same.
  for (int i = 0; i < link.bead_count; ++i) {
    // Beads of negative clusters keep the force they already have, yet the second loop moves them
    // too.
    if (link.cluster[i] <= 0) continue;
    link.force[i] = kOrigin;
    for (int j = 0; j < link.bead_count; ++j) link.force[i] += pair_force_in_clusters(i, j);
  }
  for (int i = 0; i < link.bead_count; ++i) {
    if (link.cluster[i] == 0) continue;
    // The other beads get their friction later in the step.
    if (force_type == kVelocityDynamics && par.velforce) link.force[i] -= par.velmag * link.velocity[i];
    link.position[i] = candidate_position(i);
    link.force[i] = kOrigin;
  }
}

void apply_wall() {
  if (!par.wall) return;
  if (par.walindex >= 100) return apply_container(par.walindex);
  int axis = par.walindex;
  if (axis < 0 || axis > 2) {
    apply_container(103);
    axis = 2;
  }
  std::vector<Slide> slides;
  for (int i = 0; i < link.bead_count; ++i) {
    Vector3 mirrored = link.position[i];
    if (!(mirrored[axis] < par.walvalue)) continue;
    // With the wall at -5, a bead at -5.2 goes to -4.8.
    mirrored[axis] = 2 * par.walvalue - mirrored[axis];
    slides.push_back({i, mirrored});
  }
  slide_beads(slides);
  // Velocities wait for slide_beads, since they depend on whether the bead arrived.
  for (const Slide& slide : slides) {
    double& speed = link.velocity[slide.bead][axis];
    speed = slide.arrived ? -speed : std::fabs(speed);  // one that was held back goes on trying
  }
}

void apply_scenery_obstacles() {
  if (!point_in_obstacle) return;
  for (int i = 0; i < link.bead_count; ++i)
    if (point_in_obstacle(link.position[i])) link.velocity[i] = -link.velocity[i];
}

}  // namespace vortikal
