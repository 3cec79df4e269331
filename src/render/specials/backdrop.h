#pragma once

#include <array>

#include "render/appearance/colour.h"

namespace vortikal {

/// The corners of the backdrop follow the window. While a picture is drawn in tiles they stay where they are.
void update_backdrop_corners();
extern bool backdrop_follows_window;
/// Of the corners, from the lower left one on against the clock.
using BackdropColours = std::array<PackedColour, 4>;
extern BackdropColours backdrop_colours;
void reset_backdrop_colours();

/// The special item `backdrop` fills the window with a colour at each corner.
void register_backdrop();

}  // namespace vortikal
