#pragma once

namespace vortikal {

/// The forces of the relaxation, and how it runs; what is needed most stands on the main page too.
void register_dynamics_page();

}  // namespace vortikal
