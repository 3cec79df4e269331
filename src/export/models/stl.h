#pragma once

namespace vortikal {

/// What `stlout` and its page choose. The bits are those of the page's groups of boxes.
struct StlChoices {
  int StL_vertex_ordering = 2;  ///< 1 clockwise, 2 counterclockwise
  int StL_flavour = 1;          ///< 1 ASCII, 2 binary, 4 colour
  double StL_margin = 0.5, StL_scale = 1;
};
extern StlChoices stl_choices;

/// The command `stlout`: the tubes as a model for 3D printers, and the box of its space in the scene.
void register_stl_export();

}  // namespace vortikal
