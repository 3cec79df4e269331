#pragma once

#include <vector>

namespace vortikal {

/// Sends the tube of a component through the hooks of `pfun`, ring by ring, with its cross-section as the outline; the
/// current colour stays. A closed one ends at its first ring without an offset. Gives the triangles of an open one's
/// ends, by the number of a point in its ring; none when they are circles.
std::vector<int> emit_tube_mesh(int component);

/// Registers the layer of `mode x`.
void register_tube_mesh();

}  // namespace vortikal
