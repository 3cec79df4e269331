#pragma once

#include "core/hooks.h"
#include "dynamics/relax/collision.h"

namespace vortikal {

/// Deletes a bead when that can't change the knot type; the caller calls `knot_changed`. False when it stays.
bool delete_bead_default(int bead);
/// What the "dbeads" button does: explains and runs `delete downto 0`.
void delete_downto_help();

extern Slot<bool(int bead)> bead_is_held;  ///< by a tangle holder; such beads can't be deleted

void register_safety_commands();

}  // namespace vortikal
