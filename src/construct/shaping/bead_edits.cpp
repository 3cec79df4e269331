/*
 * Commands that move single beads or send all of them through a map. A handler checks its
 * arguments first, takes an undo step, changes link.position and ends with knot_moved or
 * knot_changed; `snap`, `bend` and `moebius` leave the undo step and the moving to map_beads or
 * bend_space. `bend` and `moebius` share the utility sphere, and bend_space may give the link more
 * beads. jitter_link takes no undo step, so its callers must.
 */
#include "construct/shaping/bead_edits.h"

#include <cmath>

#include "command/command.h"
#include "command/trust.h"
#include "construct/shaping/bead_map.h"
#include "construct/shaping/strands.h"
#include "construct/shaping/transform.h"
#include "core/geometry.h"
#include "core/numbers.h"
#include "core/output.h"
#include "core/strings.h"
#include "dynamics/relax/integrators.h"
#include "dynamics/relax/masses.h"

namespace vortikal {

// While this slot is empty, `embed clk` ends in the message about an unknown option.
Slot<void()> lattice_snap_knot;

namespace {

// Set by `addbead newcomp` and used up by the next bead that is really added; a refused one leaves
// it set.
bool next_bead_opens_component = false;

void addbead_command(const CommandWords& line) {
  if (line.count() < 3) {
    if (match_abbrev(line.word(1), "newcomp"))
      next_bead_opens_component = true;
    else
      report_message("!Unknown option, try: newcomp | x y z");
    return;
  }
  if (line.count() > 3) return report_message("!Expecting three numeric arguments");
  const Vector3 place = line.vector(1);
  // Room is made before the undo step and the write, since the new bead goes just behind the last
  // one in use.
  if (!make_room_for_construction(1, 1, false)) return;
  undo_checkpoint();
  link.position[link.bead_count] = place;
  if (next_bead_opens_component || link.component_count == 0) {
    next_bead_opens_component = false;
    return add_component(1, false);
  }
  link.cluster[link.bead_count] = 0;
  // Beads of a component have consecutive numbers, so appending to the last component renumbers no
  // other bead. With 10 beads and a last component 6 to 9, the new bead is 10, last becomes 10 and
  // the count 11. Relinking has to follow, as it depends on the new last bead.
  link.component[link.component_count - 1].last = link.bead_count++;
  relink_component(link.component_count - 1);
  knot_changed();
}

void mbead_command(const CommandWords& line) {
  const auto usage = [] {
    output_text(
        "Usage:\n"
        "  mbead BEAD           -- to query location\n"
        "  mbead BEAD to X Y Z  -- absolute move\n"
        "  mbead BEAD DX DY DZ  -- relative move\n");
  };
  if (line.count() == 0) return usage();
  const int bead = line.integer(1);
  if (!valid_bead(bead)) return report_messagef("!bad value (%d) for bead number (move_bead)", bead);
  Vector3& p = link.position[bead];
  if (line.count() == 1) return output_textf("bead %d at %f %f %f\n", bead, p.x, p.y, p.z);
  // The count of words tells the forms apart: `mbead 3 to 1 2 3` has five and is absolute, `mbead
  // 3 0 0 1` has four and is relative.
  const bool absolute = line.count() == 5 && line.word(2) == "to" && line.numeric(3, 5);
  if (!absolute && !(line.count() == 4 && line.numeric(2, 4))) return usage();
  undo_checkpoint();
  p = absolute ? line.vector(3) : p + line.vector(2);
  knot_moved();
}

void snap_link(const CommandWords& line) {
  const double size = line.count() ? line.real(1) : 1;
  // Written as a negation so that a size that is no number is refused as well.
  if (!(size > 0)) return report_messagef("!bad parameter value (%f)", size);
  tell_passed_strands([size] {
    map_beads([size](const Vector3& p) {
      // Rounds to the nearest multiple of size: with size 0.5, 1.3 becomes 2.6, then 3, then 1.5.
      // Beads closer than that may end up at the same place.
      return size * Vector3{std::round(p.x / size), std::round(p.y / size), std::round(p.z / size)};
    });
  });
}

void jitter_command(const CommandWords& line) {
  const int bead = line.integer(1);
  // With two arguments the first is the bead and the second the distance; a single argument is the
  // distance for all beads.
  const double distance = line.count() ? line.real(line.count() == 2 ? 2 : 1) : par.close / 3;
  if (line.count() == 2 && !valid_bead(bead))
    return report_messagef("!bad value (%d) for bead number (move_bead)", bead);
  undo_checkpoint();
  if (line.count() == 2) {
    const Vector3 direction = vec_random_unit();
    // The random factor shortens the step, so distance is its upper limit and not its length.
    link.position[bead] += distance * random_uniform() * direction;
  } else {
    jitter_link(distance);
  }
  knot_moved();
}

void flex_command(const CommandWords& line) {
  if (line.count() == 0) return report_message("!needs an argument (bead number or command)");
  flex_at_bead(line.integer(1));
}

void embed_command(const CommandWords& line) {
  if (link.bead_count == 0) return;
  if (line.word(1) == "clk" && lattice_snap_knot) {
    // Returns without an undo step or knot_moved, so whatever fills the slot has to see to both.
    return lattice_snap_knot();
  } else if (line.word(1) == "circle") {
    const double radius = line.count() >= 2 ? line.real(2) : 10;
    undo_checkpoint();
    // The angle runs over all beads of the link, so several components become successive arcs of
    // one circle. Four beads land at 0, 90, 180 and 270 degrees.
    for (int k = 0; k < link.bead_count; ++k)
      link.position[k] = vec_from_cylindrical(radius, 2 * kPi * k / link.bead_count, 0);
  } else {
    return report_message("!unknown option, choose from: circle [radius]    clk");
  }
  knot_moved();
}

/// Bends the link round the centre of the utility sphere.
void bend_link(const CommandWords& line) {
  const double factor = line.count() ? line.real(1) : 1.1;
  // A reference, so the sphere stays moved after the command. The centre mustn't be the origin,
  // because the direction from one to the other is the axis of the bend.
  Vector3& centre = utility_sphere.centre;
  if (vec_is_zero(centre)) {
    centre = {0, 0, 15};
    output_text("Utility sphere moved away from origin to 0,0,15\n");
  }
  const Vector3 a = vec_unit(-centre), u = vec_unit(vec_perp(a)), w = vec_cross(a, u);
  bend_space([&](const Vector3& p) {
    // The distance from the centre and phi are kept and only theta is scaled: 0.5 becomes 0.55
    // with the default factor.
    const Spherical s = vec_to_spherical(frame_to_local(p - centre, u, w, a));
    return centre + frame_to_world(vec_from_spherical(s.length, factor * s.theta, s.phi), u, w, a);
  });
}

/// Inverts the link in the utility sphere.
void moebius_link(const CommandWords&) {
  if (link.component_count == 0) return;
  bend_space([](const Vector3& p) {
    const Vector3 d = p - utility_sphere.centre;
    // The lower limit avoids a division by zero for a bead at the centre, which then stays there.
    // With radius 2, a bead at distance 4 has ratio 0.5 and goes to distance 0.25 * 4 = 1; beads
    // on the sphere keep their places.
    const double ratio = utility_sphere.radius / std::fmax(vec_length(d), 1e-9);
    return utility_sphere.centre + ratio * ratio * d;
  });
  knot_changed();
}

}  // namespace

void jitter_link(double amount) {
  for (int b = 0; b < link.bead_count; ++b) {
    const Vector3 direction = vec_random_unit();
    const double length = amount * random_uniform();
    // With the mass switch on, the step is scaled by the bead's rmass, so amount is the limit
    // before that scaling.
    link.position[b] += length * (mass_switches.jitter ? link.rmass[b] : 1) * direction;
  }
}

bool can_flex_bead(int bead) {
  // The number is checked first, so that bead_is_open_end is asked only about beads that exist.
  return valid_bead(bead) && !bead_is_open_end(bead);
}

void flex_at_bead(int bead) {
  if (!can_flex_bead(bead))
    return report_messagef(valid_bead(bead) ? "!bead %d cannot be flexed" : "!bad bead number %d", bead);
  undo_checkpoint();
  Vector3& p = link.position[bead];
  // The two edges at the bead exchange their lengths, so the length of the link is unchanged, and
  // a second flex brings the bead back. Between (0,0,0) and (2,0,0), a bead at (1,1,0) goes to
  // (1,-1,0).
  p = link.position[link.prev[bead]] + link.position[link.next[bead]] - p;
  knot_moved();
}

void register_bead_edit_commands() {
  register_command("addbead", addbead_command, kHarmless);
  lend_with_link(next_bead_opens_component);
  register_command("bend", bend_link, kHarmless);
  register_command("flex", flex_command);
  register_command("mbead", mbead_command, kHarmless);
  register_command("moebius,moeb", moebius_link, kHarmless);
  register_command("snap", snap_link, kHarmless);
  register_command("jitter,jit,jitt", jitter_command, kHarmless);
  register_command("embed", embed_command, kHarmless);
}

}  // namespace vortikal
