/*
 * Takes points of four-dimensional space through a rotation and down to three dimensions. The
 * rotation is one matrix, built by compose_4d_rotation from the angles and planes in view4d, so a
 * change of either reaches the points only after that has run again. The projection mode is read
 * from view4d for each point and counts at once.
 */
#include "construct/four_d/four_d.h"

#include <cmath>

#include "command/options.h"
#include "core/geometry.h"
#include "core/numbers.h"
#include "core/output.h"
#include "core/parameters.h"

namespace vortikal {

View4dState view4d;

namespace {

Matrix4 rotation;  ///< for columns
// Differs from the mode that view4d starts with, so the first composition reports the mode unless
// it has been told before.
int told_projection = kOrthographic4d;

int axis_of_bit(int bit) {
  return 3 - bit_index(unsigned(bit));
}

/// Two equal axes span no plane: then nothing turns.
Matrix4 plane_rotation_matrix(const RotationPlane4d& plane, double angle) {
  const int a = axis_of_bit(plane[0]), b = axis_of_bit(plane[1]);
  if (par.Debug) output_textf("aa = 1, a = %d, bb = 1, b = %d\n", a, b);
  Matrix4 out;
  if (a == b) return out;
  out[5 * a] = out[5 * b] = std::cos(angle);
  // Entry 4 * column + row: a positive angle turns axis b towards axis a. With the plane {8, 1}
  // and 90 degrees, the point (0, 0, 0, 1) goes to (1, 0, 0, 0).
  out[4 * b + a] = std::sin(angle);
  out[4 * a + b] = -std::sin(angle);
  return out;
}

Vector4 rotate(const Vector4& p) {
  const auto row = [&](int j) {
    return p.x * rotation[j] + p.y * rotation[4 + j] + p.z * rotation[8 + j] + p.w * rotation[12 + j];
  };
  return {row(0), row(1), row(2), row(3)};
}

Vector3 project(const Vector4& r) {
  if (view4d.projection == kOrthographic4d) return {r.x, r.y, r.z};
  // The length of the image is the squared length of r, so the unit sphere of four dimensions
  // lands on the unit sphere of three.
  if (view4d.projection == kHopf4d)
    return {2 * (r.x * r.y + r.z * r.w), 2 * (r.x * r.w - r.y * r.z), r.x * r.x + r.z * r.z - r.y * r.y - r.w * r.w};
  constexpr double kNearest = 1e-6;  // to the eye
  const double distance = par.p4deye - r.w;
  // Points with w = 0 keep their size; with the eye at 3, a point at w = 1 is enlarged by 3 / 2.
  // Close to the eye the distance is replaced, which avoids a division by zero.
  return par.p4deye / (std::abs(distance) < kNearest ? kNearest : distance) * Vector3{r.x, r.y, r.z};
}

void tell_projection() {
  const int mode = told_projection = view4d.projection;
  output_textf("Current 4D --> 3D projection mode is %s.\n", mode == kOrthographic4d ? "orthographic"
                                                             : mode == kHopf4d       ? "the Hopf mapping"
                                                             : mode == kTest4d       ? "the test mapping"
                                                                                     : "perspective");
}

}  // namespace

void wrap_4d_angles() {
  for (int k = 0; k < 3; ++k) {
    // An angle of -90 degrees becomes 270.
    view4d.angles[k] = fmod_floor(view4d.angles[k], 2 * kPi);
    view4d.angle_sliders[k] = view4d.angles[k] / kDegree;
  }
}

void compose_4d_rotation() {
  rotation = {};
  // Later turns are multiplied on from the left, so plane 0 acts on a point first and plane 2
  // last.
  for (int k = 0; k < 3; ++k) rotation = plane_rotation_matrix(view4d.planes[k], view4d.angles[k]) * rotation;
  if (told_projection != view4d.projection) tell_projection();
}

Vector3 project_4d_point(const Vector4& p) {
  return project(rotate(p));
}
Vector3 project_4d_point_w(const Vector4& p, double& w) {
  const Vector4 r = rotate(p);
  // In the test mode the value is a rotated coordinate chosen by p4dsl instead: x up to 0, y at 1,
  // otherwise z.
  w = view4d.projection != kTest4d ? r.w : par.p4dsl <= 0 ? r.x : par.p4dsl == 1 ? r.y : r.z;
  return project(r);
}

void set_4d_projection(const CommandWords& line) {
  constexpr OptionWord<int> kWords[] = {
      {"orthographic", kOrthographic4d}, {"perspective", kPerspective4d}, {"hopf", kHopf4d}, {"test", kTest4d}};
  const int* named = find_option(kWords, line.word(1));
  if (line.count()) view4d.projection = named ? *named : line.integer(1);
  tell_projection();
}

bool set_4d_rotation_plane(int k, int i, int j) {
  if (k < 0 || k > 2 || i < 0 || i > 3 || j < 0 || j > 3) return false;
  // Axes 0 and 3 give {8, 1}; axis_of_bit is the way back.
  view4d.planes[k] = {1 << (3 - i), 1 << (3 - j)};
  return true;
}
void print_4d_rotation_planes() {
  std::string text;
  for (const auto& [a, b] : view4d.planes)
    text += text_printf("%s(%d, %d)", text.empty() ? "" : ", ", axis_of_bit(a), axis_of_bit(b));
  output_text("4d rotation planes set to " + text + ".\n");
}

}  // namespace vortikal
