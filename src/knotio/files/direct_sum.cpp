#include "knotio/files/direct_sum.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <numeric>
#include <optional>
#include <utility>
#include <vector>

#include "command/arguments.h"
#include "construct/shaping/transform.h"
#include "core/geometry.h"
#include "core/link.h"
#include "core/numbers.h"
#include "core/output.h"
#include "knotio/files/read_knot.h"
#include "knotio/objects/scene.h"
#include "knotio/objects/snapshots.h"

namespace vortikal {

namespace {

constexpr double kMostOverhang = 1.02;
/// Between each link and the plane that parts them, in units of the smallest distance of strands.
constexpr double kGap = 4;
constexpr int kMostWays = 12;
/// How often a band that finds no room is made half as wide.
constexpr int kMostHalvings = 10;

enum class Side { Left, Right };

// Two links on the two sides of a plane are joined by a flat band from an edge of one to an edge of the other. When no
// strand meets the band, its border makes their connected sum.

struct Segment {
  Vector3 from, to;
};

/// Whether a segment goes through a triangle, or comes within `margin` of it.
bool meets_triangle(const Segment& s, const Vector3& a, const Vector3& b, const Vector3& c, double margin) {
  const Vector3 normal = vec_cross(b - a, c - a);
  const double from = vec_dot(s.from - a, normal), to = vec_dot(s.to - a, normal), near = margin * vec_length(normal);
  if (std::min(from, to) > near || std::max(from, to) < -near) return false;
  const auto inside = [&](const Vector3& p) {
    return vec_dot(vec_cross(b - a, p - a), normal) > 0 && vec_dot(vec_cross(c - b, p - b), normal) > 0 &&
           vec_dot(vec_cross(a - c, p - c), normal) > 0;
  };
  return (from * to < 0 && inside(s.from + from / (from - to) * (s.to - s.from))) ||
         (std::abs(from) <= near && inside(s.from)) || (std::abs(to) <= near && inside(s.to)) ||
         std::min({segment_distance(s.from, s.to, a, b), segment_distance(s.from, s.to, b, c),
                   segment_distance(s.from, s.to, c, a)}) <= margin;
}

/// The band between the edges that close two chains. Its sides are the joints, each from the end of one chain to the
/// beginning of the other.
class Band {
 public:
  Band(const Filament& left, const Filament& right)
      : joints_{{left.points.back(), right.points.front()}, {right.points.back(), left.points.front()}},
        room_(std::min(vec_dist(joints_[0].from, joints_[1].to), vec_dist(joints_[1].from, joints_[0].to)) / 4) {
    if (par.close > 0) room_ = std::min(room_, par.close);
  }

  bool is_free(const Knot& left, const Knot& right) const {
    if (!(distance(joints_[0], joints_[1]) > room_)) return false;
    for (const Knot* knot : {&left, &right})
      for (const Filament& filament : knot->filaments)
        for (int i = 0; i < filament.numEdges(); ++i)
          if (is_hit_by({filament.edgeStart(i), filament.edgeEnd(i)})) return false;
    return true;
  }

 private:
  static double distance(const Segment& a, const Segment& b) { return segment_distance(a.from, a.to, b.from, b.to); }

  bool is_hit_by(const Segment& edge) const {
    if (edge.from == edge.to) return false;
    // An edge that ends in a corner touches the band there, and must leave it at once.
    Segment rest = edge;
    for (const Segment& joint : joints_) {
      const bool begins_here = edge.from == joint.to, ends_here = edge.to == joint.from;
      if (begins_here) rest.from += 0.01 * (edge.to - edge.from);
      if (ends_here) rest.to += 0.01 * (edge.from - edge.to);
      if (!begins_here && !ends_here && distance(edge, joint) < room_) return true;
    }
    const double margin = 1e-4 * room_;
    return meets_triangle(rest, joints_[0].from, joints_[0].to, joints_[1].to, margin) ||
           meets_triangle(rest, joints_[1].from, joints_[1].to, joints_[0].to, margin);
  }

  Segment joints_[2];
  double room_;  ///< that the joints keep from other strands
};

/// Two links in their places, each with a component that is cut open for the band.
struct Halves {
  Knot left, right;
  int left_component = 0, right_component = 0;

  bool band_is_free() const {
    return Band(left.filaments[left_component], right.filaments[right_component]).is_free(left, right);
  }
};

/// A copy of the link, which adds the r-masses of its beads to these and numbers its points by them.
Knot knot_with_masses(std::vector<double>& masses) {
  Knot knot = knot_from_scene();
  for (Filament& filament : knot.filaments) {
    filament.beads_of_points.resize(filament.points.size());
    std::iota(filament.beads_of_points.begin(), filament.beads_of_points.end(), int(masses.size()) + filament.first);
  }
  masses.insert(masses.end(), link.rmass.begin(), link.rmass.begin() + link.bead_count);
  return knot;
}

/// Their sum becomes the link.
bool join_halves(Halves halves, const std::vector<double>& masses) {
  auto& [left, right, left_component, right_component] = halves;
  Filament &first = left.filaments[left_component], &second = right.filaments[right_component];
  first.points.insert(first.points.end(), second.points.begin(), second.points.end());
  first.beads_of_points.insert(first.beads_of_points.end(), second.beads_of_points.begin(),
                               second.beads_of_points.end());
  first.closed = true;
  right.filaments.erase(right.filaments.begin() + right_component);
  right.leaveColoursToPlaces();
  for (Knot* knot : {&left, &right}) {  // the sum is neither of the two
    knot->name.clear();
    knot->file.clear();
    knot->meta.clear();
  }
  const ManyChanges one_refresh;
  if (!knot_to_scene(left) || (!right.filaments.empty() && !append_to_scene(right))) return false;
  int bead = 0;
  for (const Knot* knot : {&left, &right})
    for (const Filament& filament : knot->filaments)
      for (const int old : filament.beads_of_points) link.rmass.change()[bead++] = old < 0 ? 1 : masses[old];
  return true;
}

/// How far the link reaches in a direction.
double reach(const Knot& knot, const Vector3& direction) {
  double farthest = -std::numeric_limits<double>::infinity();
  for (const Filament& filament : knot.filaments)
    for (const Vector3& p : filament.points) farthest = std::max(farthest, vec_dot(p, direction));
  return farthest;
}

/// Between a link and the plane x = 0. It is never lost in the rounding of a large link's coordinates.
double gap_beside(const Knot& knot) {
  return std::max(kGap * par.close, 1e-3 * (reach(knot, kAxisX) + reach(knot, -kAxisX)));
}

/// A link with the edges of one component from which a band may lead out of it.
class Summand {
 public:
  /// Begins with the edge that lies farthest on its side, and takes those that the link doesn't overhang too far.
  Summand(Knot knot, int component, Side side, double most_overhang)
      : knot_(std::move(knot)), component_(component), sign_(side == Side::Left ? 1 : -1) {
    const Filament& own = knot_.filaments[component];
    const int n = own.numEdges();
    const Vector3 middle = std::accumulate(own.points.begin(), own.points.end(), kOrigin) / own.numVertices();
    const auto x_of = [&](int i) { return sign_ * (own.edgeStart(i).x + own.edgeEnd(i).x); };
    int first = 0;
    for (int i = 0; i < n; ++i)
      if (x_of(i) > x_of(first)) first = i;
    for (int k = 0; k < n && ways() < kMostWays; ++k) {
      const int i = (first + k) % n;
      const Vector3 &b = own.edgeStart(i), &c = own.edgeEnd(i), outward = vec_unit(vec_midpoint(b, c) - middle);
      const double overhang = reach(knot_, outward) - std::max(vec_dot(b, outward), vec_dot(c, outward));
      smallest_overhang_ = std::min(smallest_overhang_, overhang);
      if (overhang > most_overhang || b == c) continue;
      const Vector3 along = vec_unit(c - b), across = outward - vec_dot(outward, along) * along;
      if (vec_length(across) < 1e-3) continue;
      if (const Way way{i, vec_unit(across)}; summand_cylinder_test(way)) ways_.push_back(way);
    }
  }
  int component() const { return component_; }
  int ways() const { return int(ways_.size()); }
  double smallest_overhang() const { return smallest_overhang_; }

  /// The link on its side of the plane x = 0, with the component cut open towards it. The cut runs along y, across the
  /// x axis, and takes this share out of the middle of the edge.
  Knot open_summand_component(int way, double share) const {
    const auto& [edge, outward] = ways_[way];
    Knot knot = knot_;
    Filament& own = knot.filaments[component_];
    const Vector3 b = own.edgeStart(edge), c = own.edgeEnd(edge), middle = vec_midpoint(b, c);
    own.rotateEdges(-(edge + 1));
    own.closed = false;
    if (share < 1) {
      own.addPoint(middle + share * (b - middle));
      own.addPoint(middle + share * (c - middle), false);
    }
    const Vector3 x = sign_ * outward, y = sign_ * vec_unit(b - c), z = vec_cross(x, y);
    const Vector3 origin = middle + (reach(knot, outward) - vec_dot(middle, outward) + gap_beside(knot)) * outward;
    for (Filament& filament : knot.filaments)
      for (Vector3& p : filament.points) p = frame_to_local(p - origin, x, y, z);
    return knot;
  }

 private:
  struct Way {
    int edge;
    Vector3 outward;  ///< at right angles to it
  };

  /// No strand lies straight before the middle of the edge.
  bool summand_cylinder_test(const Way& way) const {
    const Filament& own = knot_.filaments[component_];
    const Vector3 &b = own.edgeStart(way.edge), &c = own.edgeEnd(way.edge), from = vec_midpoint(b, c);
    const Vector3 to = from + (reach(knot_, way.outward) - vec_dot(from, way.outward)) * way.outward;
    const double margin = 0.01 * vec_dist(b, c);
    for (const Filament& filament : knot_.filaments)
      for (int i = 0; i < filament.numEdges(); ++i)
        if ((&filament != &own || i != way.edge) &&
            segment_distance(from, to, filament.edgeStart(i), filament.edgeEnd(i)) < margin)
          return false;
    return true;
  }

  Knot knot_;
  int component_;
  double sign_;
  std::vector<Way> ways_;
  double smallest_overhang_ = 1e19;
};

/// The first with a free band. Whole edges come first, since they need no new beads. Nothing after a message.
std::optional<Halves> facing_halves(const Summand& left, const Summand& right) {
  for (int halvings = 0; halvings <= kMostHalvings; ++halvings)
    for (int i = 0; i < left.ways(); ++i)
      for (int j = 0; j < right.ways(); ++j) {
        const double share = std::ldexp(1.0, -halvings);
        Halves halves{left.open_summand_component(i, share), right.open_summand_component(j, share), left.component(),
                      right.component()};
        if (halves.band_is_free()) return halves;
      }
  report_message("!direct sum fails, strands are in the way of the joints");
  return {};
}

// `load osum`.

/// The filament begins at its leftmost point, which comes to this place, and leaves it upward.
void start_at_left_end(Filament& filament, const Vector3& place) {
  const auto leftmost = std::ranges::min_element(filament.points, {}, &Vector3::x);
  filament.rotateEdges(-int(leftmost - filament.points.begin()));
  if (filament.edgeEnd(0).y < filament.edgeStart(0).y) {
    filament.reverse();
    filament.rotateEdges(1);
  }
  const Vector3 shift = place - filament.points[0];
  for (Vector3& point : filament.points) point += shift;
}

/// Two knots side by side as they are, cut open where they are next to each other.
Halves unturned_halves(Knot left, Knot right) {
  Filament &first = left.filaments[0], &second = right.filaments[0];
  // Half a turn makes the left end of the one its right end, left downward, so that the joints don't cross.
  first.scale({-1, -1, 1});
  start_at_left_end(first, {gap_beside(left), 1, 0});
  first.scale({-1, -1, 1});
  start_at_left_end(second, {gap_beside(right), 1, 0});
  first.closed = second.closed = false;
  return {std::move(left), std::move(right)};
}

// `load sum`.

/// A negative number means any component; nothing after a message.
std::optional<int> chosen_component(int number) {
  if (number < 0) return random_int_range(0, link.component_count);
  if (number < link.component_count) return number;
  report_messagef("!bad value of %d for component number", number);
  return {};
}

/// A component of the link as a summand; nothing after a message.
std::optional<Summand> summand_of_link(int number, Side side, std::vector<double>& masses) {
  const std::optional<int> component = chosen_component(number);
  if (!component) return {};
  if (!link.component[*component].closed) {
    report_message("!can only do direct sum on closed components");
    return {};
  }
  Summand summand(knot_with_masses(masses), *component, side, kMostOverhang);
  if (summand.ways() > 0) return summand;
  report_messagef(side == Side::Left ? "!direct sum fails with a minmaxh of %f for left summand"
                                     : "!direct sum fails with a minmaxh of %f for right summand",
                  summand.smallest_overhang());
  return {};
}

/// The arguments that name a component of the link and one of the file's; without one it is the first.
bool sum(const CommandWords& line, int left_at, int right_at) {
  std::vector<double> masses;
  const auto summand = [&](int at, Side side) {
    const int number = at <= line.count() ? component_argument(line, at) : 0;
    const bool found = number >= 0 || line.numeric(at);
    return found ? summand_of_link(number, side, masses) : std::nullopt;
  };
  const std::optional<Summand> left = summand(left_at, Side::Left);
  if (!left || !load_knot_file(line.word(2))) return false;
  snapshot_store(".R");
  const std::optional<Summand> right = summand(right_at, Side::Right);
  const std::optional<Halves> halves = right ? facing_halves(*left, *right) : std::nullopt;
  if (!halves) return false;
  snapshot_store(".l", halves->left);
  snapshot_store(".r", halves->right);
  if (par.verbose)
    output_textf("direct sum of component #%d in first link to component #%d in second link\n", left->component(),
                 right->component());
  if (par.Debug) output_textf("Join %d and %d\n", left->component(), halves->left.numFilaments() + right->component());
  return join_halves(*halves, masses);
}

}  // namespace

bool direct_sum(const CommandWords& line) {
  const int count = line.count() - 1;  // words behind "sum"
  if (count < 1) return report_failure("!needs something to sum");
  if (link.component_count == 0) return load_knot_file(line.word(2));
  // A single number means the link that has a choice.
  const bool right_only = count == 2 && link.component_count == 1;
  snapshot_store(".L");
  const KeptLink before;
  if (right_only ? !sum(line, 4, 3) : !sum(line, 3, 4)) {
    before.put_back();
    return false;
  }
  centre_link();
  recolour_after_load();
  return true;
}

bool sum_side_by_side() {
  if (link.component_count < 2) return true;
  if (link.component_count > 2) {
    report_message("!direct sum not implemented for links yet!");
    return true;
  }
  std::vector<double> masses;
  Knot left = knot_with_masses(masses), right;
  for (Filament& filament : left.filaments) filament.closed = true;
  right.filaments.push_back(std::move(left.filaments.back()));
  left.filaments.pop_back();
  constexpr double kAnyOverhang = std::numeric_limits<double>::infinity();
  std::optional<Halves> halves = unturned_halves(left, right);
  if (!halves->band_is_free())
    halves = facing_halves({left, 0, Side::Left, kAnyOverhang}, {right, 0, Side::Right, kAnyOverhang});
  if (!halves || !join_halves(*halves, masses)) return false;
  centre_link();
  return true;
}

}  // namespace vortikal
