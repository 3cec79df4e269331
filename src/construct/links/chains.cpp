#include "construct/links/chains.h"

#include <algorithm>
#include <cmath>
#include <optional>
#include <vector>

#include "command/command.h"
#include "command/harmless.h"
#include "command/meta.h"
#include "construct/links/circles.h"
#include "construct/shaping/construction.h"
#include "construct/shaping/strands.h"
#include "core/link.h"
#include "core/numbers.h"
#include "core/output.h"
#include "core/strings.h"

namespace vortikal {

namespace {

struct Ring {
  Vector3 centre, e1, e2;
  Vector3 at(double angle, double radius) const {
    return centre + radius * (std::cos(angle) * e1 + std::sin(angle) * e2);
  }
};
/// Whether b passes once through the disk of a.
bool are_linked(const Ring& a, const Ring& b, double radius) {
  const Vector3 normal = vec_cross(a.e1, a.e2);
  const double u = vec_dot(b.e1, normal), v = vec_dot(b.e2, normal);
  if (negligible(std::hypot(u, v), 1)) return false;  // they lie in one plane
  const double top = std::atan2(v, u);
  // From there to where b meets the plane of a; no number when it doesn't.
  const double way = std::acos(-vec_dot(b.centre - a.centre, normal) / (radius * std::hypot(u, v)));
  const auto inside = [&](double angle) { return vec_dist(b.at(angle, radius), a.centre) < radius; };
  return inside(top - way) != inside(top + way);
}

void chain_command(const CommandWords& line) {
  const int rings = line.count() >= 1 ? line.integer(1) : 12;
  const int enough_beads = rings == 4 ? 10 : 9;  // four rings bend so much that corners of 9 miss each other
  construct_chain(rings, line.count() >= 2 ? line.integer(2) : enough_beads, line.real(3),
                  line.count() >= 4 ? std::optional(line.real(4)) : std::nullopt);
}

/// The next value of a coordinate that wanders by at most h within its limits.
double wander(double value, double low, double high, double h) {
  const double step = 2 * h * random_uniform();
  return value < low + h ? low + step : value > high - h ? high - step : value - h + step;
}

/// A random walk of unit steps between a cylinder of radius r about the z axis and a sphere of radius R; h limits the
/// change of height and radius in a step. Nothing after a message.
std::optional<std::vector<Vector3>> spool_walk(int beads, double R, double r, double h) {
  const auto failed = [](const char* message) {
    report_message(message);
    return std::nullopt;
  };
  if (!(R >= r + 1) || !(r >= 0) || !(h >= 0) || !std::isfinite(R + h)) return failed("!invalid parameters");
  const double cap = std::sqrt(R * R - (r + 1) * (r + 1));
  std::vector<Vector3> walk;
  double radius = std::max(1.5, r + 0.5), angle = 0, z = 0;
  while (true) {
    walk.push_back(vec_from_cylindrical(radius, angle, z));
    if (int(walk.size()) == beads) return walk;
    if (std::fabs(z) > R) return failed("!R less than |z_now|");
    const double next_radius = wander(radius, r, std::sqrt(R * R - z * z), h);
    if (radius > R) return failed("!R less than r_now");
    const double top = std::min(std::sqrt(R * R - radius * radius), cap);
    const double next_z = wander(z, -top, top, h);
    if (radius * next_radius == 0) return failed("!divide by zero detected!");
    // The angle that makes the step one unit long.
    const double cosine = std::fabs((next_radius * next_radius + radius * radius + (next_z - z) * (next_z - z) - 1) /
                                    (2 * next_radius * radius));
    if (cosine > 1 && par.verbose > 1)
      std::fprintf(stderr, "r = %f to %f, z = %f to %f, cosine = %f\n", radius, next_radius, z, next_z, cosine);
    if (cosine > 1) return failed("!illegal value for acos()!");
    angle += std::acos(cosine);
    radius = next_radius;
    z = next_z;
  }
}

bool closed_spools = true;

void spool_command(const CommandWords& line) {
  const int count = line.count();
  if (match_abbrev(line.word(1), "closed")) {
    if (count >= 2) closed_spools = match_abbrev(line.word(2), "toggle") ? !closed_spools : line.integer(2) != 0;
    return output_textf("generating %s spools\n", closed_spools ? "closed" : "open");
  }
  const int beads = count >= 1 ? line.integer(1) : par.N_torus;
  const double R = count >= 2 ? line.real(2) : 10, r = count >= 3 ? line.real(3) : 1,
               h = count >= 4 ? line.real(4) : 0.1;
  if (beads <= 3) return report_messagef("!absurd number (%d) of vertices requested", beads);
  if (!make_room_for_construction(beads, 1, par.new_link)) return;
  const auto walk = spool_walk(beads, R, r, h);
  if (!walk) return report_message("!construction failed for some reason");
  if (!start_construction(beads, 1)) return;
  link.name = text_printf("N = %d, R = %f, r = %f, h = %f", beads, R, r, h);
  if (par.verbose) output_text(link.name + "\n");
  append_component(*walk, closed_spools);
  meta_set_number("R", R);
  meta_set_number("r", r);
  meta_set_number("h", h);
}

}  // namespace

void construct_chain(int rings, int beads, double half_twists, std::optional<double> angle) {
  if (rings <= 3) return report_messagef("!can't make a chain with %d components", rings);
  if (beads <= 3) return report_messagef("!can't make chains with %d beads in each ring", beads);
  static bool warned = false;
  if (half_twists != std::round(half_twists) && !warned) {
    output_text("non-integral number of half-twists may cause weirdness!\n");
    warned = true;
  }
  if (rings % 2) half_twists += 0.5;
  const ManyChanges together;
  if (!start_construction(long(rings) * beads, rings)) return;
  const double radius = 2 * par.D_chain * par.d_chain * std::sin(kPi / rings);
  // Upright, the opposite ones of four rings would lie in one plane and run into each other.
  const double first_turn = kPi / 2 + angle.value_or(rings == 4 ? 50 : 0) * kDegree;
  if (radius == 0) report_message("zero length cylinder in `construct_ring'!!!");
  std::vector<Ring> placed;
  for (int k = 0; k < rings; ++k) {
    const Vector3 outwards = vec_from_cylindrical(1, 2 * kPi * k / rings, 0);
    const double turn = first_turn + k * (half_twists * kPi / rings + kPi / 2);
    const Vector3 axis = std::cos(turn) * outwards + std::sin(turn) * kAxisZ, e1 = vec_unit(vec_perp(axis));
    const Ring& ring = placed.emplace_back(Ring{par.D_chain * outwards, e1, vec_cross(e1, axis)});
    append_circle(beads, ring.e1, ring.e2, ring.centre, radius);
  }
  meta_clear();
  for (int k = 0; k < rings; ++k)
    if (!are_linked(placed[k], placed[(k + 1) % rings], radius))
      return output_text("not all neighbours are linked: that takes fewer half-twists or a larger `d-chain'\n");
  constexpr int kFewRings = 7, kEnoughBeads = 12;  // few rings bend so much that their corners may miss each other
  if (rings > kFewRings || beads >= kEnoughBeads) return;
  tell_too_few_beads(rings, beads, [&](int k, double part) { return placed[k].at(2 * kPi * part, radius); });
}

void register_chain_commands() {
  register_command("spool", spool_command, only_numbers);
  register_command("chain", chain_command, only_numbers);
}

}  // namespace vortikal
