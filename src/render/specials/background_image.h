#pragma once

#include "command/command.h"

namespace vortikal {

/// Multiplies the size and the depth of the picture; a slider of the control panel sets it.
extern double bgimage_zoom;

/// `3dop bgimage ...`; word(1) is the first word behind it.
void bgimage_option(const CommandWords& line);

/// Reads the six pictures of the surroundings, up.ppm, dn.ppm, bk.ppm, ft.ppm, lf.ppm and rt.ppm; false after a
/// message.
bool load_skybox();

void register_background_image();

}  // namespace vortikal
