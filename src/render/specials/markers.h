#pragma once

#include <string>
#include <vector>

#include "core/geometry.h"
#include "core/hooks.h"

namespace vortikal {

/// Takes the shape of the arrows that show the direction of components from a text file: "x y z" a line, with any other
/// line between two polygons. Ten units are one; y points along the component, z to the viewer.
void load_orientation_shape(const std::string& file);

/// The tangle holders that the special item `tholders` shows; the module of the tangles knows them.
struct TangleHolderMark {
  Vector3 centre;
  double size = 1;
  Frame axes;
};
extern Slot<std::vector<TangleHolderMark>()> tangle_holder_marks;

/// Orientation arrows, attitude arrows and tangle holders.
void register_markers();

}  // namespace vortikal
