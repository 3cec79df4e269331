#pragma once

namespace vortikal {

/// The page of the control panel for surfaces in four dimensions.
void register_4d_panel();

}  // namespace vortikal
