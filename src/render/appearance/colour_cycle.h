#pragma once

#include "render/appearance/colour.h"

namespace vortikal {

/// Red, green and blue each follow a sine wave of the hue, as `cmode` has set them. A rainbow without hard edges.
Colour cyclic_hsv_to_rgb(double hue, double saturation, double value);

void register_colour_cycle();

}  // namespace vortikal
