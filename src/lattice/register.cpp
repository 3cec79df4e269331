/*
 * Gathers the five registration steps of the lattice modules in one call, in a fixed order.
 */
#include "app/modules.h"
#include "lattice/clk_options.h"
#include "lattice/snapping.h"

namespace vortikal {

void register_lattice_modules() {
  register_clk_commands();
  register_lattice_commands();
  register_eqclass_commands();
  register_lattice_site_display();
  register_lattice_panel();
}

}  // namespace vortikal
