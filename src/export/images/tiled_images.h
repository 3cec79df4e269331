#pragma once

namespace vortikal {

/// The commands `imtile` and `lximgout`: pictures of the view that are larger than its window.
void register_tiled_images();

}  // namespace vortikal
