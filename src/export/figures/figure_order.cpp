#include "export/figures/figure_order.h"

#include <algorithm>

#include "core/geometry.h"
#include "core/parameters.h"
#include "export/figures/depth_order.h"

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

}  // namespace

std::array<Vector3, 5> curve_points(const std::array<Vector3, 4>& c) {
  std::array<Vector3, 5> points;
  for (int i = 0; i < 5; ++i) points[i] = bezier_point(c, i / 4.0);
  return points;
}

double fragment_key(const psoutFragment& f) {
  return 100 * (f.corner[0].z + f.corner[1].z + f.corner[2].z + f.corner[3].z) + 400;
}

void order_fragments(std::vector<psoutFragment>& fragments) {
  const bool strokes = picture_kind(par.psmode) != PictureKind::Quads;
  std::vector<int> order;
  for (int cuts = 0;; ++cuts) {
    DepthOrder pieces;
    for (const psoutFragment& f : fragments) add_piece(pieces, f, strokes);
    order = pieces.order();
    if (pieces.tangled().empty() || cuts == kMostCuts) break;
    for (int i : pieces.tangled())
      if (fragments[i].mark.empty()) fragments.push_back(cut_fragment(fragments[i], strokes));
  }
  std::vector<psoutFragment> sorted;
  sorted.reserve(fragments.size());
  for (int i : order) sorted.push_back(std::move(fragments[i]));
  fragments = std::move(sorted);
}

}  // namespace vortikal
