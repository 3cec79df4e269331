#pragma once

namespace vortikal {

/// `lattice path`, and the way in which `embed clk` brings any link onto the lattice.
void register_lattice_commands();

}  // namespace vortikal
