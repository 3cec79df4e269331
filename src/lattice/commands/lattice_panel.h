#pragma once

namespace vortikal {

/// Lattice knots are drawn as cylinders and beads.
void show_lattice_style();
/// The same, without the page's read-outs.
void reset_lattice_view();

void register_lattice_panel();

}  // namespace vortikal
