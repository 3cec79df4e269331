#pragma once

#include "command/command.h"

namespace vortikal {

/// `3dop bgimage ...`; word(1) is the first word behind it.
void bgimage_option(const CommandWords& line);
/// Size and depth of the picture, which a page of the control panel may change.
extern double bgimage_zoom, bgimage_offset;
/// Draws the picture behind everything, when it is used as a background. Part of every frame, right after the clearing.
void draw_bgimage_unlit();

/// Reads the six pictures of the surroundings, up.ppm, dn.ppm, bk.ppm, ft.ppm, lf.ppm and rt.ppm; false after a
/// message.
bool load_skybox();

void register_background_image();

}  // namespace vortikal
