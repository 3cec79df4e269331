#pragma once

#include <vector>

#include "core/vector.h"

namespace vortikal {

/// A place where `cut xings` has cut the link open at a crossing.
struct TangleSite {
  Vector3 place;
  double angle = 0;  ///< of the upper strand, in radians
  int type = 0;      ///< sign of the crossing
};
/// They are kept from left to right, for the tangle holders.
void tholder_set_point_list(std::vector<TangleSite> points);
const std::vector<TangleSite>& tholder_point_list();

/// Opens a closed component behind a bead, or splits an open one there; false after a message.
bool cut_at_bead(int bead);

void register_cutting_commands();

}  // namespace vortikal
