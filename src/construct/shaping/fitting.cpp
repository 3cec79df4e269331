/*
 * Rescales the link to a wanted size, or moves its beads onto a sphere. The `fitto` command looks
 * its word up in a table of measures, and most entries measure the link and scale it by wanted
 * over measured. The search for the natural size instead tries a row of scales, lets the dynamics
 * take one step at each and keeps the scale with the least motion. Sizes that are not positive are
 * refused before any bead moves, save that 0 asks `mindist` for a default.
 */
#include "construct/shaping/fitting.h"

#include <algorithm>
#include <cmath>
#include <initializer_list>
#include <string>

#include "command/command.h"
#include "command/options.h"
#include "command/parameters.h"
#include "construct/shaping/bead_map.h"
#include "construct/shaping/strands.h"
#include "construct/shaping/transform.h"
#include "core/kept.h"
#include "core/numbers.h"
#include "core/output.h"
#include "core/program.h"
#include "core/strings.h"
#include "dynamics/measures/shape_measures.h"
#include "dynamics/relax/collision.h"
#include "dynamics/relax/relax.h"
#include "knotio/objects/snapshots.h"

namespace vortikal {

namespace {

constexpr const char* kUnknownOption =
    "!Unknown option (choose from: x y z npx npy npz radius mindist length avlength thickness)";

/// False after a message.
bool is_size(double wanted) {
  return wanted > 0 || report_failure(text_printf("!needs a positive argument, not %f", wanted));
}

/// Centres the link and brings the largest half-extent along these axes (0 to 2) to the value; with one axis perhaps by
/// scaling this axis alone.
void fit_link_worker(std::initializer_list<int> axes, double value, bool uniform = true) {
  if (value == 0) return report_message("value should be non-zero");
  if (!is_size(value)) return;
  Vector3 high;
  // From here on the link is centred, even if it has no extent along these axes and stays
  // unscaled.
  if (!centre_link_how("", &high)) return;
  double extent = 0;
  for (int axis : axes) extent = std::max(extent, high[axis]);
  if (extent <= 0) return;
  // A half-extent of 3 and a value of 1.5 give 0.5: all axes shrink by half, or the first listed
  // one alone when uniform is false.
  const double factor = value / extent;
  Vector3 factors{1, 1, 1};
  for (int axis = 0; axis < 3; ++axis)
    if (uniform || axis == *axes.begin()) factors[axis] = factor;
  scale_link(factors);
}

/// Scales the link by wanted / measured; a measure of nothing at all leaves it.
void scale_by_ratio(double wanted, double measured) {
  if (!is_size(wanted)) return;
  if (measured > 0 && measured < 1e18) scale_link(Vector3{1, 1, 1} * (wanted / measured));
}
void fit_distance(double wanted, double distance) {
  // scale_by_ratio would pass over a zero distance in silence, so it is reported here.
  if (distance == 0) return report_message("!can't fit because shortest distance is zero!");
  scale_by_ratio(wanted, distance);
}
/// Scales the link about its centroid until the farthest bead lies at this distance.
void scale_knot_to_size(double radius) {
  const Extent extent = knot_bbox_centroid_radius();
  if (!is_size(radius) || extent.radius <= 0) return;
  map_beads([&](const Vector3& p) { return extent.centroid + (p - extent.centroid) * (radius / extent.radius); });
}
/// Moves every bead along its own direction to this distance from the origin.
void project_beads_to_sphere(double radius) {
  if (radius == 0) return report_message("Bad value for parameter.");
  if (!is_size(radius)) return;
  const double farthest = knot_distance_range_from_origin().largest;
  // Beads at different distances move by different factors, so strands can pass through each
  // other, which uniform scaling can't cause. A bead almost at the origin, compared with the
  // farthest one, has no usable direction and stays.
  tell_passed_strands([&] {
    map_beads([&](const Vector3& p) { return negligible(vec_length(p), farthest) ? p : radius * vec_unit(p); });
  });
}
// Gives 0 without edges, which scale_by_ratio takes as nothing to scale by.
double mean_edge_length() {
  int edges = 0;
  for_each_cylinder([&](int, int) { ++edges; });
  return edges ? knot_total_length() / edges : 0;
}

// The natural size.

struct Motion {
  double distance, force;
  /// Far from the natural size `max-dr` makes all distances the same, and only the forces differ.
  bool operator<(const Motion& other) const {
    return clearly_less(distance, other.distance) || (!clearly_less(other.distance, distance) && force < other.force);
  }
};
/// How far one step of relaxation would move the link if no strand held another.
Motion motion_in_a_step() {
  // The collision mode is changed for this call only. The step itself is not undone, so a caller
  // has to restore the link before the next trial.
  const Kept free(collision_mode, kAllowCollisions);
  std::copy_n(link.position.begin(), link.bead_count, link.scratch.begin());
  relax_run(1);
  double force2 = 0;
  for (int i = 0; i < link.bead_count; ++i) force2 += vec_length2(link.force[i]);
  return {rms_displacement(), std::sqrt(force2)};
}

/// Looks for the scale at which the dynamics moves the link least, by steps from the lowest to the highest one.
void natural_size_scale(const CommandWords& line) {
  constexpr const char* kCopy = ".natsize";
  const bool with_view = line.word(1).starts_with('s');
  const double from = line.count() > 1 ? line.real(2) : 0.5, to = line.count() > 2 ? line.real(3) : 2;
  const int steps = line.count() > 3 ? line.integer(4) : 10;
  if (!(from > 0) || !(to > 0)) return report_message("!Scales must be positive numbers");
  if (steps < 2 || steps > 108) return report_messagef("!Bad value of `%d' for number of steps", steps);
  if (par.verbose)
    output_textf(
        "Looking for natural size of link with current dynamics settings,\nscaling from %.2f to %.2f in %d steps.\n",
        from, to, steps);
  undo_checkpoint();
  // Each trial starts from this snapshot again, so the scales are relative to the original size
  // and don't pile up.
  snapshot_store(kCopy);
  double best = 1;
  {
    const Kept off(par.Drawing, 0);
    // The link as it is sets the mark to beat; best stays 1 unless a trial compares lower.
    Motion least = motion_in_a_step();
    print_verbose(text_printf("%.2f:%.2f (current)  ", 1.0, least.distance));
    for (int i = 0; i < steps && !user_interrupt_requested(); ++i) {
      // Neighbouring scales have equal ratios: 0.5 to 2 in 3 steps gives 0.5, 1 and 2. The
      // division is why at least two steps are required.
      const double scale = from * std::pow(to / from, double(i) / (steps - 1));
      snapshot_restore(kCopy);
      map_beads([&](const Vector3& p) { return scale * p; });
      const Motion motion = motion_in_a_step();
      if (motion < least) least = motion, best = scale;
      print_verbose(text_printf("%.2f:%.2f \t", scale, motion.distance));
    }
    // This is reached after an interrupt too, so a search that is given up leaves the link at its
    // old size.
    snapshot_restore(kCopy);
  }
  snapshot_delete(kCopy);
  if (user_interrupt_requested()) return report_message("interrupted");
  if (best == 1) return print_verbose("\nLink is close to natural size, not scaling.\n");
  print_verbose(text_printf("\nScaling link by %f", best));
  if (with_view) {
    print_verbose(text_printf(" and changing cyl-rad from %f to %f and scale from %f to %f\n", par.cyl_rad,
                              par.cyl_rad * best, par.vscale, par.vscale / best));
    // The radius grows with the link and vscale shrinks by the same factor, so size times vscale
    // stays the same. With best at 2, a vscale of 1 becomes 0.5.
    param_set("cyl-rad", par.cyl_rad * best);
    par.vscale /= best;
  } else {
    print_verbose("\n");
  }
  map_beads([&](const Vector3& p) { return best * p; });
}

// For `mindist` a value of 0 means 1.02 times par.close: with par.close at 0.5 the closest
// cylinders end up 0.51 apart. The np entries pass false and stretch one axis alone, which changes
// the shape.
const OptionWord<void (*)(double value)> kMeasures[] = {
    {"x", [](double v) { fit_link_worker({0}, v); }},
    {"y", [](double v) { fit_link_worker({1}, v); }},
    {"z", [](double v) { fit_link_worker({2}, v); }},
    {"radius", scale_knot_to_size},
    {"sphere", project_beads_to_sphere},
    {"mindist", [](double v) { fit_distance(v == 0 ? 1.02 * par.close : v, closest_cylinder_pair().distance); }},
    {"length", [](double v) { scale_by_ratio(v, knot_total_length()); }},
    {"avlength", [](double v) { scale_by_ratio(v, mean_edge_length()); }},
    {"thickness", [](double v) { fit_distance(v, min_nonadjacent_distance()); }},
    {"npx", [](double v) { fit_link_worker({0}, v, false); }},
    {"npy", [](double v) { fit_link_worker({1}, v, false); }},
    {"npz", [](double v) { fit_link_worker({2}, v, false); }}};

void fit_link_to(const CommandWords& line) {
  if (link.component_count == 0) return;
  const std::string& word = line.word(1);
  // Tested before the counts below, since this search takes up to three numbers and a measure
  // takes exactly one.
  if (match_abbrev(word, "natsize") || match_abbrev(word, "snatsize")) return natural_size_scale(line);
  if (line.count() == 0) return fit_link_to_size();
  if (line.count() == 1) return line.numeric(1) ? fit_link_to_size(line.real(1)) : report_message(kUnknownOption);
  if (line.count() > 2) return;
  // Words with n must be written out, as np alone would fit npx, npy and npz.
  const auto* fit = find_option(kMeasures, word, word.starts_with('n') ? match_whole : match_abbrev);
  if (fit) return (*fit)(line.real(2));
  report_message(kUnknownOption);
}

}  // namespace

void fit_link_to_size(double half_extent) {
  fit_link_worker({0, 1, 2}, half_extent);
}

void register_fitting_command() {
  register_command("fitto", fit_link_to, kHarmless);
}

}  // namespace vortikal
