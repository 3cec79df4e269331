#pragma once

namespace vortikal {

/// Lattice knots are drawn as cylinders and beads.
void show_lattice_style();
/// Read-outs and layers follow the setting `show`.
void bfacf_set_show();

void register_lattice_panel();

}  // namespace vortikal
