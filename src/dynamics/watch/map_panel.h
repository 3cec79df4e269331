#pragma once

namespace vortikal {

/// The page "map" of the control panel, for the proximity map.
void register_map_panel();

}  // namespace vortikal
