#pragma once

#include <array>
#include <vector>

#include "core/vector.h"

namespace vortikal {

// Points of the plane; z is ignored.

using Triangle = std::array<int, 3>;
/// The Delaunay triangles, against the clock. Of points at one place the first counts. Empty when no triangle can be
/// formed.
std::vector<Triangle> delaunay_triangles(const std::vector<Vector3>& points);

struct VoronoiDiagram {
  std::vector<Vector3> vertices;
  std::vector<std::array<Vector3, 2>> edges;
};
/// Edges that never end are cut off at a box around the points.
VoronoiDiagram delaunay_to_voronoi(const std::vector<Vector3>& points, const std::vector<Triangle>& triangles);

}  // namespace vortikal
