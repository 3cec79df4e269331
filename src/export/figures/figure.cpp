/*
 * Fits a drawing onto the page and writes the parts that its EPS file needs around the data.
 * place_on_page turns the extent of the drawing into a scale, offsets and a box in points; the
 * header and the page definitions are then written from that one PagePlace, so box, comments and
 * coordinates agree. The header has to be written before anything else, because its first line
 * marks the file as EPS.
 */
#include "export/figures/figure.h"

#include <algorithm>
#include <cmath>

#include "core/output.h"
#include "core/parameters.h"
#include "core/time.h"
#include "export/figures/page_styles.h"
#include "export/figures/postscript_options.h"

namespace vortikal {

// The margin is in the units of the drawing, such as the radius of a bead, and is scaled with it;
// the reach in place_on_page is in points and is not.
void FigureExtent::add(const Vector3& p, double margin) {
  left = std::min(left, p.x - margin);
  right = std::max(right, p.x + margin);
  bottom = std::min(bottom, p.y - margin);
  top = std::max(top, p.y + margin);
}

std::optional<PagePlace> place_on_page(FigureExtent extent, double reach, FigureWriter writer) {
  const bool letter_page = writer == FigureWriter::Older && postscript_options.box_rule != PostscriptOptions::FullPage;
  reach += 0.05;  // for rounded coordinates and the pixels of the printer
  if (const auto phantom = phantom_extent()) {
    // The phantom replaces the extent of the drawing altogether, so different figures can share
    // one scale and position.
    extent = {(*phantom)[0], (*phantom)[2], (*phantom)[1], (*phantom)[3]};
    output_textf(writer == FigureWriter::Present ? "using phantom knot with extent (%.3f, %.3f) to (%.3f, %.3f)\n"
                                                 : "Using phantom knot with extent (%.3f, %.3f) to (%.3f, %.3f).\n",
                 extent.left, extent.bottom, extent.right, extent.top);
  }
  const double width = extent.right - extent.left, height = extent.top - extent.bottom;
  // This also stops an extent to which nothing was added, if its sides are still inside out, and
  // values that are not numbers.
  if (!(width > 0 && height > 0)) {
    report_message("!x or y range is zero.");
    return {};
  }
  const PostscriptOptions& options = postscript_options;
  // This box is a square of 540 points around (306, 396), the middle of a Letter page.
  const std::array<int, 4> box = letter_page ? std::array<int, 4>{36, 126, 576, 666} : options.square_box;
  // The reach is kept free on both sides. At least one point remains, so the scale can't become
  // zero or negative.
  const double room_x = std::max(box[2] - box[0] - 2 * reach, 1.0), room_y = std::max(box[3] - box[1] - 2 * reach, 1.0);

  PagePlace place;
  // The tighter direction decides: 539.9 points for a drawing of 10 by 5 give min(53.99, 107.98) =
  // 53.99. A fixed par.psscale is taken as it is, even if the drawing then outgrows the box.
  place.scale = par.psscale > 0 ? par.psscale : std::min(room_x / width, room_y / height);
  const double middle_x = (box[0] + box[2]) / 2.0, middle_y = (box[1] + box[3]) / 2.0;
  // The middle of the extent lands on the middle of the box. With x from -4 to 6, scale 53.99 and
  // middle 306 the offset is 306 - 53.99 = 252.01.
  place.x_offset = middle_x - place.scale * (extent.left + extent.right) / 2;
  place.y_offset = middle_y - place.scale * (extent.bottom + extent.top) / 2;
  const bool square = options.box_rule != PostscriptOptions::Smallest;
  // In the example above half_x is 53.99 * 10 / 2 + 0.05 = 270, so the box runs from 36 to 576
  // again. Unless the smallest box is asked for, the height gets the same 270.
  const double half_x = place.scale * (square ? std::max(width, height) : width) / 2 + reach;
  const double half_y = place.scale * (square ? std::max(width, height) : height) / 2 + reach;
  place.left = middle_x - half_x, place.right = middle_x + half_x;
  place.bottom = place.label_top = middle_y - half_y, place.top = middle_y + half_y;
  // The box becomes the whole page, but label_top stays at the lower edge of the square, so the
  // name remains close to the drawing.
  if (options.box_rule == PostscriptOptions::FullPage) {
    place.left = place.bottom = 0;
    place.right = options.page_width, place.top = options.page_height;
    place.label_top = std::max(place.label_top, 1.3 * par.psfscale);  // on the page, also when the drawing is larger
  }
  return place;
}

void write_eps_header(OutputFile& file, const std::string& title, int llx, int lly, int urx, int ury) {
  file.printf("%%!PS-Adobe-2.0 EPSF-2.0\n%%%%Title: %s\n%%%%Creator: Vortikal\n", postscript_comment(title).c_str());
  file.write(
      "% The drawing consists of pieces, the farthest first. Each line of data is one piece.\n"
      "% The procedures that draw the pieces stand before the data and may be changed.\n"
      "% All lengths are in points.\n");
  file.printf("%%%%CreationDate: %s\n%%%%BoundingBox: %d %d %d %d\n%%%%Pages: 1\n%%%%EndComments\n\n",
              utc_time_stamp().c_str(), llx, lly, urx, ury);
}
void write_eps_header(OutputFile& file, const std::string& name, const PagePlace& place) {
  // Without a slash rfind returns npos, and adding 1 wraps it to 0, which keeps the whole name.
  const std::string title = figure_title.empty() ? name.substr(name.rfind('/') + 1) : figure_title;
  double left = place.left, right = place.right, bottom = place.bottom;
  if (const std::size_t letters = name_below_figure().size()) {
    // The width of the name is estimated at 0.6 of the font size per letter: 10 letters of 12
    // points reach 36 to either side.
    const double middle = (left + right) / 2, half = 0.3 * par.psfscale * double(letters);  // or a little less
    left = std::min(left, middle - half), right = std::max(right, middle + half);
    bottom = std::min(bottom, place.label_top - 1.3 * par.psfscale);
  }
  // The box is rounded outwards, but an error of calculation must not cost a whole point:
  // 35.9999999 becomes 36 and not 35.
  const double rounding = 1e-6;
  write_eps_header(file, title, int(std::floor(left + rounding)), int(std::floor(bottom + rounding)),
                   int(std::ceil(right - rounding)), int(std::ceil(place.top - rounding)));
}

void write_page_definitions(OutputFile& file, const PagePlace& place) {
  file.printf(
      "\n%% High resolution bounding box:\n/bbox_llx %f def /bbox_lly %f def /bbox_urx %f def /bbox_ury %f def\n\n",
      place.left, place.bottom, place.right, place.top);
  file.printf(
      "\n%% Conversion from Vortikal to PostScript coords:\n%%    x_ps = %f * x_vx + (%f)\n"
      "%%    y_ps = %f * y_vx + (%f)\n",
      place.scale, place.x_offset, place.scale, place.y_offset);
  file.printf("\n/psScale %f def\n/psXoff %f def\n/psYoff %f def\n\n", place.scale, place.x_offset, place.y_offset);
  // Takes x and y from the stack and leaves them in points. y is on top and is converted first;
  // the second exch restores the order.
  file.write("/toPS {psScale mul psYoff add exch psScale mul psXoff add exch} def\n\n");
}

bool write_prolog_file(OutputFile& file, const std::string& name) {
  const std::string path = find_file_path(name, FileUse::Own);
  if (path.empty()) return report_failure(text_printf("!can't find file %s", name.c_str()));
  const std::optional<std::string> content = read_whole_file(path);
  if (content) file.write(*content);
  // An empty file counts as success; only one that couldn't be read gives false.
  return bool(content);
}

std::string figure_file_name(const std::string& name) {
  return add_extension(postscript_options.extension, name.empty() ? "psout" : name);
}

}  // namespace vortikal
