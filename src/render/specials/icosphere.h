#pragma once

#include <functional>

#include "core/vector.h"

namespace vortikal {

/// Gets the corners of a triangle, which lie at distance 1 from the origin.
using TriangleHook = std::function<void(const Vector3&, const Vector3&, const Vector3&)>;
/// A sphere of 20 x 4^depth triangles, made from an icosahedron. False after a message when it took more seconds than
/// the limit; then a part of the triangles is missing.
bool icosphere_subdivide(int depth, const TriangleHook& hook, double seconds = 1e7);

/// Draws the triangles.
void icosphere_triangles(int depth, bool normals);

}  // namespace vortikal
