/*
 * Builds open components from random or computed points and appends them to the link. The arcs and
 * the depth curve replace the whole link, whereas the fan and cone trials add one segment per
 * call, so a picture grows by repeated calls. The fan keeps its base and axis between calls, so
 * that later segments start at the same point.
 */
#include "scenery/trials/scene_builders.h"

#include <vector>

#include "app/shell/windows.h"
#include "command/command.h"
#include "core/link.h"
#include "core/numbers.h"
#include "core/output.h"
#include "core/program.h"
#include "dynamics/relax/integrators.h"
#include "models/dna/dna_loops.h"
#include "render/camera/camera.h"
#include "scenery/trials/test_command.h"

namespace vortikal {

namespace {

struct {
  Vector3 base, axis;  ///< the base is measured from the centre of the utility sphere
} fan;

void add_segment_component(const Vector3& from, const Vector3& to) {
  append_component({from + utility_sphere.centre, to + utility_sphere.centre}, false);
}

Vector3 random_point() {
  Vector3 p;
  for (int axis : {0, 1, 2}) p[axis] = random_real_range(-2, 2);
  return p;
}

}  // namespace

void bezier_test_scene(double length, double factor, double growth) {
  if (length <= 0 || factor <= 0 || growth < 1.001)
    return report_message("!the length and its factor must be positive, the growth at least 1.001");
  const ManyChanges changes;
  delete_all_components();
  const Vector3 start = random_point(), end = random_point();
  const ExitPoint from{start, vec_random_unit()}, to{end, vec_random_unit()};
  // Length 10 with factor 2 runs from 5 to just under 20; a factor of 1 or less gives no arcs. The
  // least growth keeps the number of rounds finite.
  for (double l = length / factor; l < length * factor && !user_interrupt_requested(); l *= growth) {
    // No arc can be shorter than the straight line between its ends.
    if (l < vec_dist(start, end)) continue;
    std::vector<Vector3> arc = dna_bezier_arc(from, to, 66, l);
    for (Vector3& p : arc) p = dna_place(p);
    if (!arc.empty() && !append_component(arc, false)) break;
  }
  spread_component_hues();
}

void fan_segment(double degrees) {
  // An empty link starts a new fan. The zero axis covers the first call on a link that already has
  // components, when no fan has been chosen yet.
  if (link.component_count == 0 || fan.axis == kOrigin) {
    fan.base = utility_sphere.radius * vec_random_unit();
    fan.axis = vec_random_unit();
    return add_segment_component(fan.base + fan.axis, fan.base);
  }
  // Measured from base x axis, the normal of the plane of the first segment.
  const double angle = random_real_range(-degrees, degrees) / 2 * kDegree;
  // `degrees` is the whole opening: 60 allows angles from -30 to 30.
  add_segment_component(fan.base + vec_perp_at_angle(fan.axis, fan.base, kPi / 2 - angle), fan.base);
}

void cone_segment(double degrees) {
  const Vector3 top{0, 0, utility_sphere.radius};
  add_segment_component(top + vec_random_cone(degrees * kDegree), top);
}

void depth_ramp() {
  if (!trial_has_graphics()) return;
  refresh_view_matrices();
  std::vector<Vector3> curve;
  for (int k = 0; k <= 200; ++k) {
    // The depth k / 200 becomes x from -10 to 10, so k = 100 plots depth 0.5 at x = 0. Only the
    // height of the point in space is kept.
    const Vector3 p = view_unproject({windows[kViewWindow].width / 2.0, windows[kViewWindow].height / 2.0, k / 200.0});
    curve.push_back({(k - 100) / 10.0, p.y, 0});
  }
  delete_all_components();
  append_component(curve, false);
  execute_command("fitto npy 10.0");
}

}  // namespace vortikal
