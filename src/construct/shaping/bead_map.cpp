#include "construct/shaping/bead_map.h"

#include <algorithm>
#include <cmath>

#include "construct/shaping/strands.h"
#include "core/borrowing.h"
#include "core/geometry.h"
#include "core/link.h"
#include "core/output.h"
#include "dynamics/measures/shape_measures.h"

namespace vortikal {

namespace {

/// Where the beads go; empty after a message.
std::vector<Vector3> mapped_places(const SpaceMap& map) {
  tell_borrower(kLinkEdited);  // who may show the beads elsewhere
  std::vector<Vector3> places = bead_places();
  for (Vector3& p : places) {
    p = map(p);
    if (std::isfinite(p.x + p.y + p.z)) continue;
    report_message("!these values would throw beads out of all bounds");
    return {};
  }
  return places;
}

/// Divides the images of cylinders into pieces that are nearly straight.
struct Bending {
  const SpaceMap& map;
  double size;                                 ///< of the link's image; a gap of a tenth of it tears the link
  static constexpr int kMostPoints = 300'000;  ///< with more it would take too long to look for strands in the way
  int points = 0;
  bool torn = false;

  /// Gives the points between the ends.
  void divide(const Vector3& a, const Vector3& b, const Vector3& image_a, const Vector3& image_b,
              std::vector<Vector3>& inner, int depth = 0) {
    constexpr int kDeepest = 9;
    const double length = vec_dist(image_a, image_b), flat = std::min(1e-3 * length, 1e-5 * size);
    const auto bends = [&](double at) {
      return point_segment_distance(map(vec_lerp(a, b, at)), image_a, image_b) > flat;
    };
    const auto tears = [&] { return vec_dist(map(vec_midpoint(a, b)), vec_midpoint(image_a, image_b)) > 0.4 * length; };
    if (!bends(0.3) && !bends(0.6) && !tears()) return;
    if (depth == kDeepest || points > kMostPoints) {
      torn |= length > 0.1 * size || points > kMostPoints;
      return;
    }
    ++points;
    const Vector3 middle = vec_midpoint(a, b), image = map(middle);
    divide(a, middle, image_a, image, inner, depth + 1);
    inner.push_back(image);
    divide(middle, b, image, image_b, inner, depth + 1);
  }
};

/// 1 where the map keeps right hands, -1 where it makes them left ones, 0 where it makes space flat.
int handedness(const SpaceMap& map, const Vector3& at, double step) {
  Vector3 side[3];
  for (int axis = 0; axis < 3; ++axis) {
    Vector3 beside = at;
    beside[axis] += step;
    side[axis] = vec_unit(map(beside) - map(at));
  }
  const double volume = vec_dot(vec_cross(side[0], side[1]), side[2]);
  return std::fabs(volume) > 1e-6 ? (volume > 0 ? 1 : -1) : 0;
}

}  // namespace

std::vector<Vector3> bead_places() {
  return {link.position.begin(), link.position.begin() + link.bead_count};
}

void map_beads(const SpaceMap& map) {
  const std::vector<Vector3> places = mapped_places(map);
  if (places.empty()) return;
  undo_checkpoint();
  std::ranges::copy(places, link.position.begin());
  knot_moved();
}

void bend_space(const SpaceMap& map) {
  const std::vector<Vector3> places = mapped_places(map);
  if (places.empty()) return;
  const Box box = knot_bbox();
  const double size = vec_dist(box.low, box.high);
  const Vector3 aside = size * Vector3{0.0003, 0.0005, 0.0007};  // where a map has creases, beads often lie on them
  int right = 0, left = 0;
  // At 16 places of each cylinder, of a large link at fewer.
  const double step = std::max(1.0 / 16, link.bead_count / 16e3);
  for_each_cylinder([&, next = 0.0](int i, int) mutable {
    for (next = std::max(next, double(i)); next < i + 1; next += step) {
      const Vector3 place = vec_lerp(link.position[i], link.position[link.next[i]], next - i);
      const int hand = handedness(map, place + aside, 1e-5 * size);
      if (hand != handedness(map, place + aside, 1e-7 * size)) continue;  // a crease lies just here
      right += hand > 0, left += hand < 0;
    }
  });
  Vector3 low = places[0], high = low;
  for (const Vector3& p : places) low = vec_min(low, p), high = vec_max(high, p);

  Bending bending{map, vec_dist(low, high)};
  std::vector<Filament> chains(std::size_t(link.component_count));
  std::vector<int> bead_before, added;  // for every point the bead where its cylinder starts; the points between beads
  for (int k = 0; k < link.component_count; ++k) {
    const ComponentRecord& c = link.component[k];
    std::vector<Vector3>& points = chains[std::size_t(k)].points;
    chains[std::size_t(k)].closed = c.closed;
    for (int i = c.first; i <= c.last; ++i) {
      points.push_back(places[i]);
      const std::size_t before = points.size();
      if (const int next = link.next[i]; i <= last_cylinder(c))
        bending.divide(link.position[i], link.position[next], places[i], places[next], points);
      bead_before.push_back(i);
      for (std::size_t more = points.size() - before; more > 0; --more) {
        added.push_back(int(bead_before.size()));
        bead_before.push_back(i);
      }
    }
  }
  if (bending.points > Bending::kMostPoints)
    added.clear();
  else if (!added.empty())
    Strands(chains).remove_all(added);

  undo_checkpoint();
  std::vector<int> new_beads(link.bead_count, 0);
  for (const int point : added) ++new_beads[bead_before[point]];
  if (!split_cylinders(new_beads)) return;
  report_needed_beads(int(added.size()), "added");
  int point = 0, bead = 0;
  auto next_added = added.begin();
  for (const Filament& chain : chains)
    for (const Vector3& p : chain.points) {
      const bool is_added = next_added != added.end() && *next_added == point;
      if (is_added) ++next_added;
      if (is_added || point == 0 || bead_before[point] != bead_before[point - 1]) link.position[bead++] = p;
      ++point;
    }
  knot_moved();
  if (bending.torn || (left && right))
    report_passed_strands();  // where the map tears or folds space
  else if (left)
    output_text("the link is now its mirror image\n");
}

}  // namespace vortikal
