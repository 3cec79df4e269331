#pragma once

namespace vortikal {

// What the sliders and buttons of the control panel call.

void apply_4d_angle_sliders();
/// Starts the movie with the three increments, or stops it.
void toggle_4d_spin();

void register_4d_commands();

}  // namespace vortikal
