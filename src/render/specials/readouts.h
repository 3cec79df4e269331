#pragma once

#include <string>

namespace vortikal {

/// Writes the values of the special items into the window, one after the other. The look-at alone is on.
void draw_special_readouts();

/// Caption 1 or 2, which the item `kSpecialCaptions` shows; 0 clears both.
void set_overlay_captions(int which, const std::string& text = {});

void register_readouts();

}  // namespace vortikal
