/*
 * Moves the beads of the whole link by formulas. The first word of `trform` picks a function from
 * a table, which checks its numbers and then hands a point-to-point map to bend_space or
 * map_beads, or works out heights or new points itself. A map that can carry strands through each
 * other says so, as legendre and stretch_angle do. Only stellate changes the number of beads, and
 * so it edits a copy of the scene and loads that.
 */
#include "construct/shaping/coordinate_maps.h"

#include <algorithm>
#include <cmath>
#include <optional>
#include <vector>

#include "command/command.h"
#include "command/options.h"
#include "construct/shaping/bead_map.h"
#include "construct/shaping/strands.h"
#include "construct/shaping/warps.h"
#include "core/numbers.h"
#include "core/output.h"
#include "knotio/objects/scene.h"
#include "render/camera/rotate.h"

namespace vortikal {

namespace {

// The radius r becomes A + B r + C r * r, while angle and height stay. With 1 2 0, a bead at
// radius 3 goes to radius 7.
void radial_polynomial(const CommandWords& line) {
  if (line.count() < 2) return report_message("!needs more arguments");
  const Vector3 factors = line.vector(2);
  bend_space([&](const Vector3& p) {
    const Cylindrical c = vec_to_cylindrical(p);
    return vec_from_cylindrical(factors.x + c.r * (factors.y + c.r * factors.z), c.theta, p.z);
  });
}

/// x, y and z are read as toroidal coordinates: the angle about the focal circle, the angle about the axis, and the
/// distance from the circle on a logarithmic scale.
void toroidal(const CommandWords& line) {
  const double radius = line.count() > 1 ? line.real(2) : par.R_torus;
  if (radius == 0) return report_message("!value should be non-zero");
  bend_space([&](const Vector3& p) -> Vector3 {
    // Zero only where z is 0 and x a whole number of turns; for very large z cosh overflows to
    // infinity. Such beads stay put. With radius 1, the point (pi, 0, 1) goes to about (0.46, 0,
    // 0).
    const double divisor = std::cosh(p.z) - std::cos(p.x);
    if (divisor == 0 || !std::isfinite(divisor)) return p;  // infinitely far, or on the circle
    const double q = radius / divisor, from_axis = q * std::sinh(p.z);
    return {from_axis * std::cos(p.y), from_axis * std::sin(p.y), q * std::sin(p.x)};
  });
}

/// Every bead gets the slope of the projection as its height.
void legendre(const CommandWords& line) {
  const double scale = line.count() > 1 ? line.real(2) : 1;
  undo_checkpoint();
  tell_passed_strands([scale] {
    for (int k = 0; k < link.component_count; ++k) {
      const ComponentRecord& c = link.component[k];
      if (!c.closed) return report_message("doesn't work for open components");
      for (int i = c.first; i <= c.last; ++i) {
        // The slope is that of the line through both neighbours. Only x and y enter it, so heights
        // already written do not disturb the beads that follow. Where the line runs along y the
        // slope has no bound, and the bead keeps its height.
        const Vector3 step = link.position[link.next[i]] - link.position[link.prev[i]];
        if (!negligible(step.x, std::hypot(step.x, step.y))) link.position[i].z = scale * step.y / step.x;
      }
      knot_moved();
    }
  });
}

void onto_icosahedron(const CommandWords& line) {
  // X and Z put the vertices at distance 1 from the origin, so `size` is the radius of the sphere
  // around the solid and not its edge: at size 5 an edge is 10 * X, about 5.26.
  constexpr double X = 0.5257311121191336, Z = 0.8506508083520399;
  static const Vector3 kVertices[] = {{-X, 0, Z}, {X, 0, Z},   {-X, 0, -Z}, {X, 0, -Z}, {0, Z, X},  {0, Z, -X},
                                      {0, -Z, X}, {0, -Z, -X}, {Z, X, 0},   {-Z, X, 0}, {Z, -X, 0}, {-Z, -X, 0}};
  static constexpr int kFaces[][3] = {{0, 4, 1}, {0, 9, 4},  {9, 5, 4},  {4, 5, 8},  {4, 8, 1},  {8, 10, 1}, {8, 3, 10},
                                      {5, 3, 8}, {5, 2, 3},  {2, 7, 3},  {7, 10, 3}, {7, 6, 10}, {7, 11, 6}, {11, 0, 6},
                                      {0, 1, 6}, {6, 1, 10}, {9, 0, 11}, {9, 11, 2}, {9, 2, 5},  {7, 2, 11}};
  const int face = line.integer(2);
  if (face < 0 || face > 19) return report_messagef("!bad value `%d' for parameter", face);
  const double size = line.count() >= 3 ? line.real(3) : 5;
  if (size == 0) return report_message("!value should be non-zero");
  const Vector3 first = size * kVertices[kFaces[face][0]];
  const Vector3 centre = (first + size * kVertices[kFaces[face][1]] + size * kVertices[kFaces[face][2]]) / 3;
  // These three are orthonormal and right-handed, so the map is a turn and a shift without
  // mirroring or scaling. The y axis of the drawing points to the first vertex of the face, z out
  // of it.
  const Vector3 normal = vec_unit(centre), u = vec_unit(first - centre), w = vec_cross(u, normal);
  map_beads([&](const Vector3& p) { return p.x * w + p.y * u + p.z * normal + centre; });
  beads_turned_hooks.run({{w.x, u.x, normal.x}, {w.y, u.y, normal.y}, {w.z, u.z, normal.z}}, 0, link.bead_count - 1);
}

void stretch_angle(const CommandWords& line) {
  const double factor = line.real(2);
  double widest = 0;
  // Measured before the beads move, as the test at the end needs the old angles. An angle of 2
  // with factor 2 becomes 4, more than pi, so strands may have met beyond the half turn.
  for (const Vector3& p : bead_places()) widest = std::max(widest, std::fabs(vec_to_cylindrical(p).theta));
  bend_space([&](const Vector3& p) {
    const Cylindrical c = vec_to_cylindrical(p);
    return vec_from_cylindrical(c.r, factor * c.theta, p.z);
  });
  if (factor == 0 || clearly_less(kPi, std::fabs(factor) * widest)) report_passed_strands();  // more than once around
}

void square_to_disk(const CommandWords& line) {
  const double scale = line.count() > 1 ? line.real(2) : 20;
  if (scale == 0) return report_message("!value should be non-zero");
  bend_space([&](const Vector3& p) -> Vector3 {
    const std::complex<double> image = scale * conformal_square_to_disk({p.x / scale, p.y / scale});
    return {image.real(), image.imag(), p.z};
  });
}

/// Where two rays come closest, halfway between them; nothing when they run apart.
std::optional<Vector3> meeting_of_rays(const Vector3& a, const Vector3& u, const Vector3& b, const Vector3& v) {
  // d is uu * vv times the squared sine of the angle between the rays; the relative test turns
  // nearly parallel ones away before the division.
  const double uu = vec_dot(u, u), uv = vec_dot(u, v), vv = vec_dot(v, v), d = uu * vv - uv * uv;
  if (d <= 1e-9 * uu * vv) return {};
  const Vector3 across = b - a;
  const double s = (vec_dot(across, u) * vv - vec_dot(across, v) * uv) / d;
  const double t = (vec_dot(across, u) * uv - vec_dot(across, v) * uu) / d;
  // Both must be positive: the point has to lie ahead on each ray, not behind its start.
  if (std::min(s, t) <= 0 || negligible(std::min(s, t), 1)) return {};
  return vec_midpoint(a + s * u, b + t * v);
}

/// Puts a point on every edge, where the edges beside it would meet: a pentagon becomes a star.
void stellate(const CommandWords&) {
  Knot knot = knot_from_scene();
  bool changed = false;
  for (Filament& filament : knot.filaments) {
    if (!filament.closed) continue;
    const std::vector<Vector3>& old = filament.points;
    const int n = int(old.size());
    std::vector<Vector3> points;
    for (int i = 0; i < n; ++i) {
      // One ray goes on from `before` through a, the other back from `after` through b. In a
      // square they are parallel and in a triangle they run apart, so neither gets a tip. New
      // points go to a second list, as neighbours must be read from the old one.
      const Vector3 &before = old[(i + n - 1) % n], &a = old[i], &b = old[(i + 1) % n], &after = old[(i + 2) % n];
      points.push_back(a);
      if (const auto tip = meeting_of_rays(a, a - before, b, b - after)) points.push_back(*tip);
    }
    changed |= std::ssize(points) > n;
    filament.points = std::move(points);
  }
  if (changed) edited_knot_to_scene(knot);
}

const OptionWord<> kMaps[] = {{"radcyl", radial_polynomial},   {"toroidal", toroidal},
                              {"legendre", legendre},          {"icosahedron", onto_icosahedron},
                              {"thetastretch", stretch_angle}, {"conformal", square_to_disk},
                              {"stellate", stellate}};

void trform_command(const CommandWords& line) {
  if (!run_option(kMaps, line)) report_messagef("!unknown option `%s'", line.word(1).c_str());
}

}  // namespace

void register_coordinate_map_command() {
  register_command("trform", trform_command);
}

}  // namespace vortikal
