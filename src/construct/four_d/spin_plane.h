#pragma once

#include <array>
#include <optional>

#include "core/vector.h"

namespace vortikal {

/// The plane about which a knot is spun: through two beads, turned about the line between them.
struct SpinPlane {
  Vector3 origin, e1 = kAxisX, e2 = kAxisY, e3 = kAxisZ;  ///< e3 is the normal
  int first = 0, last = 0;  ///< the arc above the plane runs from one bead to the other; equal: the whole knot
  bool positioned = false;  ///< by beads

  Vector3 to_local(const Vector3& p) const;
  Vector3 to_world(const Vector3& local) const;
  std::array<Vector3, 4> corners() const;
};
/// The plane as the beads lie now.
const SpinPlane& spin_plane();
/// While the plane is shown.
std::optional<std::array<Vector3, 4>> shown_spin_plane_corners();
/// After a surface came from a file: the plane doesn't belong to it.
void forget_spin_plane();

void register_spin_plane();

}  // namespace vortikal
