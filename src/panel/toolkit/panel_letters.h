#pragma once

#include <string>

namespace vortikal {

/// Draws a text in Helvetica of any size, down to where the fixed fonts end. The lower left corner of its capitals lies
/// here; the size is that of one pixel of the 18 pixel font.
void draw_small_letters(const std::string& text, double x, double y, double pixel);

}  // namespace vortikal
