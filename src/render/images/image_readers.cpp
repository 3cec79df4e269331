/*
 * Turns picture files into Images, and puts Images into textures or over the view. A loader reads
 * the whole file, parses its header, refuses sizes beyond kLargest before it reserves memory for
 * the picture, and then copies the samples; a failure gives an empty optional. The order of rows
 * depends on the loader: those that make RGBA for textures put the bottom row first, while
 * `showpnm` keeps the top row first. That command holds one picture, which the drawing steps show
 * until the scene changes.
 */
#include "render/images/image_readers.h"

#include <algorithm>
#include <cstdio>
#include <new>
#include <string_view>

#include <GL/freeglut.h>

#include "app/shell/changes.h"
#include "app/shell/display.h"
#include "app/shell/flat_drawing.h"
#include "app/shell/windows.h"
#include "command/command.h"
#include "core/bytes.h"
#include "core/files.h"
#include "core/numbers.h"
#include "core/output.h"
#include "core/parameters.h"
#include "core/program.h"
#include "render/appearance/colour.h"

namespace vortikal {

// Lets load_pam keep the colours of a picture that `anaglyph_greys` would otherwise turn grey.
bool anaglyph_textures = false;

namespace {

constexpr int kLargest = 8192;  // pixels to each side

std::optional<std::string> read_picture_file(const std::string& name) {
  const std::string path = find_file_or_complain(name);
  return path.empty() ? std::nullopt : read_whole_file(path);
}

/// A picture file whose header is text.
class HeaderReader {
 public:
  explicit HeaderReader(std::string_view bytes) : bytes_(bytes) {}
  /// The next line that is neither empty nor a comment; false after a message.
  bool pnm_read_line(std::string& line) {
    // A line must have an end: text after the last one counts as missing. Both CR and LF end a
    // line; where they come together, the LF leaves an empty line that the next call passes over.
    while (at_ < bytes_.size()) {
      const std::size_t end = bytes_.find_first_of("\r\n", at_);
      if (end == std::string_view::npos) break;
      line = bytes_.substr(at_, end - at_);
      at_ = end + 1;
      std::replace(line.begin(), line.end(), '\t', ' ');
      if (!line.empty() && line[0] != '#') return true;
    }
    report_message("!end of file before end of data");
    return false;
  }
  /// What follows the header; nothing after a message when these are fewer bytes.
  std::optional<std::string_view> samples(std::size_t count) const {
    // at_ only moves to just behind a line end that was found, so it can't exceed the size and the
    // difference can't wrap.
    if (bytes_.size() - at_ >= count) return bytes_.substr(at_, count);
    report_message("!end of file before end of data");
    return {};
  }

 private:
  std::string_view bytes_;
  std::size_t at_ = 0;
};

bool size_is_possible(int width, int height) {
  return width >= 1 && width <= kLargest && height >= 1 && height <= kLargest;
}

// P4, P5 and P6.

struct Pnm {
  // '4' is black and white in bits, '5' grey and '6' RGB in bytes.
  char kind;
  int width, height;
  // Points into the bytes given to pnm_open, which must outlive it.
  std::string_view samples;
};
std::optional<Pnm> pnm_open(const std::string& name, std::string_view file) {
  HeaderReader header(file);
  std::string line;
  Pnm pnm{};
  if (!header.pnm_read_line(line)) return {};
  if (line.size() < 2 || line[0] != 'P' || line[1] < '4' || line[1] > '6') {
    report_messagef("file `%s' not a PBM, PGM or PPM file", name.c_str());
    return {};
  }
  pnm.kind = line[1];
  if (!header.pnm_read_line(line)) return {};
  // Width and height may stand on one line or on two.
  const int numbers = std::sscanf(line.c_str(), "%d%d", &pnm.width, &pnm.height);
  if (numbers < 1 ||
      (numbers == 1 && (!header.pnm_read_line(line) || std::sscanf(line.c_str(), "%d", &pnm.height) != 1))) {
    report_message("!Something horrible has happened!");
    return {};
  }
  int most = 255;
  // A P4 file has no largest sample: its data follow the size at once.
  if (pnm.kind != '4' && (!header.pnm_read_line(line) || std::sscanf(line.c_str(), "%d", &most) != 1 || most > 255)) {
    report_messagef("!file `%s' has more than one byte a sample", name.c_str());
    return {};
  }
  if (!size_is_possible(pnm.width, pnm.height)) {
    output_textf("unacceptable size of (%d, %d) for image, aborting load\n", pnm.width, pnm.height);
    return {};
  }
  // Rows of bits are filled up to whole bytes: a width of 10 takes (10 + 7) / 8 = 2. The size was
  // checked first, so the number of bytes is at most 3 * 8192 * 8192, about 201 million.
  const std::size_t row = pnm.kind == '4' ? (pnm.width + 7) / 8 : pnm.kind == '5' ? pnm.width : 3 * pnm.width;
  const auto samples = header.samples(row * pnm.height);
  if (!samples) return {};
  pnm.samples = *samples;
  return pnm;
}

// P7.

struct Pam {
  int width = 0, height = 0, depth = 0, most = 0, type = 0;
};
struct TupleType {
  std::string_view line;
  int type, channels;
};
enum { kGrey = 1, kRgb = 2, kRgba = 3, kGreyAlpha = 4, kSlide = 5 };
const TupleType kTupleTypes[] = {{"TUPLTYPE GRAYSCALE", kGrey, 1},
                                 {"TUPLTYPE RGB", kRgb, 3},
                                 {"TUPLTYPE RGBA", kRgba, 4},
                                 {"TUPLTYPE RGB_ALPHA", kRgba, 4},
                                 {"TUPLTYPE GRAYSCALE_ALPHA", kGreyAlpha, 2},
                                 {"TUPLTYPE SLIDE", kSlide, 1}};

/// Gives the bytes of a pixel; 0 after a message.
int pam_read_header(HeaderReader& header, Pam& pam) {
  const auto refuse = [](const std::string& message) {
    report_message(message);
    return 0;
  };
  std::string line;
  if (!header.pnm_read_line(line)) return 0;
  if (line != "P7") return refuse("!not a PAM file");
  int channels = 0;
  // The first letter alone picks the entry, and a line that begins with E ends the header. The
  // entries may come in any order. What is still 0 afterwards counts as missing, and so does a
  // TUPLTYPE that isn't in the table.
  for (;;) {
    if (!header.pnm_read_line(line)) return 0;
    const char* text = line.c_str();
    if (line[0] == 'E') break;
    if (line[0] == 'H') {
      std::sscanf(text, "HEIGHT %d", &pam.height);
    } else if (line[0] == 'W') {
      std::sscanf(text, "WIDTH %d", &pam.width);
    } else if (line[0] == 'D') {
      std::sscanf(text, "DEPTH %d", &pam.depth);
    } else if (line[0] == 'M') {
      std::sscanf(text, "MAXVAL %d", &pam.most);
    } else if (line[0] == 'T') {
      for (const TupleType& type : kTupleTypes)
        if (line == type.line) pam.type = type.type, channels = type.channels;
    } else {
      return refuse("!unknown header entry `" + line + "'");
    }
  }
  if (!pam.width || !pam.height || !pam.depth || !pam.most || !pam.type)
    return refuse("!can't understand header information");
  if (!size_is_possible(pam.width, pam.height)) return refuse("!image too large");
  if (pam.most < 0 || pam.most > 255) return refuse("!the samples of this image are too large");
  return channels;
}

// PIX and MATTE: rows of runs, each a count and a pixel.

/// As RGB, from the top down.
std::optional<Image> read_runs(const std::string& name, std::string_view file) {
  ByteReader in(file);
  const int width = in.read_short_be(), height = in.read_short_be();
  in.take(4);  // where the picture lay in a larger one
  const int bits = in.read_short_be();
  if (!in.ok() || (bits != 24 && bits != 8)) {
    report_messagef("!file `%s' is not a PIX or MATTE file", name.c_str());
    return {};
  }
  if (!size_is_possible(width, height)) {
    report_message("!image too large");
    return std::nullopt;
  }
  output_text(bits == 24 ? "Image is 24-bit PIX.\n" : "Image is 8-bit MATTE.\n");
  Image image(width, height, 3);
  for (int y = 0; y < height; ++y) {
    for (int x = 0; x < width && in.ok();) {
      // A run can't go beyond its row: at x = 7 of 10 a count of 5 is cut to 3. A count of 0 draws
      // nothing but uses up its bytes, so the loop ends with the data at the latest.
      const int run = std::min<int>(in.read_byte(), width - x);
      // The bytes of a pixel come as blue, green, red. In an 8-bit file there is one, which serves
      // for all three.
      std::uint8_t blue = in.read_byte(), green = blue, red = blue;
      if (bits == 24) green = in.read_byte(), red = in.read_byte();
      for (const int end = x + run; x < end; ++x) {
        std::uint8_t* pixel = image.pixel(x, y);
        pixel[0] = red, pixel[1] = green, pixel[2] = blue;
      }
    }
    // Missing bytes are noticed only after the run was drawn, so the whole picture is given up.
    if (!in.ok()) {
      report_message("!end of file before end of data");
      return std::nullopt;
    }
  }
  return image;
}

void tell_size(const Image& image, int transparent) {
  if (par.verbose) output_textf("file of size %dx%d read (%d trans).\n", image.width, image.height, transparent);
}

/// From RGB; also turns the rows round.
Image with_alpha(const Image& rgb, const KeyColour& key) {
  Image image(rgb.width, rgb.height, 4);
  int transparent = 0;
  for (int y = 0; y < rgb.height; ++y)
    for (int x = 0; x < rgb.width; ++x) {
      const std::uint8_t* from = rgb.pixel(x, y);
      // copy_n returns the place behind the three colours, which is the alpha. The mirrored y puts
      // the bottom row first, where OpenGL textures begin.
      std::uint8_t* to = std::copy_n(from, 3, image.pixel(x, rgb.height - 1 - y));
      // Without a key every pixel is opaque; with one, pixels of exactly that colour get alpha 0.
      const bool hidden = key && std::equal(key->begin(), key->end(), from);
      *to = hidden ? 0 : 255;
      transparent += hidden;
    }
  tell_size(image, transparent);
  return image;
}

// The command.

/// As RGBA from the top down. The white of a PBM is transparent.
std::optional<Image> read_to_show(const std::string& name) {
  const auto file = read_picture_file(name);
  const auto pnm = file ? pnm_open(name, *file) : std::nullopt;
  if (!pnm) return {};
  Image image(pnm->width, pnm->height, 4);
  for (int y = 0; y < pnm->height; ++y)
    for (int x = 0; x < pnm->width; ++x) {
      std::uint8_t* pixel = image.pixel(x, y);
      const std::size_t at = std::size_t(y) * pnm->width + x;
      pixel[3] = 255;
      if (pnm->kind == '6') {
        std::copy_n(&pnm->samples[3 * at], 3, pixel);
      } else if (pnm->kind == '5') {
        std::fill_n(pixel, 3, pnm->samples[at]);
      } else {
        const int row = (pnm->width + 7) / 8;
        // The leftmost pixel is the highest bit of its byte. In a row of 10 pixels, x = 9 lies in
        // byte 1 under the mask 0x80 >> 1 = 0x40.
        const bool black = pnm->samples[std::size_t(y) * row + x / 8] & 0x80 >> x % 8;
        std::fill_n(pixel, 3, black ? 0 : 255);
        pixel[3] = black ? 255 : 0;
      }
    }
  return image;
}

/// Lies over the scene until that changes.
std::optional<Image> shown_picture;

void showpnm_command(const CommandWords& line) {
  if (!program.graphics) return;
  if (line.count() < 1 || line.count() > 3) return report_message("!Wrong number of arguments.");
  auto image = read_to_show(line.word(1));
  if (!image) return;
  // Waiting changes are drawn before the picture is set. The Prepare step drops the picture when
  // it finds a change pending, so the other order could remove it before it was seen.
  redisplay_if_dirty();
  display_view();  // with every change that came before the picture
  shown_picture = std::move(image);
  redisplay_window(kViewWindow);
}

void draw_shown_picture() {
  if (!shown_picture) return;
  const Image& image = *shown_picture;
  const int width = windows[kViewWindow].width, height = windows[kViewWindow].height;
  const FlatDrawing flat(width, height);
  glPushClientAttrib(GL_CLIENT_PIXEL_STORE_BIT);
  glEnable(GL_BLEND);
  glBlendFunc(GL_SRC_ALPHA, GL_ONE_MINUS_SRC_ALPHA);
  // In the middle of the window. A raster position outside it would hide everything, a shifted one doesn't.
  glRasterPos2i(width / 2, height / 2);
  // Without a bitmap glBitmap just moves the raster position, here to the upper left corner of the
  // picture. In a window of 400x300 a picture of 100x60 starts at (200 - 50, 150 + 30) = (150,
  // 180).
  glBitmap(0, 0, 0, 0, float(-(image.width / 2)), float(image.height / 2), nullptr);
  // The top row comes first in memory, so the rows have to be drawn downwards.
  glPixelZoom(1, -1);
  glPixelStorei(GL_UNPACK_ALIGNMENT, 1);
  glDrawPixels(image.width, image.height, GL_RGBA, GL_UNSIGNED_BYTE, image.samples.data());
  glPopClientAttrib();
}

}  // namespace

std::optional<Image> read_raw_pnm(const std::string& name) {
  const auto file = read_picture_file(name);
  const auto pnm = file ? pnm_open(name, *file) : std::nullopt;
  if (!pnm) return {};
  if (pnm->kind == '4') {
    report_message("!Can handle only raw (binary) PPM or PGM files.");
    return std::nullopt;
  }
  Image image(pnm->width, pnm->height, 3);
  if (pnm->kind == '6') {
    std::copy(pnm->samples.begin(), pnm->samples.end(), image.samples.begin());
    turn_rows(image);
  } else {
    for (std::size_t i = 0; i < pnm->samples.size(); ++i) std::fill_n(&image.samples[3 * i], 3, pnm->samples[i]);
  }
  if (par.verbose) output_textf("file of size %dx%d read.\n", image.width, image.height);
  return image;
}

std::optional<Image> pnm_load_rgba(const std::string& name, const KeyColour& key) {
  const auto file = read_picture_file(name);
  const auto pnm = file ? pnm_open(name, *file) : std::nullopt;
  if (!pnm) return {};
  if (pnm->kind != '6') {
    report_message("!Can handle only raw (binary) PPM files.");
    return std::nullopt;
  }
  Image rgb(pnm->width, pnm->height, 3);
  std::copy(pnm->samples.begin(), pnm->samples.end(), rgb.samples.begin());
  return with_alpha(rgb, key);
}

std::optional<Image> load_pam(const std::string& name, bool grey_alpha, double alpha_scale) {
  const auto file = read_picture_file(name);
  if (!file) return {};
  HeaderReader header(*file);
  Pam pam;
  const int channels = pam_read_header(header, pam);
  const auto samples = channels ? header.samples(std::size_t(pam.width) * pam.height * channels) : std::nullopt;
  if (!samples) return {};
  if (par.verbose >= 2)
    output_textf("loading %dx%dx%d PAM image of type %d/%d\n", pam.width, pam.height, pam.depth, pam.most, pam.type);
  const bool coloured = pam.type == kRgb || pam.type == kRgba;
  if (coloured && anaglyph_textures) output_text("loading anaglyph texture\n");
  const bool to_grey = coloured && anaglyph_greys && !anaglyph_textures;
  const auto scaled = [&](int alpha) { return std::uint8_t(round_to_int(alpha * alpha_scale)); };
  Image image;
  // The largest size takes 8192 * 8192 * 4 bytes, 256 MiB. When that can't be had, only this
  // picture is given up.
  try {
    image = Image(pam.width, pam.height, 4);
  } catch (const std::bad_alloc&) {
    report_message("!can't get memory in load_pam (), panicking");
    return {};
  }
  for (int y = 0; y < pam.height; ++y)
    for (int x = 0; x < pam.width; ++x) {
      const auto* from =
          reinterpret_cast<const std::uint8_t*>(&(*samples)[(std::size_t(y) * pam.width + x) * channels]);
      std::uint8_t* to = image.pixel(x, pam.height - 1 - y);
      if (coloured) {
        std::copy_n(from, 3, to);
        // Pixels without an alpha of their own count as opaque before the scaling: with an
        // alpha_scale of 0.2 they get 255 * 0.2 = 51.
        to[3] = scaled(channels == 4 ? from[3] : 255);
        // 21846 / 65536 is slightly more than a third, which keeps white at 255 although the
        // division rounds down: 765 * 21846 / 65536 gives 255, while 21845 would give 254.
        if (to_grey) std::fill_n(to, 3, std::uint8_t((from[0] + from[1] + from[2]) * 21846 / 65536));
      } else if (pam.type == kGreyAlpha) {
        std::fill_n(to, 3, from[0]);
        to[3] = from[1];
      } else {
        // A single sample is reversed for colour and alpha alike: 0 becomes opaque white, 255
        // fully transparent black. With grey_alpha a grey picture keeps its own levels, and the
        // alpha alone is reversed.
        std::fill_n(to, 4, std::uint8_t(255 - from[0]));
        if (grey_alpha && pam.type == kGrey) std::fill_n(to, 3, from[0]);
      }
    }
  return image;
}

std::optional<Image> pix_read_rgb(const std::string& name) {
  const auto file = read_picture_file(name);
  auto image = file ? read_runs(name, *file) : std::nullopt;
  if (image) tell_size(*image, 0);
  return image;
}

std::optional<Image> pix_load_rgba(const std::string& name, const KeyColour& key) {
  const auto file = read_picture_file(name);
  const auto image = file ? read_runs(name, *file) : std::nullopt;
  return image ? std::optional(with_alpha(*image, key)) : std::nullopt;
}

void turn_rows(Image& image) {
  const std::size_t row = std::size_t(image.width) * image.channels;
  // With an odd height the middle row stays where it is.
  for (int y = 0; y < image.height / 2; ++y)
    std::swap_ranges(image.pixel(0, y), image.pixel(0, y) + row, image.pixel(0, image.height - 1 - y));
}

// Fills the texture that is bound at the time. The smaller levels built here are needed by the
// mipmap filter; without them the texture would be incomplete and not be applied.
void make_texture(const Image& picture) {
  for (const GLenum side : {GL_TEXTURE_WRAP_S, GL_TEXTURE_WRAP_T})
    glTexParameteri(GL_TEXTURE_2D, side, GL_CLAMP_TO_EDGE);
  glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAG_FILTER, GL_LINEAR);
  glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, GL_LINEAR_MIPMAP_LINEAR);
  glPushClientAttrib(GL_CLIENT_PIXEL_STORE_BIT);
  glPixelStorei(GL_UNPACK_ALIGNMENT, 1);
  gluBuild2DMipmaps(GL_TEXTURE_2D, GL_RGBA, picture.width, picture.height, picture.channels == 4 ? GL_RGBA : GL_RGB,
                    GL_UNSIGNED_BYTE, picture.samples.data());
  glPopClientAttrib();
}

void register_image_readers() {
  register_command("showpnm", showpnm_command);
  // Drops the picture as soon as a frame is drawn with a change pending.
  on_draw(DrawStep::Prepare, [] {
    if (par.dirty || par.locdirty) shown_picture.reset();
  });
  on_draw(DrawStep::Accumulation, draw_shown_picture);
}

}  // namespace vortikal
