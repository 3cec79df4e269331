#pragma once

#include <vector>

#include "core/vector.h"

namespace vortikal {

inline constexpr int kMostRefinement = 1000;

/// The closed curve in space of a knot with this Dowker code: the even labels that belong to 1, 3, 5 ..., negative
/// where the odd passage runs above. A code doesn't tell a knot from its mirror image. The curve lies flat in the xy
/// plane but for its crossings, is about 20 units wide, more with very many crossings, and has 3 times `refinement`
/// points for each edge of the diagram. Empty when no knot diagram has the code.
std::vector<Vector3> knot_from_dt_code(const std::vector<int>& code, int refinement = 2);

}  // namespace vortikal
