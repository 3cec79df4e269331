#pragma once

#include "export/models/nurbs.h"

namespace vortikal {

/// The spun surface as a smooth one for SDL: u runs from pole to pole and v goes round.
ControlNet spun_patch_net();

/// `ssave`, `sload`, `spdxf`, `spface` and `spsdl`.
void register_spun_files();

}  // namespace vortikal
