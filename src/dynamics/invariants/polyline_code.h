#pragma once

#include <optional>
#include <string>
#include <vector>

#include "core/vector.h"

namespace vortikal {

/// The signed Gauss code of closed polylines seen along z, whatever the link and its projection are: "a1+b1+|b2+a2+".
/// Nothing after a message when strands lie on each other.
std::optional<std::string> gauss_code_from_polylines(const std::vector<std::vector<Vector3>>& polylines);

void register_polyline_code_command();

}  // namespace vortikal
