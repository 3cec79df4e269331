/*
 * Computes with orthonormal frames, rotation matrices, segments, planes and spheres, for the most
 * part as free functions of their arguments. Frames are built around w: v is always derived as w x
 * u, which keeps them right-handed. Matrix3 is indexed row by row but Matrix4 column by column, so
 * indices can't be carried over from one to the other. The planar tests share the helpers cross2,
 * flat and boxes_meet, which ignore z. Results that come through pointers or references may stay
 * unwritten when a function returns false or its "far" value.
 */
#include "core/geometry.h"

#include <algorithm>
#include <cmath>

#include "core/numbers.h"
#include "core/output.h"
#include "core/parameters.h"

namespace vortikal {

Vector3 frame_to_local(const Vector3& p, const Vector3& r0, const Vector3& r1, const Vector3& r2) {
  return {vec_dot(p, r0), vec_dot(p, r1), vec_dot(p, r2)};
}
Vector3 frame_to_world(const Vector3& c, const Vector3& r0, const Vector3& r1, const Vector3& r2) {
  return c.x * r0 + c.y * r1 + c.z * r2;
}

bool frame_is_orthonormal(const Frame& f) {
  auto unit = [](const Vector3& v) {
    const double length = vec_length(v);
    return length > 0.99999 && length < 1.00001;
  };
  return unit(f.u) && unit(f.v) && unit(f.w) && unit(vec_cross(f.u, f.v)) && unit(vec_cross(f.v, f.w)) &&
         unit(vec_cross(f.w, f.u));
}
// The old u and v are thrown away. w must come in with unit length, since it is not normalised
// here and v = w x u takes its length from it.
void frame_orthonormalize(Frame& f) {
  f.u = vec_unit(vec_perp2(f.w));
  f.v = vec_cross(f.w, f.u);
}
// u has to be turned first, while v is still the old one; v then follows from the new u. At 90
// degrees u becomes the old v and v becomes minus the old u.
void frame_rotate_w(Frame& f, double angle) {
  f.u = std::cos(angle) * f.u + std::sin(angle) * f.v;
  f.v = vec_cross(f.w, f.u);
}
Frame frame_random() {
  Frame f;
  f.w = vec_random_unit();
  frame_orthonormalize(f);
  frame_rotate_w(f, random_real_range(0, 2 * kPi));
  return f;
}

// Mixes u and v linearly and rebuilds the rest from them. Mixed vectors can cancel, as with
// opposite u at t = 0.5; when no orthonormal frame results, the input frame nearer to t is
// returned instead.
Frame frame_interpolate(const Frame& a, const Frame& b, double t) {
  Frame f;
  f.u = vec_unit(vec_lerp(a.u, b.u, t));
  f.w = vec_unit(vec_cross(f.u, vec_lerp(a.v, b.v, t)));
  f.v = vec_cross(f.w, f.u);
  return frame_is_orthonormal(f) ? f : t < 0.5 ? a : b;
}
double frame_blend(Frame& out, const Frame& a, const Frame& b, double t) {
  const double trace = vec_dot(a.u, b.u) + vec_dot(a.v, b.v) + vec_dot(a.w, b.w);
  // The trace of a rotation is 1 + 2 cos(angle). Rounding may push the quotient slightly past 1 or
  // -1, where acos would give NaN, hence the clamp. For b turned by 90 degrees about z the trace
  // is 1 and the angle pi/2.
  const double angle = std::acos(std::fmin(1, std::fmax(-1, (trace - 1) / 2)));
  // The sum is 2 sin(angle) times the unit axis. It vanishes at angle 0 as well as at half a turn,
  // so the test below needs the angle too.
  Vector3 axis = vec_cross(a.u, b.u) + vec_cross(a.v, b.v) + vec_cross(a.w, b.w);
  if (angle > 3 && vec_length(axis) < 1e-6)  // after half a turn, a vector and its image add up along the axis
    axis = std::max({a.u + b.u, a.v + b.v, a.w + b.w},
                    [](const Vector3& p, const Vector3& q) { return vec_length(p) < vec_length(q); });
  axis = vec_unit(axis);
  // Rodrigues' rotation: the part along the axis stays, the part across it turns by t * angle.
  const auto turned = [&](const Vector3& p) {
    const Vector3 along = vec_dot(p, axis) * axis;
    return along + std::cos(t * angle) * (p - along) + std::sin(t * angle) * vec_cross(axis, p);
  };
  out = t < 0.00001 ? Frame(a) : Frame{turned(a.u), turned(a.v), turned(a.w)};
  return angle;
}
// In a right-handed orthonormal frame the three products repeat w, u and v, so a broken frame
// shows at once.
void frame_print(const Frame& f) {
  const std::pair<const char*, Vector3> rows[] = {{"u: ", f.u},
                                                  {"v: ", f.v},
                                                  {"w: ", f.w},
                                                  {"u x v: ", vec_cross(f.u, f.v)},
                                                  {"v x w: ", vec_cross(f.v, f.w)},
                                                  {"w x u: ", vec_cross(f.w, f.u)}};
  for (const auto& [label, v] : rows) {
    output_text(label);
    vec_print_with_length(v);
    output_text("\n");
  }
}

Matrix3 operator*(const Matrix3& a, const Matrix3& b) {
  Matrix3 out;
  for (int row = 0; row < 3; ++row)
    for (int column = 0; column < 3; ++column)
      out.m[3 * row + column] =
          a.m[3 * row] * b.m[column] + a.m[3 * row + 1] * b.m[3 + column] + a.m[3 * row + 2] * b.m[6 + column];
  return out;
}
Vector3 operator*(const Matrix3& a, const Vector3& v) {
  return {a.m[0] * v.x + a.m[1] * v.y + a.m[2] * v.z, a.m[3] * v.x + a.m[4] * v.y + a.m[5] * v.z,
          a.m[6] * v.x + a.m[7] * v.y + a.m[8] * v.z};
}
Matrix3 mat3_rotate_x(double angle) {
  const double c = std::cos(angle), s = std::sin(angle);
  return {{1, 0, 0, 0, c, s, 0, -s, c}};
}
Matrix3 mat3_rotate_y(double angle) {
  const double c = std::cos(angle), s = std::sin(angle);
  return {{c, 0, -s, 0, 1, 0, s, 0, c}};
}
// Applied to a column vector, this turns it by minus the angle: at 90 degrees (1, 0, 0) goes to
// (0, -1, 0). The x and y versions have the same sense.
Matrix3 mat3_rotate_z(double angle) {
  const double c = std::cos(angle), s = std::sin(angle);
  return {{c, s, 0, -s, c, 0, 0, 0, 1}};
}
void mat3_print(const Matrix3& a) {
  for (int row = 0; row < 3; ++row) output_textf("%f %f %f \n", a.m[3 * row], a.m[3 * row + 1], a.m[3 * row + 2]);
}

// The element at (row, column) is at 4 * column + row. The product applies b first, then a.
Matrix4 operator*(const Matrix4& a, const Matrix4& b) {
  Matrix4 out;
  for (int column = 0; column < 4; ++column)
    for (int row = 0; row < 4; ++row) {
      double sum = 0;
      for (int i = 0; i < 4; ++i) sum += a[4 * i + row] * b[4 * column + i];
      out[4 * column + row] = sum;
    }
  return out;
}
// Elements 12 to 14 are the translation. The bottom row is ignored and nothing is divided by w, so
// a projection matrix won't work here.
Vector3 mat4_transform_point(const Matrix4& m, const Vector3& p) {
  return {m[0] * p.x + m[4] * p.y + m[8] * p.z + m[12], m[1] * p.x + m[5] * p.y + m[9] * p.z + m[13],
          m[2] * p.x + m[6] * p.y + m[10] * p.z + m[14]};
}
Matrix4 mat4_transpose(const Matrix4& m) {
  Matrix4 out;
  for (int i = 0; i < 4; ++i)
    for (int j = 0; j < 4; ++j) out[4 * i + j] = m[4 * j + i];
  return out;
}
Matrix4 mat4_from_axes(const Vector3& u, const Vector3& v) {
  const Vector3 w = vec_cross(u, v);
  return {{u.x, v.x, w.x, 0, u.y, v.y, w.y, 0, u.z, v.z, w.z, 0, 0, 0, 0, 1}};
}
// m[2] is -sin(y), so -0.5 gives y = 30 degrees. At y = 90 or -90 the x and z rotations share an
// axis and only their combination is known; z is then set to 0 and x takes it all. Otherwise
// cos(y) is positive, and dividing by it leaves the atan2 angles unchanged.
Vector3 matrix_to_euler(const Matrix4& m) {
  const double degrees = 180 / kPi;
  if (m[2] <= -1) return {std::atan2(m[4], m[8]) * degrees, 90, 0};
  if (m[2] >= 1) return {std::atan2(-m[4], -m[8]) * degrees, -90, 0};
  const double y = -std::asin(m[2]), c = std::cos(y);
  return {std::atan2(m[6] / c, m[10] / c) * degrees, y * degrees, std::atan2(m[1] / c, m[0] / c) * degrees};
}

// A segment of length zero counts as the point a, which avoids dividing by zero. For a = (0, 0,
// 0), b = (2, 0, 0) and p = (3, 1, 0) the quotient 6 / 4 is cut to 1, so b is nearest.
double point_segment_distance(const Vector3& p, const Vector3& a, const Vector3& b, Vector3* near) {
  const Vector3 along = b - a;
  const double length2 = vec_length2(along);
  const Vector3 nearest = length2 == 0 ? a : a + clamp01(vec_dot(p - a, along) / length2) * along;
  if (near) *near = nearest;
  return vec_dist(p, nearest);
}

Vector3 bezier_point(const std::array<Vector3, 4>& control, double t) {
  const double s = 1 - t;
  return s * s * s * control[0] + 3 * t * s * s * control[1] + 3 * t * t * s * control[2] + t * t * t * control[3];
}

double segment_distance(const Vector3& a0, const Vector3& a1, const Vector3& b0, const Vector3& b1, Vector3* near_a,
                        Vector3* near_b) {
  // The lines' nearest points count when both lie inside; otherwise an end of one segment is among the nearest pair.
  const Vector3 u = a1 - a0, v = b1 - b0, w = a0 - b0;
  const double a = vec_dot(u, u), b = vec_dot(u, v), c = vec_dot(v, v), d = vec_dot(u, w), e = vec_dot(v, w);
  const double determinant = a * c - b * b;
  // The determinant is a * c * sin^2 of the angle between the segments, so this bound is
  // independent of their lengths. Parallel segments and ones of length zero fail it and go on to
  // the ends.
  if (determinant > 1e-12 * a * c) {
    const double s = (b * e - c * d) / determinant, t = (a * e - b * d) / determinant;
    if (s >= 0 && s <= 1 && t >= 0 && t <= 1) {
      const Vector3 pa = a0 + s * u, pb = b0 + t * v;
      if (near_a) *near_a = pa;
      if (near_b) *near_b = pb;
      return vec_dist(pa, pb);
    }
  }
  double best = 1e300;
  auto consider = [&](double distance, const Vector3& pa, const Vector3& pb) {
    if (distance >= best) return;
    best = distance;
    if (near_a) *near_a = pa;
    if (near_b) *near_b = pb;
  };
  Vector3 near;
  const Vector3 ends_a[] = {a0, a1}, ends_b[] = {b0, b1};
  for (const Vector3& end : ends_a) {
    const double distance = point_segment_distance(end, b0, b1, &near);
    consider(distance, end, near);
  }
  // Here the end belongs to b, so the nearest point on a goes first.
  for (const Vector3& end : ends_b) {
    const double distance = point_segment_distance(end, a0, a1, &near);
    consider(distance, near, end);
  }
  return best;
}

// A gap between the boxes along one axis is a lower bound for the distance, so the full
// computation can be skipped. near_a and near_b are then left unwritten. A result below 1e6 may
// still exceed `close`, as the boxes can be apart diagonally.
double segment_distance_if_near(const Vector3& a0, const Vector3& a1, const Vector3& b0, const Vector3& b1,
                                Vector3* near_a, Vector3* near_b) {
  const Vector3 low_a = vec_min(a0, a1), high_a = vec_max(a0, a1), low_b = vec_min(b0, b1), high_b = vec_max(b0, b1);
  for (int axis = 0; axis < 3; ++axis)
    if (low_a[axis] - high_b[axis] > par.close || low_b[axis] - high_a[axis] > par.close) return 1e6;
  return segment_distance(a0, a1, b0, b1, near_a, near_b);
}

namespace {
// Positive when b points to the left of a, zero when they are parallel.
double cross2(const Vector3& a, const Vector3& b) {
  return a.x * b.y - a.y * b.x;
}
Vector3 flat(const Vector3& v) {
  return {v.x, v.y, 0};
}
bool boxes_meet(const Vector3& a1, const Vector3& a2, const Vector3& b1, const Vector3& b2) {
  return std::fmax(a1.x, a2.x) >= std::fmin(b1.x, b2.x) && std::fmax(b1.x, b2.x) >= std::fmin(a1.x, a2.x) &&
         std::fmax(a1.y, a2.y) >= std::fmin(b1.y, b2.y) && std::fmax(b1.y, b2.y) >= std::fmin(a1.y, a2.y);
}
}  // namespace

// Solves a1 + s a = b1 + t b. Parallel segments never cross here, even when they overlap. along_b
// is already written when the lines meet outside the segments, along_a and point only on success;
// point keeps the z of a1. For (0, 0)-(4, 0) and (1, -1)-(1, 3), s and t are both 0.25 and both
// distances 1.
bool segments_cross(const Vector3& a1, const Vector3& a2, const Vector3& b1, const Vector3& b2, Vector3* point,
                    double* along_a, double* along_b) {
  const Vector3 a = flat(a2 - a1), b = flat(b2 - b1);
  const double length_a = vec_length(a), length_b = vec_length(b), across = cross2(a, b);
  if (!boxes_meet(a1, a2, b1, b2) || length_a == 0 || length_b == 0 || across == 0) return false;
  const double s = cross2(b1 - a1, b) / across, t = cross2(b1 - a1, a) / across;
  if (along_b) *along_b = t * length_b;
  if (s < 0 || s > 1 || t < 0 || t > 1) return false;
  if (along_a) *along_a = s * length_a;
  if (point) *point = a1 + s * a;
  return true;
}

bool segments_intersect(const Vector3& a1, const Vector3& a2, const Vector3& b1, const Vector3& b2) {
  // Needed for collinear segments: all the side products below are zero for them, so only the
  // boxes tell (0, 0)-(1, 0) from (2, 0)-(3, 0).
  if (!boxes_meet(a1, a2, b1, b2)) return false;
  auto apart = [](const Vector3& p, const Vector3& q, const Vector3& r, const Vector3& s) {
    return cross2(q - p, r - p) * cross2(q - p, s - p) > 0;
  };
  return !apart(a1, a2, b1, b2) && !apart(b1, b2, a1, a2);
}

// The bound on `across` is absolute, so it depends on the lengths of d and of the segment. Since
// both ends count, a ray through a corner shared by two segments can meet both.
bool segment_crosses(const Vector3& p, const Vector3& d, const Vector3& a, const Vector3& b) {
  const double across = cross2(d, b - a);
  if (std::fabs(across) < 1e-5) return false;
  const double t = cross2(a - p, b - a) / across, s = cross2(a - p, d) / across;
  return t >= 0 && s >= 0 && s <= 1;
}

// The lines are endless, so the point may lie outside both pairs. Its z is 0; out stays as it was
// when they are nearly parallel.
bool line2_intersect(Vector3& out, const Vector3& p1, const Vector3& p2, const Vector3& q1, const Vector3& q2) {
  const Vector3 p = p2 - p1, q = q2 - q1;
  const double across = cross2(p, q);
  if (std::fabs(across) < 1e-7) return false;
  out = flat(p1 + cross2(q1 - p1, q) / across * p);
  return true;
}

// s is the distance along the segment, the cross product over the length the distance from its
// line. With w = 1, a = (0, 0), b = (4, 0) and p = (2, 0.5) they are 2 and 0.5: inside.
bool in_segment_strip(double w, const Vector3& a, const Vector3& b, const Vector3& p) {
  const Vector3 along = flat(b - a), to = flat(p - a);
  const double length = vec_length(along);
  if (length == 0) return false;
  const double s = vec_dot(to, along) / length;
  return s > 0 && s < length && std::fabs(cross2(along, to)) / length < w;
}

// The cross product is measured against the product of the two sides, so a small triangle isn't
// taken for a degenerate one. Swapping two corners flips the normal.
Vector3 triangle_normal(const Vector3& a, const Vector3& b, const Vector3& c) {
  const Vector3 normal = vec_cross(b - a, c - a);
  return negligible(vec_length(normal), vec_dist(a, b) * vec_dist(a, c)) ? kOrigin : vec_unit(normal);
}
// The normal is not scaled to length 1, so a point put into the equation gives its distance times
// |n|. Collinear points give four zeros.
std::array<double, 4> plane_from_points(const Vector3& p0, const Vector3& p1, const Vector3& p2) {
  const Vector3 n = vec_cross(p1 - p0, p2 - p0);
  return {n.x, n.y, n.z, -vec_dot(n, p0)};
}

bool sphere_through_points(Vector3& centre, double& radius, const std::array<Vector3, 4>& points) {
  // |c - p|^2 is the same for all four: three linear equations, solved by Cramer's rule.
  const Vector3 a = points[1] - points[0], b = points[2] - points[0], c = points[3] - points[0];
  const double determinant = vec_dot(a, vec_cross(b, c));
  // The first bound is relative, to work at any scale. It is itself zero when two points coincide
  // with the first or nearly vanish beside it, hence the separate test for zero. The corners (0,
  // 0, 0), (2, 0, 0), (0, 2, 0), (0, 0, 2) give 8, and a centre at (1, 1, 1).
  if (std::fabs(determinant) < 1e-12 * vec_length(a) * vec_length(b) * vec_length(c) || determinant == 0) return false;
  const Vector3 from_first =
      (vec_length2(a) * vec_cross(b, c) + vec_length2(b) * vec_cross(c, a) + vec_length2(c) * vec_cross(a, b)) /
      (2 * determinant);
  centre = points[0] + from_first;
  radius = vec_length(from_first);
  return true;
}

}  // namespace vortikal
