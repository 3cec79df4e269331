#pragma once

namespace vortikal {

/// Gives a knot of one component this many beads, evenly by bead number, and closes it; false after a message. Where
/// strands would pass through each other, it gets more, unless it must be exactly so many.
bool resample_knot(int beads, bool exactly = true);

void register_nbeads_command();

}  // namespace vortikal
