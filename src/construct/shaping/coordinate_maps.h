#pragma once

namespace vortikal {

/// `trform`: maps between coordinate systems, applied to every bead.
void register_coordinate_map_command();

}  // namespace vortikal
