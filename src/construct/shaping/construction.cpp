/*
 * Frames a construction or edit: room and bead counts are checked before the undo step, so a
 * refused start leaves no step behind, and hues are given only once the edited copy is in the
 * scene.
 */
#include "construct/shaping/construction.h"

#include "core/borrowing.h"
#include "core/link.h"
#include "core/output.h"
#include "knotio/objects/scene.h"
#include "render/appearance/component_colours.h"

namespace vortikal {

bool start_construction(long beads, long components, bool replace) {
  if (beads < components) return report_failure("!too few new beads");
  if (!make_room_for_construction(beads, components, replace)) return false;
  undo_checkpoint();
  tell_borrower(kNewLink);
  if (replace) clear_link();
  return true;
}

bool load_edited_link(const Knot& knot, bool spread_hues) {
  if (!edited_knot_to_scene(knot)) return false;
  if (spread_hues)
    spread_component_hues();
  else
    colour_components_by_hue();
  return true;
}

}  // namespace vortikal
