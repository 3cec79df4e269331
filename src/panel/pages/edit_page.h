#pragma once

namespace vortikal {

/// The page "Edit" of the control panel. While it is shown, the mouse edits the link in the view window.
void register_edit_page();

}  // namespace vortikal
