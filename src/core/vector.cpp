/*
 * Builds directions, perpendicular frames, random vectors and changes of coordinates on the inline
 * arithmetic of the header, and prints vectors on the console. Angles are in radians. vec_unit
 * turns a vector of length 0 into a zero vector, and the functions that build on it pass this on
 * instead of dividing by zero.
 */
#include "core/vector.h"

#include "core/numbers.h"
#include "core/output.h"

namespace vortikal {

Vector3 vec_unit(const Vector3& v) {
  const double length = vec_length(v);
  return length > 0 ? v / length : Vector3();  // also when the length is too small to be told from 0
}
Vector3 vec_min(const Vector3& a, const Vector3& b) {
  return {std::fmin(a.x, b.x), std::fmin(a.y, b.y), std::fmin(a.z, b.z)};
}
Vector3 vec_max(const Vector3& a, const Vector3& b) {
  return {std::fmax(a.x, b.x), std::fmax(a.y, b.y), std::fmax(a.z, b.z)};
}
Vector3 vec_abs(const Vector3& v) {
  return {std::fabs(v.x), std::fabs(v.y), std::fabs(v.z)};
}
Vector3 vec_lerp(const Vector3& a, const Vector3& b, double t) {
  return (1 - t) * a + t * b;
}
Vector3 vec_midpoint(const Vector3& a, const Vector3& b) {
  return (a + b) / 2;
}
// s isn't limited: beyond the distance the point lies past b, and a negative s leads away from b.
Vector3 vec_toward(const Vector3& a, const Vector3& b, double s) {
  return a + s * vec_unit(b - a);
}

bool vec_is_zero(const Vector3& v) {
  return std::fabs(v.x) < 1e-5 && std::fabs(v.y) < 1e-5 && std::fabs(v.z) < 1e-5;
}
bool vec_parallel(const Vector3& a, const Vector3& b) {
  // The cross product grows with both lengths, so this measures the angle for unit vectors; very
  // short ones pass in any direction.
  return vec_length(vec_cross(a, b)) < 1e-5;
}

Vector3 vec_perp(const Vector3& t) {
  // The axis that t leans away from keeps the product clear of zero: for t = (0, 0, 1) the z axis
  // would give zero, while the x axis gives (0, 1, 0).
  return vec_cross(t, t.z * t.z > t.x * t.x + t.y * t.y ? kAxisX : kAxisZ);
}
Vector3 vec_perp2(const Vector3& v) {
  // The x axis takes over within about 1.3 degrees of z, where the tangent of the tilt falls below
  // 1 / sqrt(2000).
  return vec_cross(v, v.z * v.z > 2000 * (v.x * v.x + v.y * v.y) ? kAxisX : kAxisZ);
}
void vec_unit_perp(Vector3& P, Vector3& Q, const Vector3& t) {
  // The copy lets t be the same object as P or Q, since P is written before t is used for the last
  // time.
  const Vector3 along = t;
  P = vec_unit(vec_perp(along));
  Q = vec_cross(along, P);
}
Vector3 vec_perp_at_angle(const Vector3& a, const Vector3& b, double angle) {
  // When a and b are parallel, n is zero and so is the result.
  const Vector3 n = vec_unit(vec_cross(b, a));
  return std::sin(angle) * n + std::cos(angle) * vec_cross(a, n);
}

Vector3 vec_random_unit() {
  Vector3 v;
  // Points outside the unit ball are drawn again; scaling the whole cube to the sphere would crowd
  // directions toward its corners.
  do {
    const double x = random_real_range(-1, 1), y = random_real_range(-1, 1), z = random_real_range(-1, 1);
    v = {x, y, z};
  } while (vec_length2(v) > 1);
  return vec_unit(v);
}
Vector3 vec_random_cone(double angle) {
  // Equal steps of the cosine cover equal areas of the sphere, so a uniform cosine from edge to 1
  // spreads the vectors evenly. An angle of 2 pi gives edge -1, the whole sphere.
  const double edge = std::cos(angle / 2);
  const double cosine = edge + (1 - edge) * random_uniform(), phi = 2 * kPi * random_uniform();
  const double sine = std::sqrt(std::fmax(0, 1 - cosine * cosine));
  return {sine * std::cos(phi), sine * std::sin(phi), cosine};
}

Spherical vec_to_spherical(const Vector3& v) {
  const double length = vec_length(v);
  // Rounding can push z / length just past 1, where acos gives NaN, hence the clamp. A zero vector
  // gets theta 0.
  return {length, length > 0 ? std::acos(std::fmin(1, std::fmax(-1, v.z / length))) : 0, std::atan2(v.y, v.x)};
}
Vector3 vec_from_spherical(double r, double theta, double phi) {
  return r * Vector3{std::sin(theta) * std::cos(phi), std::sin(theta) * std::sin(phi), std::cos(theta)};
}
Cylindrical vec_to_cylindrical(const Vector3& v) {
  const double r = std::hypot(v.x, v.y);
  // A negligible y counts as 0, so a tiny negative one beside a negative x gives pi and not -pi.
  return {r, std::atan2(negligible(v.y, r) ? 0 : v.y, v.x), v.z};
}
Vector3 vec_from_cylindrical(double r, double theta, double z) {
  return {r * std::cos(theta), r * std::sin(theta), z};
}
Vector3 vec2_rotate(const Vector3& v, double angle) {
  const double c = std::cos(angle), s = std::sin(angle);
  return {v.x * c - v.y * s, v.x * s + v.y * c, v.z};
}

void print_vec(const Vector3& v) {
  output_textf("%f %f %f", v.x, v.y, v.z);
}
void vec_print_line(const Vector3& v) {
  output_textf("%f %f %f\n", v.x, v.y, v.z);
}
void vec_print_paren(const Vector3& v) {
  output_textf("(%f, %f, %f)", v.x, v.y, v.z);
}
void vec_print_with_length(const Vector3& v) {
  output_textf("(%f, %f, %f), len = %f", v.x, v.y, v.z, vec_length(v));
}
void vec_print_labelled(const char* label, const Vector3& v) {
  output_textf("%s%.5f, %.5f, %.5f", label, v.x, v.y, v.z);
}

IntVector3 ivec_from_vec(const Vector3& v) {
  return {round_to_int(v.x), round_to_int(v.y), round_to_int(v.z)};
}

}  // namespace vortikal
