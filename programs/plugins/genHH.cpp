// Random closed polygons with n equal edges. A hedgehog has edges in opposite pairs, in any order; then pairs of
// edges turn about their sum, which keeps the polygon closed and makes it forget the pairs.

#include <algorithm>
#include <cmath>
#include <utility>
#include <vector>

#include "bridge/peers/plugin_interface.h"
#include "core/vector.h"

using namespace vortikal;

namespace {

constexpr double kTurn = 6.283185307179586;
constexpr double kEdge = 3;  // longer than a tube is thick

Vector3 random_direction(double (*random)()) {
  const double z = 2 * random() - 1, angle = kTurn * random(), r = std::sqrt(1 - z * z);
  return {r * std::cos(angle), r * std::sin(angle), z};
}

Vector3 turned(const Vector3& v, const Vector3& axis, double angle) {
  const double c = std::cos(angle);
  return c * v + std::sin(angle) * vec_cross(axis, v) + (1 - c) * vec_dot(axis, v) * axis;
}

}  // namespace

extern "C" int genHH(int n, double* positions, double (*random)()) {
  if (n < 3) return 0;
  std::vector<Vector3> edges;
  if (n % 2) {  // three edges of a triangle
    const Vector3 a = random_direction(random), other = random_direction(random);
    const Vector3 normal = vec_cross(a, other);
    const double length = vec_length(normal);
    if (length < 1e-9) return 0;
    for (int i = 0; i < 3; ++i) edges.push_back(turned(a, 1 / length * normal, i * kTurn / 3));
  }
  while (int(edges.size()) < n) {
    const Vector3 v = random_direction(random);
    edges.push_back(v);
    edges.push_back(-v);
  }
  const auto any = [&](int count) { return std::min(int(count * random()), count - 1); };
  for (int i = n - 1; i > 0; --i) std::swap(edges[i], edges[any(i + 1)]);
  for (int i = 0; i < 3 * n; ++i) {
    Vector3 &a = edges[any(n)], &b = edges[any(n)];
    const Vector3 sum = a + b;
    const double length = vec_length(sum);
    if (&a == &b || length < 1e-6) continue;
    const double angle = kTurn * random();
    a = turned(a, 1 / length * sum, angle);
    b = sum - a;
  }
  Vector3 place;
  for (const Vector3& edge : edges) {
    *positions++ = place.x, *positions++ = place.y, *positions++ = place.z;
    place += kEdge * edge;
  }
  return 1;
}
