#pragma once

namespace vortikal {

/// The command `delaunay` and the layer D: the triangulation of the link's projection and its Voronoi diagram.
void register_delaunay_commands();

}  // namespace vortikal
