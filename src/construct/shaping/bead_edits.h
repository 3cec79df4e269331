#pragma once

#include "core/hooks.h"

namespace vortikal {

/// Moves every bead by a random vector of at most this length. Takes no undo step and asks for no redraw.
void jitter_link(double amount);
/// The bead exists and isn't the end of an open component.
bool can_flex_bead(int bead);
/// Mirrors a bead in the middle between its neighbours.
void flex_at_bead(int bead);

/// Puts the link on the cubic lattice, for `embed clk`.
extern Slot<void()> lattice_snap_knot;

void register_bead_edit_commands();

}  // namespace vortikal
