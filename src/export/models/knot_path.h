#pragma once

namespace vortikal {

/// The commands `pdxf` and `kpath`: a line along the surface of a knot's tube.
void register_knot_path_export();

}  // namespace vortikal
