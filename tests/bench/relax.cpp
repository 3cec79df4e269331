// The relaxation step beside plain loops that compare every pair. One run prints how many times faster the step is.

#include "dynamics/relax/relax.h"

#include <cmath>

#include <benchmark/benchmark.h>

#include "app/startup.h"
#include "command/command.h"
#include "core/link.h"
#include "core/time.h"
#include "dynamics/relax/collision.h"
#include "dynamics/relax/forces.h"
#include "dynamics/relax/near_cylinders.h"

namespace vortikal {

namespace {

// Springs pull along the cylinders and every other pair of beads repels. Each force is added to
// one bead and taken from its partner, so the forces of the whole link sum to zero but for
// rounding.
void plain_forces() {
  std::fill_n(link.force.begin(), link.bead_count, kOrigin);
  for_each_cylinder([](int i, int) {
    const Vector3 d = link.position[link.next[i]] - link.position[i];
    const double q = vec_length2(d);
    // The factor q makes the pull grow with the cube of the length: a cylinder of length 2 pulls
    // with 8 times spring_k. Below a length of 0.1 there is no pull.
    const Vector3 f = q < 0.01 ? kOrigin : d * force_constants.spring_k * q;
    link.force[i] += f;
    link.force[link.next[i]] -= f;
  });
  for (int i = 0; i < link.bead_count; ++i)
    for (int j = i + 1; j < link.bead_count; ++j) {
      // Beads joined by a cylinder don't repel. In a ring of five, next catches the pair 0 and 4,
      // and prev catches 1 and 2.
      if (link.next[j] == i || link.prev[j] == i) continue;
      const Vector3 d = link.position[i] - link.position[j];
      // The floor keeps beads at the same place from dividing by zero.
      const double q = std::fmax(vec_length2(d), 0.01);
      const Vector3 f = d * (force_constants.charge_k / std::pow(q, force_constants.repulsion_exponent));
      link.force[i] += f;
      link.force[j] -= f;
    }
}

bool plain_move_is_safe(const Vector3& to, int bead, int neighbour) {
  bool safe = true;
  for_each_cylinder([&](int i, int) {
    const int next = link.next[i];
    // Cylinders that touch either end are left out, since they meet the moved one anyway. After a
    // first hit the walk goes on but does no more work.
    if (!safe || i == bead || i == neighbour || next == bead || next == neighbour) return;
    safe = !too_close(to, link.position[neighbour], link.position[i], link.position[next]);
  });
  return safe;
}

void plain_moves() {
  for (int i = 0; i < link.bead_count; ++i) {
    Vector3 move = link.force[i] * force_constants.time_step;
    if (const double length = vec_length(move); length > par.max_dr) move *= par.max_dr / length;
    const Vector3 to = link.position[i] + move;
    // Both cylinders of the bead must pass, or it stays. Positions change in place, so later beads
    // are tested against the moved ones.
    if (plain_move_is_safe(to, i, link.next[i]) && plain_move_is_safe(to, i, link.prev[i])) link.position[i] = to;
  }
}

/// A torus knot whose cylinders have the same length for every number of beads.
void make_knot(int beads) {
  static const bool started = (start_program_core(), true);
  (void)started;
  execute_command("reset");
  par.silent = 1;
  par.R_torus = 8.25 * beads / 300;
  par.d_torus = 2.75 * beads / 300;
  execute_commandf("torus 2 3 %d", beads);
  relax_state.running = true;
  derive_force_constants();
}

/// Seconds for one call, of the best of some.
template <class Function>
double seconds(int calls, Function function) {
  // Starts above any real time, so the first call replaces it.
  double best = 1e9;
  for (int i = 0; i < calls; ++i) {
    const Stopwatch watch;
    function();
    best = std::fmin(best, watch.seconds());
  }
  return best;
}

void relaxation_step(benchmark::State& state) {
  make_knot(int(state.range(0)));
  // The order matters: plain_moves uses the forces that plain_forces leaves in the link.
  const double plain_force = seconds(1, plain_forces), plain_move = seconds(1, plain_moves);
  // The plain moves have shifted beads, so the step gets a fresh knot.
  make_knot(int(state.range(0)));
  double total = 0;
  long steps = 0;
  for (auto _ : state) {
    const Stopwatch watch;
    relax_step();
    total += watch.seconds();
    ++steps;
  }
  const double move = seconds(20, move_beads);
  state.counters["plain_ms"] = 1e3 * (plain_force + plain_move);
  // Plain loops of 50 ms against a mean step of 2 ms give 25.
  state.counters["times_faster"] = (plain_force + plain_move) / (total / double(steps));
  state.counters["moves_plain_ms"] = 1e3 * plain_move;
  state.counters["moves_ms"] = 1e3 * move;
}
BENCHMARK(relaxation_step)->Arg(300)->Arg(3000)->Arg(20000)->Unit(benchmark::kMillisecond);

}  // namespace

}  // namespace vortikal
