#pragma once

namespace vortikal {

/// One button for each basic polyhedron that isn't on the page already; x, y is the place of the first.
void add_polyhedron_buttons(unsigned panels, double x, double y, double step, double width, double height);
/// 0 shows the calculator's page, others a sub-panel of the solver's.
void tangle_panel_radio_callback(int n);

void register_calculator_panel();

}  // namespace vortikal
