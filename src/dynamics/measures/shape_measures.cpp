/*
 * Measures the size, edges, angles and thickness of the link by walking its beads anew at each
 * call; no result is cached here. The extent functions all go through one pass over a range of
 * beads, and the single-value ones pick a part of its result. An index that isn't valid gives
 * zeros instead of an error. Edge statistics have a side effect, as they also record a length.
 */
#include "dynamics/measures/shape_measures.h"

#include <algorithm>
#include <cmath>
#include <cstdio>

#include "core/geometry.h"
#include "core/numbers.h"
#include "core/output.h"
#include "dynamics/measures/data_recording.h"

namespace vortikal {

namespace {

Extent extent_of_beads(int first, int last) {
  if (last < first) return {};
  Extent extent{{link.position[first], link.position[first]}, {}, 0};
  for (int i = first; i <= last; ++i) {
    extent.box.low = vec_min(extent.box.low, link.position[i]);
    extent.box.high = vec_max(extent.box.high, link.position[i]);
    extent.centroid += link.position[i];
  }
  extent.centroid /= last - first + 1;
  // These are references into the box, so the loop below changes the result itself. An axis whose
  // size is mere rounding beside the largest one collapses to its middle.
  auto& [low, high] = extent.box;
  const Vector3 size = high - low;
  for (int axis = 0; axis < 3; ++axis)
    if (negligible(size[axis], std::max({size.x, size.y, size.z})))
      low[axis] = high[axis] = (low[axis] + high[axis]) / 2;
  // This needs a second pass, because the centroid is known only after the first.
  for (int i = first; i <= last; ++i)
    extent.radius = std::max(extent.radius, vec_dist(link.position[i], extent.centroid));
  return extent;
}

}  // namespace

Extent knot_bbox_centroid_radius() {
  return extent_of_beads(0, link.bead_count - 1);
}
Box knot_bbox() {
  return knot_bbox_centroid_radius().box;
}
Extent component_bbox_centroid_radius(int component) {
  if (!valid_component(component)) return {};
  return extent_of_beads(link.component[component].first, link.component[component].last);
}
Box component_bbox(int component) {
  return component_bbox_centroid_radius(component).box;
}
Vector3 component_centroid(int component) {
  return component_bbox_centroid_radius(component).centroid;
}

Range knot_axis_distance_range() {
  if (link.bead_count == 0) return {};
  Range range{1e300, 0};
  double farthest = 0;  // from the origin
  for (int i = 0; i < link.bead_count; ++i) {
    farthest = std::max(farthest, vec_length(link.position[i]));
    const double distance = std::hypot(link.position[i].x, link.position[i].y);
    range.smallest = std::min(range.smallest, distance);
    range.largest = std::max(range.largest, distance);
  }
  // Distances are compared with the farthest bead from the origin, z included. For beads along the
  // z axis both distances are rounding noise and would look significant beside each other.
  for (double* distance : {&range.smallest, &range.largest})
    if (negligible(*distance, farthest)) *distance = 0;
  // A circle about the axis gets exactly equal limits.
  if (negligible(range.largest - range.smallest, range.largest)) range.smallest = range.largest;
  return range;
}
Range knot_distance_range_from_origin() {
  Range range{1e300, 0};
  for_each_cylinder([&](int i, int) {
    const Vector3 &a = link.position[i], &b = link.position[link.next[i]];
    // The nearest point can lie inside a cylinder, but the farthest is always at one of its ends,
    // so the ends suffice for the largest distance.
    range.smallest = std::min(range.smallest, point_segment_distance(kOrigin, a, b));
    range.largest = std::max({range.largest, vec_length(a), vec_length(b)});
  });
  // Without cylinders the start values remain, 1e300 above 0, and are turned into an empty range.
  return range.smallest > range.largest ? Range{} : range;
}

EdgeStats component_edge_stats(int component, bool print) {
  if (!valid_component(component)) return {};
  const ComponentRecord& c = link.component[component];
  double total = 0, shortest = 1e13, longest = 0;
  int shortest_bead = c.first, longest_bead = c.first;
  for (int i = c.first; i <= last_cylinder(c); ++i) {
    const double length = vec_dist(link.position[i], link.position[link.next[i]]);
    total += length;
    if (clearly_less(longest, length)) longest = length, longest_bead = i;
    if (clearly_less(length, shortest)) shortest = length, shortest_bead = i;
  }
  const int edges = last_cylinder(c) - c.first + 1;
  // Without edges the start value 1e13 would otherwise be printed as the shortest length.
  if (edges == 0) shortest = 0;
  // The ratio is 0, not infinite, when the shortest edge has no length.
  const EdgeStats stats{total, edges > 0 ? total / edges : 0, shortest > 0 ? longest / shortest : 0};
  if (print)
    output_textf("#%d: Nb %d tot %f aspect %.2f min %f (%d) max %f (%d) max/min %f aver %f\n", component, c.beads(),
                 total, total / (2 * kPi * par.cyl_rad), shortest, shortest_bead, longest, longest_bead, stats.ratio,
                 stats.mean);
  // This happens with or without printing, so `knot_total_length` records the last component's
  // length as well, not the sum it returns.
  if (component == link.component_count - 1) data_record_value('l', total);
  return stats;
}
double knot_total_length() {
  double total = 0;
  for (int k = 0; k < link.component_count; ++k) total += component_edge_stats(k).total;
  return total;
}

double bead_angle(int bead) {
  if (!valid_bead(bead)) return 0;
  const Vector3& p = link.position[bead];
  // Both unit vectors point away from the bead: a straight run gives -1 and 180 degrees, a right
  // angle 0 and 90. The bead needs a neighbour on each side.
  const double x = vec_dot(vec_unit(link.position[link.next[bead]] - p), vec_unit(link.position[link.prev[bead]] - p));
  // Rounding can push the product slightly past 1 or -1, where `acos` has no value.
  const double angle = std::acos(std::clamp(x, -1.0, 1.0)) / kDegree;
  if (par.Debug >= 1) std::printf("angle at %d %f %f is %f\n", bead, x, std::acos(x), angle);
  return angle;
}

CylinderPair closest_cylinder_pair() {
  return closest_pair();
}
double min_nonadjacent_distance() {
  const CylinderPair pair = closest_pair({.skip_beyond_ends = true});
  return pair.a < 0 ? std::nan("") : pair.distance;
}
// When there is no pair the NaN passes through, so callers must test for it.
double inverse_thickness() {
  return 1 / min_nonadjacent_distance();
}

// The root of the mean squared distance from the centroid, each bead weighing the same: two beads
// 2 apart give 1.
double component_rog(int component) {
  if (!valid_component(component)) return 0;
  const ComponentRecord& c = link.component[component];
  const Vector3 centroid = component_centroid(component);
  double sum = 0;
  for (int i = c.first; i <= c.last; ++i) sum += vec_dist2(link.position[i], centroid);
  return std::sqrt(sum / c.beads());
}
double first_component_rog() {
  return component_rog(0);
}

}  // namespace vortikal
