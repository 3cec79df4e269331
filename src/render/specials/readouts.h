#pragma once

#include <string>

#include "render/specials/special_items.h"

namespace vortikal {

/// Writes the values of the special items into the window, one after the other, and draws what else lies on the window.
/// The look-at alone is on.
void draw_special_readouts();
/// Draws something on the window, such as the backdrop, while the item is shown.
void register_readout(SpecialItem item, void (*draw)());

/// Caption 1 or 2 of the item `kSpecialCaptions`; 0 clears both.
void set_overlay_captions(int which, const std::string& text = {});

void register_readouts();

}  // namespace vortikal
