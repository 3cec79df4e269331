#pragma once

#include <array>
#include <vector>

#include "core/vector.h"

namespace vortikal {

/// The n + 1 points of a cubic Bezier curve at 0, 1/n ... 1.
std::vector<Vector3> bezier_points(int n, const std::array<Vector3, 4>& control);

void register_line_commands();

}  // namespace vortikal
