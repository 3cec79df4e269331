/*
 * Writes the pixels of shaded and textured quads as hexadecimal PostScript strings, one `{<...>}`
 * for each quad. The shading, the texture and the `pspattern` command all take the size of a patch
 * from the same two clamped functions. The texture is shared state: open_ps_file_texture must have
 * succeeded before add_texture_image is called, because that takes remainders by the rows and
 * columns of the texture, which are zero until then.
 */
#include "export/figures/patch_images.h"

#include <algorithm>
#include <cctype>
#include <utility>

#include "core/files.h"
#include "core/numbers.h"
#include "core/output.h"
#include "core/parameters.h"
#include "core/strings.h"
#include "export/figures/postscript_options.h"
#include "export/figures/postscript_prolog.h"
#include "render/appearance/component_colours.h"

namespace vortikal {

namespace {

constexpr int kMostPixels = 256;  // of a side

// Two digits for one byte; the fraction is cut off, not rounded. A value of 126.5 becomes 126 and
// is written as 7e.
void add_hex(std::string& out, double value) {
  static const char digits[] = "0123456789abcdef";
  const int byte = int(std::clamp(value, 0.0, 255.0));
  out += digits[byte >> 4];
  out += digits[byte & 15];
}

/// The rows and columns of the pattern that psmode 5 lays over every patch. It is blank: nobody can fill it yet.
std::pair<int, int> pattern_size;

struct Texture {
  int rows = 0, columns = 0;
  // One byte a pixel, row after row, so its length is rows times columns.
  std::string pixels;
};
Texture texture;

/// The next number of a PGM header, with comments skipped; -1 when there is none.
long read_header_number(std::string_view text, std::size_t& at) {
  while (at < text.size() && (std::isspace((unsigned char)text[at]) || text[at] == '#')) {
    // A comment is skipped up to its line end, which the next round takes as a blank; a comment
    // without a line end runs to the end of the text.
    if (text[at] == '#')
      at = std::min(text.find('\n', at), text.size());
    else
      ++at;
  }
  // Stays -1 unless a digit follows, so that a missing number differs from a written 0. The bound
  // in the loop stops after at most nine significant digits, which fit a 32-bit long.
  long number = -1;
  for (; at < text.size() && std::isdigit((unsigned char)text[at]) && number < 100'000'000; ++at)
    number = std::max(number, 0L) * 10 + text[at] - '0';
  return number;
}

}  // namespace

int patch_image_columns() {
  return std::clamp(par.psM, 1, kMostPixels);
}
int patch_image_rows() {
  return std::clamp(par.psN, 1, kMostPixels);
}

void ps_interpolate_patch(std::string& out, const psoutFragment& fragment, double a, double b, double c) {
  const int m = patch_image_columns(), n = patch_image_rows();
  if (par.psmode == 5) pattern_size = {n, m};
  const Colour own = figure_colour(fragment.component);
  // A component that still has the colour of its hue is shaded through its hue; one with a colour
  // of its own has the three channels scaled by the light.
  const bool by_hue = par.psmode == 11 || pack_colour(own) == pack_colour(hue_of_component(fragment.component));
  const double hue = par.psmode == 11 ? fragment.hue : par.hstart + fragment.component * par.hincr;
  out += "{<";
  for (int j = 0; j < n; ++j)
    for (int i = 0; i < m; ++i) {
      // Shades are taken at pixel centres, not at the corners. With m = 2, a = c = 0 and b = 1 the
      // columns get 1/4 and 3/4.
      const double value = a + (b - a) * (2 * i + 1) / (2 * m) + (c - a) * (2 * j + 1) / (2 * n);
      if (par.psmode == 10 || par.psmode == 11) {
        const double light = clamp01(value);
        const Colour colour = by_hue ? hsv_to_rgb_hook(hue, par.saturation, light)
                                     : Colour{light * own.red, light * own.green, light * own.blue};
        for (double channel : {colour.red, colour.green, colour.blue}) add_hex(out, 253 * channel);
      } else if (par.psmode == 5) {
        add_hex(out, 0.5 * 253 * value);
      } else {
        add_hex(out, 253 * value);
      }
    }
  out += par.pszinfo ? ">} " : ">}\n";
}

bool open_ps_file_texture() {
  const std::string& name = postscript_options.texture;
  const std::optional<std::string> content = read_whole_file(find_file_path(name));
  if (!content) return report_failure("!Can't open texture file.");
  // Steps over the two letters of the magic word, which are compared only after the numbers are
  // read.
  std::size_t at = 2;
  const long columns = read_header_number(*content, at), rows = read_header_number(*content, at),
             most = read_header_number(*content, at);
  ++at;  // the one blank before the pixels
  // The test of `at` must precede the subtraction, which is unsigned and would wrap. Dividing by
  // the rows avoids a product that could overflow.
  if (!content->starts_with("P5") || columns < 1 || rows < 1 || most < 1 || most > 255 || at > content->size() ||
      std::size_t(columns) > (content->size() - at) / std::size_t(rows))
    return report_failure(text_printf("!File `%s' not a raw PGM file.", name.c_str()));
  // Replaced only when all tests have passed, so a bad file leaves the former texture in place.
  // Bytes behind the last pixel are dropped.
  texture = {int(rows), int(columns), content->substr(at, std::size_t(columns * rows))};
  output_textf("Reading PGM file %ld rows by %ld cols (%ld pixels).\n", rows, columns, rows * columns);
  return true;
}

void add_texture_image(std::string& out, int npoly) {
  const int m = patch_image_columns(), n = patch_image_rows();
  // Quads are numbered along the segments first. With 10 segments and patches of 4 by 4, quad 25
  // starts at row 8 and column 20.
  const int first_row = npoly / par.nsegments * n, first_column = npoly % par.nsegments * m;
  out += "{<";
  // The remainders repeat the texture in both directions when the tube needs more pixels than it
  // has.
  for (int r = first_row; r < first_row + n; ++r)
    for (int c = first_column; c < first_column + m; ++c)
      add_hex(out,
              (unsigned char)texture.pixels[std::size_t(r % texture.rows) * texture.columns + c % texture.columns]);
  out += ">}\n";
}

void pspattern_command(const CommandWords& line) {
  if (line.count() == 0) return report_message("!Needs an argument.");
  const int rows = patch_image_rows(), columns = patch_image_columns();
  if (match_abbrev(line.word(1), "set") || pattern_size != std::pair(rows, columns)) {
    pattern_size = {rows, columns};
    output_textf("Input pattern %d by %d:\n", rows, columns);
    report_message("!Not implemented yet, filling with zeros.");
  }
  if (match_abbrev(line.word(1), "pass")) return;
  output_text("\nPatch Pattern:  \n");
  for (int j = 0; j < rows; ++j) {
    output_textf("     row %d: ", j);
    for (int i = 0; i < columns; ++i) output_text("   0");
    output_text("\n");
  }
  output_text("\n");
}

}  // namespace vortikal
