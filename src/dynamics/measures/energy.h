#pragma once

namespace vortikal {

/// The energy of the link by the model that `energy model` chose.
double link_energy();
/// The energy printed with the format of `energy format`, without a newline.
void print_energy(double energy);
double energy_md();  ///< repulsion of the cylinders; infinite when two touch

void register_energy_commands();

}  // namespace vortikal
