#include "render/view/link_zoom.h"

#include <any>
#include <cmath>
#include <utility>

#include "command/reset.h"
#include "core/belongings.h"
#include "core/numbers.h"
#include "core/parameters.h"
#include "dynamics/measures/shape_measures.h"
#include "knotio/objects/snapshots.h"
#include "render/camera/camera.h"

namespace vortikal {

namespace {

struct LinkZoom {
  double before = 0, fitted = 0;
} zoom;
double* links_zoom = &par.vscale;

void give_zoom_back() {
  if (link_is_set_aside) return;
  if (*links_zoom == zoom.fitted) *links_zoom = zoom.before;  // else the user has chosen another
  zoom = {};
}
/// With a link that comes back.
void zoom_out_again(const std::any& copy, int) {
  const LinkZoom old = std::any_cast<LinkZoom>(copy);
  if (*links_zoom != old.before) return;
  zoom = old;
  *links_zoom = zoom.fitted;
}

bool zoomed_out = false;  ///< when a reset began

/// A reset brings the usual zoom back, which shows only the middle of such a link.
void zoom_out_after_reset() {
  if (!std::exchange(zoomed_out, false) || *links_zoom <= zoom.fitted) return;
  zoom.before = *links_zoom;
  *links_zoom = zoom.fitted;
}

}  // namespace

void zoom_out_to_link(double seen) {
  const double farthest = knot_distance_range_from_origin().largest;
  if (*links_zoom * farthest <= seen) return;
  if (*links_zoom != zoom.fitted) zoom.before = *links_zoom;
  *links_zoom = zoom.fitted = seen / farthest;
}
void zoom_out_to_link() {
  zoom_out_to_link(par.v_dist * std::sin(view.recorded_fov / 2 * kDegree));
}

double zoom_without_link() {
  return *links_zoom == zoom.fitted ? zoom.before : *links_zoom;
}

void keep_links_zoom_in(double* place) {
  links_zoom = place ? place : &par.vscale;
}

void register_link_zoom() {
  register_belonging({.forget = give_zoom_back,
                      .copy =
                          [] {  // a link that is made while the user's is set aside has no zoom of its own
                            const bool zoomed = !link_is_set_aside && *links_zoom == zoom.fitted;
                            return zoomed ? std::any(zoom) : std::any();
                          },
                      .add = zoom_out_again});
  add_reset_hook(ResetStep::Borrowers, [] { zoomed_out = reset_is_users() && *links_zoom == zoom.fitted; });
  add_reset_hook(ResetStep::Camera, zoom_out_after_reset);
}

}  // namespace vortikal
