#include "export/figures/figure_order.h"

#include <utility>

#include "core/parameters.h"
#include "export/figures/depth_order.h"
#include "export/figures/fragments.h"
#include "export/figures/string_order.h"

namespace vortikal {

namespace {

constexpr int kMostCuts = 5;  // of a quad

/// Leaves the first half in place and gives back the second. Quads are cut across their longer side.
psoutFragment cut_quad(psoutFragment& f) {
  psoutFragment second = f;
  auto &a = f.corner, &b = second.corner;
  const bool along = vec_dist2(a[1], a[2]) > vec_dist2(a[0], a[1]);
  const int i = along ? 3 : 1, j = 2, k = along ? 1 : 3;
  a[i] = b[0] = vec_midpoint(a[0], a[i]);
  a[j] = b[k] = vec_midpoint(a[k], a[j]);
  f.shade[i] = second.shade[0] = (f.shade[0] + f.shade[i]) / 2;
  f.shade[j] = second.shade[k] = (f.shade[k] + f.shade[j]) / 2;
  f.key = fragment_key(f);
  second.key = fragment_key(second);
  return second;
}

/// Quads that lie over and under each other in a ring are cut.
void order_quads(std::vector<psoutFragment>& fragments) {
  std::vector<int> order;
  for (int cuts = 0;; ++cuts) {
    DepthOrder pieces;
    for (const psoutFragment& f : fragments) {
      pieces.add(f.key);
      const auto& c = f.corner;
      if (c[0] != c[2]) pieces.add_quad(c[0], c[1], c[2], c[3]);
    }
    order = pieces.order();
    if (pieces.tangled().empty() || cuts == kMostCuts) break;
    for (int i : pieces.tangled())
      if (fragments[i].mark.empty()) fragments.push_back(cut_quad(fragments[i]));
  }
  std::vector<psoutFragment> sorted;
  sorted.reserve(fragments.size());
  for (int i : order) sorted.push_back(std::move(fragments[i]));
  fragments = std::move(sorted);
}

}  // namespace

bool order_fragments(std::vector<psoutFragment>& fragments) {
  if (picture_kind(par.psmode) != PictureKind::Quads) return order_strings(fragments);
  order_quads(fragments);
  return true;
}

}  // namespace vortikal
