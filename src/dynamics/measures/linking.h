#pragma once

#include <vector>

#include "dynamics/measures/crossings.h"

namespace vortikal {

/// Sums of the signs of crossings, n x n row by row for n components, of which the lower left half is empty. Off the
/// diagonal they are twice the linking numbers, since two closed components cross each other an even number of times.
std::vector<int> linking_matrix(const XingList& list);
/// Writhe of the present projection, silently; 0 after a message when the link is not fit for it.
int projection_writhe();

void register_linking_commands();

}  // namespace vortikal
