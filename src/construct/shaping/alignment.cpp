/*
 * Turns the whole link so that a chosen part of it, or its principal axes, falls on the coordinate
 * axes. align_command picks a handler from kOptions; the handler builds a frame or an angle, and
 * map_beads or rotate_link moves the beads. Where map_beads is used directly, beads_turned_hooks
 * then receive the same rotation as a frame, so that data kept per bead can follow. The frame of
 * the last principal axes outlives a command, which lets `tosaved` turn another link by it.
 */
#include "construct/shaping/alignment.h"

#include <cmath>
#include <optional>
#include <string>

#include "command/command.h"
#include "command/options.h"
#include "construct/shaping/bead_map.h"
#include "construct/shaping/transform.h"
#include "core/geometry.h"
#include "core/numbers.h"
#include "core/output.h"
#include "core/program.h"
#include "dynamics/measures/crossings.h"
#include "dynamics/measures/principal_axes.h"
#include "render/camera/camera.h"
#include "render/camera/rotate.h"

namespace vortikal {

namespace {

/// The principal axes of the link that was looked at last. Seen along w, the link is broadest.
Frame principal;
// Set by `save` and never cleared here; until then `tosaved` is refused.
bool axes_saved = false;

/// The beads' coordinates become those in the frame.
void turn_into(const Frame& frame) {
  // The hooks get the frame whose axes the old coordinates were measured along, for the full range
  // of beads.
  map_beads([&](const Vector3& p) { return frame_to_local(p, frame.u, frame.v, frame.w); });
  beads_turned_hooks.run(frame, 0, link.bead_count - 1);
}

void align_link_axes(const std::string& word) {
  // Answered before any axes are computed, because the computation below overwrites principal.
  if (word == "tosaved") return axes_saved ? turn_into(principal) : report_message("no axes saved");
  const PrincipalAxes axes = align_knot_principal_axes();
  // The second axis is w x u, which makes the frame right-handed, so that turning into it can't
  // mirror the link.
  principal = {axes.middle, vec_cross(axes.largest, axes.middle), axes.largest};
  const Matrix4 rotation = mat4_from_axes(principal.u, principal.v);
  if (word == "ratio") {
    output_textf("ratio of maximum to minimum moment is %.7g\n", axes.ratio);
  } else if (word == "save") {
    output_text("saved the axes, to align another knot to\nthese axes, enter `align tosaved'\n");
    axes_saved = true;
  } else if (word == "view") {
    if (!program.graphics) return;
    if (par.verbose >= 2) output_text("rotating the view only\n");
    view.rotation_matrix = rotation;
  } else if (word == "keep" || word == "wkeep") {
    turn_into(principal);
    if (word == "wkeep") output_text("incorrect implementation\n");
    // The link has just been turned by this rotation, so the view takes on its inverse, for a
    // rotation the transpose, and the picture on the screen stays as it was.
    if (program.graphics) view.rotation_matrix = view.rotation_matrix * mat4_transpose(rotation);
  } else if (word.empty() || word == "legacy") {
    turn_into(principal);
  }
}

void centre_and_align(const CommandWords& line) {
  if (centre_link_how("mass")) align_link_axes(line.word(2));
}

void align_triangle(const CommandWords& line) {
  const int a = line.integer(2), b = line.integer(3), c = line.integer(4);
  // Three different beads are needed, as two equal ones span no plane.
  if (line.count() < 4 || !valid_bead(a) || !valid_bead(b) || !valid_bead(c) || a == b || b == c || c == a)
    return report_message("!bad values for parameters");
  const Vector3 &p = link.position[a], &q = link.position[b], &r = link.position[c];
  const Vector3 normal = triangle_normal(p, q, r);
  if (vec_is_zero(normal)) return report_message("!these beads lie on a line");
  undo_checkpoint();
  // Puts the centroid of the triangle at the origin. p refers to the bead's place in the link and
  // not to a copy, so the next line sees it already moved and gets the direction from the centroid
  // to the first bead. The normal doesn't change under a translation and can be taken before.
  translate_link((p + q + r) / -3);
  const Vector3 along = vec_unit(p);
  // Afterwards the triangle lies in the xy plane with its first bead on the positive x axis.
  turn_into({along, vec_cross(normal, along), normal});
}

// Turns the link so that the cylinder starting at the bead points along a given direction, or
// along the w axis of a default Frame if none is given. With about_bead the bead stays where it
// is, otherwise the origin does.
void align_stick(const CommandWords& line, bool about_bead) {
  const int bead = line.integer(2);
  if (!line.numeric(2) || !valid_bead(bead)) return report_message("!Bad value for cylinder number.");
  const Vector3 start = link.position[bead], direction = vec_unit(link.position[link.next[bead]] - start);
  if (vec_is_zero(direction)) return report_message("!Bad value for cylinder number.");
  Frame from, to;
  // The last argument is assigned within the call; u and v are then filled in to complete the
  // frame round it.
  vec_unit_perp(from.u, from.v, from.w = direction);
  if (line.count() > 2) vec_unit_perp(to.u, to.v, to.w = vec_unit(line.vector(3)));
  if (vec_is_zero(to.w)) return report_message("!value should be non-zero");
  const Vector3 centre = about_bead ? start : kOrigin;
  map_beads([&](const Vector3& p) {
    // Coordinates are read off in the first frame and laid out again in the second, which carries
    // from.w to to.w.
    const Vector3 local = frame_to_local(p - centre, from.u, from.v, from.w);
    return centre + frame_to_world(local, to.u, to.v, to.w);
  });
  // Both steps as one frame: the new coordinate i of a bead, seen from the centre, is its old
  // offset times axis(i). So the hooks can treat this turn like the one in turn_into.
  const auto axis = [&](int i) { return frame_to_world({to.u[i], to.v[i], to.w[i]}, from.u, from.v, from.w); };
  beads_turned_hooks.run({axis(0), axis(1), axis(2)}, 0, link.bead_count - 1);
}

void turn_to_y_axis(const Vector3& point) {
  // Brings the point over the positive y axis: one at (1, 0) has angle 0 and turns by 90 degrees,
  // one at (-1, 0) has 180 and turns by -90.
  rotate_link('z', 90 - std::atan2(point.y, point.x) / kDegree);
}
void align_bead(const CommandWords& line) {
  const int bead = line.integer(2);
  if (!valid_bead(bead)) return report_messagef("!bad value (%d) for bead number (align xing)", bead);
  turn_to_y_axis(link.position[bead]);
}
void align_crossing(const CommandWords& line) {
  if (const std::optional<Vector3> place = find_xing_position(line.integer(2))) turn_to_y_axis(*place);
}

// The `nc` words turn the link without first moving its centre of mass; `axes` and `axis` centre
// it first and go on only if that succeeds.
const OptionWord<> kOptions[] = {{"triangle", align_triangle},
                                 {"axes", centre_and_align},
                                 {"axis", centre_and_align},
                                 {"ncaxes", [](const CommandWords& line) { align_link_axes(line.word(2)); }},
                                 {"ncaxis", [](const CommandWords& line) { align_link_axes(line.word(2)); }},
                                 {"stick", [](const CommandWords& line) { align_stick(line, true); }},
                                 {"cyl", [](const CommandWords& line) { align_stick(line, false); }},
                                 {"crossing", align_crossing},
                                 {"xing", align_crossing},
                                 {"bead", align_bead}};

void align_command(const CommandWords& line) {
  if (link.bead_count < 3) return print_verbose("nothing to align\n");
  // These two may stand directly after `align`, and then the link isn't centred.
  if (line.word(1) == "save" || line.word(1) == "tosaved") return align_link_axes(line.word(1));
  if (run_option(kOptions, line)) return;
  report_messagef("!unknown option `%s' (choose from: triangle axes ncaxes save tosaved stick xing bead cyl)",
                  line.word(1).c_str());
}

}  // namespace

void register_alignment_command() {
  register_command("align", align_command);
}

}  // namespace vortikal
