#include "render/draw/swept_tube.h"

#include <algorithm>
#include <cmath>

#include "core/link.h"
#include "core/numbers.h"
#include "core/output.h"
#include "core/parameters.h"
#include "render/appearance/colour.h"
#include "render/appearance/component_colours.h"
#include "render/draw/radius_functions.h"
#include "render/draw/surface_modes.h"
#include "render/draw/tube_geometry.h"

namespace vortikal {

double missing_twist = 0;

namespace {

struct Ring {
  std::vector<Vector3> point, normal;
};

struct SmoothTubeState {
  bool fast_draw_curved_cylinder_first_call = false;  ///< the next point is the first of a tube
  bool first_ring = true;                             ///< none has been built yet
  double angle = 0;                                   ///< that the next ring is turned by, in radians
  int first_bead = -1, last_bead = -1;                ///< of the first point and of the last ring
  int coloured_bead = -1;
  Vector3 start_point, last_point;
  Vector3 first_path, last_path;  ///< paths are unit vectors
  TubeFrame frame;
  Ring first, last, next;
  int cfdcc_offset = 0;
};
SmoothTubeState tube;

struct PathTubeState {
  int points = 0;  ///< of the two that come before the first ring
  int rings = 0;   ///< that may still be built
  bool first_ring = true;
  Vector3 last_point, last_path;
  TubeFrame frame;
  Ring last, next;
};
PathTubeState path_tube;

/// The vector as the smallest turn that takes one unit vector to another leaves it.
Vector3 turned_along(const Vector3& v, const Vector3& from, const Vector3& to) {
  const Vector3 sum = from + to;
  const double size = 1 + vec_dot(from, to);
  if (size < 1e-9) {  // straight back: any axis across serves
    const Vector3 axis = vec_unit(vec_perp(from));
    return 2 * vec_dot(axis, v) * axis - v;
  }
  return v - vec_dot(sum, v) / size * sum + 2 * vec_dot(from, v) * to;
}

void build_ring(Ring& ring, const Vector3& centre, double radius, const TubeFrame& frame) {
  const int n = int(ring_table.cosine.size()) - 1;
  ring.point.resize(n);
  ring.normal.resize(n);
  for (int k = 0; k < n; ++k) {
    const Vector3 direction = ring_table.cosine[k] * frame.u + ring_table.sine[k] * frame.v;
    ring.normal[k] = radius < 0 ? -direction : direction;  // waves and radius programs may go below 0
    ring.point[k] = centre + radius * direction;
  }
}

/// The quads between two rings; the older one may be numbered from an offset.
void join_rings(const Vector3& centre, const Ring& old, const Ring& next, int offset = 0) {
  const int n = int(next.point.size());
  tube_quad.centre = centre;
  for (int k = 0; k < n; ++k) {
    const int k1 = (k + 1) % n, j = (k + offset) % n, j1 = (k1 + offset) % n;
    tube_quad.vertex = {old.point[j], old.point[j1], next.point[k1], next.point[k]};
    tube_quad.normal = {old.normal[j], old.normal[j1], next.normal[k1], next.normal[k]};
    emit_tube_quad();
  }
}

/// The number of the old ring's point that lies nearest to point 0 of the next one, once the bend between them is
/// undone.
int nearest_point(const Ring& old, const Vector3& old_path, const Ring& next, const Vector3& path) {
  int nearest = 0;
  double best = -2;
  for (int j = 0; j < int(old.normal.size()); ++j) {
    const double cosine = vec_dot(turned_along(old.normal[j], old_path, path), next.normal[0]);
    if (clearly_less(best, cosine)) best = cosine, nearest = j;
  }
  return nearest;
}

/// Colours the quads that follow a ring of this bead.
void use_bead_colour(int bead) {
  if (!variable_radius_mode() || bead == tube.coloured_bead) return;
  const Vector3* colour = surface_colour(bead);
  if (colour)
    colour_surface(colour_for_both_eyes({colour->x, colour->y, colour->z}));
  else if (surface_colour(tube.coloured_bead))
    colour_surface(tube_colour(tube_quad.component));
  tube.coloured_bead = bead;
}

/// Notes the twist that would turn a point of the last ring to point 0 of the first one.
void compute_best_twist(int last_ring_point) {
  const int rings = par.ncurve * link.component[tube_quad.component].beads();
  if (rings == 0) return;
  const int n = int(tube.last.normal.size());
  const Vector3 first = tube.first.normal[0];
  const Vector3 last = turned_along(tube.last.normal[(last_ring_point % n + n) % n], tube.last_path, tube.first_path);
  const double angle = std::acos(std::clamp(vec_dot(first, last), -1.0, 1.0));
  const bool ahead = vec_dot(vec_cross(first, last), tube.first_path) >= 0;
  missing_twist = (ahead ? -angle : angle) * 1000 / rings;
}

/// True after a message when a direction that the next ring of the path tube needs is missing.
bool tell_null_vector(const Vector3& point, const Vector3& path) {
  const PathTubeState& t = path_tube;
  if (vec_length2(path) == 0) {
    report_message("Null vector along path (tangent).");
  } else if (vec_length2(t.last_path) == 0) {
    report_message("Null vector along path (last_tangent).");
    const auto dump = [](const char* label, const Vector3& v) {
      output_text(label);
      print_vec(v);
    };
    dump("   loc ", point);
    dump("   last_loc ", t.last_point);
    dump("   second_last_loc ", t.last_point);  // the two have come together
    output_text("\n");
    dump("   tangent ", path);
    dump("   last_tangent ", t.last_path);
    output_text("\n");
  } else if (vec_length2(vec_cross(path, path - t.last_path)) == 0) {
    report_message("Null vector along path (u).");
  } else {
    return false;
  }
  return true;
}

}  // namespace

double swept_tube_radius() {
  if (variable_radius_mode()) return run_radius_program();
  return par.vcn == 0 ? par.sradius : par.sradius * (1 + par.vcA * std::cos(par.vcn * par.HVB + par.vcphi));
}

TubeFrame first_tube_frame(const Vector3& path) {
  TubeFrame frame;
  vec_unit_perp(frame.u, frame.v, path);
  return frame;
}

TubeFrame next_tube_frame(const TubeFrame& last, const Vector3& last_path, const Vector3& path) {
  // In a sharp corner the path may run along the old v, which then has no part across it.
  const Vector3 v = vec_dot(last_path, path) < 0.3 ? turned_along(last.v, last_path, path) : last.v;
  const Vector3 u = vec_unit(vec_cross(v, path));
  return {u, vec_cross(path, u)};
}

void tube_path_start() {
  ensure_draw_tables();
  tube.fast_draw_curved_cylinder_first_call = true;
}

void transport_frame(const Vector3& point) {
  if (tube.fast_draw_curved_cylinder_first_call) {
    tube.fast_draw_curved_cylinder_first_call = false;
    tube.first_ring = true;
    tube.angle = 0;
    tube.coloured_bead = -1;
    tube.first_bead = tube_quad.bead;
    tube.start_point = tube.last_point = point;
    return;
  }
  if (point == tube.last_point) {
    if (!par.PanicAllow) return;
    report_message("Null vector along path.");
    return graphics_panic();
  }
  const double radius = swept_tube_radius();
  const Vector3 path = vec_unit(point - tube.last_point);
  tube.frame = tube.first_ring ? first_tube_frame(path) : next_tube_frame(tube.frame, tube.last_path, path);
  const double c = std::cos(tube.angle), s = std::sin(tube.angle);
  const TubeFrame turned{c * tube.frame.u + s * tube.frame.v, c * tube.frame.v - s * tube.frame.u};
  tube.angle += par.twist / 1000;
  build_ring(tube.next, point, radius, turned);
  if (tube.first_ring) {
    tube.first_ring = false;
    tube.first = tube.next;
    tube.first_path = path;
  } else {
    use_bead_colour(tube.last_bead);
    join_rings(tube.last_point, tube.last, tube.next);
  }
  tube.last_bead = tube_quad.bead;
  std::swap(tube.last, tube.next);
  tube.last_point = point;
  tube.last_path = path;
  par.HVB += par.HVC;
}

void smooth_tube_close() {
  transport_frame(tube.start_point);
  if (tube.first_ring) return;
  tube.cfdcc_offset = par.match ? 0 : nearest_point(tube.last, tube.last_path, tube.first, tube.first_path);
  compute_best_twist(par.atw ? par.twalign : tube.cfdcc_offset);
  use_bead_colour(tube.first_bead);
  join_rings(tube.last_point, tube.last, tube.first, tube.cfdcc_offset);
}

const std::vector<Vector3>& smooth_tube_ring() {
  static const std::vector<Vector3> kNone;  // the first points lie at one place
  return tube.first_ring ? kNone : tube.last.point;
}
int smooth_tube_closing_offset() {
  return tube.cfdcc_offset;
}

void path_tube_begin(int rings) {
  ensure_draw_tables();
  path_tube.points = 0;
  path_tube.rings = rings + 1;
  path_tube.first_ring = true;
}

void path_tube_step(const Vector3& point) {
  PathTubeState& t = path_tube;
  if (t.points == 2 && t.rings-- <= 0) return;
  const Vector3 path = vec_unit(point - t.last_point);
  if (t.points > 0 && vec_length2(path) == 0 && !par.PanicAllow) return;
  if (t.points == 2) {
    if (par.PanicAllow && tell_null_vector(point, path)) return graphics_panic();
    // u points to the inside of the curve. Where the path is straight the last ring goes on.
    const Vector3 bend = vec_cross(path, path - t.last_path);
    TubeFrame frame;
    if (vec_length(bend) > 1e-6) {
      frame.u = vec_unit(vec_cross(bend, path));
      frame.v = vec_cross(path, frame.u);
    } else {
      frame = t.first_ring ? first_tube_frame(path) : next_tube_frame(t.frame, t.last_path, path);
    }
    build_ring(t.next, point, par.sradius, frame);
    // Where the path bends to the other side, so does u; the quads don't follow it.
    if (!t.first_ring) join_rings(t.last_point, t.last, t.next, nearest_point(t.last, t.last_path, t.next, path));
    t.first_ring = false;
    std::swap(t.last, t.next);
    t.frame = frame;
  } else {
    ++t.points;
  }
  t.last_point = point;
  t.last_path = path;
}

}  // namespace vortikal
