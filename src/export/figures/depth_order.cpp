/*
 * Finds an order of painting from far to near for pieces made of triangles. The caller adds a
 * piece and then its surface, piece by piece; order() then compares the pieces whose boxes overlap
 * and notes for each such pair which one is behind. A piece is released once everything behind it
 * is painted, and among the released ones the smallest key goes first. Overlaps are judged in x
 * and y alone, while z decides which surface is nearer.
 */
#include "export/figures/depth_order.h"

#include <algorithm>
#include <cmath>
#include <numeric>
#include <queue>

#include "core/parallel.h"
#include "core/program.h"

namespace vortikal {

namespace {

/// Neighbours on a surface share an edge. What they overlap by rounding is less than this part of the smaller one.
constexpr double kOverlapOfNeighbours = 1e-6;

// Twice the area of the triangle a, b, p in the picture, positive when p lies to the left of the
// line from a to b. For (0,0), (1,0), (0,1) it is 1.
double cross(const Vector3& a, const Vector3& b, const Vector3& p) {
  return (b.x - a.x) * (p.y - a.y) - (b.y - a.y) * (p.x - a.x);
}

/// A convex polygon that loses at most one corner and gains one with each cut.
struct Polygon {
  std::array<Vector3, 12> corner;
  int size = 0;
  // There is no check of the bounds. A triangle cut three times has at most six corners, well
  // within the array.
  void add(const Vector3& p) { corner[size++] = p; }
};

/// What lies to the left of the line from a to b.
Polygon cut(const Polygon& polygon, const Vector3& a, const Vector3& b) {
  Polygon left;
  for (int i = 0; i < polygon.size; ++i) {
    const Vector3 &p = polygon.corner[i], &q = polygon.corner[(i + 1) % polygon.size];
    const double side_p = cross(a, b, p), side_q = cross(a, b, q);
    if (side_p >= 0) left.add(p);
    // The signs must be strictly opposite: a corner on the line itself was kept above and would
    // otherwise appear twice. With sides 3 and -1 the new corner lies at 3/4 of the way from p to
    // q.
    if ((side_p > 0 && side_q < 0) || (side_p < 0 && side_q > 0)) left.add(vec_lerp(p, q, side_p / (side_p - side_q)));
  }
  return left;
}

/// The height of a triangle's plane over a point.
double height(const std::array<Vector3, 3>& t, double area, const Vector3& p) {
  // The three products are the weights of the corners and add up to the area, which therefore must
  // not be zero.
  return (cross(t[1], t[2], p) * t[0].z + cross(t[2], t[0], p) * t[1].z + cross(t[0], t[1], p) * t[2].z) / area;
}

// Compares the boxes in the picture. Boxes that only touch count as apart, which spares neighbours
// the cutting.
bool apart(const std::array<Vector3, 3>& s, const std::array<Vector3, 3>& t) {
  return std::max({s[0].x, s[1].x, s[2].x}) <= std::min({t[0].x, t[1].x, t[2].x}) ||
         std::max({t[0].x, t[1].x, t[2].x}) <= std::min({s[0].x, s[1].x, s[2].x}) ||
         std::max({s[0].y, s[1].y, s[2].y}) <= std::min({t[0].y, t[1].y, t[2].y}) ||
         std::max({t[0].y, t[1].y, t[2].y}) <= std::min({s[0].y, s[1].y, s[2].y});
}

}  // namespace

void DepthOrder::add(double key) {
  // The box starts inside out, so that the first triangle sets all four sides. A piece that gets
  // no triangles keeps it and passes no test in find_overlaps.
  pieces_.push_back({key, triangles_.size(), triangles_.size(), 1e300, -1e300, 1e300, -1e300});
}
void DepthOrder::add_triangle(const Vector3& a, const Vector3& b, const Vector3& c) {
  // All turn to the left, so that they can cut each other.
  triangles_.push_back(cross(a, b, c) >= 0 ? Triangle{a, b, c} : Triangle{a, c, b});
  // A triangle belongs to the piece added last, so add has to come first. The triangles of a piece
  // lie in one run, from first to end.
  Piece& piece = pieces_.back();
  piece.end = triangles_.size();
  piece.left = std::min({piece.left, a.x, b.x, c.x});
  piece.right = std::max({piece.right, a.x, b.x, c.x});
  piece.bottom = std::min({piece.bottom, a.y, b.y, c.y});
  piece.top = std::max({piece.top, a.y, b.y, c.y});
}
// The corners go round the quad in order; a quad that isn't flat is folded along the line from a
// to c.
void DepthOrder::add_quad(const Vector3& a, const Vector3& b, const Vector3& c, const Vector3& d) {
  add_triangle(a, b, c);
  add_triangle(a, c, d);
}
void DepthOrder::add_band(const Vector3& a, const Vector3& b, double half_width) {
  const Vector3 along = b - a;
  const double length = std::hypot(along.x, along.y);
  if (length == 0) return;
  // At a right angle to the line in the picture, with no slope in z, so the band faces the viewer
  // across its width. For a direction of (3, 4) and half width 1 it is (-0.8, 0.6).
  const Vector3 side = half_width / length * Vector3{-along.y, along.x, 0};
  add_quad(a - side, b - side, b + side, a + side);
}

/// The space between two surfaces where they overlap, positive when a is the nearer one.
double DepthOrder::volume_between(const Piece& a, const Piece& b) const {
  double volume = 0;
  for (std::size_t i = a.first; i < a.end; ++i)
    for (std::size_t j = b.first; j < b.end; ++j) {
      const Triangle &s = triangles_[i], &t = triangles_[j];
      if (apart(s, t)) continue;
      const double area_s = cross(s[0], s[1], s[2]), area_t = cross(t[0], t[1], t[2]);
      Polygon common{{s[0], s[1], s[2]}, 3};
      for (int k = 0; k < 3 && common.size; ++k) common = cut(common, t[k], t[(k + 1) % 3]);
      double area = 0;
      Vector3 moment;
      // The common part is split into a fan of triangles from its first corner, whose centres are
      // averaged by area. Areas are doubled throughout, which cancels in the centre and doesn't
      // change the sign of the volume.
      for (int k = 2; k < common.size; ++k) {
        const Vector3 *p = common.corner.data(), &q = p[k - 1], &r = p[k];
        const double part = cross(*p, q, r);
        area += part;
        moment += part / 3 * (*p + q + r);
      }
      // Beyond this test the area is positive, as the division needs; the equal sign also catches
      // two zeros.
      if (area <= kOverlapOfNeighbours * std::min(area_s, area_t)) continue;
      const Vector3 middle = moment / area;
      // The gap between two planes changes evenly, so its value at the centre of the common part
      // times the area is the whole volume.
      volume += area * (height(s, area_s, middle) - height(t, area_t, middle));
    }
  return volume;
}

/// Only pieces whose boxes overlap are compared: they are met in the order of their left sides.
void DepthOrder::find_overlaps() {
  std::vector<int> by_side(pieces_.size());
  std::iota(by_side.begin(), by_side.end(), 0);
  std::sort(by_side.begin(), by_side.end(), [&](int a, int b) { return pieces_[a].left < pieces_[b].left; });
  const auto compare_from = [&](std::size_t i, std::vector<Overlap>& overlaps) {
    const Piece& a = pieces_[by_side[i]];
    // The pieces are sorted by left side, so the first one that begins beyond a's right side ends
    // the search.
    for (std::size_t j = i + 1; j < by_side.size() && pieces_[by_side[j]].left < a.right; ++j) {
      const Piece& b = pieces_[by_side[j]];
      if (b.bottom >= a.top || a.bottom >= b.top) continue;
      const double volume = volume_between(a, b);
      // Without common area, or with equal depth on balance, the pair sets no rule and the keys
      // decide.
      if (volume == 0) continue;
      const bool a_is_known = known_.contains({by_side[i], by_side[j]});
      const bool a_is_nearer = a_is_known || (volume > 0 && !known_.contains({by_side[j], by_side[i]}));
      overlaps.push_back(a_is_nearer ? Overlap{by_side[j], by_side[i]} : Overlap{by_side[i], by_side[j]});
    }
  };
  constexpr std::size_t kShare = 500;
  // For 1200 pieces there are three shares, the last with 200. Each share fills its own list, so
  // the threads need no lock, and joining the lists by number keeps the result independent of
  // their timing.
  std::vector<std::vector<Overlap>> shares(pieces_.size() / kShare + 1);
  parallel_for(int(shares.size()), [&](int share) {
    const std::size_t end = std::min((share + 1) * kShare, by_side.size());
    for (std::size_t i = share * kShare; i < end; ++i) {
      end_if_interrupted();
      compare_from(i, shares[share]);
    }
  });
  for (const std::vector<Overlap>& share : shares) overlaps_.insert(overlaps_.end(), share.begin(), share.end());
}

std::vector<int> DepthOrder::order() {
  const std::size_t n = pieces_.size();
  std::vector<int> by_key(n), rank(n);
  std::iota(by_key.begin(), by_key.end(), 0);
  const auto psout_compar = [&](int a, int b) { return pieces_[a].key < pieces_[b].key; };
  // Pieces with equal keys stay in the order in which they were added.
  std::stable_sort(by_key.begin(), by_key.end(), psout_compar);
  for (std::size_t i = 0; i < n; ++i) rank[by_key[i]] = int(i);

  std::vector<std::vector<int>> nearer(n);
  std::vector<int> waiting_for(n);  // pieces behind it that aren't painted yet
  find_overlaps();
  for (const Overlap& overlap : overlaps_) {
    end_if_interrupted();
    nearer[overlap.behind].push_back(overlap.before);
    // A pair that is listed twice does no harm: it is counted twice here and counted down twice
    // when the piece behind is painted.
    ++waiting_for[overlap.before];
  }

  // Of the pieces that may be painted always the farthest.
  std::priority_queue<int, std::vector<int>, std::greater<>> ready;
  // The queue holds ranks, not piece numbers, so that its smallest entry is the farthest piece.
  for (std::size_t i = 0; i < n; ++i)
    if (waiting_for[i] == 0) ready.push(rank[i]);
  std::vector<int> order;
  std::vector<bool> painted(n);
  tangled_.clear();
  std::size_t farthest = 0;
  while (order.size() < n) {
    end_if_interrupted();
    int piece;
    if (!ready.empty()) {
      piece = by_key[ready.top()];
      ready.pop();
    } else {
      while (painted[by_key[farthest]]) ++farthest;
      // Nothing is free, so the rest contains a ring. Painting its farthest piece by key breaks
      // the deadlock, and the loop is sure to end.
      piece = by_key[farthest];
      tangled_.push_back(piece);
    }
    // A piece taken out of a ring enters the queue later, when its count reaches zero, and must
    // not be painted twice.
    if (painted[piece]) continue;
    painted[piece] = true;
    order.push_back(piece);
    for (int next : nearer[piece])
      if (--waiting_for[next] == 0) ready.push(rank[next]);
  }
  return order;
}

}  // namespace vortikal
