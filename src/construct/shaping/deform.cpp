/*
 * Gives a knot another number of beads, and blends the link bead by bead between two shapes.
 * `deform` keeps one shape in `stored`; before a blend the present knot is resampled to its
 * length, so that bead i of one shape has a partner in the other. The blended positions are
 * written straight into the link, while resampling goes through a copy of the scene. `nbeads`
 * works out a count and uses the same resampling.
 */
#include "construct/shaping/deform.h"

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <string>
#include <utility>
#include <vector>

#include "app/shell/display.h"
#include "command/command.h"
#include "construct/shaping/bead_map.h"
#include "core/numbers.h"
#include "core/output.h"
#include "core/program.h"
#include "core/strings.h"
#include "knotio/files/read_knot.h"
#include "knotio/objects/scene.h"
#include "knotio/objects/snapshots.h"
#include "render/draw/draw_function.h"

namespace vortikal {

namespace {

// nbeads

/// Gives a knot of one component this many beads, evenly by bead number, and closes it; false after a message.
bool resample_knot(int beads) {
  if (link.component_count != 1) {
    report_message("!command only works for proper knots");
    return false;
  }
  const int old = link.bead_count;
  if (beads == old) {
    if (par.verbose) report_message("!knot already has that many beads");
    return false;
  }
  if (beads < 2 || beads > kMostBeads) {
    report_messagef("!bad value (%d) for new number of beads", beads);
    return false;
  }
  Knot knot = knot_from_scene();
  Filament& filament = knot.filaments[0];
  filament.points.clear();
  for (int i = 0; i < beads; ++i) {
    // The place of the new bead in the old numbering. From 4 beads to 8, bead 7 falls at 3.5,
    // halfway between bead 3 and bead 0. Long edges thus get no more beads than short ones.
    const double t = double(i) * old / beads;
    const int k = int(t);
    filament.points.push_back(vec_lerp(link.position[k], link.position[(k + 1) % old], t - k));
  }
  filament.closed = true;
  undo_checkpoint();
  return edited_knot_to_scene(knot);
}

/// "A:B:C:D": D more beads when A leaves the remainder C by B. False when nothing is to be done.
bool count_by_remainder(const std::string& word, int& beads) {
  int a, b, c, d;
  if (std::sscanf(word.c_str(), "%d:%d:%d:%d", &a, &b, &c, &d) != 4) {
    report_message("!bad usage of command");
    return false;
  }
  if (b < 1) {
    report_messagef("!bad value (%d) for B!", b);
    return false;
  }
  output_textf("%d %d %d %d\n", a, b, c, d);
  // Held just outside the allowed range at either end, so that a huge sum is refused by
  // resample_knot instead of overflowing an int.
  beads = int(std::clamp(long(link.bead_count) + d, -1L, kMostBeads + 1L));
  // "7:3:1:5" adds five beads, since 7 leaves 1. Another remainder ends the command quietly.
  return a % b == c;
}

void nbeads_command(const CommandWords& line) {
  static int warnings = 0;
  if (warnings++ < 4)
    output_text("*** this command is obsolete, use `refine nbeads' instead as\n    (it works with links)\n");
  const std::string& word = line.word(1);
  int beads = line.integer(1);
  if (match_abbrev(word, "mult")) {
    beads = round_to_int(line.real(2) * link.bead_count);
  } else if (word.find(':') != std::string::npos) {
    if (!count_by_remainder(word, beads)) return;
  } else if (word.starts_with('+') || word.starts_with('-')) {
    // A sign alone means one bead more or fewer; with digits, as in "-5", the number carries the
    // sign.
    const long more = word.size() == 1 ? (word[0] == '+' ? 1 : -1) : std::strtol(word.c_str(), nullptr, 10);
    beads = int(std::clamp(link.bead_count + more, -1L, kMostBeads + 1L));
  }
  resample_knot(beads);
}

// deform

using Shape = std::vector<Vector3>;
// Empty as long as nothing has been stored.
Shape stored;
bool twist_fixing = false;

void show_between(const Shape& a, const Shape& b, double t) {
  // Both shapes need a point for each bead of the link; t = 0 gives a, t = 1 gives b.
  for (int i = 0; i < link.bead_count; ++i) link.position[i] = vec_lerp(a[i], b[i], t);
  knot_moved();
}

void report_twist(double part) {
  if (!twist_fixing) return;
  par.atw = 1;
  par.twist = 0;
  compute_twists();
  output_textf("p = %.3f,  twist = %f\n", part, par.twist);
}

/// Draws the frames from one shape to the other.
void animate(const Shape& from, const Shape& to, int steps) {
  for (int k = 0; k <= steps && !user_interrupt_requested(); ++k) {
    // Ten steps draw eleven frames, from 0 to 1 inclusive. Zero steps draw one frame, the final
    // shape.
    const double part = steps > 0 ? double(k) / steps : 1;
    show_between(from, to, part);
    report_twist(part);
    display_view();
  }
  // Reached after an interrupt as well, so the link ends on the target and not between the shapes.
  show_between(from, to, 1);
}

void store_shape() {
  // The shape has to be copied before the link is cleared.
  stored = bead_places();
  par.zvareset = 0;
  undo_checkpoint();
  clear_link();
  knot_changed();
}

/// The link gets as many beads as the stored shape; false after a message.
bool match_stored_shape() {
  if (stored.empty()) {
    report_message("!no shape is stored, use `deform store'");
    return false;
  }
  // Equal counts must be caught here, because resample_knot answers false when there is nothing to
  // change.
  return link.bead_count == int(stored.size()) || resample_knot(int(stored.size()));
}

/// `to FILE [STEPS]` and `by FILE X P`: from the present shape to the one in the file.
void deform_to_file(const CommandWords& line, bool animated) {
  const KeptLink before;
  undo_checkpoint();
  // The present shape takes the place of the stored one, so the knot from the file is resampled to
  // the present number of beads. If loading or matching fails, both link and stored shape are put
  // back.
  Shape stored_before = std::exchange(stored, bead_places());
  if (!load_knot_file(line.word(2)) || !match_stored_shape()) {
    before.put_back();
    stored = std::move(stored_before);
    return;
  }
  par.zvareset = 0;
  // On success `stored` keeps the shape from before the file, so `rgo` can play the change again.
  const Shape target = bead_places();
  if (animated) return animate(stored, target, line.count() < 3 ? 10 : line.integer(3));
  show_between(stored, target, line.real(3));
  report_twist(1 - line.real(3));
}

void deform_command(const CommandWords& line) {
  const std::string& word = line.word(1);
  if (par.sformat != 0) {
    output_text("Changing sformat to 0.\n");
    par.sformat = 0;
  }
  if (match_abbrev(word, "twfix")) {
    twist_fixing = line.integer(2) != 0;
    return output_textf("Twist fixing while deforming set to %s.\n", twist_fixing ? "on" : "off");
  }
  if (par.Debug)
    output_textf("deform %s %s %d %d %d\nncomp = %d, nbead = %d\n", word.c_str(), line.word(2).c_str(), line.integer(2),
                 line.integer(3), line.count(), link.component_count, link.bead_count);
  if (match_abbrev(word, "store")) return store_shape();
  if (match_abbrev(word, "to") || match_abbrev(word, "by")) return deform_to_file(line, match_abbrev(word, "to"));
  const bool go = match_abbrev(word, "go"), back = match_abbrev(word, "rgo");
  if (!go && !back && !match_abbrev(word, "interp")) return report_messagef("!unknown option `%s'", word.c_str());
  undo_checkpoint();
  if (!match_stored_shape()) return;
  // Read after the matching, which may have given the link other beads.
  const Shape present = bead_places();
  const int steps = line.count() < 2 ? 10 : line.integer(2);
  if (go) {
    animate(present, stored, steps);
    // The shapes change places, so a second `go` leads back. `rgo` plays from the stored shape to
    // the present one and leaves both as they were.
    stored = present;
  } else if (back) {
    animate(stored, present, steps);
  } else {
    show_between(stored, present, line.real(3));
    report_twist(1 - line.real(3));
  }
}

}  // namespace

void register_deform_commands() {
  register_command("nbeads,nbead", nbeads_command, kHarmless);
  register_command("deform", deform_command, kHarmless);
}

}  // namespace vortikal
