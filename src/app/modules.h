#pragma once

namespace vortikal {

/// Registers the commands, hooks and sections of every module, once at start-up.
void register_all_modules();

// One function for each folder, which lists the registration of its modules in order.
void register_shell_commands();
void register_draw_modules();
void register_view_modules();
void register_specials_modules();
void register_effects_modules();
void register_dynamics_modules();
void register_measure_modules();
void register_knotio_modules();
void register_construct_modules();
void register_lattice_modules();
void register_text_modules();
void register_tangle_modules();
void register_models_modules();
void register_scenery_modules();
void register_panel_modules();
void register_export_modules();
void register_bridge_modules();

}  // namespace vortikal
