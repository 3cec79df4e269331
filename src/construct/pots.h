#pragma once

#include <string>

#include "knotio/knot.h"

namespace vortikal {

// A pot is a named place where ends of open filaments meet. When every pot holds two of them, the filaments are strung
// together to closed components, which replace the link.

void potInit();  ///< forgets all pots
/// Every filament runs from the first pot to the second one.
void potAdd(const Knot& knot, const std::string& from, const std::string& to);
/// False after a message, and the link is as it was.
bool potFinish();

/// Joins open filaments whose ends lie near the same point with whole coordinates.
bool knot_join_by_pots(const Knot& knot);
/// Joins all filaments end to end in their order.
bool knot_join_in_order(const Knot& knot);

void register_pot_command();

}  // namespace vortikal
