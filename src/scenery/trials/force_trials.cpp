/*
 * Measures the repulsion between beads, and drives links with commands until a condition holds.
 * The force trials call the force functions directly and read the results from the link or from a
 * function passed in. The others look at component counts, bead counts or extents and act through
 * the command line, so they can change or replace the user's link.
 */
#include "scenery/trials/force_trials.h"

#include <cmath>
#include <cstdlib>
#include <string>
#include <vector>

#include "core/link.h"
#include "core/output.h"
#include "core/program.h"
#include "core/time.h"
#include "dynamics/measures/shape_measures.h"
#include "dynamics/relax/repulsion.h"

namespace vortikal {

void time_repulsion() {
  const int start = elapsed_milliseconds();
  for (int i = 0; i < 10; ++i) apply_elecforce();
  output_textf("%d ms\n", elapsed_milliseconds() - start);
}

void compare_repulsions() {
  zero_bead_motion();
  apply_aelecforce();
  // The velocities only serve as storage here, since the next call uses link.force again. They
  // keep these values afterwards.
  std::copy_n(link.force.begin(), link.bead_count, link.velocity.begin());
  apply_elecforce();
  double least = 1e8, most = -1e8;
  int least_bead = -1, most_bead = -1;
  for (int i = 0; i < link.bead_count; ++i) {
    // Lengths 3 and 4 give 0.75. If both are zero the quotient is NaN, which fails both
    // comparisons, so that bead is passed over; without any usable bead the numbers stay at -1.
    const double part = vec_length(link.velocity[i]) / vec_length(link.force[i]);
    if (part < least) least = part, least_bead = i;
    if (part > most) most = part, most_bead = i;
  }
  output_textf("min = %f for bead %d, max = %f for bead %d.\n", least, least_bead, most, most_bead);
}

void measure_exponent(Vector3 (*pair_force)(int i, int j), bool repulsion) {
  execute_command("knot");
  execute_command("ago 2");
  if (link.bead_count < 2) return;
  link.position[0] = kOrigin;
  double force[2];
  // Bead 1 sits at distance 1, then 2, so the base 2 logarithm of the quotient is the exponent. An
  // inverse square law gives 1 / 0.25 = 4 and so 2; a force that grows linearly gives 2 / 1 and so
  // 1.
  for (int i : {0, 1}) {
    link.position[1] = {i + 1.0, 0, 0};
    force[i] = pair_force(0, 1).x;
  }
  knot_moved();
  const double q = repulsion ? force[0] / force[1] : force[1] / force[0], k = std::log2(q);
  output_textf("f1 / f2 = %f, log_2 (%f) = %f, %f\n", q, q, k, std::exp2(k));
}

void record_separation() {
  static int number = 0;
  if (link.bead_count > 11 || link.component_count != 2) return;
  // `keep` drops the other component, so the pair is saved first and loaded again for the second
  // measurement. The second component alone remains even if the alias isn't run.
  execute_command("save |.pair");
  execute_command("keep 0");
  const Extent first = knot_bbox_centroid_radius();
  execute_command("load |.pair");
  execute_command("keep 1");
  const Extent second = knot_bbox_centroid_radius();
  if (vec_dist(first.centroid, second.centroid) >= first.radius + second.radius)
    run_hook_alias("~record", std::to_string(number++));
}

void trap_small_components() {
  for (int k = 0; k < link.component_count; ++k)
    if (link.component[k].beads() <= 3) return execute_command("exit f");
}

void reach_lattice_length(int beads) {
  if (link.component_count < 2) return report_message("!this test needs two components");
  // A length within 4 beads will do: for 100, anything from 96 to 104. The loop makes at least one
  // trial, even if both lengths fit at the start.
  const auto reached = [&](int k) { return std::abs(link.component[k].beads() - beads) <= 4; };
  int trials = 0;
  do {
    const std::vector<Vector3> before(link.position.begin(), link.position.begin() + link.bead_count);
    const ErrorWatch watch;
    execute_command("bfacf step 25000");
    if (watch.failed()) return;
    ++trials;
    if (link.component_count < 2 || user_interrupt_requested()) break;
    // Both ranges have an end, so a changed number of beads counts as a change too.
    if (std::equal(before.begin(), before.end(), link.position.begin(), link.position.begin() + link.bead_count)) break;
  } while (!reached(0) || !reached(1));
  output_textf("did %ld iterations, %d trials\n", 25000L * trials, trials);
}

}  // namespace vortikal
