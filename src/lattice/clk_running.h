#pragma once

namespace vortikal {

/// Batches of moves whenever the program is idle.
void start_running();
void stop_running();
/// The strip chart follows the setting `plot`.
void bfacf_set_plot();

}  // namespace vortikal
