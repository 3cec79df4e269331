/*
 * Builds closed curves whose x, y and z are waves of whole-number frequency. The two commands turn
 * their words into a Lissajous record, and construct_lissajous settles the number of beads, places
 * them and appends one closed component. The wave comes from torus_cosine, so the choice made with
 * set_torus_function shapes these curves too. A test of frequencies and phases decides whether
 * more beads can help and whether the user is told that the curve meets itself.
 */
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

/// Curves that run near themselves need more, but never so many times as many.
long usual_beads(const Lissajous& c) {
  constexpr long kBeadsForWave = 11;
  // The fastest wave sets the number: frequencies 3, 5 and 7 give 11 * 7 = 77 beads.
  return kBeadsForWave *
         std::max({std::labs(long(c.nx)), std::labs(long(c.ny)), std::labs(long(c.nz)), std::labs(long(c.nz2))});
}
// From this multiple of usual_beads on, a requested number is accepted without a check: 20 * 77 =
// 1540 beads for frequencies 3, 5 and 7.
constexpr long kSurelyEnough = 20;

/// Then it is no knot. Of two modes only the most usual case is known: without phases the curve goes back on itself.
bool runs_into_itself(const Lissajous& c) {
  if (c.two_modes) return c.phi_x == 0 && c.phi_y == 0 && c.phi_z == 0;
  const auto meet = [](long m, double phi, long n, double psi) {
    // A whole number here, up to rounding, means that the two phases fit together so that strands
    // meet. With nz = 7, nx = 3 and phi_x = 0.7 it is 4.9 / pi = 1.56, far enough from 2.
    const double half_turns = (double(m) * psi - double(n) * phi) / kPi;
    return std::gcd(m, n) != 1 || negligible(half_turns - std::round(half_turns), 1);
  };
  return meet(c.nx, c.phi_x, c.ny, c.phi_y) || meet(c.ny, c.phi_y, c.nz, 0) || meet(c.nz, 0, c.nx, c.phi_x);
}

void lissa_command(const CommandWords& line) {
  if (line.count() < 3) return report_message("!needs at least 3 arguments");
  const std::optional<int> beads = line.count() >= 6 ? std::optional(line.integer(6)) : std::nullopt;
  // This command asks for at least 10 beads, while construct_lissajous itself only insists on 3.
  if (beads && *beads <= 9) return report_message("!too few beads");
  construct_lissajous({.nx = line.integer(1),
                       .ny = line.integer(2),
                       .nz = line.integer(3),
                       .phi_x = line.real(4),
                       .phi_y = line.real(5)},
                      beads);
}

void two_lissa_command(const CommandWords& line) {
  if (line.count() < 4) return report_message("!needs at least 4 arguments");
  // The fourth word is the second z frequency and the phases follow it. The initializers stand in
  // the order of the struct's fields, so word 4 comes after words 5 and 6.
  construct_lissajous({.nx = line.integer(1),
                       .ny = line.integer(2),
                       .nz = line.integer(3),
                       .phi_x = line.real(5),
                       .phi_y = line.real(6),
                       .nz2 = line.integer(4),
                       .phi_z = line.real(7),
                       .two_modes = true},
                      line.count() >= 8 ? std::optional(line.integer(8)) : std::nullopt);
}

}  // namespace

void construct_lissajous(const Lissajous& curve, std::optional<int> wanted) {
  if (wanted && *wanted < 3) return report_message("!too few beads");
  const auto& [nx, ny, nz, phi_x, phi_y, nz2, phi_z, two_modes] = curve;
  const auto place = [&](int, double part) {
    const double t = 2 * kPi * part;
    // The mean of two waves stays between -1 and 1, so the curve keeps to the same cube in both
    // cases.
    const double z = two_modes ? (torus_cosine(phi_z + nz * t) + torus_cosine(nz2 * t)) / 2 : torus_cosine(nz * t);
    return par.R_torus * Vector3{torus_cosine(phi_x + nx * t), torus_cosine(phi_y + ny * t), z};
  };
  long beads = wanted ? *wanted : std::max(long(par.N_torus), usual_beads(curve));
  // Where strands touch, their distance is zero and no finer spacing could separate them, so such
  // a curve keeps the first estimate.
  if (!wanted && !runs_into_itself(curve)) beads = enough_beads(1, beads, place);
  if (!start_construction(beads, 1)) return;
  link.name = two_modes ? text_printf(
                              "2-mode Lissajous knot of type (%d, %d, %d, %d) with \n"
                              "phi_x = %.4f, phi_y = %.4f, phi_z = %.4f",
                              nx, ny, nz, nz2, phi_x, phi_y, phi_z)
                        : text_printf("Lissajous knot of type (%d, %d, %d) with \nphi_x = %.4f, phi_y = %.4f", nx, ny,
                                      nz, phi_x, phi_y);
  if (par.verbose) output_text("Constructing " + link.name + "\n");
  // The parts run from 0 to (beads - 1) / beads. The point at 1 would repeat the first one, as the
  // component is closed.
  for (int i = 0; i < beads; ++i) link.position[link.bead_count + i] = place(0, double(i) / double(beads));
  add_component(int(beads), true);
  if (runs_into_itself(curve))
    output_text("this curve runs into itself: it needs other phases, and frequencies without a common factor\n");
  if (wanted && beads < kSurelyEnough * usual_beads(curve)) tell_too_few_beads(1, int(beads), place);
}

void register_lissajous_commands() {
  register_command("2lissa,2lissajous", two_lissa_command, kHarmless);
  register_command("lissa,lissajous", lissa_command, kHarmless);
}

}  // namespace vortikal
