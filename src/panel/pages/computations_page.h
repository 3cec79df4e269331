#pragma once

namespace vortikal {

/// A button for each measurement and invariant, and the projection that those of diagrams use.
void register_computations_page();

}  // namespace vortikal
