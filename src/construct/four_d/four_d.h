#pragma once

#include <array>

#include "command/command.h"
#include "core/vector.h"

namespace vortikal {

struct Vector4 {
  double x = 0, y = 0, z = 0, w = 0;
  bool operator==(const Vector4&) const = default;
};

enum ProjectionMode4d { kOrthographic4d = 1, kPerspective4d = 2, kHopf4d = 4, kTest4d = 8 };
enum class Shown4d { Nothing, Suspension, SpunKnot };
/// Two axes, of each the bit: 8 x, 4 y, 2 z, 1 w.
using RotationPlane4d = std::array<int, 2>;

/// How surfaces in four dimensions are turned and seen. The control panel is bound to it.
struct View4dState {
  std::array<double, 3> angles{};         ///< radians, from 0 to 2 pi
  std::array<double, 3> angle_sliders{};  ///< the same in degrees
  std::array<double, 3> increments{};     ///< degrees in a second, while the movie runs
  /// A point turns in these planes one after the other.
  std::array<RotationPlane4d, 3> planes{{{8, 1}, {4, 2}, {2, 1}}};
  int projection = kPerspective4d;  ///< another number is seen in perspective
  int hold = 2;                     ///< with bit 0 the sliders change values, but not the surface
  int movie = 0;
  Shown4d shown = Shown4d::Nothing;
};
extern View4dState view4d;

/// Brings the angles back to one turn, and their sliders to them.
void wrap_4d_angles();
/// Makes the present angles, planes and projection the ones that points go through.
void compose_4d_rotation();
Vector3 project_4d_point(const Vector4& p);
/// Gives the rotated w as well.
Vector3 project_4d_point_w(const Vector4& p, double& w);

/// Chooses the projection by a word, or else by number, and tells which one it is.
void set_4d_projection(const CommandWords& line);
/// Turn k shall run in the plane of axes i and j, 0 to 3 for x, y, z, w.
bool set_4d_rotation_plane(int k, int i, int j);
void print_4d_rotation_planes();

}  // namespace vortikal
