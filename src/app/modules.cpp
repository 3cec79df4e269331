#include "app/modules.h"

#include "command/language.h"

namespace vortikal {

void register_all_modules() {
  register_core_commands();
  register_language_commands();
  register_shell_commands();
  register_draw_modules();
  register_view_modules();
  register_specials_modules();
  register_effects_modules();
  register_dynamics_modules();
  register_measure_modules();
  register_knotio_modules();
  register_construct_modules();
  register_lattice_modules();
  register_text_modules();
  register_tangle_modules();
  register_models_modules();
  register_scenery_modules();
  register_panel_modules();
  register_export_modules();
  register_bridge_modules();
}

}  // namespace vortikal
