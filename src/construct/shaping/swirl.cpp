/*
 * Deforms the whole link by maps from each point to a new place, which are handed to `bend_space`.
 * The three commands twist it about an axis, widen it along an axis or lengthen a slab of it. Each
 * reads its arguments, derives the coefficients of its map, where needed from the bounding box,
 * and leaves before any bead moves if they would not make sense. The only state kept between calls
 * is the last swirl axis, which the letter a uses again.
 */
#include "construct/shaping/swirl.h"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <optional>
#include <string>

#include "command/arguments.h"
#include "command/command.h"
#include "construct/shaping/bead_map.h"
#include "construct/shaping/strands.h"
#include "construct/shaping/transform.h"
#include "core/numbers.h"
#include "core/output.h"
#include "core/strings.h"
#include "dynamics/measures/shape_measures.h"

namespace vortikal {

namespace {

Vector3 last_axis = kAxisY;

/// 0 to 2 for the letters x, y, z and the numbers 0, 1, 2; -1 for anything else.
int axis_number(const CommandWords& line, int argument) {
  if (line.numeric(argument))
    return line.integer(argument) >= 0 && line.integer(argument) < 3 ? line.integer(argument) : -1;
  const auto axis = read_axis(line.word(argument)[0]);
  return axis ? axis->index : -1;
}

/// Turns every bead about an axis through the origin by this many degrees for each unit of its height. The axis is x, y
/// or z, r a random one, a the last one.
void swirl_about_axis(char letter, double degrees) {
  Vector3 axis = last_axis;
  if (letter == 'r')
    axis = vec_random_unit();
  else if (const auto named = read_axis(letter))
    axis = named->direction;
  else if (letter != 'a')
    return report_messagef("!unknown axis `%c'", letter);
  last_axis = axis;
  if (par.Debug)
    output_textf("swirling about the %c-axis (%.1f, %.1f, %.1f) by angle of %f degrees\n", letter, axis.x, axis.y,
                 axis.z, degrees);
  // u, w and the axis are perpendicular unit vectors, so a point splits into three parts and its
  // height stays unchanged. As w cross u is minus the axis, a positive angle turns clockwise for
  // someone towards whom the axis points.
  const Vector3 u = vec_unit(vec_perp(axis)), w = vec_cross(axis, u);
  bend_space([&](const Vector3& p) {
    const double x = vec_dot(p, w), y = vec_dot(p, u), height = vec_dot(p, axis);
    const double angle = degrees * kDegree * height, c = std::cos(angle), s = std::sin(angle);
    return (c * x - s * y) * w + (s * x + c * y) * u + height * axis;
  });
}

void swirl_command(const CommandWords& line) {
  const std::string& word = line.word(1);
  if (line.count() > 2) return;
  if (line.count() < 2 && line.kind(1) != kWord) {
    swirl_about_axis('y', line.count() ? line.real(1) : 1);
  } else if (match_abbrev(word, "ends")) {
    const double angle = line.count() == 2 ? line.real(2) : 45;
    if (link.component_count == 0) return report_message("!nothing to swirl");
    const Box box = knot_bbox();
    // The twist is zero at y = 0, so the end farther from there gets the full angle. With y from
    // -2 to 3 and 45 degrees, that is 15 per unit: the top turns by 45, the bottom by -30.
    const double extent = std::max(box.high.y, -box.low.y);
    if (negligible(extent, vec_dist(box.low, box.high)))
      return report_message("!extent is y-direction is zero, can't swirl");
    swirl_about_axis('y', angle / extent);
  } else {
    const int number = line.numeric(1) ? axis_number(line, 1) : -1;
    swirl_about_axis(number >= 0 ? "xyz"[number] : word[0], line.count() == 2 ? line.real(2) : 1);
  }
}

void skew_command(const CommandWords& line) {
  if (link.component_count == 0) return;
  const std::string& word = line.word(1);
  const auto named = word.size() == 1 ? read_axis(word[0]) : std::nullopt;
  const int axis = named ? named->index : 2;
  if (line.count() == 2 && !named) return report_message("!bad value for parameter");
  const double factor = line.count() == 2 ? line.real(2) : line.count() == 1 && !named ? line.real(1) : 2;
  if (par.Debug) std::printf("skewing by %f in %d direction\n", factor, axis);
  const Box box = knot_bbox();
  const double low = box.low[axis], range = box.high[axis] - low;
  if (range == 0) return report_message("!range is zero, ignoring");
  // The multiplier goes from 1 at the low plane to `factor` at the high one. At zero or less, some
  // plane between them shrinks into the axis.
  bend_space([&](const Vector3& p) {
    Vector3 moved = p * (1 + (p[axis] - low) * (factor - 1) / range);
    moved[axis] = p[axis];
    return moved;
  });
  if (factor <= 0) report_passed_strands();  // in the axis
}

void stretch_command(const CommandWords& line) {
  const int axis = axis_number(line, 1);
  if (line.count() < 4 || axis < 0) return report_message("!Usage: stretch [x|y|z] v1 v2 factor");
  const double sign = line.real(2) <= line.real(3) ? 1 : -1;  // the first plane stays where it is
  const double low = sign * line.real(2), high = sign * line.real(3), factor = line.real(4);
  // With planes 1 and 3 and factor 2, a coordinate of 2 becomes 3, and 5 becomes 7, as all beyond
  // the second plane shifts alike. For planes in falling order `sign` mirrors the axis, so that
  // the part below the first plane moves down.
  bend_space([&](Vector3 p) {
    const double t = sign * p[axis];
    if (t >= low) p[axis] += sign * (std::min(t, high) - low) * (factor - 1);
    return p;
  });
}

}  // namespace

void register_swirl_commands() {
  register_command("swirl", swirl_command);
  register_command("skew", skew_command, kHarmless);
  register_command("stretch", stretch_command, kHarmless);
}

}  // namespace vortikal
