#pragma once

namespace vortikal {

/// What every construction calls once its arguments are checked: room for the new beads and components, an undo step,
/// and with `replace` the old link goes. False after a message, and the link is as it was. Then the caller writes
/// positions from link.bead_count on and calls add_component; several components stand under one ManyChanges.
bool start_construction(long beads, long components, bool replace);
/// The same, with the parameter `new` as the choice.
bool start_construction(long beads, long components);

}  // namespace vortikal
