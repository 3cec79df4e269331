#pragma once

namespace vortikal {

/// What `stlout` and its page choose. The bits are those of the page's groups of boxes.
struct StlChoices {
  int vertex_order = 2;  ///< 1 clockwise, 2 counterclockwise
  int flavour = 1;       ///< 1 ASCII, 2 binary, 4 colour
  double margin = 0.5, scale = 1;
};
extern StlChoices stl_choices;

/// The command `stlout`: the tubes as a model for 3D printers, and the box of its space in the scene.
void register_stl_export();

}  // namespace vortikal
