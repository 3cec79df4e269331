#include "construct/links/lissajous.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <numeric>

#include "command/command.h"
#include "construct/links/torus.h"
#include "construct/shaping/construction.h"
#include "construct/shaping/strands.h"
#include "core/link.h"
#include "core/numbers.h"
#include "core/output.h"

namespace vortikal {

namespace {

constexpr long kBeadsForWave = 11;

/// `N-torus`, or more where the frequencies, which stand first, need them.
int enough_beads(const CommandWords& line, int frequencies) {
  long highest = 0;
  for (int i = 1; i <= frequencies; ++i) highest = std::max(highest, std::labs(long(line.integer(i))));
  return int(std::min(std::max(long(par.N_torus), kBeadsForWave * highest), kMostBeads + 1L));
}

/// Then it is no knot. Of two modes only the most usual case is known: without phases the curve goes back on itself.
bool runs_into_itself(const Lissajous& c) {
  if (c.two_modes) return c.phi_x == 0 && c.phi_y == 0 && c.phi_z == 0;
  const auto meet = [](int m, double phi, int n, double psi) {
    const double half_turns = (m * psi - n * phi) / kPi;
    return std::gcd(m, n) != 1 || negligible(half_turns - std::round(half_turns), 1);
  };
  return meet(c.nx, c.phi_x, c.ny, c.phi_y) || meet(c.ny, c.phi_y, c.nz, 0) || meet(c.nz, 0, c.nx, c.phi_x);
}

void lissa_command(const CommandWords& line) {
  if (line.count() < 3) return report_message("!needs at least 3 arguments");
  const int beads = line.count() >= 6 ? line.integer(6) : enough_beads(line, 3);
  if (beads <= 9) return report_message("!too few beads");
  construct_lissajous({.nx = line.integer(1),
                       .ny = line.integer(2),
                       .nz = line.integer(3),
                       .phi_x = line.real(4),
                       .phi_y = line.real(5)},
                      beads);
}

void two_lissa_command(const CommandWords& line) {
  if (line.count() < 4) return report_message("!needs at least 4 arguments");
  construct_lissajous({.nx = line.integer(1),
                       .ny = line.integer(2),
                       .nz = line.integer(3),
                       .phi_x = line.real(5),
                       .phi_y = line.real(6),
                       .nz2 = line.integer(4),
                       .phi_z = line.real(7),
                       .two_modes = true},
                      line.count() >= 8 ? line.integer(8) : enough_beads(line, 4));
}

}  // namespace

void construct_lissajous(const Lissajous& curve, int beads) {
  if (beads < 3) return report_message("!too few beads");
  if (!start_construction(beads, 1)) return;
  const auto& [nx, ny, nz, phi_x, phi_y, nz2, phi_z, two_modes] = curve;
  link.name = two_modes ? text_printf(
                              "2-mode Lissajous knot of type (%d, %d, %d, %d) with \n"
                              "phi_x = %.4f, phi_y = %.4f, phi_z = %.4f",
                              nx, ny, nz, nz2, phi_x, phi_y, phi_z)
                        : text_printf("Lissajous knot of type (%d, %d, %d) with \nphi_x = %.4f, phi_y = %.4f", nx, ny,
                                      nz, phi_x, phi_y);
  if (par.verbose) output_text("Constructing " + link.name + "\n");
  const auto place = [&](int, double bead) {
    const double t = 2 * kPi * bead / beads;
    const double z = two_modes ? (torus_cosine(phi_z + nz * t) + torus_cosine(nz2 * t)) / 2 : torus_cosine(nz * t);
    return par.R_torus * Vector3{torus_cosine(phi_x + nx * t), torus_cosine(phi_y + ny * t), z};
  };
  for (int i = 0; i < beads; ++i) link.position[link.bead_count + i] = place(0, i);
  add_component(beads, true);
  if (runs_into_itself(curve))
    output_text("this curve runs into itself: it needs other phases, and frequencies without a common factor\n");
  const long highest = std::max({std::labs(long(nx)), std::labs(long(ny)), std::labs(long(nz)), std::labs(long(nz2))});
  if (beads < kBeadsForWave * highest) tell_too_few_beads(1, beads, place);
}

void register_lissajous_commands() {
  register_command("2lissa,2lissajous", two_lissa_command, kHarmless);
  register_command("lissa,lissajous", lissa_command, kHarmless);
}

}  // namespace vortikal
