#pragma once

namespace vortikal {

/// The size of the scenery; null until there is one.
extern double* scenery_scale;

/// The page "Edit" of the control panel. While it is shown, the mouse edits the link in the view window.
void register_edit_page();

}  // namespace vortikal
