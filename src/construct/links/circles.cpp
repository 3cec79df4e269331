#include "construct/links/circles.h"

#include <algorithm>
#include <cmath>
#include <utility>
#include <vector>

#include "command/command.h"
#include "command/meta.h"
#include "construct/shaping/bead_map.h"
#include "construct/shaping/construction.h"
#include "core/kept.h"
#include "core/numbers.h"
#include "core/output.h"
#include "core/strings.h"

namespace vortikal {

namespace {

/// The place of cell k in a square grid of cells of size 1, whose middle cell lies at the origin.
Vector3 grid_centre(long grid, long k) {
  if (grid == 0) {
    report_message("!can't have a grid size of 0");
    return kOrigin;
  }
  const long middle = (grid - 1) / 2;
  return {double(k % grid - middle), double(k / grid - middle), 0};
}

void unknot_command(const CommandWords& line) {
  const int count = line.count();
  Vector3 centre, normal = kOrigin;
  const bool random = count == 6 && match_abbrev(line.word(6), "random");
  if (random || count == 8)
    centre = match_abbrev(line.word(3), "grid") ? grid_centre(line.integer(4), line.integer(5)) : line.vector(3);
  if (random) normal = vec_random_unit();
  if (count == 5) normal = line.vector(3);
  if (count == 8) normal = line.vector(6);

  Vector3 e1 = kAxisX, e2 = kAxisY;
  if (vec_length2(normal) > 0) vec_unit_perp(e1, e2, vec_unit(normal));
  long beads = count == 0 ? par.N_torus : line.integer(1);
  if (beads < 0) beads = -beads, e2 = -e2;
  if (beads < 3) beads = std::max(3, par.N_torus);
  if (beads > kMostBeads) return report_messagef("!too many beads (%ld) to make construction", beads);
  if (construct_unknot(int(beads), e1, e2, centre, count < 2 ? par.R_torus : line.real(2))) meta_clear();
}

/// The fibre over a point of the sphere with these angles in radians, from the z axis and about it: `N-torus` beads on
/// a circle in space. Any two fibres are linked once.
void construct_hopf_fibre(double polar, double azimuth) {
  const int n = par.N_torus;
  if (!start_construction(n, 1)) return;
  const double s = std::sin(polar / 2), c = std::cos(polar / 2);
  // The fibre over the pole runs through infinity, which no bead may hit.
  const double start = n % 4 == 0 && std::fabs(s) < 1e-5 ? 0.5 : 0;
  for (int i = 0; i < n; ++i) {
    const double t = 2 * kPi * (i + start) / n, k = 2 / (1 - c * std::sin(t));
    link.position[link.bead_count + i] =
        k * Vector3{s * std::cos(t + azimuth), s * std::sin(t + azimuth), c * std::cos(t)};
  }
  add_component(n, true);
}

/// Puts the fibre over its direction in the place of every bead of the link.
void construct_hopf_fibres() {
  const std::vector<Vector3> points = bead_places();
  if (points.empty()) return;
  const ManyChanges together;
  if (!start_construction(long(points.size()) * par.N_torus, long(points.size()), true)) return;
  if (par.verbose)
    output_textf("making %s of %d beads\n", count_noun(int(points.size()), "fibre").c_str(), par.N_torus);
  const Kept replaces(par.new_link, 0);
  for (const Vector3& point : points) {
    const Spherical base = vec_to_spherical(point);
    construct_hopf_fibre(base.theta, base.phi);
  }
}

void hopf_command(const CommandWords& line) {
  if (line.count() < 2) return construct_hopf_fibres();
  if (line.count() != 3) return construct_hopf_fibre(line.real(1) * kDegree, line.real(2) * kDegree);
  const Spherical base = vec_to_spherical(line.vector(1));
  construct_hopf_fibre(base.theta, base.phi);
}

}  // namespace

bool construct_unknot(int beads, const Vector3& e1, const Vector3& e2, const Vector3& centre, double radius) {
  if (!start_construction(beads, 1)) return false;
  if (par.verbose > 1) output_textf("constructing unknot with %d beads and radius %f\n", beads, radius);
  append_circle(beads, e1, e2, centre, radius);
  return true;
}

void append_circle(int beads, const Vector3& e1, const Vector3& e2, const Vector3& centre, double radius) {
  static std::vector<std::pair<double, double>> corners;  // kept, since chains have thousands of the same circles
  if (int(corners.size()) != beads) {
    corners.clear();
    corners.reserve(std::size_t(beads));
    for (int i = 0; i < beads; ++i) corners.emplace_back(std::cos(2 * kPi * i / beads), std::sin(2 * kPi * i / beads));
  }
  for (int i = 0; i < beads; ++i)
    link.position[link.bead_count + i] = centre + radius * (corners[i].first * e1 + corners[i].second * e2);
  add_component(beads, true);
}

void register_circle_commands() {
  register_command("hopf", hopf_command, kHarmless);
  register_command("unknot", unknot_command, kHarmless);
}

}  // namespace vortikal
