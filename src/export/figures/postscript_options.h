#pragma once

#include <array>
#include <optional>
#include <string>
#include <string_view>

namespace vortikal {

constexpr char kTwoDecimals[] = "%.2f %.2f ";

/// What the command `psoption` sets for figures. Lengths are in points.
struct PostscriptOptions {
  std::string page_name = "letter";
  double page_width = 612, page_height = 792;
  std::array<int, 4> square_box{36, 126, 576, 666};  ///< left, bottom, right, top of the part that a drawing fills
  enum BoxRule { Square, FullPage, Smallest } box_rule = Square;
  std::string coordinate_format = kTwoDecimals;  ///< of x and y
  std::string font = "/Helvetica", extension = ".eps", texture = "psout.pgm", patch_name = "Patch";
  std::string phantom;  ///< an extent that takes the place of the drawing's own: xmin ymin xmax ymax
  bool name_label = false;
  int fancy = 1;  ///< bits of FancyPart
};
extern PostscriptOptions postscript_options;
enum FancyPart { kKnotPart = 1, kFillPart = 2, kEvenOddPart = 4, kCirclePart = 8, kPageBoxPart = 16 };

/// The four numbers of the phantom extent, when it holds just these.
std::optional<std::array<double, 4>> phantom_extent();

/// A text inside ( ) of PostScript, and one behind %. Both are Latin-1, as fonts and viewers have it.
std::string postscript_string(std::string_view text);
std::string postscript_comment(std::string_view text);
/// What finds a font that has the letters of the text.
std::string find_font(const std::string& name, std::string_view text);

/// Also `psout`, `pdfout` and `pspattern`.
void register_postscript_commands();

}  // namespace vortikal
