#pragma once

namespace vortikal {

/// `hausdorff`: how far the components are from lying on each other.
void register_hausdorff_command();

}  // namespace vortikal
