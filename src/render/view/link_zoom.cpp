#include "render/view/link_zoom.h"

#include <any>

#include "core/belongings.h"
#include "core/parameters.h"
#include "dynamics/measures/shape_measures.h"
#include "knotio/objects/snapshots.h"

namespace vortikal {

namespace {

struct LinkZoom {
  double before = 0, fitted = 0;
} zoom;

void give_zoom_back() {
  if (link_is_set_aside()) return;
  if (par.vscale == zoom.fitted) par.vscale = zoom.before;  // else the user has chosen another
  zoom = {};
}
/// With a link that comes back.
void zoom_out_again(const std::any& copy, int) {
  const LinkZoom old = std::any_cast<LinkZoom>(copy);
  if (par.vscale != old.before) return;
  zoom = old;
  par.vscale = zoom.fitted;
}

}  // namespace

void zoom_out_to_link(double seen) {
  const double farthest = knot_distance_range_from_origin().largest;
  if (par.vscale * farthest <= seen) return;
  if (par.vscale != zoom.fitted) zoom.before = par.vscale;
  par.vscale = zoom.fitted = seen / farthest;
}

double zoom_without_link() {
  return par.vscale == zoom.fitted ? zoom.before : par.vscale;
}

void register_link_zoom() {
  register_belonging({.forget = give_zoom_back,
                      .copy = [] { return par.vscale == zoom.fitted ? std::any(zoom) : std::any(); },
                      .add = zoom_out_again});
}

}  // namespace vortikal
