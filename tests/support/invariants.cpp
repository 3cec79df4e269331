/*
 * Projects the beads of the global link onto a plane, lists the places where two cylinders cross
 * there, and derives both invariants from that list. The crossings are found afresh for each call,
 * so they follow the link as it is now. The linking number sums their signs; the determinant comes
 * from a matrix with a row for each crossing and a column for each arc.
 */
#include "support/invariants.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "core/link.h"

namespace vortikal {

namespace {

struct Crossing {
  int over, under;  ///< start beads
  int sign;
  double along_over, along_under;  ///< 0 to 1
};

std::vector<Crossing> find_crossings() {
  Vector3 x, y;
  const Vector3 view = vec_unit({0.0123, 0.0271, 1});
  vec_unit_perp(x, y, view);
  std::vector<Vector3> p;
  for (int b = 0; b < link.bead_count; ++b)
    p.push_back({vec_dot(link.position[b], x), vec_dot(link.position[b], y), vec_dot(link.position[b], view)});
  std::vector<Crossing> crossings;
  for_each_cylinder_pair([&](int a, int, int b, int) {
    const Vector3 u = p[link.next[a]] - p[a], v = p[link.next[b]] - p[b], w = p[b] - p[a];
    const double cross = u.x * v.y - u.y * v.x, s = (w.x * v.y - w.y * v.x) / cross,
                 t = (w.x * u.y - w.y * u.x) / cross;
    if (std::fabs(cross) < 1e-12 * vec_length(u) * vec_length(v)) return;  // beads in line
    // The start belongs to a cylinder and the end doesn't, so that a crossing at a shared bead
    // isn't counted twice.
    if (!(s >= 0 && s < 1 && t >= 0 && t < 1)) return;
    // The sign is that of over x under, so it turns round when b is on top.
    if (p[a].z + s * u.z > p[b].z + t * v.z)
      crossings.push_back({a, b, cross > 0 ? 1 : -1, s, t});
    else
      crossings.push_back({b, a, cross < 0 ? 1 : -1, t, s});
  });
  return crossings;
}

}  // namespace

int linking_number(int a, int b) {
  int sum = 0;
  for (const Crossing& c : find_crossings()) {
    const int over = component_of_bead(c.over), under = component_of_bead(c.under);
    if ((over == a && under == b) || (over == b && under == a)) sum += c.sign;
  }
  // Two closed curves cross an even number of times, and each crossing adds 1 or -1, so the
  // halving is exact.
  return sum / 2;
}

int link_determinant() {
  const std::vector<Crossing> crossings = find_crossings();
  const int n = int(crossings.size());
  for (int k = 0; k < link.component_count && link.component_count > 1; ++k)
    if (std::ranges::none_of(crossings, [k](const Crossing& c) { return component_of_bead(c.under) == k; }))
      return 0;  // it can be lifted off
  // Arcs run from one passage under another strand to the next one of their component. They are named by the crossing
  // at their start.
  std::vector<std::pair<double, int>> unders;
  for (int i = 0; i < n; ++i) unders.push_back({crossings[i].under + crossings[i].along_under, i});
  std::sort(unders.begin(), unders.end());
  const auto arc_before = [&](double place) {
    const int k = component_of_bead(int(place));
    auto at = std::lower_bound(unders.begin(), unders.end(), std::pair(place, -1));
    // Without an earlier passage in this component the arc began before its first bead, so the
    // component's last passage is taken.
    if (at == unders.begin() || component_of_bead(int(at[-1].first)) != k)
      at = std::lower_bound(unders.begin(), unders.end(), std::pair(link.component[k].last + 1.0, -1));
    return at[-1].second;
  };
  std::vector<std::vector<double>> m(n, std::vector<double>(n));
  for (int i = 0; i < n; ++i) {
    m[i][arc_before(crossings[i].over + crossings[i].along_over)] += 2;
    m[i][i] -= 1;
    m[i][arc_before(crossings[i].under + crossings[i].along_under)] -= 1;
  }
  // A trefoil leaves rows like -1 2 and -1 -1, which give 3. With no crossing or just one, the
  // product stays 1.
  double determinant = 1;  // of the matrix without its last row and column
  for (int k = 0; k < n - 1; ++k) {
    const auto largest = std::max_element(m.begin() + k, m.end() - 1,
                                          [k](auto& a, auto& b) { return std::fabs(a[k]) < std::fabs(b[k]); });
    std::swap(m[k], *largest);
    determinant *= m[k][k];
    if (m[k][k] == 0) return 0;
    // j runs down so that m[i][k], part of the factor, changes last.
    for (int i = k + 1; i < n - 1; ++i)
      for (int j = n - 2; j >= k; --j) m[i][j] -= m[i][k] / m[k][k] * m[k][j];
  }
  return int(std::lround(std::fabs(determinant)));
}

}  // namespace vortikal
