#pragma once

#include <vector>

#include "knotio/objects/knot.h"

namespace vortikal {

/// Where `cut xings` has cut the link open. They are kept from left to right, for the tangle holders.
void tholder_set_point_list(std::vector<TangleSite> points);
const std::vector<TangleSite>& tholder_point_list();

/// Opens a closed component behind a bead, or splits an open one there; false after a message.
bool cut_at_bead(int bead);

void register_cutting_commands();

}  // namespace vortikal
