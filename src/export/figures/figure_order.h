#pragma once

#include <vector>

#include "export/figures/postscript_prolog.h"

namespace vortikal {

/// Puts the pieces in the order in which they are painted. Pieces that lie over and under each other in a ring are cut.
/// False when strings are so thick that some crossing can't be shown rightly.
bool order_fragments(std::vector<psoutFragment>& fragments);

/// The points of a stroke's curve that tell where it runs.
std::array<Vector3, 5> curve_points(const std::array<Vector3, 4>& curve);
/// A piece's key from its corners.
double fragment_key(const psoutFragment& fragment);

}  // namespace vortikal
