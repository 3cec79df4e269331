#pragma once

namespace vortikal {

/// The choices of the page for models in the StL format. The bits are those of its groups of boxes.
struct StlChoices {
  int vertex_order = 2;  ///< 1 clockwise, 2 counterclockwise
  int flavour = 1;       ///< 1 ASCII, 2 binary, 4 colour
  double margin = 0.5, scale = 1;
};
extern StlChoices stl_choices;

void register_export_page();

}  // namespace vortikal
