#pragma once

#include <array>

#include "core/numbers.h"
#include "core/vector.h"

namespace vortikal {

// Frames: three vectors u, v, w.

struct Frame {
  Vector3 u = kAxisX, v = kAxisY, w = kAxisZ;
};
/// (p.r0, p.r1, p.r2), and back.
Vector3 frame_to_local(const Vector3& p, const Vector3& r0, const Vector3& r1, const Vector3& r2);
Vector3 frame_to_world(const Vector3& c, const Vector3& r0, const Vector3& r1, const Vector3& r2);
bool frame_is_orthonormal(const Frame& f);
/// Keeps w and makes u and v anew.
void frame_orthonormalize(Frame& f);
/// Turns u and v about w by an angle in radians.
void frame_rotate_w(Frame& f, double angle);
Frame frame_random();
/// The frame between two, with its axes made orthonormal again.
Frame frame_interpolate(const Frame& a, const Frame& b, double t);
/// The same, and the rotation angle between the two in radians; the first frame for t below 0.00001.
double frame_blend(Frame& out, const Frame& a, const Frame& b, double t);
void frame_print(const Frame& f);

/// 3 x 3, row by row.
struct Matrix3 {
  std::array<double, 9> m{1, 0, 0, 0, 1, 0, 0, 0, 1};
  bool operator==(const Matrix3&) const = default;
};
Matrix3 operator*(const Matrix3& a, const Matrix3& b);
Vector3 operator*(const Matrix3& a, const Vector3& v);
/// Rotations by an angle in radians; about z the rows are (c, s, 0), (-s, c, 0), (0, 0, 1).
Matrix3 mat3_rotate_x(double angle);
Matrix3 mat3_rotate_y(double angle);
Matrix3 mat3_rotate_z(double angle);
void mat3_print(const Matrix3& a);

/// 4 x 4, column by column, as OpenGL stores it.
struct Matrix4 {
  std::array<double, 16> m{1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1};
  double& operator[](int i) { return m[i]; }
  double operator[](int i) const { return m[i]; }
  bool operator==(const Matrix4&) const = default;
};
Matrix4 operator*(const Matrix4& a, const Matrix4& b);
Vector3 mat4_transform_point(const Matrix4& m, const Vector3& p);
Matrix4 mat4_transpose(const Matrix4& m);
/// Rows u, v, u x v.
Matrix4 mat4_from_axes(const Vector3& u, const Vector3& v);
/// Angles in degrees with Rz(z) Ry(y) Rx(x) = m.
Vector3 matrix_to_euler(const Matrix4& m);

/// The point of a cubic Bezier curve at t, from 0 to 1.
Vector3 bezier_point(const std::array<Vector3, 4>& control, double t);

// Points, segments, planes. "near" results are the nearest points of each segment.

double segment_distance(const Vector3& a0, const Vector3& a1, const Vector3& b0, const Vector3& b1,
                        Vector3* near_a = nullptr, Vector3* near_b = nullptr);
/// 1e6 when the boxes of the segments are apart by more than the collision margin `close`.
double segment_distance_if_near(const Vector3& a0, const Vector3& a1, const Vector3& b0, const Vector3& b1,
                                Vector3* near_a = nullptr, Vector3* near_b = nullptr);
double point_segment_distance(const Vector3& p, const Vector3& a, const Vector3& b, Vector3* near = nullptr);

// In the xy plane:

/// Where two segments cross; the distances are measured along each.
bool segments_cross(const Vector3& a1, const Vector3& a2, const Vector3& b1, const Vector3& b2,
                    Vector3* point = nullptr, double* along_a = nullptr, double* along_b = nullptr);
/// Whether two closed segments share a point; touching and collinear overlap count.
bool segments_intersect(const Vector3& a1, const Vector3& a2, const Vector3& b1, const Vector3& b2);
/// Whether the ray p + t d, t >= 0, meets the segment, ends included.
bool segment_crosses(const Vector3& p, const Vector3& d, const Vector3& a, const Vector3& b);
bool line2_intersect(Vector3& out, const Vector3& p1, const Vector3& p2, const Vector3& q1, const Vector3& q2);
/// Strictly inside the rectangle that extends w to both sides of the segment and spans just its length.
bool in_segment_strip(double w, const Vector3& a, const Vector3& b, const Vector3& p);

/// Zero for a degenerate triangle.
Vector3 triangle_normal(const Vector3& a, const Vector3& b, const Vector3& c);
/// Not when the point lies in the plane but for rounding.
inline bool plane_behind(const Vector3& p, const Vector3& on_plane, const Vector3& normal) {
  const double height = vec_dot(p - on_plane, normal);
  return height < 0 && !negligible(height, (vec_length(p) + vec_length(on_plane)) * vec_length(normal));
}
/// The coefficients a, b, c, d of a x + b y + c z + d = 0.
std::array<double, 4> plane_from_points(const Vector3& p0, const Vector3& p1, const Vector3& p2);
inline bool plane_side(const Vector3& p, const std::array<double, 4>& plane) {
  return plane[0] * p.x + plane[1] * p.y + plane[2] * p.z + plane[3] > 0;
}
/// False when the four points lie in a plane.
bool sphere_through_points(Vector3& centre, double& radius, const std::array<Vector3, 4>& points);

}  // namespace vortikal
