#pragma once

#include "core/vector.h"

namespace vortikal {

/// From a bead towards the viewer, until its tube hides no text.
Vector3 out_of_tube(int bead);

/// Registers the special item `labels`: numbers of beads and components, as `label-mode` chooses them.
void register_labels();

}  // namespace vortikal
