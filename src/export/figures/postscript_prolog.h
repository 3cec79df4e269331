#pragma once

#include <array>
#include <string>
#include <vector>

#include "command/command.h"
#include "core/files.h"
#include "export/figures/figure.h"
#include "render/appearance/colour.h"

namespace vortikal {

// The pictures that the parameter `psmode` chooses, as PostScript: procedures in front, and a line of data for each
// piece.

/// How a picture is made: of the quads of the tubes, or of strokes along the strands, four points a curve or three.
enum class PictureKind { None, Quads, Curves, Corners };
/// None for a mode that there isn't.
PictureKind picture_kind(int psmode);

/// One piece of a figure, in the directions of the view.
struct psoutFragment {
  double key = 0;  ///< larger is nearer to the viewer; at depth z it is 400 z + 400
  int component = 0;
  std::array<Vector3, 4> corner;  ///< of a quad, or the four points of a curve
  std::array<double, 4> shade{};
  double hue = 0;    ///< degrees, for psmode 11
  int npoly = 0;     ///< the quad's number on its tube
  std::string mark;  ///< the whole line of a mark, which has no corners
  // Of the strokes along a strand: whether another one follows at either end, and whether this is only a thin stroke
  // that is painted again.
  bool joins_before = false, joins_behind = false, again = false;
};

/// The parallelogram that a texture fills for a quad; neighbours leave no gaps.
std::array<Vector3, 4> covering_parallelogram(const std::array<Vector3, 4>& quad);

/// How wide the strokes of a component are, in units of the link: the one that keeps other strands off, and the string.
struct StringWidths {
  double thick, thin;
};
StringWidths string_widths(int component);
/// What a strand needs on either side, with the margin. Strings get as much as the tube would take, so that all
/// pictures of a link have it in the same place.
double strand_room(int component);

/// Of its tube, or of its cylinders while the view shows those in place of tubes.
Colour figure_colour(int component);

/// What the user asked for beside the parameters.
struct FigureWords {
  std::string name, mode, label;
};
/// Everything up to the definitions of the picture; false after a message. A texture that can't be read makes
/// `psmode` 1.
bool output_PostScript_header(OutputFile& file, const FigureWords& words, const PagePlace& place);
void write_fragments(OutputFile& file, const std::vector<psoutFragment>& fragments, const PagePlace& place);

}  // namespace vortikal
