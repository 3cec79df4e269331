#pragma once

#include <string_view>

#include "platform/picture_encoder.h"

namespace vortikal {

/// Reads the current window from its lower left corner, rows from the top as in files. A size that is not within the
/// window means the whole. `buffer` is a GL buffer such as GL_FRONT.
Picture grab_pixels(int width, int height, unsigned buffer);
/// Writes what the chosen window shows, shrunk by a whole factor. False after a message.
bool output_window_as_image(std::string_view name, PictureFormat format, int squish = 1);
/// Writes the depths of the view window as grey levels, or as numbers when the name ends in ".fdm".
bool output_depth_buffer(std::string_view name);

void register_image_output();

}  // namespace vortikal
