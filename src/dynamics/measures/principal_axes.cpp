/*
 * Finds how a run of beads lies in space from its moments of inertia. Each bead counts as a unit
 * mass: their tensor about the given centre goes to a Jacobi solver, whose eigenvalues are the
 * moments and whose eigenvectors are the axes. The moments are then sorted from largest to
 * smallest, and the first two axes are returned with the ratio of the outer moments. The solver
 * takes its matrix by value, so it can use it up.
 */
#include "dynamics/measures/principal_axes.h"

#include <algorithm>
#include <cmath>

#include "core/link.h"
#include "core/numbers.h"
#include "core/output.h"

namespace vortikal {

namespace {

using Matrix = std::vector<std::vector<double>>;

constexpr int kMostSweeps = 50;

/// Sum of the sizes of the elements above the diagonal.
double off_diagonal(const Matrix& a) {
  double sum = 0;
  for (std::size_t p = 0; p < a.size(); ++p)
    for (std::size_t q = p + 1; q < a.size(); ++q) sum += std::abs(a[p][q]);
  return sum;
}

Matrix inertia_tensor(int first, int last, const Vector3& centre) {
  Matrix a(3, std::vector<double>(3));
  for (int i = first; i <= last; ++i) {
    const Vector3 p = link.position[i] - centre;
    for (int row = 0; row < 3; ++row)
      for (int column = 0; column < 3; ++column)
        a[row][column] += (row == column ? vec_length2(p) : 0) - p[row] * p[column];
  }
  // Rounding alone doesn't choose between the axes of something round.
  const double whole = a[0][0] + a[1][1] + a[2][2];
  for (int p = 0; p < 3; ++p)
    for (int q = p + 1; q < 3; ++q) {
      // Both steps measure against the trace. For a round shape they leave an exact multiple of
      // the unit matrix, which the solver returns in its first sweep with the coordinate axes as
      // eigenvectors.
      if (negligible(a[p][q], whole)) a[p][q] = a[q][p] = 0;
      if (negligible(a[q][q] - a[p][p], whole)) a[q][q] = a[p][p];
    }
  return a;
}

}  // namespace

Eigensystem jacobi_eigen(Matrix a) {
  const int n = int(a.size());
  Eigensystem result;
  Matrix& v = result.vectors;
  std::vector<double>& d = result.values;
  v.assign(n, std::vector<double>(n));
  d.resize(n);
  for (int i = 0; i < n; ++i) v[i][i] = 1, d[i] = a[i][i];
  std::vector<double> before = d, change(n);

  for (int sweep = 1; sweep <= kMostSweeps; ++sweep) {
    const double sum = off_diagonal(a);
    if (sum == 0) {
      result.converged = true;
      return result;
    }
    // The first three sweeps leave small elements alone: with n = 3 and a sum of 0.9 only those
    // above 0.2 * 0.9 / 9 = 0.02 are rotated away. Later sweeps take on whatever isn't zero.
    const double threshold = sweep < 4 ? 0.2 * sum / (n * n) : 0;
    for (int p = 0; p < n; ++p) {
      for (int q = p + 1; q < n; ++q) {
        const double g = 100 * std::abs(a[p][q]);
        auto lost_in = [g](double value) { return std::abs(value) + g == std::abs(value); };
        // From the fifth sweep on, an element too small to change either eigenvalue, even a
        // hundredfold, is dropped without a rotation. So the sum can reach exactly 0, which is the
        // only test of convergence.
        if (sweep > 4 && lost_in(d[p]) && lost_in(d[q])) {
          a[p][q] = 0;
          continue;
        }
        if (std::abs(a[p][q]) <= threshold) continue;
        const double apart = d[q] - d[p];
        // t is the tangent of the rotation angle. When the eigenvalues lie very far apart this
        // quotient is exact enough, and squaring theta is avoided.
        double t = a[p][q] / apart;
        if (!lost_in(apart)) {
          const double theta = 0.5 * apart / a[p][q];
          t = 1 / (std::abs(theta) + std::sqrt(1 + theta * theta));
          if (theta < 0) t = -t;
        }
        // For two eigenvalues of 2 and an element of 1, theta is 0, t is 1 and h is 1, so they
        // become 1 and 3.
        const double c = 1 / std::sqrt(1 + t * t), s = t * c, tau = s / (1 + c), h = t * a[p][q];
        change[p] -= h, change[q] += h;
        d[p] -= h, d[q] += h;
        a[p][q] = 0;
        auto rotate = [s, tau](double& x, double& y) {
          const double old_x = x, old_y = y;
          x = old_x - s * (old_y + old_x * tau);
          y = old_y + s * (old_x - old_y * tau);
        };
        // Only elements above the diagonal are kept up to date, hence three loops with different
        // index orders. The diagonal lives in d.
        for (int j = 0; j < p; ++j) rotate(a[j][p], a[j][q]);
        for (int j = p + 1; j < q; ++j) rotate(a[p][j], a[j][q]);
        for (int j = q + 1; j < n; ++j) rotate(a[p][j], a[q][j]);
        for (int j = 0; j < n; ++j) rotate(v[j][p], v[j][q]);
      }
    }
    for (int p = 0; p < n; ++p) {
      // Adding the gathered changes to the values from before the sweep keeps rounding from piling
      // up in d.
      d[p] = before[p] += change[p];
      change[p] = 0;
    }
  }
  return result;
}

PrincipalAxes principal_axes_of_range(int first, int last, const Vector3& centre) {
  const Eigensystem system = jacobi_eigen(inertia_tensor(first, last, centre));
  if (!system.converged) {
    report_message("!align failed for some reason");
    return {};
  }
  int order[] = {0, 1, 2};
  // Equal moments keep their index order, so a round shape gets the same axes each time.
  std::stable_sort(std::begin(order), std::end(order),
                   [&](int i, int j) { return system.values[i] > system.values[j]; });
  auto axis = [&](int i) { return Vector3{system.vectors[0][i], system.vectors[1][i], system.vectors[2][i]}; };
  return {axis(order[0]), axis(order[1]), system.values[order[0]] / system.values[order[2]]};
}
PrincipalAxes align_knot_principal_axes() {
  return principal_axes_of_range(0, link.bead_count - 1, kOrigin);
}

}  // namespace vortikal
