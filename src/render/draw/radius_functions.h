#pragma once

#include "core/vector.h"

namespace vortikal {

// `surface radfunction ...`: a small program of words gives the radius along smooth tubes.

bool variable_radius_mode();
/// Runs it for the ring that is being built.
double run_radius_program();
/// The colour that the user gave a bead; null for none.
const Vector3* surface_colour(int bead);
/// The material may change along a tube.
bool surface_has_colours();
/// Another number whenever the radii may have changed.
int surface_version();

/// The variable T, the same for a whole frame.
void set_surface_time(double seconds);

void register_radius_functions();

}  // namespace vortikal
