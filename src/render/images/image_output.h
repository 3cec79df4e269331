#pragma once

#include <string_view>

#include "platform/picture_encoder.h"

namespace vortikal {

/// Reads the current window, or a part of it from the lower left corner, out of a GL buffer such as GL_FRONT. The rows
/// go from the top down, as in files.
Image grab_pixels(unsigned buffer, int width = 0, int height = 0);
/// The view as it is now, whether it was shown already or not.
Image grab_view();
/// Writes what the chosen window shows, shrunk by a whole factor. False after a message.
bool output_window_as_image(std::string_view name, ImageFormat format, int squish = 1);
/// The factor by which the command `imgout` shrinks pictures.
int& image_squish();
/// Writes the depths of the view window as grey levels, or as numbers when the name ends in ".fdm".
bool output_depth_buffer(std::string_view name);

void register_image_output();

}  // namespace vortikal
