#pragma once

#include "knotio/objects/knot.h"

namespace vortikal {

// A pot is a named place where ends of open filaments meet. When every pot holds two of them, the filaments are strung
// together to closed components, which replace the link.

/// Joins open filaments whose ends lie near the same point with whole coordinates.
void knot_join_by_pots(Knot knot);
/// Joins all filaments end to end in their order.
void knot_join_in_order(Knot knot);

void register_pot_command();

}  // namespace vortikal
