#pragma once

#include "core/parameters.h"

namespace vortikal {

struct Knot;

/// What every construction calls once its arguments are checked: room for the new beads and components, an undo step,
/// and with `replace` the old link goes. False after a message, and the link is as it was. Then the caller writes
/// positions from link.bead_count on and calls add_component; several components stand under one ManyChanges.
bool start_construction(long beads, long components, bool replace = par.new_link);

/// Replaces the link by an edited copy, as one step of undo, and gives the components their hues: spread evenly, or by
/// the user's `hincr`.
bool load_edited_link(const Knot& knot, bool spread_hues = true);

}  // namespace vortikal
