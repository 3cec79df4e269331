/*
 * Prints angles, steps and places of the link, or moves its beads by a rule. The printing trials
 * only read the link, while the moving ones write positions through map_beads or directly, and a
 * direct write is followed by knot_moved. Trials that convert to or from window places first check
 * that there are graphics.
 */
#include "scenery/trials/geometry_trials.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "app/shell/windows.h"
#include "construct/shaping/bead_map.h"
#include "core/geometry.h"
#include "core/link.h"
#include "core/numbers.h"
#include "core/output.h"
#include "core/program.h"
#include "dynamics/measures/shape_measures.h"
#include "render/camera/camera.h"
#include "render/camera/rotate.h"
#include "scenery/trials/test_command.h"

namespace vortikal {

void segment_angle_table() {
  std::vector<Vector3> directions(link.bead_count);
  for (int i = 0; i < link.bead_count; ++i) directions[i] = vec_unit(link.position[link.next[i]] - link.position[i]);
  for (int i = 0; i < link.bead_count; ++i) {
    end_if_interrupted();
    // Each pair appears once, so 4 beads give 6 lines. The clamp is needed because rounding can
    // push the product of two parallel unit vectors just past 1, where acos gives NaN.
    for (int j = i + 1; j < link.bead_count; ++j)
      output_textf("%d %d %.15f\n", i, j,
                   std::acos(std::clamp(vec_dot(directions[i], directions[j]), -1.0, 1.0)) / kDegree);
  }
}

void centroid_steps() {
  for (int i = 0; i < link.component_count; ++i) {
    // The last component leads back to the first, so the steps add up to zero.
    const Vector3 d = component_centroid((i + 1) % link.component_count) - component_centroid(i);
    output_textf("%d %f %f %f\n", i, d.x, d.y, d.z);
  }
}

void print_midpoint(const CommandWords& line) {
  Vector3 p, q;
  if (!knot_point_at(p, line.real(1)) || !knot_point_at(q, line.real(2)))
    return report_message("!no such place in the link");
  vec_print_line(vec_midpoint(p, q));
}

void project_beads() {
  if (!trial_has_graphics()) return;
  for (int i = 0; i < link.bead_count; ++i) {
    vec_print_paren(view_project(link.position[i]));
    output_text("  ");
  }
  output_text("\n");
}

void unproject_beads() {
  if (!trial_has_graphics()) return;
  // Half the shorter side is the unit, so the square from -1 to 1 fits the window. At 800 by 600,
  // x = 1 goes to 700 and y = -1 to 0.
  const double w = windows[kViewWindow].width, h = windows[kViewWindow].height, half = std::min(w, h) / 2;
  map_beads([&](const Vector3& p) { return view_unproject({p.x * half + w / 2, p.y * half + h / 2, p.z}); });
}

void view_interpolate_test(const CommandWords& line) {
  const auto frame = [&](int n) {
    const Vector3 right = line.vector(n), up = line.vector(n + 3);
    return Frame{right, up, vec_cross(right, up)};
  };
  // Words 1 to 6 and 7 to 12 hold the two views. 1 and 4 in words 13 and 14 mean a quarter of the
  // way; a 0 in word 14 makes word 13 the fraction itself.
  const double t = line.real(14) != 0 ? line.real(13) / line.real(14) : line.real(13);
  const Frame between = frame_interpolate(frame(1), frame(7), t);
  set_view_axes(between.u, between.v);
  if (par.verbose >= 2) output_textf("Interpolating orientation matrix by %f\n", t);
}

void pitch_test(double degrees) {
  execute_command("keep 0");
  if (link.component_count != 1) return report_message("!can't do it");
  const int n = link.bead_count;
  execute_command("dupl");
  if (link.bead_count != 2 * n) return;
  // The copy's beads follow the n originals in the same order. At 45 degrees, a bead 0.5 away from
  // its next one gets a copy 0.5 lower.
  for (int i = 0; i < n; ++i)
    link.position[n + i].z =
        link.position[i].z - std::tan(degrees * kDegree) * vec_dist(link.position[i], link.position[link.next[i]]);
  knot_moved();
  execute_command("shift -1 1");
}

void raw_coordinate(int coordinate, double value) {
  static int count = 0;
  if (coordinate < 0 || coordinate > 2) return;
  const int bead = count % 22;
  // Only coordinate 2 moves on to the next bead, so values must come in the order 0, 1, 2. The
  // count advances before the bead is checked, so a link with fewer than 22 beads drops values but
  // stays in step.
  if (coordinate == 2) ++count;
  if (!valid_bead(bead)) return;
  undo_checkpoint();
  // 0 becomes -10, 0.75 becomes 5 and 1 becomes 10.
  link.position[bead][coordinate] = (value - 0.5) * 20;
  knot_moved();
}

void scatter_beads() {
  map_beads([](const Vector3&) { return Vector3{random_gaussian(), random_gaussian(), random_gaussian()}; });
}

void sphere_chain_test() {
  undo_checkpoint();
  for (int i = 4; i < link.bead_count; ++i) {
    // The beads change in place, so from index 5 on the four points include centres just computed.
    // A bead stays where it is if its four points give no sphere or no finite radius.
    const Vector3* p = &link.position[i - 4];
    double radius;
    Vector3 centre;
    if (sphere_through_points(centre, radius, {p[0], p[1], p[2], p[3]}) && std::isfinite(radius))
      link.position[i] = centre;
  }
  knot_moved();
}

}  // namespace vortikal
