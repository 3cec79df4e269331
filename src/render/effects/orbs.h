#pragma once

#include "core/vector.h"

namespace vortikal {

/// What `orb` has set for a bead, as its colour at this moment: it glows up, stays, fades and rests, over and over.
Vector3 orb_colour(int bead);

/// Registers `orb` and `orbit`.
void register_orbs();

}  // namespace vortikal
