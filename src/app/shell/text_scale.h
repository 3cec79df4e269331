#pragma once

namespace vortikal {

/// Texts in the view are drawn so many times as large as their fonts, for pictures that are larger than the window.
extern int text_scale;

}  // namespace vortikal
