/*
 * Integrates the Lorenz equations and turns the trajectory into an open chain of beads. One
 * lasting state holds the present point, the parameters and the step settings, so a new run goes
 * on where the last one ended. The command either changes that state, builds a stretch of
 * trajectory, or tries successive stretches until the ends of one nearly meet. Points passed on
 * the way can be kept in a buffer, from which the present point can be set back.
 */
#include "construct/links/lorenz.h"

#include <cmath>
#include <deque>
#include <vector>

#include "command/command.h"
#include "command/options.h"
#include "construct/shaping/construction.h"
#include "core/bounds.h"
#include "core/link.h"
#include "core/output.h"
#include "core/program.h"

namespace vortikal {

namespace {

// Adds the settings of the integration to the part that lorenz_system() hands out by reference.
// With the defaults, neighbouring beads are 20 * 0.001 = 0.02 time units apart.
struct LorenzState : LorenzSystem {
  double dt = 0.001;
  int skip = 20;   ///< integration steps from one bead to the next
  Vector3 offset;  ///< is subtracted from every bead
  int trials = 0;
} lorenz;

// Holds the points as integrated, before the offset is subtracted, so that one of them can become
// lorenz.point again.
std::deque<Vector3> past;   ///< the latest points, for `setback`
std::size_t most_past = 0;  ///< how many of them are kept

/// Follows the trajectory from the present point. False when it runs off to infinity; the point is then where it was.
bool lorenz_integrate(std::vector<Vector3>& beads) {
  const Vector3 start = lorenz.point;
  Vector3 p = start;
  for (Vector3& bead : beads) {
    // The bead is stored before the steps, so the first bead is the present point and p ends one
    // spacing beyond the last bead, where the next run begins.
    bead = p;
    // Plain Euler steps: the whole derivative is taken at the old p. From (1, 0, 0) with the
    // default parameters it is (-10, 28, 0), and one step leads to (0.99, 0.028, 0).
    for (int i = 0; i < lorenz.skip; ++i)
      p += lorenz.dt * Vector3{lorenz.sigma * (p.y - p.x), p.x * (lorenz.r - p.z) - p.y, p.x * p.y - lorenz.b * p.z};
    end_if_interrupted();
  }
  // One test at the end is enough, because a coordinate that has become infinite or NaN cannot
  // turn finite again by adding to it. The state is changed only after this test.
  if (!std::isfinite(vec_length2(p))) return report_failure("!the orbit runs to infinity, try a smaller time step");
  lorenz.point = p;
  for (Vector3& bead : beads) {
    past.push_back(bead);
    if (past.size() > most_past) past.pop_front();
    bead -= lorenz.offset;
  }
  return true;
}

void build_orbit(const std::vector<Vector3>& beads, bool replace) {
  if (start_construction(long(beads.size()), 1, replace)) append_component(beads, false);
}

void build_trajectory(int n) {
  // Room is checked before integrating, since a successful integration moves the present point and
  // fills the buffer.
  if (n < 5 || !make_room_for_construction(n, 1, par.new_link)) return;
  std::vector<Vector3> beads(n);
  if (lorenz_integrate(beads)) build_orbit(beads, par.new_link);
}

/// Looks for a stretch of the trajectory whose ends lie within the tolerance of each other.
void find_closed_lorenz_orbit(int trials, int n, double tolerance) {
  if (n < 1) n = link.bead_count;
  if (trials < 1 || n < 2 || !make_room_for_construction(n, 1, true)) return;
  output_textf("ntrials = %d, nbeads = %d, tolerance = %f, skip = %d\n", trials, n, tolerance, lorenz.skip);
  std::vector<Vector3> beads(n);
  bool found = false;
  // Trials examine successive stretches of one trajectory, as each integration leaves the point
  // where the next begins. Progress counts down: 12000 trials print a star at 12000 and 11000,
  // then 10 at 10000.
  for (int t = trials; t > 0 && !found; --t) {
    if (!lorenz_integrate(beads)) return;
    if (t % 10000 == 0)
      output_textf("%d", t / 1000);
    else if (t % 1000 == 0)
      output_text("*\t");
    ++lorenz.trials;
    // The offset has been subtracted from both ends, so it does not affect their distance.
    found = vec_dist(beads.front(), beads.back()) < tolerance;
  }
  output_text("\n");
  if (!found) return output_textf("can't find a closed orbit after %d trials with tolerance %f\n", trials, tolerance);
  build_orbit(beads, true);
}

void step_back(int points) {
  if (most_past == 0) return report_message("!no buffer allocated");
  if (points >= long(most_past) || points > std::ssize(past)) return report_message("!parameter too large");
  // 1 is the latest stored bead, not the present point. The buffer is not shortened, so repeating
  // the same step back leads to the same point; 0 or less changes nothing.
  if (points > 0) lorenz.point = past.end()[-points];
}

void print_state() {
  const Vector3 &p = lorenz.point, &offset = lorenz.offset;
  output_textf(
      "Lorenz attractor:\n             initial: (%f, %f, %f)\n             par: sigma = %f, b = %f, r = %f\n"
      "             iter: skip = %d, dt = %f\n             offset: (%f, %f, %f)\n",
      p.x, p.y, p.z, lorenz.sigma, lorenz.b, lorenz.r, lorenz.skip, lorenz.dt, offset.x, offset.y, offset.z);
}

void nlorenz_command(const CommandWords& line) {
  const std::string& word = line.word(1);
  // Words 2 to 4. The branch `iter` finds dt in y, and `search` finds its tolerance in z.
  const Vector3 values = line.vector(2);
  if (line.count() == 0) return print_state();
  if (word == "par") {
    if (line.count() < 4) return output_textf("sigma = %f, b = %f, r = %f\n", lorenz.sigma, lorenz.b, lorenz.r);
    lorenz.sigma = values.x, lorenz.b = values.y, lorenz.r = values.z;
  } else if (word == "initial") {
    if (numbers_follow(line, word, "X Y Z")) lorenz.point = values;  // it would never leave the origin
  } else if (word == "offset") {
    lorenz.offset = values;
  } else if (word == "iter") {
    // A negative dt is allowed and follows the trajectory backwards in time.
    if (line.integer(2) <= 0 || values.y == 0)
      return report_message("!bad values for skip (must be > 0) or dt (must be != 0)");
    if (!count_in_bounds("skip", line.real(2), 1, 1'000'000)) return;
    lorenz.skip = line.integer(2), lorenz.dt = values.y;
  } else if (word == "search") {
    find_closed_lorenz_orbit(line.integer(2), line.integer(3), values.z);
  } else if (word == "buffer") {
    if (line.integer(2) < 2) return report_message("buffer size too small");
    if (line.integer(2) > kMostBeads) return report_message("couldn't get memory for buffer");
    // lorenz_integrate drops at most one point for each one it adds, so a buffer longer than a
    // new, smaller limit would never shrink to it.
    past.clear();
    most_past = std::size_t(line.integer(2));
  } else if (word == "setback") {
    step_back(line.integer(2));
  } else if (word == "count") {
    if (line.count() == 2) lorenz.trials = line.integer(2);
    output_textf("%d\n", lorenz.trials);
  } else {
    build_trajectory(line.integer(1));
  }
}

}  // namespace

LorenzSystem& lorenz_system() {
  return lorenz;
}

void register_lorenz_command() {
  register_command("nlorenz,nlor", nlorenz_command);
}

}  // namespace vortikal
