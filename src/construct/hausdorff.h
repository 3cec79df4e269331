#pragma once

namespace vortikal {

/// The largest distance of a bead of component a from the nearest bead of b; 0 when a has no beads.
double hausdorff_directed(int a, int b);
double hausdorff_distance(int a, int b);  ///< the larger one of both directions

void register_hausdorff_command();

}  // namespace vortikal
