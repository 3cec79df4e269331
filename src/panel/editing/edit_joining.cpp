/*
 * Finds the open end on screen that lies nearest to an end of the strand under the mouse, and
 * joins the two on request. The search leaves its result in `join_candidate`; the join searches
 * afresh, consumes that result and takes the join back if it has made the link unsafe.
 */
#include "panel/editing/edit_joining.h"

#include <utility>

#include "construct/shaping/joining.h"
#include "core/link.h"
#include "core/output.h"
#include "panel/editing/edit_mode.h"
#include "panel/editing/edit_settings.h"
#include "panel/editing/select_picking.h"
#include "render/camera/camera.h"

namespace vortikal {

JoinCandidate join_candidate;

void find_join_candidate() {
  join_candidate = {};
  if (!edit_settings.join_open_ends || !hover_item.is_strand()) return;
  const ComponentRecord& held = link.component[hover_item.component()];
  if (held.closed) return;
  const Vector3 first = view_project(link.position[held.first]), last = view_project(link.position[held.last]);
  // Shrinks with each hit, so the nearest pair wins: after one at 30, only a distance below 30
  // counts. Exactly 48 is already too far.
  double best = 48;  // pixels
  auto look_at = [&](int end) {
    if (!bead_is_seen(end)) return;
    const Vector3 at = view_project(link.position[end]);
    for (const auto& [own, place] : {std::pair{held.first, first}, {held.last, last}}) {
      // The two ends of one cylinder can't be joined.
      const bool itself = end >= held.first && end <= held.last && held.beads() < 3;
      if (end == own || itself || !bead_is_seen(own)) continue;
      if (const double d = vec_dist(at, place); d < best) best = d, join_candidate = {end, own};
    }
  };
  for (int k = 0; k < link.component_count; ++k) {
    const ComponentRecord& c = link.component[k];
    // The held component isn't skipped, since its own two ends may close it into a ring.
    if (c.closed || c.hidden()) continue;
    look_at(c.first);
    if (c.last != c.first) look_at(c.last);
  }
}

void join_candidate_ends() {
  find_join_candidate();  // the link may have moved since the mouse did
  const JoinCandidate ends = std::exchange(join_candidate, {});
  if (!ends) return;
  undo_pending = true;  // a step of its own: `undo` parts the ends and leaves them where they are
  if (!join_beads(ends.a, ends.b)) return;
  // This is true only if a copy was kept at the press, so `restore_link_before_edit` has one to
  // put back.
  if (edit_made_link_unsafe()) {
    restore_link_before_edit();
    return report_message("Not allowing join because it would lead to unsafe position.");
  }
  output_text("\n\n *** Joining ends, click `undo' button if you didn't want that.\n\n");
}

}  // namespace vortikal
