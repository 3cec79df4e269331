#pragma once

#include <string>

namespace vortikal {

/// Takes the shape of the arrows that show the direction of components from a text file: "x y z" a line, with any other
/// line between two polygons. Ten units are one; y points along the component, z to the viewer.
void load_orientation_shape(const std::string& file);

/// Orientation arrows and attitude arrows.
void register_markers();

}  // namespace vortikal
