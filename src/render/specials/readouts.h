#pragma once

#include <string>

namespace vortikal {

/// Caption 1 or 2, which the item `kSpecialCaptions` shows; 0 clears both.
void set_overlay_captions(int which, const std::string& text = {});

/// Values of the special items stand in the window, one after the other.
void register_readouts();

}  // namespace vortikal
