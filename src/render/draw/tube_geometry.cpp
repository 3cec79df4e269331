/*
 * Builds the surfaces of tubes, cylinders and arrows out of polygons and feeds the points of
 * rounded corners to the swept tubes. The drawers walk round an axis with the cosines and sines of
 * `ring_table`, so `ensure_draw_tables` has to run before they read it. Tube pieces and cylinders
 * fill the shared `tube_quad` and pass it on with `emit_tube_quad`; the wire cylinder and the
 * debug drawings go to OpenGL without it. For an open component the cap at the start is held back
 * in `start_cap` until the next point is fed.
 */
#include "render/draw/tube_geometry.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include <GL/gl.h>

#include "app/shell/windows.h"
#include "command/lending.h"
#include "core/geometry.h"
#include "core/link.h"
#include "core/numbers.h"
#include "core/output.h"
#include "core/parameters.h"
#include "core/program.h"
#include "dynamics/relax/relax.h"
#include "render/draw/primitives.h"
#include "render/draw/surface_modes.h"
#include "render/draw/swept_tube.h"

namespace vortikal {

TubeQuad tube_quad;
RingTable ring_table;

namespace {

constexpr int kHighest = 10'000;  // that the user may raise them to

// The angle is taken from k % n, so entry n is exactly entry 0 and a ring closes without a
// rounding gap. For n = 4 the cosines are about 1, 0, -1, 0, 1.
void build_tube_tables(int n) {
  ring_table.cosine.resize(n + 1);
  ring_table.sine.resize(n + 1);
  for (int k = 0; k <= n; ++k) {
    ring_table.cosine[k] = std::cos(2 * kPi * (k % n) / n);
    ring_table.sine[k] = std::sin(2 * kPi * (k % n) / n);
  }
}

/// The plane in which two pieces of a tube meet: its normal and two directions in it, of which u points into the
/// corner.
struct JointPlane {
  Vector3 u, v, normal;
  double bend = 0;  ///< sine of half the turn; 0 where the strand is straight
};
// `in` and `out` both lead away from the bead, so their sum points into the corner and is twice
// the sine of half the turn long. For a right angle it has length 1.414 and `bend` is 0.707; on a
// straight strand they cancel.
JointPlane joint_plane(const Vector3& prev, const Vector3& at, const Vector3& next) {
  const Vector3 out = vec_unit(next - at), in = vec_unit(prev - at), inside = in + out;
  JointPlane joint;
  joint.normal = vec_unit(out - in);
  joint.bend = vec_length(inside) / 2;
  if (joint.bend > 1e-6 && vec_length2(joint.normal) > 0.5 && vec_length2(in) > 0.5 && vec_length2(out) > 0.5) {
    joint.u = vec_unit(inside);
    joint.v = vec_unit(vec_cross(joint.normal, joint.u));
    return joint;
  }
  // Beads in a line, an end, or a strand that turns straight back have no inside: the tube is cut square.
  if (vec_length2(joint.normal) < 0.5) joint.normal = out;
  // A strand that turns straight back comes here with a bend of 1, and `make_ring` would then
  // divide by zero where the cosine is 1.
  joint.bend = 0;
  vec_unit_perp(joint.u, joint.v, joint.normal);
  return joint;
}

/// The corners of the quads between a and b, with the normals of their two sides.
template <class Draw>
void for_each_cylinder_quad(const Vector3& a, const Vector3& b, double radius, Draw draw) {
  if (a == b) return;
  ensure_draw_tables();
  const Vector3 along = a - b, p1 = vec_unit(vec_perp(along)), p2 = vec_unit(vec_cross(along, p1));
  Vector3 normal = p1;
  for (int k = 1; k <= par.nsegments; ++k) {
    const Vector3 next = ring_table.cosine[k] * p1 + ring_table.sine[k] * p2;
    const Vector3 from = radius * normal, to = radius * next;
    draw(std::array{a + to, a + from, b + from, b + to}, normal, next);
    normal = next;
  }
}

}  // namespace

void emit_tube_quad() {
  if (par.npoly % 64 == 0) end_if_interrupted();
  pfun.begin_quad();
  for (int i = 0; i < 4; ++i) {
    pfun.normal(tube_quad.normal[i]);
    pfun.vertex(tube_quad.vertex[i]);
  }
  pfun.end_quad();
  ++par.par_Npoly;
  ++par.npoly;
}

// Fits `nsegments` to the new limit at once through `ensure_draw_tables`, while `set_max_ncur`
// leaves `ncurve` to the next call of it.
void init_tube_limits(int most) {
  if (most < 3 || most > kHighest) return report_messagef("!the value of %d is unacceptable", most);
  tube_limits.nsegments = most;
  ensure_draw_tables();
  output_textf("maximum allowable value for nseg set to %d\n", most);
}

void set_max_ncur(int most) {
  if (most < 1 || most > kHighest) return report_messagef("!the value of %d is unacceptable", most);
  tube_limits.ncurve = most;
  output_textf("maximum allowable value for ncur set to %d\n", most);
}

void ensure_draw_tables() {
  const auto [max_ncurve, max_nsegments] = tube_limits;
  // Both messages need the value as it was set, so they come before the correction. With a limit
  // of 60, an `ncurve` of 80 is reported and becomes 60; `nsegments` is clamped without a message
  // here.
  if (par.ncurve > max_ncurve) {
    report_messagef("Absurdly large value (%d) of ncur found, setting ncur to %d.", par.ncurve, max_ncurve);
    if (par.ncurve <= kHighest) output_textf("use the command `3dop maxncur %d' to increase the maximum\n", par.ncurve);
  }
  correct_parameter(&ParameterValues::ncurve, std::clamp(par.ncurve, 1, max_ncurve));
  correct_parameter(&ParameterValues::nsegments, std::clamp(par.nsegments, 2, max_nsegments));
  if (int(ring_table.cosine.size()) != par.nsegments + 1) build_tube_tables(par.nsegments);
}

void draw_tube_segment(const Vector3& b0, const Vector3& b1, const Vector3& b2, const Vector3& b3, double radius) {
  ensure_draw_tables();
  const int n = par.nsegments;
  const Vector3 t = vec_unit(b2 - b1);
  if (vec_length2(t) == 0) return;
  tube_quad.centre = b1;
  // Both rings are numbered from the corner nearest to this direction; otherwise corner i at one
  // joint could face a distant one at the other, and the piece would look twisted.
  const Vector3 start = vec_unit(vec_perp(t));

  // The corners at a joint and the normals there, from the one nearest to `start` on. They lie in the joint's plane and
  // at the tube's radius from its axis. Only the joint decides on them, so that both pieces find the same.
  struct Corner {
    Vector3 point, normal;
  };
  const auto make_ring = [&](const Vector3& centre, const JointPlane& joint) {
    std::vector<Corner> ring(n);
    int first = 0;
    double best = -2;
    for (int k = 0; k < n; ++k) {
      const Vector3 r = ring_table.cosine[k] * joint.u + ring_table.sine[k] * joint.v;
      // How far r leans along the strand. At a right angle with cosine 1 it is 0.707, so the
      // corner moves out to 1 / sqrt(0.5) = 1.414 radii from the bead and still lies one radius
      // from the axis.
      const double lean = joint.bend * ring_table.cosine[k];
      ring[k] = {centre + radius / std::sqrt(1 - lean * lean) * r, vec_unit(r - vec_dot(r, t) * t)};
      if (vec_dot(r, start) > best) best = vec_dot(r, start), first = k;
    }
    std::rotate(ring.begin(), ring.begin() + first, ring.end());
    return ring;
  };
  const std::vector<Corner> from = make_ring(b1, joint_plane(b0, b1, b2)), to = make_ring(b2, joint_plane(b1, b2, b3));
  for (int i = 0; i < n; ++i) {
    const Corner corners[] = {to[(i + 1) % n], to[i], from[i], from[(i + 1) % n]};
    for (int c = 0; c < 4; ++c) tube_quad.vertex[c] = corners[c].point, tube_quad.normal[c] = corners[c].normal;
    emit_tube_quad();
  }
}

void draw_cylinder(const Vector3& a, const Vector3& b, double radius) {
  tube_quad.centre = a;
  for_each_cylinder_quad(a, b, radius, [](const auto& corners, const Vector3& normal, const Vector3& next) {
    tube_quad.vertex = corners;
    tube_quad.normal = {next, normal, normal, next};
    emit_tube_quad();
  });
}

void draw_wire_cylinder(const Vector3& a, const Vector3& b, double radius) {
  if (!program.graphics) return;
  for_each_cylinder_quad(a, b, radius, [](const auto& corners, const Vector3&, const Vector3&) {
    glBegin(GL_LINE_LOOP);
    for (const Vector3& corner : corners) glVertex3d(corner.x, corner.y, corner.z);
    glEnd();
  });
}

void draw_arrow(const Vector3& at, const Vector3& vec, double s, double shaft, double head, double length,
                double back) {
  if (!program.graphics || vec_length2(vec) == 0) return;
  ensure_draw_tables();
  const double k = par.ascale, shaft_radius = shaft * k, head_radius = head * k;
  const Vector3 tip = at + s * vec, along = vec_unit(vec);
  // With the default sizes and an `ascale` of 1 the apex lies 42 - 12 = 30 beyond the tip and the
  // base of the head 12 before it, so the shaft ends inside the head.
  const Vector3 apex = tip + (length - back) * k * along, head_base = tip - back * k * along;
  const Vector3 p = vec_unit(vec_perp(vec)), q = vec_unit(vec_cross(p, vec));
  Vector3 old = q;
  for (int i = 1; i <= par.nsegments; ++i) {
    const Vector3 next = ring_table.cosine[i] * q + ring_table.sine[i] * p;
    pfun.begin_polygon();
    pfun.normal(old), pfun.vertex(at + shaft_radius * old);
    pfun.normal(next), pfun.vertex(at + shaft_radius * next);
    pfun.vertex(tip + shaft_radius * next);
    pfun.normal(old), pfun.vertex(tip + shaft_radius * old);
    pfun.end_polygon();

    const Vector3 a = head_base + head_radius * old, b = head_base + head_radius * next;
    pfun.normal(triangle_normal(a, b, apex));
    pfun.begin_polygon();
    for (const Vector3& corner : {a, b, apex}) pfun.vertex(corner);
    pfun.end_polygon();
    old = next;
  }
}

void round_corner(const Vector3& bead, const Vector3& prev, const Vector3& next,
                  const std::function<void(const Vector3&)>& feed) {
  const Vector3 start = vec_midpoint(prev, bead), end = vec_midpoint(bead, next);
  // The inner control points lie on the edges: a `bezcpp` of 0 leaves them at the middles and
  // gives a straight cut, 1 puts both on the bead.
  const std::array curve{start, vec_lerp(start, bead, par.bezcpp), vec_lerp(end, bead, par.bezcpp), end};
  // j / ncurve stays below 1: for 4 points it is 0, 0.25, 0.5 and 0.75. The middle of the next
  // edge is left for the corner there to feed, so that it doesn't come twice.
  for (int j = 0; j < par.ncurve; ++j) feed(bezier_point(curve, double(j) / par.ncurve));
}

namespace {

/// The flat end of an open tube.
struct EndCap {
  std::vector<Vector3> corners;
  Vector3 normal;

  void draw() const {
    const PrimitiveTable& screen = default_primitives();
    if (corners.size() < 3 || !way_shows_end_caps()) return;
    screen.normal(normal);
    screen.begin_polygon();
    for (const Vector3& corner : corners) screen.vertex(corner);
    screen.end_polygon();
  }
};
/// Waits for the first quads of its tube, which may bring the colour.
EndCap start_cap;

void continue_tube(const Vector3& point) {
  // Emptying `start_cap` here lets the cap be drawn once; in later calls it has no corners and
  // `draw` returns.
  const EndCap waiting = std::exchange(start_cap, {});
  transport_frame(point);
  waiting.draw();
}

}  // namespace

void tube_path_round_corner(const Vector3& bead, const Vector3& prev, const Vector3& next) {
  round_corner(bead, prev, next, continue_tube);
}
void path_tube_round_corner(const Vector3& bead, const Vector3& prev, const Vector3& next) {
  round_corner(bead, prev, next, path_tube_step);
}

void draw_end_cap(TubeEnd which, const Vector3& end, const Vector3& neighbour) {
  // Half as many steps as a corner has, but at least two: an `ncurve` of 10 gives 5, one of 3
  // gives 2.
  const int steps = par.ncurve < 4 ? 2 : par.ncurve / 2;
  const Vector3 step = (vec_midpoint(end, neighbour) - end) / steps;
  if (which == TubeEnd::Start) {
    // The first point only gives the direction, so that the first ring stands at the end itself.
    transport_frame(end - step);
    transport_frame(end);
    start_cap = {smooth_tube_ring(), -vec_unit(step)};
    // The cap at the start looks back along the path, against the one at the end, so its corners
    // are reversed to go with its normal.
    std::reverse(start_cap.corners.begin(), start_cap.corners.end());
    for (int i = 1; i <= steps - 2; ++i) continue_tube(end + i * step);
  } else {
    for (int i = steps - 1; i >= 0; --i) continue_tube(end + i * step);
    EndCap{smooth_tube_ring(), -vec_unit(step)}.draw();
  }
}

void graphics_panic() {
  correct_parameter(&ParameterValues::Drawing, 0);
  relax_state.running = false;
  report_message("Graphics PANIC!  Setting parameter `Draw' to `off'.");
}

void draw_debug_point_label(const Vector3& at, int number) {
  if (!program.graphics) return;
  // Without lighting the point shows the current colour itself. Lighting is on after the call,
  // whatever it was before.
  glDisable(GL_LIGHTING);
  glColor3d(1, 1, 1);
  glPointSize(4);
  glBegin(GL_POINTS);
  glVertex3d(at.x, at.y, at.z);
  glEnd();
  draw_text_font(0, text_printf("  %d", number), at);
  glPointSize(1);
  glEnable(GL_LIGHTING);
}

void draw_debug_frame(const Vector3& at, const Vector3& x, const Vector3& y, const Vector3& z) {
  if (!program.graphics) return;
  glDisable(GL_LIGHTING);
  glBegin(GL_LINES);
  const std::pair<const Vector3&, Vector3> axes[] = {{x, {1, 0.3, 0.3}}, {y, {0.3, 1, 0.3}}, {z, {0.3, 0.3, 1}}};
  for (const auto& [axis, colour] : axes) {
    const Vector3 end = at + axis;
    glColor3d(colour.x, colour.y, colour.z);
    glVertex3d(at.x, at.y, at.z);
    glVertex3d(end.x, end.y, end.z);
  }
  glEnd();
  glEnable(GL_LIGHTING);
}

}  // namespace vortikal
