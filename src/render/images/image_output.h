#pragma once

#include "platform/picture_encoder.h"

namespace vortikal {

/// Reads the current window, or a part of it from the lower left corner, out of a GL buffer such as GL_FRONT. The rows
/// go from the top down, as in files.
Image grab_pixels(unsigned buffer, int width = 0, int height = 0);
/// The view as it is now, or such a part of it, whether it was shown already or not.
Image grab_view(int width = 0, int height = 0);
/// The factor by which the command `imgout` shrinks pictures.
int& image_squish();

void register_image_commands();

}  // namespace vortikal
