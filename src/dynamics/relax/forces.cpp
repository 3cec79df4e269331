#include "dynamics/relax/forces.h"

#include <algorithm>
#include <any>
#include <cmath>
#include <cstdint>
#include <span>
#include <utility>

#include "command/lending.h"
#include "command/reset.h"
#include "core/belongings.h"
#include "core/fingerprint.h"
#include "core/kept.h"
#include "core/link.h"
#include "core/numbers.h"
#include "core/output.h"
#include "core/parallel.h"
#include "core/program.h"
#include "core/time.h"
#include "dynamics/relax/collision.h"
#include "dynamics/relax/integrators.h"
#include "dynamics/relax/relax.h"
#include "dynamics/relax/repulsion.h"

namespace vortikal {

ForceConstants force_constants;
std::vector<Vector3> anchor_positions;
bool keep_anchors_once = false;
Vector3 gravity_direction{0, -1, 0};
MouseSpring mouse_spring;
Slot<void()> mouse_spring_drifted;

namespace {

constexpr double kSpringThreshold = 0.01, kRepulsionFloor = 0.01;  // both squared lengths

std::vector<bool> anchored;
bool anchors_are_set = false;  // for the present link

Vector3 spring_law(const Vector3& d) {
  const double q = vec_length2(d);
  return q >= kSpringThreshold ? d * (force_constants.spring_k * q) : kOrigin;
}
Vector3 repulsion_law(const Vector3& d) {
  return d * repulsion_factor(vec_length2(d));
}
Vector3 rest_spring_law(const Vector3& d) {
  const double excess = vec_length(d) - par.spring_length;
  if (excess == 0) return kOrigin;
  const double power = par.amfpower - 1;
  const double size = force_constants.spring_k * (power == 1 ? std::fabs(excess) : std::pow(std::fabs(excess), power));
  return d * (excess < 0 ? -size : size);
}

void apply_anchor_force() {
  anchors_alloc();
  if (!anchors_are_set && par.ancauto) set_anchors(0, link.bead_count);
  for (int i = 0; i < link.bead_count; ++i) {
    if (anchored[i])
      link.force[i] += par.ancmag * spring_law(anchor_positions[i] - link.position[i]);
    else
      anchor_positions[i] = link.position[i];
  }
}

void forget_anchors() {
  anchor_positions.clear();
  anchored.clear();
  anchors_are_set = false;
}
void anchors_follow(int, const NewBeadNumber& number) {
  if (anchored.empty()) return;
  const auto places = std::exchange(anchor_positions, {link.position.begin(), link.position.begin() + link.bead_count});
  const auto had_one = std::exchange(anchored, std::vector<bool>(std::size_t(link.bead_count)));
  for (std::size_t i = 0; i < places.size(); ++i)
    if (const int now = had_one[i] ? number(int(i)) : -1; now >= 0) {
      anchor_positions[now] = places[i];
      anchored[now] = true;
    }
}
using Anchors = std::pair<std::vector<Vector3>, std::vector<bool>>;
std::any copy_anchors() {
  return anchored.empty() ? std::any() : Anchors(anchor_positions, anchored);
}
void add_anchors(const std::any& copy, int first_bead) {
  const auto& [places, had_one] = std::any_cast<const Anchors&>(copy);
  anchor_positions.resize(first_bead);
  anchored.resize(first_bead);
  anchor_positions.insert(anchor_positions.end(), places.begin(), places.end());
  anchored.insert(anchored.end(), had_one.begin(), had_one.end());
}

template <class Law>
void apply_along_cylinders(Law law) {
  for_each_cylinder([&](int k, int) {
    const int next = link.next[k];
    const Vector3 f = law(link.position[next] - link.position[k]);
    link.force[k] += f;
    link.force[next] -= f;
  });
}

void apply_thermalforce() {
  for (int i = 0; i < link.bead_count; ++i) {
    const Vector3 direction = vec_random_unit();
    link.force[i] += direction * (par.thfstrength * random_uniform());
  }
}
void apply_gravity() {
  for (int i = 0; i < link.bead_count; ++i) link.force[i] += par.grastrength * gravity_direction;
}
void apply_bendforce() {
  for (int i = 0; i < link.bead_count; ++i) {
    const Vector3 middle = vec_midpoint(link.position[link.prev[i]], link.position[link.next[i]]);
    link.force[i] += par.bencon * spring_law(link.position[i] - middle);
  }
}

/// Pulls every pair of ends of open components together.
void apply_endforce() {
  std::vector<int> ends;
  for (int k = 0; k < link.component_count; ++k) {
    const ComponentRecord& c = link.component[k];
    if (c.closed) continue;
    ends.push_back(c.last);
    if (c.first != c.last) ends.push_back(c.first);
  }
  for (int end : ends)
    for (int partner : ends) {
      if (end <= partner) continue;
      const Vector3 &e = link.position[end], &p = link.position[partner];
      const Vector3 f = par.par0 * vec_unit(spring_law(p - e)) - repulsion_law(e - p);
      link.force[end] += f;
      link.force[partner] -= f;
    }
}
void apply_tanforce() {
  for_each_cylinder(
      [](int k, int) { link.force[k] += par.tanmag * vec_unit(link.position[link.next[k]] - link.position[k]); });
}

/// The exact forces between all pairs of cylinders, closing ones included.
void apply_symmforce() {
  struct Ends {
    Vector3 first, second;
  };
  const int n = link.bead_count;
  std::vector<Ends> on(n);
  auto sum = [&](int j) {
    for (int i = 0; i < n; ++i) {
      if (i == j) continue;
      Vector3 first, second;
      cylinder_pair_force(link.position[i], link.position[link.next[i]], link.position[j], link.position[link.next[j]],
                          first, second, false);
      on[j].first += first;
      on[j].second += second;
    }
  };
  parallel_for(n, sum, !par.Debug && n > 50);  // the diagnostic output has an order
  for (int j = 0; j < n; ++j) {
    link.force[j] += on[j].first;
    link.force[link.next[j]] += on[j].second;
  }
}

}  // namespace

void derive_force_constants() {
  force_constants = {0.05 * par.hooke, 0.1 * par.charge, 0.05 * par.tinc, (par.power + 1) / 2};
}

void apply_force_terms(void (*plugin)()) {
  if (par.anchor) apply_anchor_force();
  if (par.mechforce) apply_along_cylinders(spring_law);
  if (par.amechforce) apply_along_cylinders(rest_spring_law);
  if (par.thermalforce) apply_thermalforce();
  if (par.elecforce) apply_elecforce();
  if (par.aelecforce) apply_aelecforce();
  if (par.gravity) apply_gravity();
  if (par.bendforce) apply_bendforce();
  if (par.extforce) plugin();
  if (par.endforce) apply_endforce();
  if (par.tanforce) apply_tanforce();
  if (par.symmforce) apply_symmforce();
}
void apply_velforce() {
  for (int i = 0; i < link.bead_count; ++i) link.force[i] -= par.velmag * link.velocity[i];
}
void measure_forces() {
  // Anchors that the next run will set don't pull yet.
  const Kept anchor(par.anchor, par.anchor && anchors_are_set), chance(par.thermalforce, 0), plugin(par.extforce, 0);
  derive_force_constants();
  std::fill_n(link.force.begin(), link.bead_count, kOrigin);
  apply_force_terms(nullptr);
  if (force_type == kVelocityDynamics && par.velforce) apply_velforce();
}
void refresh_shown_forces() {
  static std::uint64_t measured = 0;
  if (!program.graphics || relax_state.running || par.HVA || link.bead_count > relax_state.bead_limit) return;
  const std::uint64_t shape = link_fingerprint();
  const auto beads = std::span(link.force).first(link.bead_count);
  const bool cleared = std::ranges::count(beads, kOrigin) == link.bead_count;  // the same link may have come again
  if (shape != std::exchange(measured, shape) || cleared) measure_forces();
}

void apply_mouse_spring() {
  static double before = elapsed_seconds();
  const double now = elapsed_seconds(), passed = std::fmin(now - before, 0.5);  // it was off for longer
  before = now;
  const int bead = mouse_spring.bead.number();
  if (!valid_bead(bead)) return;
  Vector3& end = link.position[link.bead_capacity];
  if (mouse_spring.drift != kOrigin) {
    end += mouse_spring.drift * (10 * passed);
    mouse_spring_drifted();
  }
  link.force[bead] -= (link.position[bead] - end) * (par.dragmag * 0.33333);
}

Vector3 spring_force_between(const Vector3& p, const Vector3& q) {
  return spring_law(q - p);
}
Vector3 pair_spring_force(int i, int j) {
  return spring_law(link.position[j] - link.position[i]);
}
Vector3 pair_rest_spring_force(int i, int j) {
  return rest_spring_law(link.position[j] - link.position[i]);
}
Vector3 pair_repulsion_force(int i, int j) {
  return repulsion_law(link.position[i] - link.position[j]);
}
Vector3 elec_force_at_point(const Vector3& point) {
  Vector3 sum;
  for (int i = 0; i < link.bead_count; ++i) sum += repulsion_law(link.position[i] - point);
  return sum;
}
double elec_pair_potential(const Vector3& p, const Vector3& q) {
  return force_constants.charge_k / std::sqrt(std::fmax(vec_dist2(p, q), kRepulsionFloor));
}

double cylinder_pair_force(const Vector3& e0, const Vector3& e1, const Vector3& f0, const Vector3& f1, Vector3& on_f0,
                           Vector3& on_f1, bool want_energy) {
  on_f0 = on_f1 = kOrigin;
  const Vector3 between = vec_midpoint(f0, f1) - vec_midpoint(e0, e1), e = e1 - e0, f = f1 - f0;
  const double distance = vec_length(between), length_e = vec_length(e), length_f = vec_length(f);
  const Vector3 r = vec_unit(between), unit_e = vec_unit(e), unit_f = vec_unit(f);
  const double cos_alpha = vec_dot(unit_e, r);
  if (distance == 0 || 1 - cos_alpha * cos_alpha < 0.0001) return 0;
  const double sin_alpha = std::sqrt(1 - cos_alpha * cos_alpha);
  const double k = par.syfmag * length_f * length_e * sin_alpha / (distance * distance);
  on_f0 = on_f1 = r * (par.sytmag * k / distance);

  const double cos_beta = vec_dot(unit_f, r), size_beta = std::fabs(cos_beta);
  const Vector3 up = vec_cross(r, unit_f);
  Vector3 turn;
  if (size_beta >= 1e-5) {
    turn = cos_beta >= 0 ? vec_cross(unit_f, up) : vec_cross(up, unit_f);
    if (!vec_is_zero(turn)) {
      turn = vec_unit(turn);
      const Vector3 couple = turn * (k * size_beta * par.syrmag);
      on_f1 += couple;
      on_f0 -= couple;
    } else if (par.Debug) {
      std::printf("found zero `that', cos_beta = %f\n", size_beta);
    }
  }
  on_f0 *= 0.01;
  on_f1 *= 0.01;

  if (par.Debug >= 1001) {
    auto print = [](const char* name, const Vector3& v, const char* end = "\n") {
      std::printf("%s = %.11f %.11f %.11f%s", name, v.x, v.y, v.z, end);
    };
    print("rhat", r);
    std::printf("rho = %.11f\n", distance);
    std::printf("cos_alpha = %.11f, sin_alpha = %.11f,             \ndot (dc_hat, rhat) = %.11f\n", cos_alpha,
                sin_alpha, cos_alpha);
    std::printf("mag_dc = %.11f, mag_fe = %.11f\n", length_e, length_f);
    print("dc", e, "");
    std::printf(",  mag_dc = %.11f\n", length_e);
    std::printf("K = %.11f\n", k);
    print("rhat", r);
    print("fe", f);
    print("up", up);
    std::printf("cos_beta = %.11f\n", size_beta);
    print("that", turn);
    print("forceE", on_f0);
    print("forceF", on_f1);
  }
  if (!want_energy || 1 - cos_beta * cos_beta < 1e-5) return 0;
  return k * std::sqrt(1 - cos_beta * cos_beta);
}

void anchors_alloc() {
  if (std::ssize(anchor_positions) >= link.bead_count) return;
  print_verbose("initializing anchors...\n");
  const int old = int(anchor_positions.size());
  anchor_positions.insert(anchor_positions.end(), link.position.begin() + old, link.position.begin() + link.bead_count);
  anchored.resize(link.bead_count, false);
}
void set_anchors(int first, int last, int step) {
  anchors_alloc();
  if (!anchors_are_set && par.ancauto) anchored.assign(anchored.size(), false);  // they are of an earlier form
  anchors_are_set = true;
  for (long i = std::max(first, 0); i < std::min(last, link.bead_count); i += std::max(step, 1)) {
    anchor_positions[i] = link.position[i];
    anchored[i] = true;
  }
}

void reset_forces() {
  par.power = 5;
  par.charge = 15;
  par.tinc = 15;
  par.hooke = 1;
  self_avoid_table.fill(1);
  force_type = kOverdamped;
  collision_mode = kFastNoCollisions;
  choose_overdamped_integrator();
  relax_state.bead_limit = 3000;
}

void register_forces() {
  add_reset_hook(ResetStep::Forces, reset_forces);
  lend_with_link(force_type);
  lend_with_link(collision_mode);
  lend_with_link(relax_state.bead_limit);
  knot_changed_hooks.add(KnotChangedStep::Anchors, [] {
    if (!std::exchange(keep_anchors_once, false)) anchors_are_set = false;
  });
  register_belonging({forget_anchors, anchors_follow, copy_anchors, add_anchors});
}

}  // namespace vortikal
