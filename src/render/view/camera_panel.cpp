/*
 * Builds the camera part of the surface page and carries out what is changed there. A slider
 * writes into `par.fov` or `par.v_dist` first and then calls its handler, which refuses bad
 * numbers, moves the other value when the two are coupled, and applies both. The values applied
 * last stay in `view.recorded_fov` and `view.recorded_distance`, so a handler still knows the old
 * pair after the new number has been written.
 */
#include "render/view/camera_panel.h"

#include <algorithm>
#include <array>
#include <utility>

#include "command/command.h"
#include "core/output.h"
#include "core/parameters.h"
#include "panel/toolkit/page_builder.h"
#include "panel/toolkit/panel_window.h"
#include "render/camera/camera.h"

namespace vortikal {

namespace {

constexpr double kSmallestFov = 5, kLargestFov = 75, kNearest = 7, kFarthest = 102.2;

enum Coupling { kUncoupled = 1, kCoupled = 2 };
int coupling = kCoupled;
std::array<PanelObject*, 3> of_perspective{};

// Ends with recording both values, since the next change is measured against them; otherwise
// coupling would start from an outdated pair.
void apply_camera_settings() {
  see_link_from(par.v_dist);
  set_perspective();
  set_lookat();
  view.recorded_fov = par.fov;
  view.recorded_distance = par.v_dist;
}

/// For numbers that were typed; the sliders end before.
bool refuse_below_zero(double& value, double before, const char* name) {
  if (value > 0) return false;
  value = before;
  report_messagef("!the %s must be above 0", name);
  return true;
}

// A narrower picture from farther away shows the link in the same size.

void camera_fov_changed() {
  if (refuse_below_zero(par.fov, view.recorded_fov, "field of view")) return;
  if (coupling == kCoupled) {
    // The product of angle and distance stays: 40 degrees at 20 become 20 degrees at 40. Where the
    // limit cuts in, as 5 degrees would need 160 and get 102.2, the size changes after all.
    par.v_dist = std::clamp(view.recorded_distance * view.recorded_fov / par.fov, kNearest, kFarthest);
    update_control_panel();
  }
  apply_camera_settings();
}
void camera_distance_changed() {
  if (refuse_below_zero(par.v_dist, view.recorded_distance, "distance")) return;
  if (coupling == kCoupled) {
    par.fov = std::clamp(view.recorded_fov * view.recorded_distance / par.v_dist, kSmallestFov, kLargestFov);
    update_control_panel();
  }
  apply_camera_settings();
}

/// The command sets the mode, unless it is refused.
void camera_projection_choice(int old, int* mask) {
  // The old choice goes back into the mask before the command runs, so a refused command leaves
  // the button as it was.
  const int wanted = std::exchange(*mask, old);
  run_command({wanted == kPerspective ? "perspective" : "orthographic"});
  update_control_panel();
}

void build_camera_panel() {
  const PageBuilder page{panel_mask(kSurfPanel)};
  page.label("Camera settings", 4, 58.88);
  of_perspective = {
      page.slider(kExponential, par.fov, " FOV", camera_fov_changed, 4, 46.88, 152, kSmallestFov, kLargestFov),
      page.slider(kExponential, par.v_dist, " Distance", camera_distance_changed, 4, 34.88, 152, kNearest, kFarthest),
      page.choice(coupling, " Uncoupled| Coupled  ", nullptr, 59, 13.78, 20)};
  page.choice(view.projection_mode, " Orthographic| Perspective", camera_projection_choice, 109, 13.78, 20);
}

void ghost_camera_panel() {
  for (PanelObject* object : of_perspective)
    object->enabled = view.projection_mode == kPerspective && !stereo_has_projection();
}

}  // namespace

void register_camera_panel() {
  register_panel_page({.panel = kSurfPanel, .build = build_camera_panel, .refresh = ghost_camera_panel});
}

}  // namespace vortikal
