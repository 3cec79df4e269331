#pragma once

#include <vector>

#include "core/vector.h"

namespace vortikal {

// Rings of `nsegments` points around a path, joined by quads that go out through `emit_tube_quad`: ring by ring, and in
// a ring by number. Corner 0 and 1 of a quad lie on the older ring, 2 and 3 on the newer.

/// The directions of a ring about a path; (u, v, path) is right-handed, so that the quads face outwards.
struct TubeFrame {
  Vector3 u, v;
};
TubeFrame first_tube_frame(const Vector3& path);
/// The frame of the last ring, carried on without a twist and without a pinch at the sharpest corner.
TubeFrame next_tube_frame(const TubeFrame& last, const Vector3& last_path, const Vector3& path);

// Smooth tubes: `tube_path_start`, then every path point, then the end.

void transport_frame(const Vector3& point);
/// Joins a closed component's last ring to its first.
void smooth_tube_close();
/// Of the ring at the path angle `HVB`: `sradius` with its waves, or what the user's radius function makes of it.
double swept_tube_radius();
/// The ring that was built last; empty while all points of the tube lie at one place.
const std::vector<Vector3>& smooth_tube_ring();
/// The number of the last ring's point that point 0 of the first ring was joined to.
int smooth_tube_closing_offset();
/// What `twist` lacked where a tube closed last.
extern double missing_twist;

// Path tubes: of one radius, each ring turned to the curvature of the path.

void path_tube_begin(int rings);
void path_tube_step(const Vector3& point);

}  // namespace vortikal
