/*
 * Gives a knot of one component another number of beads. The command handler turns its word into a
 * target count, be it a factor, a remainder rule, a signed difference or a plain number. The
 * resampler then spaces new points evenly by old bead number, has keep_needed_corners compare them
 * with the old chain, and loads either the bare points or those with the needed old corners added.
 */
#include "construct/shaping/nbeads.h"

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <string>

#include "command/command.h"
#include "construct/shaping/strands.h"
#include "core/link.h"
#include "core/numbers.h"
#include "core/output.h"
#include "core/strings.h"
#include "knotio/objects/scene.h"

namespace vortikal {

namespace {

/// "A:B:C:D": D more beads when A leaves the remainder C by B. False when nothing is to be done.
bool count_by_remainder(const std::string& word, int& beads) {
  int a, b, c, d;
  if (std::sscanf(word.c_str(), "%d:%d:%d:%d", &a, &b, &c, &d) != 4) return report_failure("!bad usage of command");
  if (b < 1) return report_failure(text_printf("!bad value (%d) for B!", b));
  output_textf("%d %d %d %d\n", a, b, c, d);
  // Clamping to just outside the accepted range lets resample_knot still refuse a wild D with its
  // own message.
  beads = int(std::clamp(long(link.bead_count) + d, -1L, kMostBeads + 1L));
  return a % b == c;
}

void nbeads_command(const CommandWords& line) {
  static int warnings = 0;
  if (warnings++ < 4)
    output_text("*** this command is obsolete, use `refine nbeads' instead as\n    (it works with links)\n");
  const std::string& word = line.word(1);
  int beads = 0;
  if (match_abbrev(word, "mult")) {
    beads = round_to_int(line.real(2) * link.bead_count);
  } else if (word.find(':') != std::string::npos) {
    if (!count_by_remainder(word, beads)) return;
  } else if (word.starts_with('+') || word.starts_with('-')) {
    // A bare sign counts as one bead; otherwise strtol reads the sign with the number, so +5 adds
    // five.
    const long more = word.size() == 1 ? (word[0] == '+' ? 1 : -1) : std::strtol(word.c_str(), nullptr, 10);
    beads = int(std::clamp(link.bead_count + more, -1L, kMostBeads + 1L));
  } else {
    beads = line.integer(1);
  }
  resample_knot(beads, false);
}

}  // namespace

bool resample_knot(int beads, bool exactly) {
  if (link.component_count != 1) return report_failure("!command only works for proper knots");
  const int old = link.bead_count;
  if (beads == old) {
    if (par.verbose) report_message("!knot already has that many beads");
    return false;
  }
  if (beads < 2 || beads > kMostBeads)
    return report_failure(text_printf("!bad value (%d) for new number of beads", beads));
  Knot before = knot_from_scene();
  before.filaments[0].closed = true;
  Knot knot = before;
  Filament& filament = knot.filaments[0];
  filament.points.clear();
  for (int i = 0; i < beads; ++i) {
    // With 10 old beads and 4 new ones t is 0, 2.5, 5 and 7.5, so new point 1 lies halfway between
    // beads 2 and 3. The modulo below leads the last edge back to bead 0.
    const double t = double(i) * old / beads;
    const int k = int(t);
    filament.points.push_back(vec_lerp(link.position[k], link.position[(k + 1) % old], t - k));
  }
  // The test may add corners, so it works on a copy and the exact number of points stays at hand.
  Knot kept = knot;
  const int corners = keep_needed_corners(before, kept);
  if (!exactly) {
    report_needed_beads(corners, "kept");
    return edited_knot_to_scene(kept);
  }
  if (corners > 0) report_passed_strands();
  return edited_knot_to_scene(knot);
}

void register_nbeads_command() {
  register_command("nbeads,nbead", nbeads_command, kHarmless);
}

}  // namespace vortikal
