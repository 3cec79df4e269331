#pragma once

#include <cmath>

namespace vortikal {

struct Vector3 {
  double x = 0, y = 0, z = 0;

  double& operator[](int axis) { return axis == 0 ? x : axis == 1 ? y : z; }
  double operator[](int axis) const { return axis == 0 ? x : axis == 1 ? y : z; }
  Vector3& operator+=(const Vector3& b) { return x += b.x, y += b.y, z += b.z, *this; }
  Vector3& operator-=(const Vector3& b) { return x -= b.x, y -= b.y, z -= b.z, *this; }
  Vector3& operator*=(double s) { return x *= s, y *= s, z *= s, *this; }
  Vector3& operator/=(double s) { return x /= s, y /= s, z /= s, *this; }
  bool operator==(const Vector3&) const = default;
};

inline constexpr Vector3 kOrigin{0, 0, 0}, kAxisX{1, 0, 0}, kAxisY{0, 1, 0}, kAxisZ{0, 0, 1};

inline Vector3 operator+(Vector3 a, const Vector3& b) {
  return a += b;
}
inline Vector3 operator-(Vector3 a, const Vector3& b) {
  return a -= b;
}
inline Vector3 operator-(const Vector3& a) {
  return {-a.x, -a.y, -a.z};
}
inline Vector3 operator*(Vector3 a, double s) {
  return a *= s;
}
inline Vector3 operator*(double s, Vector3 a) {
  return a *= s;
}
inline Vector3 operator/(Vector3 a, double s) {
  return a /= s;
}
/// Component by component.
inline Vector3 vec_mul(const Vector3& a, const Vector3& b) {
  return {a.x * b.x, a.y * b.y, a.z * b.z};
}

inline double vec_dot(const Vector3& a, const Vector3& b) {
  return a.x * b.x + a.y * b.y + a.z * b.z;
}
inline Vector3 vec_cross(const Vector3& a, const Vector3& b) {
  return {a.y * b.z - a.z * b.y, a.z * b.x - a.x * b.z, a.x * b.y - a.y * b.x};
}
inline double vec_length2(const Vector3& v) {
  return vec_dot(v, v);
}
inline double vec_length(const Vector3& v) {
  return std::sqrt(vec_length2(v));
}
inline double vec_dist2(const Vector3& a, const Vector3& b) {
  return vec_length2(a - b);
}
inline double vec_dist(const Vector3& a, const Vector3& b) {
  return std::sqrt(vec_dist2(a, b));
}

/// The vector of length 1 in the same direction; a zero vector stays zero.
Vector3 vec_unit(const Vector3& v);
Vector3 vec_min(const Vector3& a, const Vector3& b);
Vector3 vec_max(const Vector3& a, const Vector3& b);
Vector3 vec_abs(const Vector3& v);
/// (1 - t) a + t b.
Vector3 vec_lerp(const Vector3& a, const Vector3& b, double t);
Vector3 vec_midpoint(const Vector3& a, const Vector3& b);
/// The point at distance s from a on the way to b; a when they coincide.
Vector3 vec_toward(const Vector3& a, const Vector3& b, double s);
/// Every component lies within 1e-5 of 0.
bool vec_is_zero(const Vector3& v);
/// |a x b| is below 1e-5.
bool vec_parallel(const Vector3& a, const Vector3& b);
/// t x e, not of unit length; e is the x axis when t leans to z, else the z axis.
Vector3 vec_perp(const Vector3& t);
/// The same with a choice of e that keeps the z axis until v is almost parallel to it.
Vector3 vec_perp2(const Vector3& v);
/// (P, Q, t) becomes a right-handed orthonormal frame for a unit t.
void vec_unit_perp(Vector3& P, Vector3& Q, const Vector3& t);
/// With n = unit(b x a) and m = a x n: sin(angle) n + cos(angle) m, in radians.
Vector3 vec_perp_at_angle(const Vector3& a, const Vector3& b, double angle);
/// Uniform on the unit sphere.
Vector3 vec_random_unit();
/// A unit vector within a cone about the z axis, whose full opening angle is given in radians.
Vector3 vec_random_cone(double angle);

struct Spherical {
  double length, theta, phi;
};
Spherical vec_to_spherical(const Vector3& v);
Vector3 vec_from_spherical(double r, double theta, double phi);
struct Cylindrical {
  double r, theta, z;
};
Cylindrical vec_to_cylindrical(const Vector3& v);
Vector3 vec_from_cylindrical(double r, double theta, double z);
/// Turns x and y by an angle in radians and keeps z.
Vector3 vec2_rotate(const Vector3& v, double angle);

// Printed on the console.
void print_vec(const Vector3& v);                              ///< "%f %f %f"
void vec_print_line(const Vector3& v);                         ///< the same with a newline
void vec_print_paren(const Vector3& v);                        ///< "(%f, %f, %f)"
void vec_print_with_length(const Vector3& v);                  ///< "(%f, %f, %f), len = %f"
void vec_print_labelled(const char* label, const Vector3& v);  ///< label, then "%.5f, %.5f, %.5f"

/// Vectors of whole numbers, for lattices.
struct IntVector3 {
  int x = 0, y = 0, z = 0;
  IntVector3& operator+=(const IntVector3& b) { return x += b.x, y += b.y, z += b.z, *this; }
  IntVector3& operator-=(const IntVector3& b) { return x -= b.x, y -= b.y, z -= b.z, *this; }
  bool operator==(const IntVector3&) const = default;
};
inline IntVector3 operator+(IntVector3 a, const IntVector3& b) {
  return a += b;
}
inline IntVector3 operator-(IntVector3 a, const IntVector3& b) {
  return a -= b;
}
inline IntVector3 operator-(const IntVector3& a) {
  return {-a.x, -a.y, -a.z};
}
IntVector3 ivec_from_vec(const Vector3& v);  ///< rounded
inline Vector3 vec_from_ivec(const IntVector3& v) {
  return {double(v.x), double(v.y), double(v.z)};
}

}  // namespace vortikal
