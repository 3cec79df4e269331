#pragma once

namespace vortikal {

/// The corners of the backdrop follow the window. While a picture is drawn in tiles they stay where they are.
void update_backdrop_corners();
extern bool backdrop_follows_window;
void reset_backdrop_colours();

/// The special item `backdrop` fills the window with a colour at each corner.
void register_backdrop();

}  // namespace vortikal
