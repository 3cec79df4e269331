/*
 * Finds where a strand that turns back sharply is wiped out by the thick stroke of its own
 * neighbourhood, and returns those parts to be painted again as thin strokes. SharpTurns lays the
 * strokes flat on the page and notes when the pieces of each are painted; goes_on quickly
 * dismisses strokes without a turn, and cut_off_by follows the strand both ways from the others.
 * Strokes refer to each other by their index in the list of strokes, with a negative number for
 * none, so that list and its order must stay as they are meanwhile.
 */
#include "export/figures/sharp_turns.h"

#include <algorithm>
#include <cmath>

#include "core/geometry.h"
#include "core/link.h"
#include "export/figures/fragments.h"

namespace vortikal {

namespace {

/// A stroke on the page.
struct FlatStroke {
  std::array<Vector3, 5> points;
  double size = 0;  ///< no point is farther from the middle one
  StringWidths widths;
  // Both stay at -1 for a stroke that has no piece.
  int first = -1, last = -1;  ///< places of its pieces in the order

  double distance(const Vector3& p) const {
    double least = 1e18;
    for (int i = 0; i < 4; ++i) least = std::min(least, point_segment_distance(p, points[i], points[i + 1]));
    return least;
  }
  /// Whether the point lies beside the stroke, not beyond its ends, and so near that the thick stroke covers some of a
  /// strand there.
  bool covers(const Vector3& p) const {
    for (int i = 0; i < 4; ++i) {
      const Vector3 &a = points[i], along = points[i + 1] - a;
      // For a segment without length this is 0 / 0, and the comparisons below then fail, so it
      // covers nothing.
      const double t = vec_dot(p - a, along) / vec_length2(along);
      if (t >= 0 && t <= 1 && vec_dist(p, a + t * along) < (widths.thick + widths.thin) / 2) return true;
    }
    return false;
  }
};

/// Strands that only touch, or run along each other, don't cross.
bool crosses_itself(const std::vector<Vector3>& path, double size) {
  const auto apart = [&](const Vector3& a, const Vector3& b, const Vector3& p, const Vector3& q) {
    // The cross products are twice the area of a triangle, so the tolerance grows with the square
    // of the size. Both ends must be clearly off the line, on opposite sides.
    const double side_p = vec_cross(b - a, p - a).z, side_q = vec_cross(b - a, q - a).z, least = 1e-5 * size * size;
    return std::min(side_p, side_q) < -least && std::max(side_p, side_q) > least;
  };
  for (std::size_t i = 3; i < path.size(); ++i)
    for (std::size_t j = 1; j + 1 < i; ++j)
      if (apart(path[i - 1], path[i], path[j - 1], path[j]) && apart(path[j - 1], path[j], path[i - 1], path[i]))
        return true;
  return false;
}

class SharpTurns {
 public:
  // Only references to both lists are kept, so they must outlive the object.
  SharpTurns(const std::vector<psoutFragment>& strokes, const std::vector<psoutFragment>& pieces)
      : strokes_(strokes), pieces_(pieces), flat_(strokes.size()) {
    std::vector<StringWidths> widths;
    for (int k = 0; k < link.component_count; ++k) widths.push_back(string_widths(k));
    for (std::size_t i = 0; i < strokes.size(); ++i) {
      FlatStroke& f = flat_[i];
      f.points = curve_points(strokes[i].corner);
      for (Vector3& p : f.points) p = flat(p);
      for (const Vector3& p : f.points) f.size = std::max(f.size, vec_dist(p, f.points[2]));
      f.widths = widths[strokes[i].component];
    }
    for (int i = 0; i < int(pieces.size()); ++i) {
      if (pieces[i].stroke < 0) continue;
      FlatStroke& f = flat_[pieces[i].stroke];
      if (f.first < 0) f.first = i;
      f.last = i;
    }
  }

  /// The parts to paint again after each piece.
  std::vector<std::vector<psoutFragment>> cut_off() const {
    std::vector<std::vector<psoutFragment>> parts(pieces_.size());
    // A stroke takes effect once its last piece is painted. That piece belongs to one stroke only,
    // so no entry is written twice. A thick width of 0 wipes nothing out, and cut_off_by would
    // divide by it.
    for (int i = 0; i < int(strokes_.size()); ++i)
      if (flat_[i].last >= 0 && flat_[i].widths.thick > 0) parts[flat_[i].last] = cut_off_by(i);
    return parts;
  }

 private:
  /// Whether the strand doesn't turn back while it is near, as nearly everywhere. This is quick to see.
  bool goes_on(int upper) const {
    const FlatStroke& over = flat_[upper];
    const Vector3 way = vec_unit(over.points[4] - over.points[0]);
    const auto follows = [&way](const FlatStroke& f, double least) {
      for (int i = 0; i < 4; ++i) {
        const Vector3 part = f.points[i + 1] - f.points[i];
        // The limits are cosines: .9 allows about 26 degrees off the way, .6 about 53. A segment
        // without length fails too, which only leads to the full search.
        if (!(vec_dot(part, way) > least * vec_length(part))) return false;
      }
      return true;
    };
    if (!follows(over, 0.9)) return false;
    for (const bool ahead : {true, false})
      for (int i = upper, steps = 0; steps < 20; ++steps) {
        i = ahead ? strokes_[i].behind : strokes_[i].before;
        if (i < 0 || i == upper) break;
        if (!follows(flat_[i], 0.6)) return false;
        if (over.distance(flat_[i].points[ahead ? 4 : 0]) > 3 * over.widths.thick) break;
      }
    return true;
  }

  /// The parts of the strand that a stroke cuts off, though the strand doesn't leave its neighbourhood on the way
  /// there.
  std::vector<psoutFragment> cut_off_by(int upper) const {
    const FlatStroke& over = flat_[upper];
    if (goes_on(upper)) return {};
    std::vector<int> near{upper};
    std::vector<psoutFragment> parts;
    bool cut_off = false;
    std::vector<Vector3> path(over.points.begin(), over.points.end());
    for (const bool ahead : {true, false}) {
      // The path now ends at the start of the upper stroke, where the way back begins, so both
      // directions make one unbroken line for crosses_itself.
      if (!ahead) std::ranges::reverse(path);
      bool here = true;
      for (int i = upper, steps = 0; here && steps < 20; ++steps) {
        i = ahead ? strokes_[i].behind : strokes_[i].before;
        if (i < 0 || i == upper) break;
        near.push_back(i);
        // A stroke of size .5 under a thick width of .3 gets 26 samples.
        const int samples = int(std::clamp(16 * flat_[i].size / over.widths.thick, 4.0, 64.0));
        double from = 1, to = 0;
        for (int k = 0; here && k < samples; ++k) {
          // Samples start at the end next to the upper stroke and lead away from it, so that the
          // walk stops where the strand first leaves the neighbourhood.
          const double t = ahead ? (k + 0.5) / samples : 1 - (k + 0.5) / samples;
          const Vector3 p = flat(bezier_point(strokes_[i].corner, t));
          here = over.distance(p) < 3 * over.widths.thick;
          path.push_back(p);
          // A stroke that is painted later lies on top and loses nothing.
          if (flat_[i].last > over.last || over.distance(p) > (over.widths.thick + over.widths.thin) / 2) continue;
          from = std::min(from, t), to = std::max(to, t);
          cut_off |= over.covers(p);
        }
        if (from > to) continue;
        psoutFragment part = strokes_[i];
        // The cut may begin anywhere between two samples, so the part grows by one step at either
        // end: with 10 samples, .35 to .55 becomes .25 to .65.
        part.corner = curve_part(part.corner, std::max(from - 1.0 / samples, 0.0), std::min(to + 1.0 / samples, 1.0));
        part.again = true;
        parts.push_back(part);
      }
    }
    // If the path crosses itself, this is a real crossing, and the lower strand has to stay
    // hidden.
    if (!cut_off || crosses_itself(path, over.widths.thick)) return {};
    // Painting a part again would also lift it above any other strand that rightly covers it.
    std::erase_if(parts, [&](const psoutFragment& part) { return something_between(part, over.last, near); });
    return parts;
  }

  /// Whether anything else was painted over the part before a place in the order.
  bool something_between(const psoutFragment& part, int place, const std::vector<int>& near) const {
    std::array<Vector3, 5> points = curve_points(part.corner);
    for (Vector3& p : points) p = flat(p);
    const double size = flat_[part.stroke].size, thin = flat_[part.stroke].widths.thin;
    for (int i = flat_[part.stroke].first + 1; i < place; ++i) {
      const int other = pieces_[i].stroke;
      if (other < 0) continue;
      const FlatStroke& f = flat_[other];
      const double room = (f.widths.thick + thin) / 2;
      // A quick test by the middles: the part lies within about twice its stroke's size of its own
      // middle. The strokes along the turn itself don't count as something between.
      if (vec_dist(points[2], f.points[2]) > 2 * size + f.size + room || std::ranges::count(near, other)) continue;
      for (const Vector3& p : points)
        if (f.distance(p) < room) return true;
    }
    return false;
  }

  const std::vector<psoutFragment>& strokes_;
  const std::vector<psoutFragment>& pieces_;
  std::vector<FlatStroke> flat_;
};

}  // namespace

std::vector<std::vector<psoutFragment>> parts_cut_off(const std::vector<psoutFragment>& strokes,
                                                      const std::vector<psoutFragment>& pieces) {
  return SharpTurns(strokes, pieces).cut_off();
}

bool runs_below(const psoutFragment& part, const std::vector<StrokeCrossing>& crossings) {
  const StringWidths widths = string_widths(part.component);
  return std::ranges::any_of(crossings, [&](const StrokeCrossing& c) {
    // A part near the end of its stroke can lie at a crossing that is listed under the stroke
    // before or behind it.
    if (c.lower != part.stroke && c.lower != part.before && c.lower != part.behind) return false;
    const std::array<Vector3, 5> points = curve_points(part.corner);
    for (int i = 0; i < 4; ++i)
      if (point_segment_distance(c.at, flat(points[i]), flat(points[i + 1])) < (widths.thick + widths.thin) / 2)
        return true;
    return false;
  });
}

}  // namespace vortikal
