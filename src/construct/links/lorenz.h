#pragma once

#include "core/vector.h"

namespace vortikal {

/// Where the trajectory goes on, and the parameters of the system. Both stay from command to command.
struct LorenzSystem {
  Vector3 point{1, 0, 0};
  double sigma = 10, b = 2.666666666, r = 28;
};
LorenzSystem& lorenz_system();

/// The command `nlorenz`: the trajectory of the Lorenz system as a chain of beads.
void register_lorenz_command();

}  // namespace vortikal
