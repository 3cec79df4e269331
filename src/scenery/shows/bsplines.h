#pragma once

#include <string>
#include <vector>

#include "core/vector.h"

namespace vortikal {

inline constexpr int kMostSplineDegree = 5;

/// A curve beside the link: degree n, K + 1 control points and K + n + 2 knots.
struct BSpline {
  std::string name;
  int degree = 3;
  std::vector<Vector3> points;
  std::vector<double> knots;  ///< ascending
  double t_min = 0, t_max = 1;
  Vector3 centre;  ///< of the control points
  bool closed = false;
};
/// All curves in the order in which they were made.
extern std::vector<BSpline> splines;

/// Checks the curve and adds it to the others; false after a message. Without a name it becomes "spline 1" and so on.
/// `centre` and `closed` are found here.
bool bspline_create(BSpline spline);
/// The origin for a t outside the knots, and at their last one.
Vector3 bspline_eval(const BSpline& spline, double t);
double spline_length(const BSpline& spline);

/// Registers `spline` and the special item "splines".
void register_spline_commands();

}  // namespace vortikal
