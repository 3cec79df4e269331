#pragma once

namespace vortikal {

// Marks in the view that don't depend on what the mouse does to the item under it.

/// The small solids by which components are selected. They keep their size on the screen.
void draw_component_handles();
/// A wire tube around a component; -1: none.
void draw_component_highlight(int component);
/// Beside the mouse.
void draw_selection_label();
/// The two items that are selected in the map of distances.
void draw_proximity_pair();
/// By which the utility sphere is resized, while it is shown.
void draw_sphere_handles();

}  // namespace vortikal
