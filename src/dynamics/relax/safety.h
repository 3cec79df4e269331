#pragma once

#include "core/hooks.h"
#include "dynamics/relax/collision.h"

namespace vortikal {

/// No two components have bounding spheres that overlap.
bool components_separated();

/// Deletes a bead when that can't change the knot type; the caller calls `knot_changed`. False when it stays.
bool delete_bead(int bead, bool slide_first);
inline bool delete_bead_default(int bead) {
  return delete_bead(bead, true);
}
/// Slides a bead to the middle of its neighbours; false, with the bead back in its place, when a strand is in the way.
bool straighten_test(int bead, int component);
/// What the "dbeads" button does: explains and runs `delete downto 0`.
void delete_downto_help();

extern Slot<bool(int bead)> bead_is_held;  ///< by a tangle holder; such beads can't be deleted

void register_safety_commands();

}  // namespace vortikal
