#include "export/figures/figure_order.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <limits>
#include <map>
#include <set>
#include <utility>

#include "core/geometry.h"
#include "core/link.h"
#include "core/numbers.h"
#include "core/parameters.h"
#include "core/program.h"
#include "export/figures/depth_order.h"
#include "export/figures/figure.h"
#include "export/figures/stroke_crossings.h"

namespace vortikal {

namespace {

constexpr int kMostCuts = 5;  // of a piece

/// The part of a Bezier curve from t0 to t1.
std::array<Vector3, 4> curve_part(const std::array<Vector3, 4>& c, double t0, double t1) {
  // The blossom of the curve: linear in each of its three arguments.
  const auto at = [&](double r, double s, double t) {
    const Vector3 a = vec_lerp(c[0], c[1], r), b = vec_lerp(c[1], c[2], r), d = vec_lerp(c[2], c[3], r);
    return vec_lerp(vec_lerp(a, b, s), vec_lerp(b, d, s), t);
  };
  return {at(t0, t0, t0), at(t0, t0, t1), at(t0, t1, t1), at(t1, t1, t1)};
}

/// The curve, as wide as it is painted.
void add_stroke(DepthOrder& order, const psoutFragment& f) {
  const StringWidths widths = string_widths(f.component);
  const double half = std::max(widths.thick, widths.thin) / 2;
  const std::array<Vector3, 5> points = curve_points(f.corner);
  // What is much shorter than wide is straight. That keeps long strands quick.
  const int step = vec_dist(points[0], points[4]) < half / 4 ? 4 : 1;
  for (int i = 0; i < 4; i += step) order.add_band(points[i], points[i + step], half);
}

void add_piece(DepthOrder& order, const psoutFragment& f, bool strokes) {
  order.add(f.key);
  const auto& c = f.corner;
  if (f.mark.empty() && strokes)
    add_stroke(order, f);
  else if (c[0] != c[2])
    order.add_quad(c[0], c[1], c[2], c[3]);
}

/// Leaves the first half in place and gives back the second.
psoutFragment cut_fragment(psoutFragment& f, bool strokes) {
  psoutFragment second = f;
  auto &a = f.corner, &b = second.corner;
  if (strokes) {
    // The halves overlap a little, so that no gap shows.
    const std::array<Vector3, 4> whole = a;
    a = curve_part(whole, 0, 0.52);
    b = curve_part(whole, 0.48, 1);
  } else {
    // Across the longer side.
    const bool along = vec_dist2(a[1], a[2]) > vec_dist2(a[0], a[1]);
    const int i = along ? 3 : 1, j = 2, k = along ? 1 : 3;
    a[i] = b[0] = vec_midpoint(a[0], a[i]);
    a[j] = b[k] = vec_midpoint(a[k], a[j]);
    f.shade[i] = second.shade[0] = (f.shade[0] + f.shade[i]) / 2;
    f.shade[j] = second.shade[k] = (f.shade[k] + f.shade[j]) / 2;
  }
  f.key = fragment_key(f);
  second.key = fragment_key(second);
  return second;
}

/// Where a stroke runs over another and under it again, no order paints both crossings rightly.
std::set<int> wrongly_painted(const std::vector<StrokeCrossing>& crossings, const std::vector<int>& order) {
  std::vector<int> place(order.size());
  for (int i = 0; i < std::ssize(order); ++i) place[order[i]] = i;
  std::set<int> wrong;
  for (const StrokeCrossing& c : crossings)
    if (place[c.upper] < place[c.lower]) wrong.insert({c.upper, c.lower});
  return wrong;
}

/// The pieces of a strand near a crossing, with their distances from it.
std::map<int, double> pieces_near(const std::vector<psoutFragment>& fragments,
                                  const std::vector<std::vector<int>>& pieces_of, int piece, const Vector3& at,
                                  double reach) {
  std::map<int, double> near;
  const auto look_at = [&](int stroke) {
    bool any = false;
    for (int i : pieces_of[stroke]) {
      std::array<Vector3, 5> points = curve_points(fragments[i].corner);
      for (Vector3& p : points) p = flat(p);
      double distance = reach;
      for (int k = 0; k < 4; ++k) distance = std::min(distance, point_segment_distance(at, points[k], points[k + 1]));
      if (distance < reach) near[i] = distance, any = true;
    }
    return any;
  };
  const int start = fragments[piece].stroke;
  look_at(start);
  for (const auto next : {&psoutFragment::before, &psoutFragment::behind})
    for (int s = fragments[piece].*next, steps = 0; steps < 30 && s >= 0 && s != start && look_at(s); ++steps)
      s = fragments[pieces_of[s][0]].*next;
  return near;
}

std::vector<std::vector<int>> pieces_of_strokes(const std::vector<psoutFragment>& fragments) {
  std::vector<std::vector<int>> pieces(fragments.size());
  for (int i = 0; i < std::ssize(fragments); ++i)
    if (fragments[i].stroke >= 0) pieces[fragments[i].stroke].push_back(i);
  return pieces;
}

/// Of the curve's point that is nearest to a place on the page.
double depth_at(const std::array<Vector3, 4>& curve, const Vector3& place) {
  constexpr int kSamples = 64;
  double nearest = 1e300, depth = 0;
  for (int i = 0; i <= kSamples; ++i) {
    const Vector3 p = bezier_point(curve, double(i) / kSamples);
    if (const double d = vec_dist2(flat(p), place); d < nearest) nearest = d, depth = p.z;
  }
  return depth;
}

/// At how many crossings the painted figure shows the lower strand, or the white beside it. The crossings are those of
/// whole strokes.
int count_wrong(const std::vector<psoutFragment>& painted, const std::vector<StrokeCrossing>& crossings) {
  if (crossings.empty()) return 0;
  struct Piece {
    int number;
    std::array<Vector3, 5> points;
    FigureExtent box{};
    double half;
  };
  std::vector<Piece> pieces;
  for (int i = int(painted.size()) - 1; i >= 0; --i) {
    const psoutFragment& f = painted[i];
    if (f.stroke < 0) continue;
    const StringWidths widths = string_widths(f.component);
    const double width = f.again ? widths.thin : std::max(widths.thick, widths.thin);
    Piece& piece = pieces.emplace_back(Piece{i, curve_points(f.corner), {}, width / 2});
    for (Vector3& p : piece.points) {
      p = flat(p);
      piece.box.add(p, piece.half);
    }
  }
  const auto covers = [](const Piece& piece, const Vector3& p) {
    if (p.x < piece.box.left || p.x > piece.box.right || p.y < piece.box.bottom || p.y > piece.box.top) return false;
    for (int i = 0; i < 4; ++i) {
      const Vector3 &a = piece.points[i], along = piece.points[i + 1] - a;
      const double t = vec_dot(p - a, along) / vec_length2(along);
      if ((i == 0 && t < 0) || (i == 3 && t > 1)) continue;  // strokes end flat, but have no gaps where they bend
      if (vec_dist(p, a + clamp01(t) * along) < piece.half) return true;
    }
    return false;
  };
  const std::vector<std::vector<int>> pieces_of = pieces_of_strokes(painted);
  int wrong = 0;
  for (const StrokeCrossing& c : crossings) {
    end_if_interrupted();
    const auto top = std::ranges::find_if(pieces, [&](const Piece& piece) { return covers(piece, c.at); });
    if (top == pieces.end() || painted[top->number].stroke == c.upper) continue;
    const psoutFragment& seen = painted[top->number];
    const double depth = depth_at(seen.corner, c.at);
    // A third strand may hide the crossing, or the lower one turned back.
    if (depth > c.height + (seen.stroke == c.lower ? top->half : 0)) continue;
    const auto belongs_to = [&](int stroke, double reach) {
      return pieces_near(painted, pieces_of, pieces_of[stroke][0], c.at, reach).contains(top->number);
    };
    if (belongs_to(c.upper, 2 * top->half)) continue;
    // Far below the crossing there may be a third strand, or the upper one turned back.
    const bool far_below = depth < c.height - top->half;
    wrong += belongs_to(c.lower, 2 * top->half) ||
             (far_below && !belongs_to(c.upper, 2 * string_widths(seen.component).thick));
  }
  return wrong;
}

/// Of two pieces near several crossings the nearest one tells.
void tell_crossings(DepthOrder& order, const std::vector<psoutFragment>& fragments,
                    const std::vector<StrokeCrossing>& crossings) {
  const std::vector<std::vector<int>> pieces_of = pieces_of_strokes(fragments);
  struct Known {
    double distance = 1e300;
    bool first_is_nearer = false;
  };
  std::map<std::pair<int, int>, Known> known;
  for (const StrokeCrossing& c : crossings) {
    end_if_interrupted();
    const psoutFragment &upper = fragments[c.upper], &lower = fragments[c.lower];
    const double reach = c.reach * std::max(string_widths(upper.component).thick, string_widths(lower.component).thick);
    const auto over = pieces_near(fragments, pieces_of, c.upper, c.at, reach);
    const auto under = pieces_near(fragments, pieces_of, c.lower, c.at, reach);
    for (const auto& [p, p_distance] : over)
      for (const auto& [q, q_distance] : under) {
        if (over.contains(q) || under.contains(p)) continue;  // a small loop
        Known& pair = known[std::minmax(p, q)];
        if (p_distance + q_distance < pair.distance) pair = {p_distance + q_distance, p < q};
      }
  }
  for (const auto& [pair, what] : known)
    what.first_is_nearer ? order.set_nearer(pair.first, pair.second) : order.set_nearer(pair.second, pair.first);
}

// Sharp turns. Where a strand turns back in the picture, the thick stroke of its upper part, which is there to part it
// from other strands, would cut off its own lower part. So that part's thin stroke is painted again.

/// A stroke on the page.
struct FlatStroke {
  std::array<Vector3, 5> points;
  double size = 0;  ///< no point is farther from the middle one
  StringWidths widths;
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
      const double t = vec_dot(p - a, along) / vec_length2(along);
      if (t >= 0 && t <= 1 && vec_dist(p, a + t * along) < (widths.thick + widths.thin) / 2) return true;
    }
    return false;
  }
};
/// Strands that only touch, or run along each other, don't cross.
bool crosses_itself(const std::vector<Vector3>& path, double size) {
  const auto apart = [&](const Vector3& a, const Vector3& b, const Vector3& p, const Vector3& q) {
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
  /// The strokes in their own order, as they were before any was cut, and the pieces in that of painting.
  SharpTurns(const std::vector<psoutFragment>& strokes, const std::vector<psoutFragment>& pieces,
             const std::vector<StrokeCrossing>& crossings)
      : strokes_(strokes), pieces_(pieces), crossings_(crossings), flat_(strokes.size()) {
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
    again_.resize(pieces.size());
    for (int i = 0; i < int(strokes.size()); ++i)
      if (flat_[i].last >= 0 && flat_[i].widths.thick > 0) again_[flat_[i].last] = cut_off_by(i);
  }

  /// The pieces with those parts. With care nothing is painted again that lies below another strand.
  std::vector<psoutFragment> joined(bool with_care) const {
    std::vector<psoutFragment> all;
    for (std::size_t i = 0; i < pieces_.size(); ++i) {
      all.push_back(pieces_[i]);
      for (const psoutFragment& part : again_[i])
        if (!with_care || !runs_below(part)) all.push_back(part);
    }
    return all;
  }

 private:
  /// Whether the strand doesn't turn back while it is near, as nearly everywhere. This is quick to see.
  bool goes_on(int upper) const {
    const FlatStroke& over = flat_[upper];
    const Vector3 way = vec_unit(over.points[4] - over.points[0]);
    const auto follows = [&way](const FlatStroke& f, double least) {
      for (int i = 0; i < 4; ++i) {
        const Vector3 part = f.points[i + 1] - f.points[i];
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
      if (!ahead) std::ranges::reverse(path);
      bool here = true;
      for (int i = upper, steps = 0; here && steps < 20; ++steps) {
        i = ahead ? strokes_[i].behind : strokes_[i].before;
        if (i < 0 || i == upper) break;
        near.push_back(i);
        const int samples = int(std::clamp(16 * flat_[i].size / over.widths.thick, 4.0, 64.0));
        double from = 1, to = 0;
        for (int k = 0; here && k < samples; ++k) {
          const double t = ahead ? (k + 0.5) / samples : 1 - (k + 0.5) / samples;
          const Vector3 p = flat(bezier_point(strokes_[i].corner, t));
          here = over.distance(p) < 3 * over.widths.thick;
          path.push_back(p);
          if (flat_[i].last > over.last || over.distance(p) > (over.widths.thick + over.widths.thin) / 2) continue;
          from = std::min(from, t), to = std::max(to, t);
          cut_off |= over.covers(p);
        }
        if (from > to) continue;
        psoutFragment part = strokes_[i];
        part.corner = curve_part(part.corner, std::max(from - 1.0 / samples, 0.0), std::min(to + 1.0 / samples, 1.0));
        part.again = true;
        parts.push_back(part);
      }
    }
    if (!cut_off || crosses_itself(path, over.widths.thick)) return {};
    std::erase_if(parts, [&](const psoutFragment& part) { return something_between(part, over.last, near); });
    return parts;
  }

  /// Whether another strand runs over the part.
  bool runs_below(const psoutFragment& part) const {
    const StringWidths& widths = flat_[part.stroke].widths;
    return std::ranges::any_of(crossings_, [&](const StrokeCrossing& c) {
      if (c.lower != part.stroke && c.lower != part.before && c.lower != part.behind) return false;
      const std::array<Vector3, 5> points = curve_points(part.corner);
      for (int i = 0; i < 4; ++i)
        if (point_segment_distance(c.at, flat(points[i]), flat(points[i + 1])) < (widths.thick + widths.thin) / 2)
          return true;
      return false;
    });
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
      if (vec_dist(points[2], f.points[2]) > 2 * size + f.size + room || std::ranges::count(near, other)) continue;
      for (const Vector3& p : points)
        if (f.distance(p) < room) return true;
    }
    return false;
  }

  const std::vector<psoutFragment>& strokes_;
  const std::vector<psoutFragment>& pieces_;
  const std::vector<StrokeCrossing>& crossings_;
  std::vector<FlatStroke> flat_;
  std::vector<std::vector<psoutFragment>> again_;  ///< what follows each piece
};

/// Whether the strokes are much longer than wide. Of short ones, as on a lattice, too many are near each crossing: it
/// then tells nothing, and their surfaces do.
bool long_strokes(const std::vector<psoutFragment>& fragments) {
  double lengths = 0, widths = 0;
  for (const psoutFragment& f : fragments) {
    if (f.stroke < 0) continue;
    const StringWidths width = string_widths(f.component);
    lengths += vec_dist(f.corner[0], f.corner[3]);
    widths += std::max(width.thick, width.thin);
  }
  return lengths > 2 * widths;
}

/// A strand cut into pieces shorter than wide, where the strokes themselves have no right order.
class ShortPieces {
 public:
  explicit ShortPieces(const std::vector<psoutFragment>& strokes) {
    for (const psoutFragment& f : strokes) {
      if (f.stroke < 0) {
        pieces_.push_back(f);
        places_.emplace_back();
        continue;
      }
      const std::array<Vector3, 5> points = curve_points(f.corner);
      double length = 0;
      for (int i = 0; i < 4; ++i) length += vec_dist(flat(points[i]), flat(points[i + 1]));
      const StringWidths widths = string_widths(f.component);
      const int n = int(std::clamp(std::ceil(2 * length / widths.thin), 1.0, 200.0));
      double& along = lengths_[f.component];
      starts_.resize(strokes.size());
      starts_[f.stroke] = {f.component, along, length};
      for (int i = 0; i < n; ++i) {
        psoutFragment& piece = pieces_.emplace_back(f);
        piece.corner = curve_part(f.corner, std::max(i - 0.04, 0.0) / n, std::min(i + 1.04, double(n)) / n);
        piece.key = fragment_key(piece);
        places_.push_back({bezier_point(f.corner, (i + 0.5) / n), along + (i + 0.5) / n * length,
                           std::max(widths.thick, widths.thin), length / n});
      }
      along += length;
    }
  }

  std::vector<psoutFragment> in_order(const std::vector<StrokeCrossing>& crossings) {
    DepthOrder order;
    for (const psoutFragment& piece : pieces_) order.add(piece.key);
    std::vector<int> by_side;
    for (int i = 0; i < std::ssize(pieces_); ++i)
      if (pieces_[i].stroke >= 0) by_side.push_back(i);
    std::ranges::sort(by_side, {}, [&](int i) { return places_[i].middle.x; });
    double widest = 0;
    for (const Place& place : places_) widest = std::max(widest, place.width + place.length);
    for (auto p = by_side.begin(); p != by_side.end(); ++p) {
      end_if_interrupted();
      for (auto q = p + 1; q != by_side.end() && places_[*q].middle.x < places_[*p].middle.x + widest; ++q) {
        const Place &a = places_[*p], &b = places_[*q];
        const double reach = (a.width + b.width + a.length + b.length) / 2;
        if (vec_dist(flat(a.middle), flat(b.middle)) > reach) continue;
        if (pieces_[*p].component == pieces_[*q].component && distance_along(*p, b.along) < 1.5 * a.width) continue;
        const bool above = is_above(*p, *q, crossings);
        order.add_overlap(above ? *q : *p, above ? *p : *q);
      }
    }
    for (int m = 0; m < std::ssize(pieces_); ++m) {
      const auto& box = pieces_[m].corner;
      if (pieces_[m].stroke >= 0 || box[0] == box[2]) continue;
      const Vector3 middle = vec_midpoint(box[0], box[2]);
      for (int i : by_side)
        if (vec_dist(flat(middle), flat(places_[i].middle)) < vec_dist(box[0], middle) + places_[i].width)
          places_[i].middle.z < middle.z ? order.add_overlap(i, m) : order.add_overlap(m, i);
    }
    std::vector<psoutFragment> sorted;
    for (int i : order.order()) sorted.push_back(pieces_[i]);
    return sorted;
  }

 private:
  struct Place {
    Vector3 middle;
    double along = 0, width = 0, length = 0;  ///< along the component on the page
  };
  double distance_along(int piece, double along) const {
    const int k = pieces_[piece].component;
    const double distance = std::fabs(places_[piece].along - along);
    return link.component[k].closed ? std::min(distance, lengths_.at(k) - distance) : distance;
  }
  /// The nearest crossing tells, or else the depths.
  bool is_above(int p, int q, const std::vector<StrokeCrossing>& crossings) const {
    bool above = places_[p].middle.z > places_[q].middle.z;
    double nearest = 1e300;
    for (const StrokeCrossing& c : crossings) {
      const double reach = c.reach * std::max(places_[p].width, places_[q].width);
      if (vec_dist(flat(places_[p].middle), c.at) > 2 * reach) continue;
      for (const bool p_is_upper : {true, false}) {
        const int upper = p_is_upper ? p : q, lower = p_is_upper ? q : p;
        if (pieces_[upper].component != starts_[c.upper].component ||
            pieces_[lower].component != starts_[c.lower].component)
          continue;
        const double d = distance_along(upper, starts_[c.upper].at(c.upper_place)),
                     e = distance_along(lower, starts_[c.lower].at(c.lower_place));
        if (d > reach || e > reach || d + e >= nearest) continue;
        nearest = d + e;
        above = p_is_upper;
      }
    }
    return above;
  }

  std::vector<psoutFragment> pieces_;
  std::vector<Place> places_;
  std::map<int, double> lengths_;
  struct Start {
    int component = 0;
    double along = 0, length = 0;
    double at(double t) const { return along + t * length; }
  };
  std::vector<Start> starts_;
};

/// Farthest first. Pieces are cut where no order is right; false when some crossing is still wrong.
/// The crossings of the strands are there for an exact search.
bool put_in_order(std::vector<psoutFragment>& fragments, bool strokes, bool by_crossings,
                  const std::vector<StrokeCrossing>* strands = nullptr) {
  std::vector<int> order;
  bool right = true;
  for (int cuts = 0;; ++cuts) {
    DepthOrder pieces;
    for (const psoutFragment& f : fragments) add_piece(pieces, f, strokes);
    std::vector<StrokeCrossing> crossings;
    if (fragments.size() < 400)
      crossings = find_crossings(
          fragments, strands ? StrokeSearch::Exact : StrokeSearch::Rough);  // shorter strokes don't cross twice
    if (strands) turn_like(crossings, fragments, *strands);
    if (by_crossings) tell_crossings(pieces, fragments, crossings);
    order = pieces.order();
    std::set<int> to_cut = wrongly_painted(crossings, order);
    right = to_cut.empty();
    to_cut.insert(pieces.tangled().begin(), pieces.tangled().end());
    if (by_crossings) to_cut.insert(pieces.late().begin(), pieces.late().end());
    if (to_cut.empty() || cuts == kMostCuts) break;
    for (int i : to_cut)
      if (fragments[i].mark.empty()) fragments.push_back(cut_fragment(fragments[i], strokes));
  }
  std::vector<psoutFragment> sorted;
  sorted.reserve(fragments.size());
  for (int i : order) sorted.push_back(std::move(fragments[i]));
  fragments = std::move(sorted);
  return right;
}

}  // namespace

std::array<Vector3, 5> curve_points(const std::array<Vector3, 4>& c) {
  std::array<Vector3, 5> points;
  for (int i = 0; i < 5; ++i) points[i] = bezier_point(c, i / 4.0);
  return points;
}

double fragment_key(const psoutFragment& f) {
  return 100 * (f.corner[0].z + f.corner[1].z + f.corner[2].z + f.corner[3].z) + 400;
}

bool order_fragments(std::vector<psoutFragment>& fragments) {
  if (picture_kind(par.psmode) == PictureKind::Quads) {
    put_in_order(fragments, false, false);
    return true;
  }
  const std::vector<psoutFragment> all = fragments;
  std::vector<psoutFragment> strokes;
  std::ranges::copy_if(all, std::back_inserter(strokes), [](const psoutFragment& f) { return f.stroke >= 0; });
  const std::vector<StrokeCrossing> crossings = find_crossings_of_strands(strokes);
  // The thick strokes of the other kinds are the edges of the strings.
  const bool thick_strokes_part = par.psmode == 40 || par.psmode == 42 || par.psmode == 44;
  const bool readable = strokes.size() < 4000;
  const bool few_crossings =
      crossings.size() < 1000;  // nobody can follow the strands through more, and it would take long

  const std::vector<StrokeCrossing> telling =
      few_crossings ? without_kinks(crossings, strokes) : std::vector<StrokeCrossing>{};
  int least_wrong = std::numeric_limits<int>::max();
  const auto is_right = [&](const std::vector<psoutFragment>& ordered) {
    const auto try_out = [&](std::vector<psoutFragment> painted) {
      const int wrong = count_wrong(painted, telling);
      if (wrong < least_wrong) fragments = std::move(painted), least_wrong = wrong;
      return wrong == 0;
    };
    if (!thick_strokes_part || !readable) return try_out(ordered);
    const SharpTurns turns(strokes, ordered, crossings);
    return try_out(turns.joined(false)) || try_out(turns.joined(true));
  };
  // Many are put in order by their surfaces, which is quicker.
  const bool by_crossings = all.size() < 100 && long_strokes(all);
  const auto put_all_in_order = [&](const std::vector<StrokeCrossing>* strands) {
    std::vector<psoutFragment> ordered = all, by_surface = all;
    const bool right = put_in_order(ordered, true, by_crossings, strands);
    return right || !by_crossings || !put_in_order(by_surface, true, false, strands) ? ordered : by_surface;
  };
  return is_right(put_all_in_order(nullptr)) || is_right(put_all_in_order(&crossings)) ||
         is_right(ShortPieces(all).in_order(crossings));
}

}  // namespace vortikal
