#pragma once

#include "core/vector.h"

namespace vortikal {

// `surface radfunction ...`: a small program of words gives the radius along smooth tubes.

bool radius_program_active();
/// Runs it for the ring that is being built.
double run_radius_program();
/// The colour that the user gave a bead; null for none.
const Vector3* surface_colour(int bead);
/// Another number whenever tubes may look different because of the program or the colours.
int surface_version();

/// The variable T, the same for a whole frame.
void set_surface_time(double seconds);

void register_radius_functions();

}  // namespace vortikal
