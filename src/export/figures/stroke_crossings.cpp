/*
 * Finds where strokes cross on the page and which one is upper there, and checks a painted order
 * against such crossings. Both public searches turn fragments into sampled curves with boxes; a
 * sweep from left to right picks the pairs whose boxes meet, and add_crossings intersects their
 * chords and compares depths. The resulting list can be thinned by without_kinks, or made to agree
 * with the crossings of the strands by turn_like. Last, count_wrong looks up which piece is seen
 * at each crossing. Crossings name strokes by position in the searched list, so that list has to
 * match the one they are used with.
 */
#include "export/figures/stroke_crossings.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <utility>

#include "core/geometry.h"
#include "core/link.h"
#include "core/numbers.h"
#include "core/parameters.h"
#include "core/program.h"
#include "export/figures/figure.h"
#include "export/figures/fragments.h"

namespace vortikal {

namespace {

/// Moves two places on curves to where these cross on the page, when they are near it.
void find_meeting(const std::array<Vector3, 4>& f, double& s, const std::array<Vector3, 4>& g, double& t) {
  // The derivative of the cubic: how fast the point moves as its parameter grows.
  const auto direction = [](const std::array<Vector3, 4>& c, double at) {
    const Vector3 middle = c[2] - c[1];
    return 3 * vec_lerp(vec_lerp(c[1] - c[0], middle, at), vec_lerp(middle, c[3] - c[2], at), at);
  };
  // Newton's method: each step replaces both curves by their tangents and solves f + ds * u = g +
  // dt * v on the page.
  for (int steps = 0; steps < 4; ++steps) {
    const Vector3 between = bezier_point(g, t) - bezier_point(f, s);
    const Vector3 u = direction(f, s), v = direction(g, t);
    const double area = u.x * v.y - u.y * v.x;
    const double ds = (between.x * v.y - between.y * v.x) / area, dt = (between.x * u.y - between.y * u.x) / area;
    // Parallel tangents make the area 0 and the steps infinite or NaN. The negated test catches
    // these too, and s and t keep their last values.
    if (!(std::fabs(ds) < 0.2 && std::fabs(dt) < 0.2)) break;  // they nearly touch
    s = clamp01(s + ds);
    t = clamp01(t + dt);
  }
}

/// Strokes reach a little beyond the curves of the strands. Where strands touch nearly, that would turn the crossing.
std::array<Vector3, 4> curve_of_strand(const psoutFragment& f) {
  // Undoes a shift of the end away from its control point by psfudge times their distance. With
  // 0.1, an end moved from 10 to 11 units away comes back to 11 / 1.1 = 10. Ends without a
  // neighbour stay.
  std::array<Vector3, 4> c = f.corner;
  if (f.before >= 0) c[0] = (c[0] + par.psfudge * c[1]) / (1 + par.psfudge);
  if (f.behind >= 0) c[3] = (c[3] + par.psfudge * c[2]) / (1 + par.psfudge);
  return c;
}

// A stroke with its sampled points and the box around them. It refers to the fragment without
// owning it, so the caller's list must outlive it. The number is the position in that list, and
// ends up in the crossings.
struct CurvedStroke {
  const psoutFragment& stroke;
  int number;
  std::array<Vector3, 4> curve;
  std::vector<Vector3> points{};
  FigureExtent box{};

  CurvedStroke(const psoutFragment& f, int i, const std::array<Vector3, 4>& c, StrokeSearch search)
      : stroke(f), number(i), curve(c) {
    int parts = 4;
    if (search == StrokeSearch::Exact) {
      // The gap between curve and chord grows with the bend and shrinks with the square of the
      // number of parts, hence the root. A bend of 2 at a thin width of 1 gives sqrt(80), cut down
      // to 8 parts.
      const double bend = std::max(vec_length(flat(c[0] - 2 * c[1] + c[2])), vec_length(flat(c[1] - 2 * c[2] + c[3])));
      parts = int(std::clamp(std::sqrt(40 * bend / string_widths(f.component).thin), 1.0, 16.0));
    }
    points.reserve(std::size_t(parts) + 1);
    for (int k = 0; k <= parts; ++k) {
      points.push_back(bezier_point(c, double(k) / parts));
      box.add(points.back());
    }
  }
};

void add_crossings(std::vector<StrokeCrossing>& crossings, const CurvedStroke& first, const CurvedStroke& second,
                   StrokeSearch search) {
  const psoutFragment &f = first.stroke, &g = second.stroke;
  const auto &a = first.points, &b = second.points;
  // Neighbours overlap where they meet.
  const bool neighbours = f.stroke == g.stroke || f.stroke == g.before || f.stroke == g.behind;
  const bool exact = search == StrokeSearch::Exact;
  // In the quick search neighbours need a clear difference in depth, 2% of their spans together:
  // 0.5 for spans of 10 and 15. The exact search leaves out crossings near their ends instead.
  const double least =
      neighbours && !exact ? 0.02 * (vec_dist(a.front(), a.back()) + vec_dist(b.front(), b.back())) : 0;
  const auto near_end = [](double at) { return std::min(at, 1 - at) < 0.08; };
  const int m = int(a.size()) - 1, n = int(b.size()) - 1;
  const FigureExtent& box = second.box;
  for (int i = 0; i < m; ++i) {
    const auto [left, right] = std::minmax(a[i].x, a[i + 1].x);
    const auto [bottom, top] = std::minmax(a[i].y, a[i + 1].y);
    if (right < box.left || left > box.right || top < box.bottom || bottom > box.top) continue;
    for (int j = 0; j < n; ++j) {
      const Vector3 u = a[i + 1] - a[i], v = b[j + 1] - b[j], between = b[j] - a[i];
      const double area = u.x * v.y - u.y * v.x;
      double s = (between.x * v.y - between.y * v.x) / area, t = (between.x * u.y - between.y * u.x) / area;
      // Parallel chords divide by 0 and fail this test as well. Both ends of a chord count, so a
      // crossing right at a sampled point may be listed twice.
      if (!(s >= 0 && s <= 1 && t >= 0 && t <= 1)) continue;
      // This needs s as a place on the chord; the next line turns s and t into places on the whole
      // curves. Halfway along the third of four chords is (2 + 0.5) / 4 = 0.625.
      Vector3 at = flat(a[i] + s * u);
      s = (i + s) / m, t = (j + t) / n;
      if (exact) {
        if (neighbours && near_end(s) && near_end(t)) continue;
        find_meeting(first.curve, s, second.curve, t);
        at = flat(bezier_point(first.curve, s));
      }
      const double z = bezier_point(first.curve, s).z, other = bezier_point(second.curve, t).z;
      const double angle = std::asin(std::min(std::fabs(area) / std::hypot(u.x, u.y) / std::hypot(v.x, v.y), 1.0));
      // Strands that cross at a flat angle cover each other for longer, so the reach, a factor for
      // the stroke's width, grows: 1 at 90 degrees, about 1.31 at 45 and 1.5 at 30, where the
      // limit applies.
      const double reach = std::clamp(0.5 / std::sin(angle / 2), 1.0, 1.5);
      // Equal depths give no crossing, as neither stroke is the upper one.
      if (z - other > least) crossings.push_back({first.number, second.number, at, reach, s, t, z});
      if (other - z > least) crossings.push_back({second.number, first.number, at, reach, t, s, other});
    }
  }
}

std::vector<StrokeCrossing> find_crossings(const std::vector<CurvedStroke>& strokes, StrokeSearch search) {
  std::vector<const CurvedStroke*> by_side;
  for (const CurvedStroke& stroke : strokes) by_side.push_back(&stroke);
  // Sorted by left edge, the inner loop can stop at the first box that begins to the right of the
  // current one. Each pair is met once, and no stroke is compared with itself.
  std::ranges::sort(by_side, {}, [](const CurvedStroke* stroke) { return stroke->box.left; });
  std::vector<StrokeCrossing> crossings;
  for (auto p = by_side.begin(); p != by_side.end(); ++p) {
    end_if_interrupted();
    for (auto q = p + 1; q != by_side.end() && (*q)->box.left <= (*p)->box.right; ++q)
      if ((*q)->box.bottom <= (*p)->box.top && (*p)->box.bottom <= (*q)->box.top)
        add_crossings(crossings, **p, **q, search);
  }
  return crossings;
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

}  // namespace

// Marks are passed over but still counted, so upper and lower are positions in the fragments, not
// stroke numbers.
std::vector<StrokeCrossing> find_crossings(const std::vector<psoutFragment>& fragments, StrokeSearch search) {
  std::vector<CurvedStroke> strokes;
  strokes.reserve(fragments.size());
  for (int i = 0; i < std::ssize(fragments); ++i)
    if (fragments[i].stroke >= 0) strokes.emplace_back(fragments[i], i, fragments[i].corner, search);
  return find_crossings(strokes, search);
}

// Takes every fragment as a stroke, so the list must hold no marks. Code that compares upper and
// lower with stroke numbers, as turn_like and count_wrong do, needs the strokes listed by number.
std::vector<StrokeCrossing> find_crossings_of_strands(const std::vector<psoutFragment>& fragments) {
  std::vector<CurvedStroke> strokes;
  strokes.reserve(fragments.size());
  for (int i = 0; i < std::ssize(fragments); ++i)
    strokes.emplace_back(fragments[i], i, curve_of_strand(fragments[i]), StrokeSearch::Exact);
  return find_crossings(strokes, StrokeSearch::Exact);
}

// Drops a crossing of a component with itself when one of the two ways between its passes meets no
// other crossing. Each is judged by the full list, so dropping one doesn't make another a kink.
std::vector<StrokeCrossing> without_kinks(const std::vector<StrokeCrossing>& crossings,
                                          const std::vector<psoutFragment>& strokes) {
  std::vector<StrokeCrossing> others;
  for (const StrokeCrossing& c : crossings) {
    const int component = strokes[c.upper].component;
    // Stroke number plus place serves as a position along the component, whose strokes must
    // therefore be numbered in order. Passes at 2.3 and 5.6 have 4.1 between them and 7.2 beyond.
    const auto [from, to] = std::minmax({c.upper + c.upper_place, c.lower + c.lower_place});
    // The loose ends of an open component count as something beyond, so there only the stretch
    // between the passes matters.
    bool any_between = false, any_beyond = !link.component[component].closed;
    const auto pass = [&, from = from, to = to](int stroke, double place) {
      constexpr double kSame = 0.01;  // where strokes meet, a crossing is found on both
      if (strokes[stroke].component != component) return;
      any_between |= stroke + place > from + kSame && stroke + place < to - kSame;
      any_beyond |= stroke + place < from - kSame || stroke + place > to + kSame;
    };
    for (const StrokeCrossing& other : crossings) {
      pass(other.upper, other.upper_place);
      pass(other.lower, other.lower_place);
    }
    if (strokes[c.lower].component != component || (any_between && any_beyond)) others.push_back(c);
  }
  return others;
}

// Gives each crossing of pieces the upper stroke that the nearest crossing of the same two strokes
// has among the strands. If stroke 4 is over 7 here but 7 over 4 there, the two are swapped.
// Without a match nothing changes.
void turn_like(std::vector<StrokeCrossing>& crossings, const std::vector<psoutFragment>& pieces,
               const std::vector<StrokeCrossing>& strands) {
  for (StrokeCrossing& c : crossings) {
    const int upper = pieces[c.upper].stroke, lower = pieces[c.lower].stroke;
    double nearest = 1e300;
    bool turned = false;
    for (const StrokeCrossing& s : strands) {
      const bool other_way = s.upper == lower && s.lower == upper;
      if (!other_way && !(s.upper == upper && s.lower == lower)) continue;
      if (const double d = vec_dist(s.at, c.at); d < nearest) nearest = d, turned = other_way;
    }
    if (turned) std::swap(c.upper, c.lower);
  }
}

// Indexed by stroke number, which must be below the number of fragments. Pieces are listed as they
// come in the fragments, so the first isn't necessarily the one at the stroke's start.
std::vector<std::vector<int>> pieces_of_strokes(const std::vector<psoutFragment>& fragments) {
  std::vector<std::vector<int>> pieces(fragments.size());
  for (int i = 0; i < std::ssize(fragments); ++i)
    if (fragments[i].stroke >= 0) pieces[fragments[i].stroke].push_back(i);
  return pieces;
}

// Follows the strand from the piece's stroke both ways while each next stroke still has a piece
// within reach. Another stretch of the same strand that passes here is thus left out, unless the
// way to it stays near. The place must be flat.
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
  // Any piece of a stroke will do to find the next one, as long as cutting leaves before and
  // behind as they were. Coming back to the start ends the walk on a closed strand.
  for (const auto next : {&psoutFragment::before, &psoutFragment::behind})
    for (int s = fragments[piece].*next, steps = 0; steps < 30 && s >= 0 && s != start && look_at(s); ++steps)
      s = fragments[pieces_of[s][0]].*next;
  return near;
}

int count_wrong(const std::vector<psoutFragment>& painted, const std::vector<StrokeCrossing>& crossings) {
  if (crossings.empty()) return 0;
  struct Piece {
    int number;
    std::array<Vector3, 5> points;
    FigureExtent box{};
    double half;
  };
  // Last painted first, so that the first piece found to cover a place is the one seen there.
  std::vector<Piece> pieces;
  for (int i = int(painted.size()) - 1; i >= 0; --i) {
    const psoutFragment& f = painted[i];
    if (f.stroke < 0) continue;
    const StringWidths widths = string_widths(f.component);
    // A part that is painted again has only its thin stroke.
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
    // The depth of what is seen decides whether it may hide the crossing. With a height of 10 and
    // a half width of 2, a third strand may from just above 10, the lower stroke only from above
    // 12.
    const double depth = depth_at(seen.corner, c.at);
    // A third strand may hide the crossing, or the lower one turned back.
    if (depth > c.height + (seen.stroke == c.lower ? top->half : 0)) continue;
    // Walks from the stroke's first piece, so both strokes of each crossing need at least one
    // piece in the painted list.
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

}  // namespace vortikal
