/*
 * Turns beads into a new frame, which changes the link itself and not the camera.
 * `project_command` gets a frame from a letter, a direction, two beads or a search, and
 * `turn_components` passes the beads of the chosen components to `turn_beads`, where the
 * coordinates are changed. Input is checked before that call, so a refused command leaves the link
 * and the undo history alone.
 */
#include "render/view/projection.h"

#include <algorithm>
#include <cstdlib>
#include <limits>
#include <optional>

#include "command/arguments.h"
#include "command/command.h"
#include "core/geometry.h"
#include "core/link.h"
#include "core/numbers.h"
#include "core/output.h"
#include "core/program.h"
#include "core/strings.h"
#include "dynamics/measures/crossings.h"
#include "render/camera/rotate.h"

namespace vortikal {

namespace {

/// Their coordinates become those in the frame.
void turn_beads(int first, int last, const Frame& axes) {
  // The checkpoint has to come before the first bead moves. The hooks get the same axes and bead
  // range, for what must turn along with the beads, and `knot_moved` comes when all is in place.
  undo_checkpoint();
  for (int b = first; b <= last; ++b) link.position[b] = frame_to_local(link.position[b], axes.u, axes.v, axes.w);
  beads_turned_hooks.run(axes, first, last);
  knot_moved();
}

/// The old direction `axes.w` becomes z. All components have beads one behind the other.
void turn_components(const ComponentRange& range, const Frame& axes) {
  if (par.verbose) {
    const auto& [u, v, w] = axes;
    output_textf("projecting components #%d to #%d in direction (%f, %f, %f)\n", range.first, range.last, w.x, w.y,
                 w.z);
    output_textf("axes: (%.3f, %.3f, %.3f), (%.3f, %.3f, %.3f), (%.3f, %.3f, %.3f)\n", u.x, u.y, u.z, v.x, v.y, v.z,
                 w.x, w.y, w.z);
  }
  turn_beads(link.component[range.first].first, link.component[range.last].last, axes);
}

Frame frame_about(const Vector3& direction) {
  Frame frame;
  frame.w = direction;
  vec_unit_perp(frame.u, frame.v, direction);
  return frame;
}

/// The line through two beads; -1 stands for any bead. Nothing after a message.
std::optional<Vector3> direction_of_beads(const CommandWords& line) {
  int beads[] = {line.integer(2), line.integer(3)};
  const auto wrong = [](int bead) { return bead < -1 || bead >= link.bead_count; };
  // At least 2 beads are required, or the draw below for a second bead would not end.
  if (line.count() != 3 || link.bead_count < 2 || wrong(beads[0]) || wrong(beads[1])) {
    report_message("!invalid or missing parameters");
    return {};
  }
  constexpr const char* kNames[] = {"first", "second"};
  for (int i = 0; i < 2; ++i) {
    if (beads[i] != -1) continue;
    // Draws again until it differs from the other bead. If both are -1, the first draw is compared
    // with -1 and passes, and the second avoids the first.
    do beads[i] = random_int_range(0, link.bead_count);
    while (beads[i] == beads[1 - i]);
    if (par.verbose) output_textf("selecting bead #%d as %s bead\n", beads[i], kNames[i]);
  }
  const Vector3 direction = vec_unit(link.position[beads[0]] - link.position[beads[1]]);
  if (beads[0] != beads[1] && direction != kOrigin) return direction;
  report_message("!must be different beads");
  return {};
}

/// The components that the words from `at` on choose.
std::optional<ComponentRange> chosen_range(const CommandWords& line, int at) {
  // At most two words may follow: in `project x 0 2` they stand at 2 and 3. Without them all
  // components are meant, and a range given backwards is put in order, which `turn_components`
  // relies on.
  if (line.count() > at + 1) return {};
  const auto range = line.count() < at ? all_components() : read_component_range(line, at, line.count());
  if (!range || !range->in_link()) return {};
  return range->ordered();
}

/// Looks for the direction with the fewest crossings (sign 1) or the most (sign -1).
void project_extreme(int tries, int sign) {
  tries = std::max(tries, 10);
  if (par.verbose) output_textf("projecting in %d random directions\n", tries);
  if (link.component_count == 0) return;
  int best = std::numeric_limits<int>::max();
  Vector3 direction = kAxisZ;
  for (int i = 0; i < tries; ++i) {
    // An interruption ends the search here, before a bead has moved.
    end_if_interrupted();
    const Vector3 candidate = vec_random_unit();
    // The sign turns the search for the most into one for the fewest: counts 3, 7 and 5 become -3,
    // -7 and -5, and -7 wins. Of equal counts the first stays.
    const int crossings = count_crossings(candidate) * sign;
    if (crossings >= best) continue;
    best = crossings;
    direction = candidate;
  }
  if (par.verbose)
    output_textf("found %s of %s\n", sign > 0 ? "min" : "max", count_noun(std::abs(best), "xing").c_str());
  turn_components(all_components(), frame_about(direction));
}

/// The beads keep their coordinates, but in a frame of which u and v are given.
void project_triad(const CommandWords& line) {
  constexpr Vector3 kTriads[][2] = {{{1, 0, 0}, {0, 1, 0}}, {{1, 0, 0}, {0, 0, -1}}, {{1, 0, 0}, {0, -1, 0}},
                                    {{1, 0, 0}, {0, 0, 1}}, {{0, 1, 0}, {0, 0, 1}},  {{0, -1, 0}, {0, 0, 1}}};
  const int index = line.integer(2);
  const bool listed = line.count() == 2 && index >= 0 && index < 6;
  if (!listed && line.count() != 7) return output_text("*** bad usage\n");
  Vector3 u = listed ? kTriads[index][0] : line.vector(2), v = listed ? kTriads[index][1] : line.vector(5);
  if (vec_is_zero(u) || vec_is_zero(v)) return report_message("!one of the vectors is a zero vector");
  u = vec_unit(u), v = vec_unit(v);
  if (vec_parallel(u, v)) return report_message("!vectors u and v are parallel");
  // w is perpendicular to both; v is then made anew from w and u, so u keeps its direction and a
  // slanting v gives way.
  const Vector3 w = vec_unit(vec_cross(u, v));
  v = vec_unit(vec_cross(w, u));
  // The vectors are handed over as columns of the frame, so (x, y, z) becomes x u + y v + z w.
  // With index 1, where v is (0, 0, -1), w is (0, 1, 0), and a bead at (0, 0, 1) ends at (0, 1,
  // 0).
  turn_beads(0, link.bead_count - 1, {{u.x, v.x, w.x}, {u.y, v.y, w.y}, {u.z, v.z, w.z}});
}

void project_command(const CommandWords& line) {
  const std::string& word = line.word(1);
  if (word == "triad") return project_triad(line);
  if (match_abbrev(word, "minxings")) return project_extreme(line.integer(2), 1);
  if (match_abbrev(word, "maxxings")) return project_extreme(line.integer(2), -1);
  const char letter = word.empty() ? '\0' : word[0];
  const auto usage = [] { report_message("!usage: project X Y Z   project x   project y   project r"); };
  Frame frame;
  // Counts the words that gave the direction; components are read from the one after.
  int used = 1;
  if (letter == 'b') {
    const auto direction = direction_of_beads(line);
    if (!direction) return;
    frame = frame_about(*direction);
    used = 3;
  } else if (letter == 'r') {
    frame = frame_about(vec_random_unit());
    frame_rotate_w(frame, random_real_range(0, 2 * kPi));
  } else if (const auto axis = read_axis(letter); axis && letter != 'z') {
    frame = frame_about(axis->direction);
  } else {
    // The letter z ends up here too and, not being a number, gets the usage: that direction is the
    // z axis already.
    const Vector3 direction = line.numeric(1, 3) ? vec_unit(line.vector(1)) : kOrigin;
    if (direction == kOrigin) return usage();
    frame = frame_about(direction);
    used = 3;
  }
  const auto range = chosen_range(line, used + 1);
  range ? turn_components(*range, frame) : usage();
}

}  // namespace

void register_projection() {
  register_command("project,proj", project_command);
}

}  // namespace vortikal
