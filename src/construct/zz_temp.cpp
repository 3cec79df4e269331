#include "dynamics/relax/forces.h"
#include "dynamics/relax/masses.h"
namespace vortikal { UtilitySphere utility_sphere; MassSwitches mass_switches; }
