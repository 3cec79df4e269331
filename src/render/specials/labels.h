#pragma once

#include "core/vector.h"

namespace vortikal {

/// The depth in the window at which the tube of a bead hides no text. The place lies at or near the bead.
double depth_before_tube(const Vector3& place, int bead);

/// Registers the special item `labels`: numbers of beads and components, as `label-mode` chooses them.
void register_labels();

}  // namespace vortikal
