#pragma once

namespace vortikal {

/// The corners of the backdrop follow the window. While a picture is drawn in tiles they stay where they are.
void update_backdrop_corners();
extern bool backdrop_follows_window;
void reset_backdrop_colours();

/// Fills the window with a colour at each corner, while the special item `backdrop` is shown. Part of every frame,
/// right after the clearing, so that the scene may shine through.
void draw_backdrop();

void register_backdrop();

}  // namespace vortikal
