/*
 * Measures how entangled the link is: average crossing number, space writhe, average bridge number
 * and cuts by planes. The Gauss integrals go through finish, which scales them and leaves the
 * writhe in space_writhe for later readers, so the writhe must be read before another integral
 * replaces it. The sampling measures share look_around, which counts in parallel over random
 * directions and hands on the results in sequence. The commands `acn` and `abn` choose among
 * these, print the answer and record it; the functions outside the unnamed namespace offer the
 * same computations to other code.
 */
#include "dynamics/measures/crossing_measures.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <functional>
#include <optional>

#include "command/command.h"
#include "command/conditions.h"
#include "command/harmless.h"
#include "command/options.h"
#include "core/link.h"
#include "core/numbers.h"
#include "core/output.h"
#include "core/program.h"
#include "core/strings.h"
#include "dynamics/measures/crossings.h"
#include "dynamics/measures/cylinder_pairs.h"
#include "dynamics/measures/data_recording.h"
#include "dynamics/measures/diagram.h"
#include "dynamics/measures/knot_codes.h"
#include "dynamics/measures/pair_sums.h"
#include "dynamics/relax/collision.h"

namespace vortikal {

namespace {

constexpr int kDefaultViews = 500;
constexpr int kMostSplits = 16;
constexpr int kPlanes = 108;

double space_writhe = 0;  ///< of the last computation
int default_abn_views = 1022;

/// Each cylinder in n parts, of which the middles count.
PairIntegral split_integral(const Cylinder& a, const Cylinder& b, int n) {
  // The steps are already divided by n, so their product carries the factor 1/n² and the sum needs
  // no further weight.
  const Vector3 step_a = (a.end - a.start) / n, step_b = (b.end - b.start) / n, q = vec_cross(step_a, step_b);
  PairIntegral sum;
  for (int i = 0; i < n; ++i) {
    for (int j = 0; j < n; ++j) {
      const Vector3 r = a.start + (i + 0.5) * step_a - (b.start + (j + 0.5) * step_b);
      const double length2 = vec_length2(r), cube = length2 * std::sqrt(length2);
      if (cube == 0) continue;  // points that touch count nothing, as in the exact integral
      const double g = vec_dot(q, r) / cube;
      sum += {std::abs(g), g};
    }
  }
  return sum;
}

// The double integral for writhe is divided by 4 pi and meets each pair in both orders. Over pairs
// taken once, the divisor is therefore 2 pi.
Entanglement finish(const PairIntegral& sum) {
  space_writhe = sum.with_sign / (2 * kPi);
  return {sum.size / (2 * kPi), space_writhe};
}

// A bad number of splits gives NaN and leaves space_writhe as it was; acn_command prints and
// records nothing for NaN.
double split_acn(PairSet set, int splits) {
  if (splits < 1 || splits > kMostSplits) {
    report_message("!Bad value for number of splits.");
    return std::nan("");
  }
  return finish(sum_over_pairs<PairIntegral>(
                    set, [splits](const Cylinder& a, const Cylinder& b) { return split_integral(a, b, splits); }))
      .acn;
}

/// Looks from random directions, on all processor cores, and then hands the numbers on one after another. Gives how
/// many views there were: a user's interrupt leaves the rest out.
int look_around(int views, const std::function<int(const Vector3& direction)>& count,
                const std::function<void(const Vector3& direction, int count)>& use) {
  // Work goes in batches of up to 256, so 500 views make batches of 256 and 244. Directions are
  // drawn before the parallel part and `use` runs after it, so `use` may change sums or the link,
  // while `count` runs concurrently and must not change shared data.
  std::array<Vector3, 256> directions;
  std::array<int, 256> counts;
  for (int done = 0; done < views;) {
    const int n = std::min(views - done, int(directions.size()));
    for (int i = 0; i < n; ++i) directions[i] = vec_random_unit();
    const auto look = [&] { parallel_for(n, [&](int i) { counts[i] = count(directions[i]); }); };
    // A batch that doesn't finish is dropped whole, because some of its counts may not be filled
    // in. The views reported are those of the earlier batches.
    if (!run_guarded("acn", look, Tells::Failures)) {
      report_messagef("interrupted after %d views", done);
      return done;
    }
    for (int i = 0; i < n; ++i) use(directions[i], counts[i]);
    done += n;
  }
  return views;
}

/// The link turned so that a direction points along z.
std::vector<Vector3> turned_positions(const std::vector<Vector3>& positions, const Vector3& direction) {
  Vector3 e1, e2;
  vec_unit_perp(e1, e2, direction);
  std::vector<Vector3> turned(positions.size());
  std::transform(positions.begin(), positions.end(), turned.begin(), [&](const Vector3& p) {
    return Vector3{vec_dot(e1, p), vec_dot(e2, p), vec_dot(direction, p)};
  });
  return turned;
}

int bridge_number_in_direction(const std::vector<Vector3>& positions, const Vector3& direction) {
  return count_bridges(turned_positions(positions, direction));
}

/// Shows the link from a direction, with its code.
void show_diagram_along(const std::vector<Vector3>& positions, const Vector3& direction) {
  // Overwrites the positions of the global link, so the caller has to keep a copy and put it back,
  // as average_bridge_number does.
  output_textf("Projection direction: %f %f %f\n", direction.x, direction.y, direction.z);
  const std::vector<Vector3> turned = turned_positions(positions, direction);
  std::copy(turned.begin(), turned.end(), link.position.begin());
  show_knot_code();
  if (par.silent) return;
  execute_command("disp t");
  execute_command("nap .2");
  output_text("\n");
}

/// Empties the link and makes 1 to 3 random components of 2 to 5 beads.
void make_random_test_link() {
  constexpr double kRadius = 6;
  do {
    clear_link();
    // With u from 0 up to but not including 1, int(3u + 1) gives 1 to 3 and int(4u + 2) gives 2 to
    // 5.
    for (int components = int(3 * random_uniform() + 1); components > 0; --components) {
      std::vector<Vector3> points(int(4 * random_uniform() + 2));
      // At least 3 points are needed to close a component; of those that have them, about one in
      // three is closed.
      const bool closed = random_uniform() >= 0.666 && points.size() >= 3;
      for (Vector3& p : points) {
        // Draws from the cube until the point falls inside the ball, which spreads the points
        // evenly through it.
        do
          for (int axis = 0; axis < 3; ++axis) p[axis] = 2 * kRadius * random_uniform() - kRadius;
        while (vec_length(p) > kRadius);
      }
      if (!append_component(points, closed)) return;
    }
  } while (link.bead_count < 3 || !is_safe());
}

// The command `acn`.

double acn_gauss() {
  return acn_sgauss(1);
}

struct Result {
  double acn = 0;
  std::string text;
};
// Reads space_writhe, so the callers compute acn first and only then build the line.
std::string deprecated_line(const char* method, double acn) {
  report_message("!Option is deprecated, simply enter `acn'");
  return text_printf("Average xing # (Gauss approx%s) = %f, space writhe = %f\n", method, acn, space_writhe);
}
Result exact_result(int) {
  const double acn = acn_exact();
  return {acn, text_printf("Average xing # = %f (exact), space writhe = %f\n", acn, space_writhe)};
}
Result check_result(int splits) {
  if (splits < 1) splits = 7;
  // The writhe between components is saved here because the next computation overwrites
  // space_writhe. The line shows both crossing numbers, then both writhes, the whole link first
  // each time.
  const double between = acn_sgauss_intercomponent(splits), writhe_between = space_writhe;
  const double all = acn_sgauss(splits);
  return {all, text_printf("%f %f %f %f\n", all, between, space_writhe, writhe_between)};
}

Result brute_force_result(int views) {
  // The text stays empty because acn_brute_force prints its own line.
  return {acn_brute_force(views, true), ""};
}

const OptionWord<Result (*)(int n)> kOptions[] = {
    {"exact", exact_result},
    {"bf", brute_force_result},
    {"gauss",
     [](int) {
       const double acn = acn_gauss();
       return Result{acn, deprecated_line("", acn)};
     }},
    {"sgauss",
     [](int splits) {
       const double acn = acn_sgauss(splits);
       return Result{acn, deprecated_line(", splitting", acn)};
     }},
    {"isgauss",
     [](int splits) {
       const double acn = acn_sgauss_intercomponent(splits);
       return Result{
           acn, text_printf("Average xing # (Gauss approx, splitting) = %f, space writhe = %f, interdomainal\n", acn,
                            space_writhe)};
     }},
    {"check", check_result},
};

void acn_command(const CommandWords& line) {
  const std::string word = line.count() > 0 ? line.word(1) : "exact";
  if (const auto* compute = find_option(kOptions, word)) {
    Measurement measurement("aW");
    const Result result = (*compute)(line.integer(2));
    // NaN stands for a bad number of splits or an interrupt before the first batch was done.
    // Leaving here keeps it out of the output and the recorded data.
    if (std::isnan(result.acn)) return;
    measurement.answered();
    output_text(result.text);
    data_record_value('a', result.acn);
    if (*compute != brute_force_result) data_record_value('W', space_writhe);  // counting crossings gives none
    return;
  }
  if (match_abbrev(word, "test")) return make_random_test_link();
  report_message("!Unknown option (choose from: bf #-of-views | gauss | sgauss #-of-splits | abn).");
}

bool good_view_count(int views) {
  return views >= 1 || report_failure(text_printf("!bad value (%d) for the number of views", views));
}

void abn_command(const CommandWords& line) {
  if (match_abbrev(line.word(1), "nviews")) {
    if (!good_view_count(line.integer(2))) return;
    default_abn_views = line.integer(2);
    return output_textf("Default number of views set to %d.\n", default_abn_views);
  }
  Measurement measurement("b");
  if (!xing_check_link() || link.component_count != 1) return report_message("!Must be a proper knot");
  if (!link_diagram()) return;
  const int views = line.count() > 0 ? line.integer(1) : default_abn_views;
  if (!good_view_count(views)) return;
  // Up to the threshold, 10 unless a second number is given, the views are also shown one by one.
  const double average = average_bridge_number(views, line.count() >= 2 ? line.integer(2) : 10);
  if (user_interrupt_requested()) return;  // of fewer views than the line would say
  output_textf("Average bridge number (%d views) is %f\n", views, average);
  measurement.answer(average);
}

}  // namespace

Entanglement acn_writhe_exact() {
  return finish(PairSums().gauss_integral(PairSet::All));
}
Entanglement acn_writhe_between_components() {
  return finish(PairSums().gauss_integral(PairSet::BetweenComponents));
}
double acn_exact() {
  return acn_writhe_exact().acn;
}
double space_writhe_exact() {
  return acn_writhe_exact().space_writhe;
}
double acn_sgauss(int splits) {
  return split_acn(PairSet::All, splits);
}
double acn_sgauss_intercomponent(int splits) {
  return split_acn(PairSet::BetweenComponents, splits);
}
double last_space_writhe() {
  return space_writhe;
}

double acn_brute_force(int views, bool print) {
  // The view along z is the first candidate for the fewest crossings, but it doesn't enter the
  // sum, as the mean is to be over random directions only.
  Vector3 best_direction = kAxisZ;
  int best = count_crossings(best_direction);
  double sum = 0;
  views = look_around(views < 1 ? kDefaultViews : views, count_crossings, [&](const Vector3& direction, int count) {
    sum += count;
    // Only a strictly smaller count replaces the best, so the first of several equal directions is
    // kept.
    if (count < best) best = count, best_direction = direction;
  });
  if (views == 0) return std::nan("");
  const double average = sum / views;
  if (!print) return average;
  // The error is estimated as the average over the square root of the views: 4 crossings from 100
  // views give +- 0.4.
  output_textf("Average xing # (bf: %d views) = %f +- %f   (min = %d, dir %f %f %f)\n", views, average,
               average * std::sqrt(1.0 / views), best, best_direction.x, best_direction.y, best_direction.z);
  // Other commands go on with the link as it is seen from there.
  project_along(best_direction, link.scratch);
  // The z of the scratch points becomes the depth along the chosen direction.
  for (int i = 0; i < link.bead_count; ++i) link.scratch[i].z = vec_dot(best_direction, link.position[i]);
  return average;
}

double average_bridge_number(int views, int quiet_threshold) {
  if (views < 1) return 0;
  // The copy serves two ends: the counting threads read it while the link stays out of their way,
  // and it restores the link after views have been shown.
  const std::vector<Vector3> positions(link.position.begin(), link.position.begin() + link.bead_count);
  const XingProjection projection = xing_projection();
  // With a threshold of 10, 10 views are shown and 11 are quiet. Open code files still make quiet
  // views go through show_diagram_along, with output silenced.
  const bool quiet = views > quiet_threshold, shown = !quiet || code_files_open();
  std::optional<SilentScope> silent;
  if (quiet) silent.emplace();
  // The turned positions have the viewing direction along z, so the projection has to be along z
  // as well. The former setting returns after the views.
  set_xing_projection(XingProjection::Z);
  double sum = 0;
  views = look_around(
      views, [&](const Vector3& direction) { return bridge_number_in_direction(positions, direction); },
      [&](const Vector3& direction, int bridges) {
        sum += bridges;
        if (shown) show_diagram_along(positions, direction);
      });
  set_xing_projection(projection);
  if (shown) {
    std::copy(positions.begin(), positions.end(), link.position.begin());
    knot_moved();
  }
  // After an interrupt the mean is over the completed views; with none completed it is 0 and not
  // 0/0.
  return sum / std::max(views, 1);
}

void print_component_gauss_linking() {
  if (link.component_count < 2) return;
  // Called for its effect on space_writhe, which then belongs to the whole link; the loops below
  // don't change it.
  acn_exact();
  const PairSums pairs;
  // For two different components the linking integral is divided by 4 pi, not 2 pi: two closed
  // rings linked once give 1 or -1.
  for (int a = 0; a < link.component_count; ++a)
    for (int b = a + 1; b < link.component_count; ++b)
      output_textf("%d, %d: %f\n", a, b, pairs.gauss_integral(a, b).with_sign / (4 * kPi));
}

int max_plane_intersections(const Vector3& direction) {
  std::vector<double> depths(link.bead_count);
  double low = 1e9, high = -1e9;
  for (int i = 0; i < link.bead_count; ++i) {
    depths[i] = vec_dot(direction, link.position[i]);
    low = std::min(low, depths[i]);
    high = std::max(high, depths[i]);
  }
  // The margin puts the outermost planes beyond all beads and keeps the step above zero for a flat
  // link. Depths from 0 to 10.5 become -0.1 to 10.6, and 107 steps of 0.1 span them.
  low -= 0.1, high += 0.1;
  const double step = (high - low) / (kPlanes - 1);
  int most = 0;
  for (int k = 0; k < kPlanes; ++k) {
    const double height = low + k * step;
    int count = 0;
    // A cylinder counts when its ends lie strictly on opposite sides, so one that merely touches
    // the plane with an end gives a product of 0 and is left out.
    for_each_cylinder([&](int i, int) { count += (depths[i] - height) * (depths[link.next[i]] - height) < 0; });
    most = std::max(most, count);
  }
  return most;
}

void register_crossing_measure_commands() {
  register_command("abn", abn_command, only_numbers);
  register_command("acn", acn_command, kHarmless);
  register_command("clacn", [](const CommandWords&) { output_text("clacn is being implemented...\n"); });
  register_command(
      "xing", [](const CommandWords&) { output_textf("%d\n", find_diagram(link.position).count()); }, kHarmless);
  // The condition uses the exact integral, so evaluating it also replaces space_writhe.
  register_condition("acn", acn_exact);
}

}  // namespace vortikal
