#pragma once

namespace vortikal {

/// The page of the control panel over the view, while `txt subwindows` is on. It is used as in its own window; its
/// background and the middle button move it, the right button zooms.
void register_panel_overlay();

}  // namespace vortikal
