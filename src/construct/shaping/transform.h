#pragma once

#include <string_view>

#include "core/hooks.h"
#include "core/vector.h"

namespace vortikal {

// Moving, turning, mirroring and scaling the link or one component of it. Angles are degrees, right-handed.

/// Brings a point to the origin: with "" the middle of the bounding box, with "x", "yz" ... the same only along these
/// axes, with "mass" the mean of the beads, with "ends" the mean of the first and last beads of open components. Gives
/// the corners of the new bounding box. False after a message, or without beads.
bool centre_link_how(std::string_view method, Vector3* highest = nullptr, Vector3* lowest = nullptr);
inline void centre_link() {
  centre_link_how("");
}
/// Scenery that follows the link is shifted back by this vector too.
extern Slot<void(const Vector3&)> scenery_shift_with_knot;

/// Moves one component, or all with -1.
void translate_link(const Vector3& by, int component = -1);
/// Moves the link so that bead 0 lies on the nearest point with whole coordinates.
void translate_to_lattice();

/// About an axis 'x', 'y' or 'z' through the origin. Velocities turn too.
void rotate_link(char letter, double degrees);

/// Applies these letters in order to one component, or to all with -1. x, y, z: negates the coordinate; r: mirrors in a
/// random plane; g, G: moves the middle to the origin and back; Q: x, y and z at random; W: makes the writhe positive.
void reflect_link(std::string_view letters, int component = -1);
/// Multiplies the coordinates of one component, or of all with -1.
void scale_link(const Vector3& factors, int component = -1);

void register_transform_commands();

}  // namespace vortikal
