#pragma once

namespace vortikal {

/// The command `nlorenz`: the trajectory of the Lorenz system as a chain of beads.
void register_lorenz_command();

}  // namespace vortikal
