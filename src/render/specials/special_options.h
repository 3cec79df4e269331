#pragma once

#include <array>
#include <string>

#include "core/vector.h"
#include "render/appearance/colour.h"

namespace vortikal {

/// The colours of what is shown around the link. A member is called like its word for `3dop`.
struct SpecialColours {
  PackedColour colx, coly, colz;                      ///< the axes
  PackedColour colg, colG;                            ///< minor and major lines of the grid
  PackedColour cole;                                  ///< energies and other values in the window
  PackedColour cols;                                  ///< selection
  PackedColour colt;                                  ///< letters of the axes, texts of the scene
  PackedColour cola;                                  ///< bead numbers of graphs
  PackedColour colb, colc, cold;                      ///< lines and texts of bead labels; names of components
  PackedColour colD = 0xffffffff, colV = 0xff99ccff;  ///< Delaunay and Voronoi edges
  PackedColour colF = 0xffffff00;                     ///< field lines
  PackedColour colus = 0xffffffff;                    ///< lines of the utility sphere
  PackedColour colo;                                  ///< orientation arrows
};
extern SpecialColours special_colours;

/// What the user sets with `3dop` beside the colours.
struct SpecialOptions {
  std::array<std::string, 3> axis_labels{"x", "y", "z"};
  double axis_length = 8;
  int font = 0;                           ///< of all texts; 0: the one that `font` chose
  Vector3 readout_position{10, 10, 0.1};  ///< pixels from the lower left corner, and the depth
  double arrow_scale = 1, arrow_offset = 0.1;
  int arrow_step = 20, arrow_start = 3;  ///< beads between orientation arrows, and before the first
};
extern SpecialOptions special_options;
/// Added to the places of bead numbers, in pixels.
extern Vector3 label_offset;

/// Greys for anaglyph pictures in place of the user's colours, also in the backdrop; then these again.
void use_special_greys(bool on);

/// The colour of a text or a line in the view, but darker where it would hardly stand out from a light background.
Colour readable_colour(const Colour& colour);
void gl_text_colour(PackedColour colour);
/// Text in the font of the special items.
void draw_special_text(const std::string& text, const Vector3& at);

void register_special_options();

}  // namespace vortikal
