#pragma once

#include <string>

namespace vortikal {

/// The energy of the link by the model that `energy model` chose.
double link_energy();
/// Another number after every choice of a model.
int energy_model_version();
/// As `energy` and the view show it: "E = 12.3", or in the form that `energy format` chose.
std::string energy_text(double energy);
/// Repulsion of the cylinders; infinite when two touch.
double energy_md();

void register_energy_commands();

}  // namespace vortikal
