#include "render/draw/tube_mesh.h"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <utility>
#include <vector>

#include <GL/glu.h>

#include "core/link.h"
#include "core/numbers.h"
#include "core/output.h"
#include "core/program.h"
#include "core/strings.h"
#include "render/appearance/component_colours.h"
#include "render/draw/cross_sections.h"
#include "render/draw/draw_knot.h"
#include "render/draw/kept_geometry.h"
#include "render/draw/primitives.h"
#include "render/draw/surface_modes.h"
#include "render/draw/swept_tube.h"
#include "render/draw/tube_geometry.h"
#include "render/effects/shaders.h"

namespace vortikal {

namespace {

/// The outline in tube radii, against the clock. Each edge has a normal at both ends: that of its corner where the
/// outline is round, its own where it has an edge.
struct Outline {
  std::vector<Vector3> points, start_normal, end_normal;
  bool reversed = false;  ///< the points come in the other order than before
};

Outline make_outline(const std::vector<Vector3>& points) {
  const int n = int(points.size());
  Outline outline;
  double area = 0;
  for (int k = 0; k < n; ++k) {
    const Vector3 &a = points[k], &b = points[(k + 1) % n];
    area += a.x * b.y - a.y * b.x;
    outline.points.push_back({0.1 * a.x, 0.1 * a.y, 0});
  }
  outline.reversed = area < 0;
  if (outline.reversed) std::reverse(outline.points.begin(), outline.points.end());
  std::vector<Vector3> edge_normal(n);
  for (int k = 0; k < n; ++k) {
    const Vector3 along = outline.points[(k + 1) % n] - outline.points[k];
    edge_normal[k] = vec_unit({along.y, -along.x, 0});
  }
  constexpr double kRoundCorner = 0.7;  // cosine of the turn
  for (int k = 0; k < n; ++k) {
    const Vector3 &own = edge_normal[k], &before = edge_normal[(k + n - 1) % n], &after = edge_normal[(k + 1) % n];
    outline.start_normal.push_back(vec_dot(own, before) > kRoundCorner ? vec_unit(own + before) : own);
    outline.end_normal.push_back(vec_dot(own, after) > kRoundCorner ? vec_unit(own + after) : own);
  }
  return outline;
}

std::vector<Vector3> make_circle_profile(int n) {
  std::vector<Vector3> points;
  for (int k = 0; k < n; ++k) points.push_back({10 * std::cos(2 * kPi * k / n), 10 * std::sin(2 * kPi * k / n), 0});
  return points;
}

/// While it lives, `nsegments` and `ncurve` are those of a component's mesh, which takes an even number of steps for a
/// bead.
struct MeshResolution : ComponentSettings {
  explicit MeshResolution(const ComponentRecord& c) : ComponentSettings(c) {
    if (const CrossSection* section = xsection_lookup(c.cross_section)) par.nsegments = int(section->points.size());
    par.ncurve += par.ncurve % 2;
  }
};

/// The centres of the rings, no two of them in one place. An open path ends in its outer beads.
struct MeshPath {
  std::vector<Vector3> centres;
  int calls = 0;              ///< points that were offered
  std::vector<int> repeated;  ///< the calls that brought no new place
};
MeshPath mesh_path(const ComponentRecord& c) {
  MeshPath path;
  std::vector<Vector3>& centres = path.centres;
  const auto add = [&](const Vector3& p) {
    ++path.calls;
    if (centres.empty() || vec_dist2(p, centres.back()) > 1e-18)
      centres.push_back(p);
    else
      path.repeated.push_back(path.calls);
  };
  const int inner = c.closed ? 0 : 1, straight = std::max(par.ncurve / 2, 2);
  const auto& at = link.position;
  for (int j = 0; !c.closed && j < straight; ++j) add(vec_lerp(at[c.first], at[c.first + 1], 0.5 * j / straight));
  for (int b = c.first + inner; b <= c.last - inner; ++b) round_corner(at[b], at[link.prev[b]], at[link.next[b]], add);
  for (int j = 0; !c.closed && j <= straight; ++j) add(vec_lerp(at[c.last - 1], at[c.last], 0.5 + 0.5 * j / straight));
  if (c.closed && centres.size() > 1 && vec_dist2(centres.front(), centres.back()) < 1e-18) centres.pop_back();
  return path;
}

struct MeshRing {
  Vector3 centre;
  TubeFrame frame;
  double radius;
};

/// Frames that turn with the component's twist. Along a closed path they come back to the first one: what is missing
/// is spread over the whole length, so that no seam is seen.
std::vector<MeshRing> mesh_rings(const ComponentRecord& c, const std::vector<Vector3>& path) {
  const int n = int(path.size());
  std::vector<MeshRing> rings(n);
  std::vector<double> length(n + 1);
  const auto direction = [&](int i) {  // across the bend at a point
    const Vector3 &before = path[c.closed ? (i + n - 1) % n : std::max(i - 1, 0)],
                  &after = path[c.closed ? (i + 1) % n : std::min(i + 1, n - 1)];
    const Vector3 d = vec_unit(after - before);
    return d == kOrigin ? vec_unit(path[i] - before) : d;
  };
  TubeFrame frame = first_tube_frame(direction(0));
  for (int i = 0; i < n; ++i) {
    if (i > 0) frame = next_tube_frame(frame, direction(i - 1), direction(i));
    const double wave = par.vcn == 0 ? 1 : 1 + par.vcA * std::cos(par.vcn * 2 * kPi * i / n + par.vcphi);
    rings[i] = {path[i], frame, par.sradius * wave};
    length[i + 1] = length[i] + vec_dist(path[i], path[(i + 1) % n]);
  }
  double turn = 0.0005 * c.twist;  // radians for each unit of length
  if (c.closed && length[n] > 0) {
    const TubeFrame end = next_tube_frame(frame, direction(n - 1), direction(0));
    const double missing = std::atan2(vec_dot(end.u, rings[0].frame.v), vec_dot(end.u, rings[0].frame.u));
    turn -= std::remainder(turn * length[n] + missing, 2 * kPi) / length[n];
  }
  for (int i = 0; i < n; ++i) {
    const double angle = turn * length[i], cosine = std::cos(angle), sine = std::sin(angle);
    const auto [u, v] = rings[i].frame;
    rings[i].frame = {cosine * u + sine * v, cosine * v - sine * u};
  }
  return rings;
}

Vector3 to_space(const Vector3& p, const TubeFrame& frame) {
  return p.x * frame.u + p.y * frame.v;
}

Vector3 ring_point(const MeshRing& ring, const Vector3& p) {
  return ring.centre + ring.radius * to_space(p, ring.frame);
}
/// With a radius below 0 every point lies on the opposite side.
Vector3 ring_normal(const MeshRing& ring, const Vector3& normal) {
  return std::copysign(1.0, ring.radius) * to_space(normal, ring.frame);
}

void emit_band(const Outline& outline, const MeshRing& old, const MeshRing& next) {
  const int n = int(outline.points.size());
  tube_quad.centre = old.centre;
  for (int k = 0; k < n; ++k) {
    const Vector3 &a = outline.points[k], &b = outline.points[(k + 1) % n], &start = outline.start_normal[k],
                  &end = outline.end_normal[k];
    tube_quad.vertex = {ring_point(old, a), ring_point(old, b), ring_point(next, b), ring_point(next, a)};
    tube_quad.normal = {ring_normal(old, start), ring_normal(old, end), ring_normal(next, end),
                        ring_normal(next, start)};
    emit_tube_quad();
  }
}

/// The flat end of an open tube, as one polygon when there are no triangles; `outwards` is 1 at the end of the path and
/// -1 at its start.
void tube_end_cap(const Outline& outline, const std::vector<int>& triangles, const MeshRing& ring, int outwards) {
  const PrimitiveTable& screen = default_primitives();
  if (!way_shows_end_caps()) return;
  const int count = int(triangles.empty() ? outline.points.size() : triangles.size());
  const int corners = triangles.empty() ? count : 3;
  for (int first = 0; corners >= 3 && first < count; first += corners) {
    screen.normal(outwards * vec_cross(ring.frame.u, ring.frame.v));
    screen.begin_polygon();
    for (int j = 0; j < corners; ++j) {
      const int i = first + (outwards > 0 ? j : corners - 1 - j);
      screen.vertex(ring_point(ring, outline.points[triangles.empty() ? i : triangles[i]]));
    }
    screen.end_polygon();
  }
}

// For looking into a tube.

/// The rings' centres with their numbers and frames.
void draw_ring_frames(const ComponentRecord& c) {
  const MeshResolution resolution(c);
  int number = 0;
  for (const auto& [centre, frame, radius] : mesh_rings(c, mesh_path(c).centres)) {
    draw_debug_point_label(centre, number++);
    draw_debug_frame(centre, frame.u, frame.v, vec_cross(frame.u, frame.v));
  }
}

/// A line for each ring, on standard output: the Command Window would be flooded.
void trace_waves(const std::vector<MeshRing>& rings) {
  static long count = 0;
  const double step = 2 * kPi / double(rings.size());
  for (int i = 0; i < std::ssize(rings); ++i)
    std::printf("%ld: %f %d %f  %f  %f\n", count++, i * step, par.vcn, step, rings[i].radius, par.vcn * (i * step));
  std::fflush(stdout);
}

/// The more, the higher `Debug` is.
void trace_mesh(const ComponentRecord& c, const MeshPath& path, const std::vector<MeshRing>& rings,
                const Outline& outline, int cap_indices) {
  static std::pair<int, int> told;
  const std::pair resolution(par.ncurve, par.nsegments);
  const bool details = par.Debug >= 4, caps = details && !c.closed;
  if (details) output_text("\ndraw\n");
  if (par.Debug >= 6 && std::exchange(told, resolution) != resolution)
    output_textf("end cap triangle count is %d\nncur = %d, nseg = %d\n", cap_indices, par.ncurve, par.nsegments);
  if (caps) output_textf("Begin Endcap %f\n", ring_point(rings.front(), outline.points[0]).z);
  for (const int call : path.repeated) output_textf("mag diff is zero!  call is %d\n", call);
  if (caps) output_textf("End Endcap %f\n", ring_point(rings.back(), outline.points[0]).z);
  if (!details) return;
  double shortest = 1e9, longest = -1e9;
  for (std::size_t i = 1; i < rings.size() + c.closed; ++i) {
    const double step = vec_dist(rings[i - 1].centre, rings[i % rings.size()].centre);
    shortest = std::min(shortest, step), longest = std::max(longest, step);
  }
  output_textf("Y magDiff in (%f, %f) for ncur = %d, nseg = %d\nend of draw %d\n", shortest, longest, par.ncurve,
               par.nsegments, path.calls);
}

/// Both sides of a ribbon lie in one place, so the one that looks away must be left out.
bool is_ribbon(const ComponentRecord& c) {
  const MeshResolution resolution(c);
  return par.nsegments == 2;
}

void draw_tube_meshes() {
  static KeptGeometry kept(false);
  ensure_draw_tables();
  for (int k = 0; k < link.component_count; ++k) {
    const ComponentRecord& c = link.component[k];
    if (!layers_show(c)) continue;
    const Colour colour = component_colour(k);
    use_component_colour(par.scmode, kTubeMaterial, colour);
    glsl_use_for(ShadedObject::Tubes);
    glsl_component_colour(colour);
    Fingerprint shape;
    for (int b = c.first; b <= c.last; ++b) shape.add(link.position[b]);
    for (double x : {c.twist, c.radius, tube_radius_factor, par.sradius, par.bezcpp, par.vcA, par.vcphi}) shape.add(x);
    for (int i : {int(c.closed), int(component_radii), int(component_resolution), c.nseg, c.ncur, par.nsegments,
                  par.ncurve, par.vcn, par.Debug, xsection_version(), int(hash_string(c.cross_section))})
      shape.add(i);
    const bool one_side = program.graphics && is_ribbon(c) && !glIsEnabled(GL_CULL_FACE) && !surfaces_let_through();
    if (one_side) glEnable(GL_CULL_FACE);
    kept.draw(k, shape, (par.ncurve + 1) * par.nsegments * c.beads(), [k] { emit_tube_mesh(k); });
    if (one_side) glDisable(GL_CULL_FACE);
    glsl_use_for(ShadedObject::Nothing);
    if (par.verbose >= 3) draw_ring_frames(c);
  }
  kept.trim(link.component_count);
  if (const GLenum error = program.graphics ? glGetError() : GL_NO_ERROR)
    output_textf("\n\n *** OpenGL Error: %s\n\n", gluErrorString(error));
}

}  // namespace

std::vector<int> emit_tube_mesh(int component) {
  const ComponentRecord& c = link.component[component];
  if (c.beads() < 2) return {};
  const MeshResolution resolution(c);
  const CrossSection* section = xsection_lookup(c.cross_section);
  const Outline outline = make_outline(section ? section->points : make_circle_profile(par.nsegments));
  const MeshPath path = mesh_path(c);
  const std::vector<MeshRing> rings = mesh_rings(c, path.centres);
  if (par.Debug) trace_mesh(c, path, rings, outline, section ? int(section->triangles.size()) : 0);
  if (par.vcn != 0) trace_waves(rings);
  par.par_Npoly = 0;
  tube_quad.component = component;
  tube_quad.rings = int(rings.size());
  for (std::size_t i = 1; i < rings.size() + c.closed; ++i) {
    tube_quad.bead = std::min(c.first + int(i) / par.ncurve, c.last);
    emit_band(outline, rings[i - 1], rings[i % rings.size()]);
  }
  std::vector<int> triangles;
  if (!c.closed && !rings.empty()) {
    if (section) triangles = section->triangles;
    if (section && triangles.empty())  // it need not be convex
      triangles = triangulate_polygon(outline.points);
    else if (outline.reversed)
      for (int& index : triangles) index = int(outline.points.size()) - 1 - index;
    tube_end_cap(outline, triangles, rings.front(), -1);
    tube_end_cap(outline, triangles, rings.back(), 1);
  }
  return triangles;
}

void register_tube_mesh() {
  register_draw_layer(kTubeMeshLayer, draw_tube_meshes);
}

}  // namespace vortikal
