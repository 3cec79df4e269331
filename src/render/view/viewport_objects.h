#pragma once

namespace vortikal {

/// Registers `vpshow`: line drawings and a grid in front of the view, which keep their places in the window.
void register_viewport_objects();

}  // namespace vortikal
