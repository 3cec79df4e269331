/*
 * Computes where a loop around the bead or cylinder under the mouse would lie, and adds it to the
 * link. `compute_loop_frame` derives plane, radius and centre from the strand's direction and the
 * settings; `add_loop` builds the component from the same frame.
 */
#include "panel/editing/edit_loop.h"

#include <cmath>

#include "construct/links/circles.h"
#include "core/kept.h"
#include "core/link.h"
#include "core/numbers.h"
#include "panel/editing/edit_settings.h"
#include "panel/editing/select_picking.h"

namespace vortikal {

namespace {

/// Away from the centre of curvature; zero where the strand is straight or ends.
Vector3 bead_outward_normal(int bead) {
  if (bead_is_open_end(bead)) return kOrigin;
  const Vector3 &at = link.position[bead], &prev = link.position[link.prev[bead]],
                &next = link.position[link.next[bead]];
  // For beads at (-1,0), (0,1) and (1,0), the inner product points along -z and the outer one
  // along +y, away from the bend.
  return vec_unit(vec_cross(next - prev, vec_cross(at - prev, next - at)));
}

}  // namespace

Vector3 LoopFrame::bead(int i) const {
  const double angle = 2 * kPi * i / beads;
  return centre + radius * (std::cos(angle) * u + std::sin(angle) * v);
}

LoopFrame compute_loop_frame(const HoverItem& item) {
  const int bead = item.index, next = link.next[bead], prev = link.prev[bead];
  Vector3 along, normal = bead_outward_normal(bead);
  if (item.kind == kCylinderItem) {
    along = link.position[next] - link.position[bead];
    normal = vec_unit(normal + bead_outward_normal(next));
  } else {
    const ComponentRecord& c = link.component[component_of_bead(bead)];
    // An open end stands in for its missing neighbour. A lone bead thus gives zero, for which the
    // z axis is taken below.
    along = link.position[!c.closed && bead == c.last ? bead : next] -
            link.position[!c.closed && bead == c.first ? bead : prev];
  }
  LoopFrame loop;
  vec_unit_perp(loop.u, loop.v, along == kOrigin ? kAxisZ : vec_unit(along));
  loop.beads = edit_settings.loop_beads;
  // Turns edge length into the radius of the corners: 6 beads with edge 1 give 1 / (2 sin 30°) =
  // 1.
  loop.radius = edit_settings.loop_edge / (2 * std::sin(kPi / loop.beads));
  const double unit = edit_settings.offset_mode == 2 ? loop.radius : 1;
  loop.centre = item.place() + edit_settings.offset * unit * normal;
  return loop;
}

void add_loop(const HoverItem& item) {
  const LoopFrame loop = compute_loop_frame(item);
  const Kept replaces(par.new_link, 0);
  construct_unknot(loop.beads, loop.u, loop.v, loop.centre, loop.radius);
}

}  // namespace vortikal
