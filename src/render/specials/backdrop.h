#pragma once

namespace vortikal {

/// The corners of the backdrop follow the window. While a picture is drawn in tiles they stay where they are.
void update_backdrop_corners();
extern bool backdrop_follows_window;
void reset_backdrop_colours();

/// Registers the special item `backdrop`: a colour at each corner of the window, behind the scene.
void register_backdrop();

}  // namespace vortikal
