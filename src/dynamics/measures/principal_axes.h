#pragma once

#include <vector>

#include "core/vector.h"

namespace vortikal {

/// Unit axes of the largest and the middle principal moment. The third one is largest x middle.
struct PrincipalAxes {
  Vector3 largest, middle;
  double ratio = 1;  ///< largest moment / smallest moment
};
/// Of the beads first to last about a centre.
PrincipalAxes principal_axes_of_range(int first, int last, const Vector3& centre);
/// Of all beads about the origin.
PrincipalAxes align_knot_principal_axes();

/// Eigenvalues and, as columns, eigenvectors of a symmetric matrix, by the cyclic Jacobi method.
struct Eigensystem {
  std::vector<double> values;
  std::vector<std::vector<double>> vectors;  ///< [row][column]
  bool converged = false;
};
Eigensystem jacobi_eigen(std::vector<std::vector<double>> matrix);

}  // namespace vortikal
