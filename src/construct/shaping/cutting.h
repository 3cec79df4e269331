#pragma once

#include <vector>

#include "knotio/objects/knot.h"

namespace vortikal {

/// Where the link was just cut open, as `cut xings` does. The free ends around each point are kept for tangle holders.
void tholder_set_point_list(std::vector<TangleSite> points);
/// From left to right as they were cut, and as they lie now.
std::vector<TangleSite> tholder_point_list();

/// Opens a closed component behind a bead, or splits an open one there; false after a message.
bool cut_at_bead(int bead);

void register_cutting_commands();

}  // namespace vortikal
