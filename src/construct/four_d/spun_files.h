#pragma once

#include "export/models/nurbs.h"

namespace vortikal {

/// The spun surface as a smooth one: rings around the spin, from the first bead of the arc to the last.
ControlNet spun_net();
/// The same for SDL, where u runs from pole to pole and v goes round.
ControlNet spun_patch_net();

/// `ssave`, `sload`, `spdxf`, `spface` and `spsdl`.
void register_spun_files();

}  // namespace vortikal
