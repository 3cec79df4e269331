#pragma once

namespace vortikal {

/// Gives a knot of one component this many beads, evenly by bead number, and closes it; false after a message.
bool resample_knot(int beads);

void register_nbeads_command();

}  // namespace vortikal
