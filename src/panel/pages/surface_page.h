#pragma once

namespace vortikal {

/// Colours and shape of the tubes, of all components together and of each by itself.
void register_surface_page();

}  // namespace vortikal
