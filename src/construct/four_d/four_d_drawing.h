#pragma once

#include "command/command.h"
#include "construct/four_d/four_d.h"

namespace vortikal {

/// What the scene in four dimensions shows, as bits. The control panel is bound to it.
enum DisplayBits4d { kSurface4d = 1, kCube4d = 2, kAxes4d = 4, kPolytope4d = 8 };
extern int display_bits_4d;

/// The tubes of the chosen polytope.
void draw_4d_polytope();
/// An edge as a tube between its images.
void draw_4d_edge(const Vector4& a, const Vector4& b);

/// The legend of the hues: a sine curve in the hues of its heights, which keeps its place on the screen.
void draw_sine_curve();

/// `4doptions`
void set_4d_options(const CommandWords& line);

void register_4d_drawing();

}  // namespace vortikal
