#pragma once

namespace vortikal {

/// After `font 21` neither the view nor the control panel shows texts.
bool bitmap_text_off();
void switch_bitmap_text_on();
int text_font();  ///< that `font` chose

}  // namespace vortikal
