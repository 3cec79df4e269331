// Texts in bitmap fonts.

#include <GL/freeglut.h>

#include "app/windows.h"
#include "core/program.h"

namespace vortikal {

namespace {

// This is no font in `glut_font`, so texts are still measured with it, as 8 x 13.
constexpr int kNoText = 21;
int current_font = 0;

void* glut_font(int font) {
  switch (font) {
    case 1:
      return GLUT_BITMAP_HELVETICA_12;
    case 2:
      return GLUT_BITMAP_HELVETICA_18;
    case 3:
      return GLUT_BITMAP_TIMES_ROMAN_24;
    case 4:
      return GLUT_BITMAP_TIMES_ROMAN_10;
    case 5:
      return GLUT_BITMAP_9_BY_15;
    case 10:
      return GLUT_BITMAP_HELVETICA_10;
    default:
      return GLUT_BITMAP_8_BY_13;
  }
}
// The chosen font decides here even for `draw_text_font`, so 21 silences that too, whatever font
// it is given.
bool can_draw() {
  return program.graphics && current_font != kNoText;
}

// GLUT's bitmap fonts take one byte for a letter, hence the conversion. Each letter moves the
// raster position on to the next one.
void draw_letters(void* font, const std::string& text) {
  for (unsigned char c : latin1_text(text)) glutBitmapCharacter(font, c);
}

}  // namespace

std::string latin1_text(std::string_view text) {
  std::string out;
  out.reserve(text.size());
  for (std::size_t i = 0; i < text.size(); ++i) {
    const unsigned char c = (unsigned char)text[i];
    // The first byte tells how many follow. 0x80 to 0xc1 can't begin a sequence and stay single
    // bytes.
    int more = c >= 0xf0 ? 3 : c >= 0xe0 ? 2 : c >= 0xc2 ? 1 : 0;
    for (int k = 1; k <= more; ++k)
      if (i + k >= text.size() || (text[i + k] & 0xc0) != 0x80) more = 0;  // no UTF-8, but a letter as it is
    // 0xc2 and 0xc3 lead to all of Latin-1 above ASCII: c3 a9 gives 0x30e9, cut to e9. Longer or
    // higher sequences become one question mark.
    if (more == 1 && c <= 0xc3)
      out += char((c << 6 | (text[i + 1] & 0x3f)) & 0xff);
    else if (more)
      out += '?';
    else
      out += char(c);
    i += more;
  }
  return out;
}

std::string utf8_text(std::string_view latin1) {
  std::string out;
  for (unsigned char c : latin1) {
    // Latin-1 e9 becomes c3 a9. The input must not be UTF-8 already, or its bytes would be encoded
    // twice.
    if (c >= 0x80) out += char(0xc0 | c >> 6);
    out += char(c < 0x80 ? c : 0x80 | (c & 0x3f));
  }
  return out;
}

void set_text_font(int font) {
  current_font = font;
}

void draw_text_font(int font, const std::string& text, const Vector3& at) {
  if (!can_draw()) return;
  // OpenGL takes the current colour over at this call, so it must be set before. When the point is
  // clipped, the whole text is missing.
  glRasterPos3d(at.x, at.y, at.z);
  draw_letters(glut_font(font), text);
}
void draw_text(const std::string& text, const Vector3& at) {
  draw_text_font(current_font, text, at);
}

void draw_label_3d(const std::string& text, const Vector3& at) {
  if (!can_draw()) return;
  constexpr float kRaise = 5;  // pixels
  void* font = glut_font(current_font);
  glRasterPos3d(at.x, at.y, at.z);
  for (std::size_t i = 0; i < text.size(); ++i) {
    if (text[i] == '^' || text[i] == '_') {
      // An empty bitmap draws nothing but moves the raster position. Shifts add up, so `x^2_` ends
      // on the line where it began.
      glBitmap(0, 0, 0, 0, 0, text[i] == '^' ? kRaise : -kRaise, nullptr);
    } else if (text[i] == '`' && i + 1 < text.size()) {
      // The chosen font holds to the end of the label. A backquote at the very end has no letter
      // behind it and is drawn.
      switch (text[++i]) {
        case 'H':
          font = GLUT_BITMAP_HELVETICA_18;
          break;
        case 'h':
          font = GLUT_BITMAP_HELVETICA_12;
          break;
        case 'T':
          font = GLUT_BITMAP_TIMES_ROMAN_24;
          break;
        default:
          font = GLUT_BITMAP_8_BY_13;
      }
    } else {
      // Searching from `i + 1` takes at least one character, so the loop moves on even at a last
      // backquote.
      const std::size_t end = std::min(text.find_first_of("^_`", i + 1), text.size());
      draw_letters(font, text.substr(i, end - i));
      i = end - 1;
    }
  }
}

int text_width(int font, const std::string& text) {
  // Without graphics no font can be asked, so each byte counts as 8 pixels.
  if (!program.graphics) return 8 * int(text.size());
  int width = 0;
  for (unsigned char c : latin1_text(text)) width += glutBitmapWidth(glut_font(font), c);
  return width;
}
int text_width_current(const std::string& text) {
  return text_width(current_font, text);
}

}  // namespace vortikal
