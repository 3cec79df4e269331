#pragma once

namespace vortikal {

/// 0 shows the calculator's page, others a sub-panel of the solver's.
void tangle_panel_radio_callback(int n);

void register_calculator_panel();

}  // namespace vortikal
