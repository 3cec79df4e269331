#include "export/volumes/delaunay.h"

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <map>
#include <optional>
#include <utility>

#include "core/numbers.h"

namespace vortikal {

namespace {

/// Points on a fine grid, on which all tests can be made without rounding.
struct GridPoint {
  std::int64_t x, y;
  int index;  ///< of the point that stands here
  auto place() const { return std::pair(x, y); }
};
constexpr double kGridSize = 1 << 26;

/// The low and the high corner of the box of all points.
std::pair<Vector3, Vector3> corners(const std::vector<Vector3>& points) {
  Vector3 low = points[0], high = points[0];
  for (const Vector3& p : points) low = vec_min(low, p), high = vec_max(high, p);
  return {low, high};
}

/// Sorted, each place once.
std::vector<GridPoint> snap(const std::vector<Vector3>& points) {
  const auto [low, high] = corners(points);
  const double size = std::max(high.x - low.x, high.y - low.y);
  std::vector<GridPoint> snapped;
  if (negligible(size, vec_dist(low, high)) || !std::isfinite(size)) return snapped;
  for (int i = 0; i < std::ssize(points); ++i) {
    const double x = (points[i].x - low.x) / size, y = (points[i].y - low.y) / size;
    if (std::isfinite(x + y)) snapped.push_back({std::llround(kGridSize * x), std::llround(kGridSize * y), i});
  }
  std::ranges::stable_sort(snapped, {}, &GridPoint::place);
  const auto repeated = std::ranges::unique(snapped, {}, &GridPoint::place);
  snapped.erase(repeated.begin(), repeated.end());
  return snapped;
}

/// Divide and conquer: the triangulations of the left and the right half are joined from below. Edges are kept in
/// pairs, 2 n and 2 n + 1, which run to and fro.
class Triangulation {
 public:
  explicit Triangulation(std::vector<GridPoint> points) : points_(std::move(points)) {
    if (points_.size() >= 2) build(0, int(points_.size()));
  }

  std::vector<Triangle> triangles() const {
    std::vector<Triangle> triangles;
    for (int e = 0; e < std::ssize(edges_); ++e) {
      if (edges_[e].dead) continue;
      const int b = next_left(e), c = next_left(b);
      // Every triangle comes by each of its edges; the one with the lowest number counts.
      if (next_left(c) != e || e > b || e > c) continue;
      if (left_of(from(c), e)) triangles.push_back({index(e), index(b), index(c)});
    }
    return triangles;
  }

 private:
  struct Edge {
    int from, next, before;  ///< the edges from the same point, against the clock and with it
    bool dead = false;
  };

  int from(int e) const { return edges_[e].from; }
  int to(int e) const { return edges_[e ^ 1].from; }
  int index(int e) const { return points_[from(e)].index; }
  int next(int e) const { return edges_[e].next; }
  int before(int e) const { return edges_[e].before; }
  /// The edge that goes on around the face on the left.
  int next_left(int e) const { return before(e ^ 1); }

  bool left_turn(int a, int b, int c) const {
    const GridPoint &p = points_[a], &q = points_[b], &r = points_[c];
    return (q.x - p.x) * (r.y - p.y) - (q.y - p.y) * (r.x - p.x) > 0;
  }
  bool left_of(int p, int e) const { return left_turn(p, from(e), to(e)); }
  bool right_of(int p, int e) const { return left_turn(p, to(e), from(e)); }
  /// Whether d lies inside the circle through a, b, c, which turn against the clock.
  bool in_circle(int a, int b, int c, int d) const {
    struct Lifted {
      __int128 x, y, z;
    };
    const auto lift = [&](int i) {
      const __int128 x = points_[i].x - points_[d].x, y = points_[i].y - points_[d].y;
      return Lifted{x, y, x * x + y * y};
    };
    const Lifted p = lift(a), q = lift(b), r = lift(c);
    return p.z * (q.x * r.y - r.x * q.y) + q.z * (r.x * p.y - p.x * r.y) + r.z * (p.x * q.y - q.x * p.y) > 0;
  }

  int make_edge(int a, int b) {
    const int e = int(edges_.size());
    edges_.push_back({a, e, e});
    edges_.push_back({b, e + 1, e + 1});
    return e;
  }
  /// Puts the edge b right after a around their point.
  void insert_after(int a, int b) {
    const int after = next(a);
    edges_[a].next = b, edges_[b].before = a;
    edges_[b].next = after, edges_[after].before = b;
  }
  /// A new edge from the end of a to the start of b, in the face on their left.
  int connect(int a, int b) {
    const int e = make_edge(to(a), from(b));
    insert_after(before(a ^ 1), e);
    // The place of the far end is the one just before b.
    insert_after(b, e ^ 1);
    return e;
  }
  void remove(int e) {
    for (int i : {e, e ^ 1}) {
      edges_[before(i)].next = next(i), edges_[next(i)].before = before(i);
      edges_[i].dead = true;
    }
  }

  /// Gives the hull's edge that leaves the leftmost point against the clock, and the one that leaves the rightmost
  /// point with it.
  std::pair<int, int> build(int first, int end);

  std::vector<GridPoint> points_;
  std::vector<Edge> edges_;
};

std::pair<int, int> Triangulation::build(int first, int end) {
  if (end - first == 2) {
    const int e = make_edge(first, first + 1);
    return {e, e ^ 1};
  }
  if (end - first == 3) {
    const int a = make_edge(first, first + 1), b = make_edge(first + 1, first + 2);
    insert_after(a ^ 1, b);
    if (left_turn(first, first + 1, first + 2)) return connect(b, a), std::pair(a, b ^ 1);
    if (left_turn(first, first + 2, first + 1)) {
      const int c = connect(b, a);
      return {c ^ 1, c};
    }
    return {a, b ^ 1};
  }
  const int middle = first + (end - first) / 2;
  auto [left_out, left_in] = build(first, middle);
  auto [right_in, right_out] = build(middle, end);

  // The lower common tangent.
  for (;;) {
    if (left_of(from(right_in), left_in))
      left_in = next_left(left_in);
    else if (right_of(from(left_in), right_in))
      right_in = next(right_in ^ 1);
    else
      break;
  }
  int base = connect(right_in ^ 1, left_in);
  if (from(left_in) == from(left_out)) left_out = base ^ 1;
  if (from(right_in) == from(right_out)) right_out = base;

  // Up between the halves: of the two candidates the one whose circle is empty, and edges that it crosses go.
  const auto valid = [&](int e) { return right_of(to(e), base); };
  for (;;) {
    int left = next(base ^ 1);
    if (valid(left))
      while (in_circle(to(base), from(base), to(left), to(next(left)))) {
        const int gone = left;
        left = next(left);
        remove(gone);
      }
    int right = before(base);
    if (valid(right))
      while (in_circle(to(base), from(base), to(right), to(before(right)))) {
        const int gone = right;
        right = before(right);
        remove(gone);
      }
    if (!valid(left) && !valid(right)) break;
    if (!valid(left) || (valid(right) && in_circle(to(left), from(left), from(right), to(right))))
      base = connect(right, base ^ 1);
    else
      base = connect(base ^ 1, left ^ 1);
  }
  return {left_out, right_out};
}

using Side = std::pair<int, int>;  // the lower point first
std::array<Side, 3> sides_of(const Triangle& t) {
  return {std::minmax(t[0], t[1]), std::minmax(t[1], t[2]), std::minmax(t[0], t[2])};
}
std::map<Side, std::vector<int>> triangles_by_side(const std::vector<Triangle>& triangles) {
  std::map<Side, std::vector<int>> owners;
  for (int t = 0; t < std::ssize(triangles); ++t)
    for (const Side& side : sides_of(triangles[t])) owners[side].push_back(t);
  return owners;
}

/// Where points of the hull lie in line, the grid makes triangles of them that are as thin as its rounding.
void take_slivers_off_hull(std::vector<Triangle>& triangles, const std::vector<Vector3>& points) {
  const auto [low, high] = corners(points);
  const double thinnest = 2 * std::max(high.x - low.x, high.y - low.y) / kGridSize;
  const auto thin = [&](int t) {
    const auto from_first = [&](int corner) {
      const Vector3 way = points[triangles[t][corner]] - points[triangles[t][0]];
      return Vector3{way.x, way.y, 0};
    };
    const Vector3 b = from_first(1), c = from_first(2);
    return vec_cross(b, c).z <= thinnest * std::max({vec_length(b), vec_length(c), vec_dist(b, c)});
  };
  std::vector<int> slivers;
  for (int t = 0; t < std::ssize(triangles); ++t)
    if (thin(t)) slivers.push_back(t);
  if (slivers.empty()) return;
  auto owners = triangles_by_side(triangles);
  std::vector<bool> gone(triangles.size());
  while (!slivers.empty()) {
    const int t = slivers.back();
    slivers.pop_back();
    const std::array<Side, 3> sides = sides_of(triangles[t]);
    if (gone[t] || std::ranges::none_of(sides, [&](const Side& side) { return owners[side].size() == 1; })) continue;
    gone[t] = true;
    for (const Side& side : sides) {
      std::erase(owners[side], t);
      for (const int neighbour : owners[side])
        if (thin(neighbour)) slivers.push_back(neighbour);
    }
  }
  std::vector<Triangle> left;
  for (int t = 0; t < std::ssize(triangles); ++t)
    if (!gone[t]) left.push_back(triangles[t]);
  triangles = std::move(left);
}

/// Reckoned from the first point, so that neither the size of the link nor its place matters.
std::optional<Vector3> circumcenter(const Vector3& a, const Vector3& b, const Vector3& c) {
  const Vector3 p = b - a, q = c - a;
  const double pp = p.x * p.x + p.y * p.y, qq = q.x * q.x + q.y * q.y, d = 2 * (p.x * q.y - p.y * q.x);
  if (!(std::fabs(d) > 1e-10 * std::max(pp, qq))) return {};
  return Vector3{a.x + (q.y * pp - p.y * qq) / d, a.y + (p.x * qq - q.x * pp) / d, 0};
}

/// Where a ray meets the sides of the box that lie ahead.
std::optional<Vector3> clip_ray(const Vector3& origin, const Vector3& direction, const Vector3& low,
                                const Vector3& high) {
  double t = HUGE_VAL;
  for (int axis : {0, 1}) {
    const double step = direction[axis];
    if (std::fabs(step) <= 1e-12) continue;
    const double there = ((step > 0 ? high : low)[axis] - origin[axis]) / step;
    if (there > 0) t = std::min(t, there);
  }
  if (!std::isfinite(t)) return {};
  return origin + t * direction;
}

}  // namespace

std::vector<Triangle> delaunay_triangles(const std::vector<Vector3>& points) {
  if (points.size() < 3) return {};
  std::vector<Triangle> triangles = Triangulation(snap(points)).triangles();
  take_slivers_off_hull(triangles, points);
  return triangles;
}

VoronoiDiagram delaunay_to_voronoi(const std::vector<Vector3>& points, const std::vector<Triangle>& triangles) {
  VoronoiDiagram diagram;
  if (triangles.empty()) return diagram;
  auto [low, high] = corners(points);
  const Vector3 margin = 0.2 * (high - low) + Vector3{1, 1, 1};
  low -= margin, high += margin;
  std::vector<std::optional<Vector3>> centres;
  for (const Triangle& t : triangles) centres.push_back(circumcenter(points[t[0]], points[t[1]], points[t[2]]));
  for (const auto& [side, owners] : triangles_by_side(triangles)) {
    const std::optional<Vector3>& centre = centres[owners[0]];
    if (!centre) continue;
    if (owners.size() == 2 && centres[owners[1]]) diagram.edges.push_back({*centre, *centres[owners[1]]});
    if (owners.size() != 1) continue;
    // A side of the hull: the edge leaves on the side where the triangle isn't.
    const Triangle& t = triangles[owners[0]];
    const int third = t[0] + t[1] + t[2] - side.first - side.second;
    const Vector3 &a = points[side.first], &b = points[side.second], &c = points[third];
    const Vector3 along = vec_unit({b.x - a.x, b.y - a.y, 0});
    Vector3 out{-along.y, along.x, 0};
    if (out.x * (c.x - a.x) + out.y * (c.y - a.y) > 0) out = -out;
    if (const auto end = clip_ray(*centre, out, low, high)) diagram.edges.push_back({*centre, *end});
  }
  for (const auto& centre : centres)
    if (centre) diagram.vertices.push_back(*centre);
  return diagram;
}

}  // namespace vortikal
