/*
 * Cuts each stroke into short pieces and sorts them from far to near, so that one stroke can lie
 * over one strand and under the next. The constructor does the cutting and notes where each piece
 * lies, on the page and along its component. Then in_order compares pieces that are close on the
 * page, by the crossings first and by depth where these don't tell, and gives the result to a
 * DepthOrder. Marks stay whole and are ordered by depth alone. Distances on closed components need
 * the full length, so all cutting comes before any comparing.
 */
#include "export/figures/short_pieces.h"

#include <algorithm>
#include <cmath>
#include <map>

#include "core/geometry.h"
#include "core/link.h"
#include "core/program.h"
#include "export/figures/depth_order.h"
#include "export/figures/fragments.h"

namespace vortikal {

namespace {

class ShortPieces {
 public:
  // Strokes of a component have to come in their order along it, since each one starts where the
  // sum of lengths so far ends. Their numbers index starts_ and must be less than the number of
  // fragments.
  explicit ShortPieces(const std::vector<psoutFragment>& strokes) {
    for (const psoutFragment& f : strokes) {
      if (f.stroke < 0) {
        pieces_.push_back(f);
        // An empty place keeps places_ in step with pieces_.
        places_.emplace_back();
        continue;
      }
      const std::array<Vector3, 5> points = curve_points(f.corner);
      double length = 0;
      for (int i = 0; i < 4; ++i) length += vec_dist(flat(points[i]), flat(points[i + 1]));
      const StringWidths widths = string_widths(f.component);
      // At least two pieces for each width of the thin stroke: a length of 10 at a width of 3
      // gives ceil(6.67) = 7. Past 200 the pieces grow longer instead.
      const int n = int(std::clamp(std::ceil(2 * length / widths.thin), 1.0, 200.0));
      double& along = lengths_[f.component];
      starts_.resize(strokes.size());
      starts_[f.stroke] = {f.component, along, length};
      for (int i = 0; i < n; ++i) {
        psoutFragment& piece = pieces_.emplace_back(f);
        // Each piece reaches 4% of its length into its neighbours, so that the cuts leave no gap,
        // but never beyond the stroke's own ends.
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
    // No pair within reach is farther apart sideways than this, which lets the inner loop stop
    // early.
    double widest = 0;
    for (const Place& place : places_) widest = std::max(widest, place.width + place.length);
    for (auto p = by_side.begin(); p != by_side.end(); ++p) {
      end_if_interrupted();
      for (auto q = p + 1; q != by_side.end() && places_[*q].middle.x < places_[*p].middle.x + widest; ++q) {
        const Place &a = places_[*p], &b = places_[*q];
        const double reach = (a.width + b.width + a.length + b.length) / 2;
        if (vec_dist(flat(a.middle), flat(b.middle)) > reach) continue;
        // Pieces that follow each other on a strand overlap without crossing, so they put no
        // condition on the order: at a width of 4, those less than 6 apart along it.
        if (pieces_[*p].component == pieces_[*q].component && distance_along(*p, b.along) < 1.5 * a.width) continue;
        const bool above = is_above(*p, *q, crossings);
        order.add_overlap(above ? *q : *p, above ? *p : *q);
      }
    }
    for (int m = 0; m < std::ssize(pieces_); ++m) {
      const auto& box = pieces_[m].corner;
      if (pieces_[m].stroke >= 0 || box[0] == box[2]) continue;
      const Vector3 middle = vec_midpoint(box[0], box[2]);
      // At equal depth the strand goes over the mark.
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
  // The shorter way round if the component is closed: with a length of 100, places 5 and 95 are 10
  // apart, not 90.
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
      // Both pieces may belong to one component, so either may be the upper one; the smallest sum
      // of distances to a crossing decides.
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
    // Treats the parameter as even in length, as the constructor does for the middles: from 30,
    // with a length of 20, t = 0.25 gives 35.
    double at(double t) const { return along + t * length; }
  };
  std::vector<Start> starts_;
};

}  // namespace

std::vector<psoutFragment> short_pieces_in_order(const std::vector<psoutFragment>& fragments,
                                                 const std::vector<StrokeCrossing>& crossings) {
  return ShortPieces(fragments).in_order(crossings);
}

}  // namespace vortikal
