#include "knotio/direct_sum.h"

#include <algorithm>
#include <limits>
#include <optional>
#include <string>
#include <utility>
#include <vector>

#include "construct/transform.h"
#include "core/geometry.h"
#include "core/link.h"
#include "core/numbers.h"
#include "core/output.h"
#include "knotio/read_knot.h"
#include "knotio/scene.h"
#include "knotio/snapshots.h"

namespace vortikal {

namespace {

constexpr char kSnapshot[] = ".L";
constexpr double kMostOverhang = 1.02;
/// The gap between the two links, in units of the smallest distance of strands.
constexpr double kGap = 4;

enum class Side { Left, Right };

Vector3 mean(const std::vector<Vector3>& points) {
  Vector3 sum;
  for (const Vector3& p : points) sum += p;
  return sum / double(points.size());
}

bool segment_hits_triangle(const Vector3& p, const Vector3& q, const Vector3& a, const Vector3& b, const Vector3& c) {
  const auto volume = [](const Vector3& o, const Vector3& x, const Vector3& y, const Vector3& z) {
    return vec_dot(x - o, vec_cross(y - o, z - o));
  };
  if ((volume(p, a, b, c) > 0) == (volume(q, a, b, c) > 0)) return false;
  const bool turn = volume(p, q, a, b) > 0;
  return turn == (volume(p, q, b, c) > 0) && turn == (volume(p, q, c, a) > 0);
}

/// A cylinder of a component that can be drawn out of the link, away from the component's middle.
struct Way {
  int bead;
  Vector3 outward;
  double length;
};

/// No strand crosses the band that the cylinder sweeps on its way out.
bool way_is_free(const Knot& knot, const Filament& own, const Way& way) {
  const Vector3 &a = own.edgeStart(way.bead), &b = own.edgeEnd(way.bead), shift = way.length * way.outward;
  const int n = own.numEdges();
  for (const Filament& filament : knot.filaments)
    for (int i = 0; i < filament.numEdges(); ++i) {
      if (&filament == &own && (i == way.bead || i == (way.bead + 1) % n || (i + 1) % n == way.bead)) continue;
      const Vector3 &p = filament.edgeStart(i), &q = filament.edgeEnd(i);
      if (segment_hits_triangle(p, q, a, b, b + shift) || segment_hits_triangle(p, q, a, b + shift, a + shift))
        return false;
    }
  return true;
}

/// Begins with the cylinder that lies farthest on its side. `smallest` becomes the least overhang seen.
std::optional<Way> find_way(const Knot& knot, const Filament& own, Side side, double& smallest) {
  const Vector3 middle = mean(own.points);
  const int n = own.numEdges();
  const double sign = side == Side::Left ? 1 : -1;
  int first = 0;
  double farthest = -std::numeric_limits<double>::infinity();
  for (int i = 0; i < n; ++i)
    if (const double x = sign * (own.edgeStart(i).x + own.edgeEnd(i).x); x > farthest) farthest = x, first = i;

  for (int k = 0; k < n; ++k) {
    const int i = (first + k) % n;
    const Vector3 &b = own.edgeStart(i), &c = own.edgeEnd(i);
    const Vector3 outward = vec_unit(vec_midpoint(b, c) - middle);
    const double reach = std::max(vec_dot(b, outward), vec_dot(c, outward));
    double overhang = 0;
    for (const Filament& filament : knot.filaments)
      for (const Vector3& p : filament.points) overhang = std::max(overhang, vec_dot(p, outward) - reach);
    smallest = std::min(smallest, overhang);
    const Way way{i, outward, overhang + kGap * par.close};
    if (overhang <= kMostOverhang && way_is_free(knot, own, way)) return way;
  }
  return {};
}

/// Opens the component and turns the whole link so that its loose ends face the plane x = 0 from their side. The end
/// comes to y = 0 on the left, the beginning on the right.
bool open_summand(Knot& knot, int component, Side side, double& smallest) {
  Filament& own = knot.filaments[component];
  if (!own.closed) return report_message("!can only do direct sum on closed components"), false;
  const std::optional<Way> way = find_way(knot, own, side, smallest);
  if (!way) return false;
  const Vector3 shift = way->length * way->outward;
  Vector3 upper = own.edgeStart(way->bead) + shift, lower = own.edgeEnd(way->bead) + shift;
  if (side == Side::Right) std::swap(upper, lower);
  const Vector3 y = vec_unit(upper - lower);
  const Vector3 z = vec_unit(vec_cross(side == Side::Left ? way->outward : -way->outward, y)), x = vec_cross(y, z);
  own.rotateEdges(-(way->bead + 1));
  own.closed = false;
  for (Filament& filament : knot.filaments)
    for (Vector3& p : filament.points) p = frame_to_local(p - upper, x, y, z);
  return true;
}

/// A negative number means any component; nothing after a message.
std::optional<int> chosen_component(int number) {
  if (number < 0) return random_int_range(0, link.component_count);
  if (number < link.component_count) return number;
  report_messagef("!bad value of %d for component number", number);
  return {};
}

bool sum(const std::string& file, int left_number, int right_number) {
  const std::optional<int> left = chosen_component(left_number);
  if (!left) return false;
  Knot knot = knot_from_scene();
  double smallest = 1e19;
  if (!open_summand(knot, *left, Side::Left, smallest)) {
    if (smallest < 1e19) report_messagef("!direct sum fails with a minmaxh of %f for left summand", smallest);
    return false;
  }
  snapshot_store(".l", knot);
  if (!load_knot_file(file)) return false;
  const std::optional<int> right = chosen_component(right_number);
  if (!right) return false;
  snapshot_store(".R");
  Knot other = knot_from_scene();
  smallest = 1e18;
  if (!open_summand(other, *right, Side::Right, smallest)) {
    if (smallest < 1e18) report_messagef("!direct sum fails with a minmaxh of %f for right summand", smallest);
    return false;
  }
  snapshot_store(".r", other);
  if (par.verbose)
    output_textf("direct sum of component #%d in first link to component #%d in second link\n", *left, *right);
  std::vector<Vector3>&first = knot.filaments[*left].points, &second = other.filaments[*right].points;
  first.insert(first.end(), second.begin(), second.end());
  knot.filaments[*left].closed = true;
  other.filaments.erase(other.filaments.begin() + *right);
  knot.appendCopiesOf(other);
  return knot_to_scene(knot);
}

}  // namespace

bool load_direct_sum(const CommandWords& line) {
  const int count = line.count() - 1;  // words behind "sum"
  if (count < 1) return report_message("!needs something to sum"), false;
  if (link.component_count == 0) return load_knot_file(line.word(2));
  // A single number means the link that has a choice.
  const bool right_only = count == 2 && link.component_count == 1;
  snapshot_store(kSnapshot);
  const ManyChanges one_refresh;
  if (!sum(line.word(2), right_only ? 0 : line.integer(3), right_only ? line.integer(3) : line.integer(4))) {
    snapshot_restore(kSnapshot);
    return false;
  }
  centre_link();
  colour_loaded_components();
  return true;
}

}  // namespace vortikal
