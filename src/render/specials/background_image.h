#pragma once

#include "command/command.h"

namespace vortikal {

/// `3dop bgimage ...`; word(1) is the first word behind it.
void bgimage_option(const CommandWords& line);
/// The picture behind the scene, when it is used as a background. Part of every frame, right after the clearing.
void draw_bgimage_unlit();
/// Reads six pictures, which nothing shows yet; false after a message.
bool load_skybox();

void register_background_image();

}  // namespace vortikal
