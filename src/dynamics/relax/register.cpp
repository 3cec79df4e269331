/*
 * Puts the commands, hooks and interaction modes of the relaxation modules in place by calling
 * their registration functions one after the other; a further module with a function of this kind
 * needs its call in this list.
 */
#include "app/modules.h"
#include "dynamics/relax/diagnostics.h"
#include "dynamics/relax/field_lines.h"
#include "dynamics/relax/force_commands.h"
#include "dynamics/relax/forces.h"
#include "dynamics/relax/map_panel.h"
#include "dynamics/relax/masses.h"
#include "dynamics/relax/plot.h"
#include "dynamics/relax/proximity_map.h"
#include "dynamics/relax/relax.h"
#include "dynamics/relax/safety.h"

namespace vortikal {

void register_dynamics_modules() {
  register_mass_commands();
  register_forces();
  register_forces_commands();
  register_relax_commands();
  register_safety_commands();
  register_diagnostic_commands();
  register_map_commands();
  register_map_panel();
  register_plot_commands();
  register_field_commands();
}

}  // namespace vortikal
