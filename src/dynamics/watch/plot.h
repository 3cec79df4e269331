#pragma once

namespace vortikal {

/// Adds a value to the strip chart over the view window.
void plot_add_value(double value);
/// Begins an empty curve.
void plot_clear();
void register_plot_commands();

}  // namespace vortikal
