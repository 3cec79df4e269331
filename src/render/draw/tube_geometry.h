#pragma once

#include <array>
#include <functional>
#include <vector>

#include "core/vector.h"

namespace vortikal {

/// The quad that is being emitted. A begin-quads hook may still move it, an end-quads hook finds the whole of it here.
struct TubeQuad {
  std::array<Vector3, 4> vertex, normal;
  int component = 0, bead = 0;  ///< what is being drawn now
  int rings = 1;                ///< of the whole component, with `nsegments` quads each
  Vector3 centre;               ///< of the older ring
};
extern TubeQuad tube_quad;
/// Sends the quad through the hooks of `pfun` and counts it in `par-Npoly` and `npoly`.
void emit_tube_quad();

/// The directions of a ring of `nsegments` points: cosine and sine of k 2π / `nsegments`. Entry `nsegments` closes it.
struct RingTable {
  std::vector<double> cosine, sine;
};
extern RingTable ring_table;
/// Keeps `ncurve` and `nsegments` within their limits and makes the table anew when it doesn't fit them. Every drawer
/// of tubes calls it first.
void ensure_draw_tables();
/// The largest `nsegments` (40 at the start) and `ncurve` (60).
void init_tube_limits(int max_nsegments);
void set_max_ncur(int max_ncurve);

/// The piece of a tube from b1 to b2, cut at both joints so that the next piece fits.
void draw_tube_segment(const Vector3& b0, const Vector3& b1, const Vector3& b2, const Vector3& b3, double radius);
/// Open at both ends.
void draw_cylinder(const Vector3& a, const Vector3& b, double radius);
/// The edges of the same cylinder, as lines on the screen only.
void draw_wire_cylinder(const Vector3& a, const Vector3& b, double radius);
/// From `at` to `at` + s × vec; the four sizes are in units of `ascale`. Only with graphics.
void draw_arrow(const Vector3& at, const Vector3& vec, double s, double shaft = 7, double head = 22, double length = 42,
                double back = 12);

/// Calls `feed` for the `ncurve` points of the rounded corner at a bead, which begins in the middle of an edge and ends
/// just before the middle of the next one.
void round_corner(const Vector3& bead, const Vector3& prev, const Vector3& next,
                  const std::function<void(const Vector3&)>& feed);

// The swept tube along the rounded corners of a component (see swept_tube.h).

/// The next point starts a new tube.
void tube_path_start();
/// Feeds `ncurve` points of the corner at a bead to the swept tube.
void tube_path_round_corner(const Vector3& bead, const Vector3& prev, const Vector3& next);
/// The same for the path tube.
void path_tube_round_corner(const Vector3& bead, const Vector3& prev, const Vector3& next);
enum class TubeEnd { Start, End };
/// The straight run between an open end and the middle of its edge, and the flat cap, which is drawn on the screen
/// only.
void draw_end_cap(TubeEnd which, const Vector3& end, const Vector3& neighbour);

/// Switches drawing off when a tube can't be built.
void graphics_panic();
void draw_debug_point_label(const Vector3& at, int number);
void draw_debug_frame(const Vector3& at, const Vector3& x, const Vector3& y, const Vector3& z);

}  // namespace vortikal
