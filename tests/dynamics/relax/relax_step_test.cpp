/*
 * Compares the relaxation step with a slow second version written as plain loops. `plain_forces`
 * fills `link.force` from the current positions, then `plain_moves` uses these forces to move one
 * bead after the other, asking `plain_test` about each move. The main test runs both versions side
 * by side from the same start, and the last test checks the repulsion against its formula.
 */
#include <cmath>

#include "core/geometry.h"
#include "core/link.h"
#include "dynamics/relax/collision.h"
#include "dynamics/relax/forces.h"
#include "dynamics/relax/relax.h"
#include "support/session.h"

namespace vortikal {

namespace {

// The step as simple loops over all pairs.

void plain_forces() {
  std::fill_n(link.force.begin(), link.bead_count, kOrigin);
  for_each_cylinder([](int i, int) {
    const Vector3 f = pair_spring_force(i, link.next[i]);
    link.force[i] += f;
    link.force[link.next[i]] -= f;
  });
  for (int i = 0; i < link.bead_count; ++i)
    for (int j = i + 1; j < link.bead_count; ++j) {
      // Neighbours are held by springs and don't repel. Both directions are asked, as the last and
      // first bead of a closed component are neighbours too, while the ends of an open one do
      // repel each other.
      if (link.next[j] == i || link.prev[j] == i) continue;
      const Vector3 f = pair_repulsion_force(i, j);
      link.force[i] += f;
      link.force[j] -= f;
    }
}

bool plain_test(const Vector3& to, int bead, int neighbour) {
  bool safe = true;
  for_each_cylinder([&](int i, int) {
    const int next = link.next[i];
    // Cylinders that share a bead with the tested one touch it or move with it, so their distance
    // would say nothing.
    if (i == bead || i == neighbour || next == bead || next == neighbour) return;
    if (segment_distance(to, link.position[neighbour], link.position[i], link.position[next]) < par.close) safe = false;
  });
  return safe;
}

int plain_moves() {
  int refused = 0;
  auto move = [&](int i, bool test_next, bool test_prev) {
    Vector3 step = link.force[i] * force_constants.time_step;
    // Only the length is capped; the direction stays.
    if (vec_length(step) > par.max_dr) step = step * (par.max_dr / vec_length(step));
    const Vector3 to = link.position[i] + step;
    if ((test_next && !plain_test(to, i, link.next[i])) || (test_prev && !plain_test(to, i, link.prev[i])))
      ++refused;
    else
      link.position[i] = to;
  };
  for (int k = 0; k < link.component_count; ++k) {
    const ComponentRecord c = link.component[k];
    if (c.closed) {
      for (int i = c.first; i <= c.last; ++i) move(i, true, true);
    } else {
      // The two ends go first, each with its only cylinder to test, then the beads between them.
      move(c.first, true, false);
      move(c.last, false, true);
      for (int i = c.first + 1; i < c.last; ++i) move(i, true, true);
    }
  }
  return refused;
}

}  // namespace

class RelaxationStep : public Session {};

TEST_F(RelaxationStep, GivesTheSameAnswersAsPlainLoopsToTheLastBit) {
  struct {
    const char* lines;
    // At least so many moves have to be refused, or the case wouldn't try the collision test at
    // all.
    int steps, least_refused;
  } cases[] = {
      // Two closed components and an open one, pulled tight so that many moves are refused.
      {"torus 3 3 90\nopen 1\nscale 0.3\nhooke = 300\ncharge = 0.001", 300, 100},
      // Many enough for all processor cores.
      {"torus 2 3 601\nscale 2.5", 4, 0},
  };
  for (const auto& [lines, steps, least_refused] : cases) {
    type("reset");
    type(lines);
    std::vector<Vector3> plain = link.position;
    int refused = 0;
    for (int step = 0; step < steps; ++step) {
      // The plain functions work on the global link, so their positions are swapped in for their
      // turn and out again before `ago 1` takes the same step.
      std::swap(plain, link.position);
      derive_force_constants();
      plain_forces();
      const int refused_now = plain_moves();
      refused += refused_now;
      std::swap(plain, link.position);
      type("ago 1");
      ASSERT_EQ(relax_state.rejected_moves, refused_now) << step;
      for (int i = 0; i < link.bead_count; ++i) ASSERT_EQ(link.position[i], plain[i]) << step << " " << i;
    }
    EXPECT_GE(refused, least_refused);
  }
}

TEST_F(RelaxationStep, RepulsionFollowsItsPower) {
  // A `max-dr` of 0 cuts each step to nothing, so one set of positions serves for all powers. Only
  // the repulsion is left as a force.
  type("torus 2 5 40\nmechforce = 0\ncollision allow\nmax-dr = 0");
  for (double power : {1.0, 2.0, 3.0, 4.37, 5.0, 6.0, 0.0, -1.5}) {
    par.power = power;
    type("ago 1");
    for (int i = 0; i < link.bead_count; ++i) {
      Vector3 sum;
      for (int j = 0; j < link.bead_count; ++j) {
        if (j == i || j == link.next[i] || j == link.prev[i]) continue;
        const Vector3 d = link.position[i] - link.position[j];
        // The strength is 1.5 / distance^power: at distance 2 a power of 3 gives 0.1875, and a
        // power of 0 gives 1.5 at any distance.
        sum += 1.5 * std::pow(vec_length(d), -power) * vec_unit(d);
      }
      // The 1 in the limit keeps it from vanishing for tiny sums, while large sums are allowed an
      // error in proportion.
      ASSERT_LT(vec_dist(link.force[i], sum), 1e-12 * (1 + vec_length(sum))) << power;
    }
  }
}

}  // namespace vortikal
