#pragma once

#include <string>
#include <string_view>

namespace vortikal {

/// The energy of the link by the model that `energy model` chose.
double link_energy();
std::string_view energy_model();
/// As `energy` and the view show it: "E = 12.3", or in the form that `energy format` chose.
std::string energy_text(double energy);
/// Repulsion of the cylinders; infinite when two touch.
double energy_md();

void register_energy_commands();

}  // namespace vortikal
