#pragma once

namespace vortikal {

/// The keys of the view window: they choose what the mouse does for as long as they are held, limit how it turns the
/// view, and select and delete components.
void register_edit_keys();

}  // namespace vortikal
