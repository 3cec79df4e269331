/*
 * Moves the link bead by bead along straight lines between two shapes. One shape is kept in
 * `stored`, the other is the link itself or comes from a file, and match_stored_shape must succeed
 * before they are mixed, since beads are paired by index. animate() shows a run of frames, while
 * stay_between() leaves the link at one place on the way. `go` trades the stored shape for the one
 * it left, so the next `go` leads back.
 */
#include "knotio/collections/deform.h"

#include <string>
#include <utility>
#include <vector>

#include "app/shell/display.h"
#include "command/command.h"
#include "construct/shaping/bead_map.h"
#include "construct/shaping/nbeads.h"
#include "core/output.h"
#include "core/program.h"
#include "core/strings.h"
#include "knotio/files/read_knot.h"
#include "knotio/objects/file_names.h"
#include "knotio/objects/snapshots.h"
#include "render/draw/draw_function.h"

namespace vortikal {

namespace {

using Shape = std::vector<Vector3>;
struct TitledShape {
  Shape beads;
  KnotTitle title;
};
// This and `stored_ends` describe the same shape and must be replaced together.
TitledShape stored;
TitledShape gone_to;           ///< where `deform go` led from the stored shape
std::vector<int> stored_ends;  ///< the last bead of each component
bool twist_fixing = false;

TitledShape present_shape() {
  return {bead_places(), knot_title()};
}
std::vector<int> component_ends() {
  std::vector<int> ends;
  for (int k = 0; k < link.component_count; ++k) ends.push_back(link.component[k].last);
  return ends;
}

// Both shapes need at least as many beads as the link has now.
void show_between(const Shape& a, const Shape& b, double t) {
  for (int i = 0; i < link.bead_count; ++i) link.position[i] = vec_lerp(a[i], b[i], t);
  knot_moved();
}

/// Halfway between two knots the link is neither of them for sure.
void stay_between(const TitledShape& a, const TitledShape& b, double part) {
  show_between(a.beads, b.beads, part);
  // A title holds at the exact ends, or everywhere if both shapes share it; at part 0.5 between
  // different knots it becomes empty.
  set_knot_title(part == 1 || a.title == b.title ? b.title : part == 0 ? a.title : KnotTitle());
}

void report_deform_twist(double part) {
  if (!twist_fixing) return;
  par.atw = 1;
  par.twist = 0;
  compute_twists();
  output_textf("p = %.3f,  twist = %f\n", part, par.twist);
}

/// Draws the frames from one shape to the other.
void animate(const Shape& from, const Shape& to, int steps) {
  // 10 steps draw 11 frames, both ends included. With 0 steps only the final shape is drawn, which
  // also avoids a division by zero.
  for (int k = 0; k <= steps && !user_interrupt_requested(); ++k) {
    const double part = steps > 0 ? double(k) / steps : 1;
    show_between(from, to, part);
    run_guarded(
        "deform", [&] { report_deform_twist(part); }, Tells::Failures);
    display_view();
  }
  // An interrupted run still ends exactly on the target, so callers can set its title without
  // asking how far it came.
  show_between(from, to, 1);
}

void store_shape() {
  if (link.bead_count == 0) return report_message("!nothing to store");
  // The shape and its component ends are copied first, because the link is cleared below.
  stored = present_shape();
  stored_ends = component_ends();
  par.zvareset = 0;
  clear_link();
  knot_changed();
}

/// The link gets as many beads as the stored shape; false after a message.
bool match_stored_shape() {
  if (stored.beads.empty()) return report_failure("!no shape is stored, use `deform store'");
  if (int(stored_ends.size()) != link.component_count)
    return report_failure("!the other shape has more or fewer components");
  if (link.bead_count != int(stored.beads.size())) return resample_knot(int(stored.beads.size()));
  // Equal totals aren't enough: components of 30 and 50 beads can't be paired with 40 and 40.
  return component_ends() == stored_ends || report_failure("!the components of the other shape have other beads");
}

/// `to FILE [STEPS]` and `by FILE X P`: from the present shape to the one in the file.
void deform_to_file(const CommandWords& line, bool animated) {
  const double part = line.real(3);
  const KeptLink before;
  undo_checkpoint();
  // The present shape stands in as the stored one, so that the loaded knot is fitted to its beads.
  // After success it stays stored; after a failure the link and both stored values are put back.
  TitledShape stored_before = std::exchange(stored, present_shape());
  std::vector<int> ends_before = std::exchange(stored_ends, component_ends());
  if (!load_knot_file(line.word(2)) || !match_stored_shape()) {
    before.put_back();
    stored = std::move(stored_before);
    stored_ends = std::move(ends_before);
    return;
  }
  par.zvareset = 0;
  // Read after matching, which may have given the loaded knot another number of beads.
  const TitledShape target = present_shape();
  if (animated) return animate(stored.beads, target.beads, line.count() < 3 ? 10 : line.integer(3));
  // Part 0 is the shape before loading and 1 the one in the file; the twist report counts the
  // other way.
  stay_between(stored, target, part);
  report_deform_twist(1 - part);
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
    output_textf("deform %s %s %d %d %d\nncomp = %d, nbead = %d\n", word.c_str(), line.word(2).c_str(),
                 parse_value(line.word(2)).integer, parse_value(line.word(3)).integer, line.count(),
                 link.component_count, link.bead_count);
  if (match_abbrev(word, "store")) return store_shape();
  if (match_abbrev(word, "to") || match_abbrev(word, "by")) return deform_to_file(line, match_abbrev(word, "to"));
  const bool go = match_abbrev(word, "go"), back = match_abbrev(word, "rgo");
  if (!go && !back && !match_abbrev(word, "interp")) return report_messagef("!unknown option `%s'", word.c_str());
  const int steps = line.count() < 2 ? 10 : line.integer(2);
  const double part = line.real(3);
  // Comes before the matching, which may already resample the link.
  undo_checkpoint();
  if (!match_stored_shape()) return;
  // After a `go` from A to B, `stored` is A and `gone_to` is B. If `undo` brings the link back to
  // A, both ends of the next way would be A, so B is taken as the stored shape again.
  const TitledShape present = present_shape();
  // `undo` has taken that way back.
  if (present.beads == stored.beads && gone_to.beads.size() == stored.beads.size()) stored = gone_to;
  if (go) {
    animate(present.beads, stored.beads, steps);
    set_knot_title(stored.title);
    // The shape that was reached is remembered for that case, and the one that was left becomes
    // the stored shape.
    gone_to = std::exchange(stored, present);
  } else if (back) {
    // Runs from the stored shape to the link's own, so the link ends where it began and its title
    // and the stored shape stay.
    animate(stored.beads, present.beads, steps);
  } else {
    stay_between(stored, present, part);
    report_deform_twist(1 - part);
  }
}

}  // namespace

void register_deform_command() {
  register_command("deform", deform_command);
}

}  // namespace vortikal
