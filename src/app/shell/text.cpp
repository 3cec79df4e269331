// Texts in bitmap fonts.

#include <algorithm>
#include <array>
#include <map>
#include <vector>

#define GL_GLEXT_PROTOTYPES
#include <GL/freeglut.h>
#include <GL/glext.h>

#include "app/shell/flat_drawing.h"
#include "app/shell/text_scale.h"
#include "app/shell/text_switch.h"
#include "app/shell/windows.h"
#include "core/program.h"

namespace vortikal {

int text_scale = 1;

namespace {

// This number draws nothing, but is kept in `current_font` like a font.
constexpr int kNoText = 21;
int current_font = 0;

// Numbers without an entry, 0 and 21 among them, give the 8 by 13 font, so the result is never
// null and widths can be asked for while texts are off.
void* glut_font(int font) {
  static const std::map<int, void*> fonts = {{1, GLUT_BITMAP_HELVETICA_12},   {2, GLUT_BITMAP_HELVETICA_18},
                                             {3, GLUT_BITMAP_TIMES_ROMAN_24}, {4, GLUT_BITMAP_TIMES_ROMAN_10},
                                             {5, GLUT_BITMAP_9_BY_15},        {10, GLUT_BITMAP_HELVETICA_10}};
  const auto found = fonts.find(font);
  return found == fonts.end() ? GLUT_BITMAP_8_BY_13 : found->second;
}
bool can_draw() {
  return program.graphics && !bitmap_text_off();
}

// Enlarged letters. GLUT doesn't hand out its bitmaps, so a letter is drawn into a cell and read back.

constexpr int kCell = 40, kMargin = 8;  // pixels; the margin lies before and under the letter
using Cell = std::array<std::array<GLubyte, kCell>, kCell>;

// Draws one letter in white on black into a renderbuffer of its own and reads the red channel
// back, so the window's picture isn't touched. Row 0 of the cell is the lowest one, as OpenGL
// counts. The frame buffer and shader program bound before are bound again at the end, since this
// may happen in the middle of drawing a picture.
Cell read_letter(void* font, unsigned char letter) {
  GLint frame_before = 0, program_before = 0;
  glGetIntegerv(GL_FRAMEBUFFER_BINDING, &frame_before);
  glGetIntegerv(GL_CURRENT_PROGRAM, &program_before);
  GLuint frame = 0, store = 0;
  glGenRenderbuffers(1, &store);
  glBindRenderbuffer(GL_RENDERBUFFER, store);
  glRenderbufferStorage(GL_RENDERBUFFER, GL_RGBA8, kCell, kCell);
  glGenFramebuffers(1, &frame);
  glBindFramebuffer(GL_FRAMEBUFFER, frame);
  glFramebufferRenderbuffer(GL_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, GL_RENDERBUFFER, store);
  // The letter needs the fixed pipeline; a bound shader could give its pixels another colour.
  glUseProgram(0);
  Cell cell{};
  {
    const FlatDrawing flat(kCell, kCell);
    glClearColor(0, 0, 0, 0);
    glClear(GL_COLOR_BUFFER_BIT);
    glColor3d(1, 1, 1);
    // Starting inside the cell leaves room for the parts of letters that reach below the base line
    // or left of the origin.
    glWindowPos2i(kMargin, kMargin);
    glutBitmapCharacter(font, letter);
    // Rows are 40 bytes long, a multiple of 4, so the default pack alignment puts no gaps between
    // them.
    glReadPixels(0, 0, kCell, kCell, GL_RED, GL_UNSIGNED_BYTE, cell.data());
  }
  glUseProgram(GLuint(program_before));
  glBindFramebuffer(GL_FRAMEBUFFER, GLuint(frame_before));
  glDeleteFramebuffers(1, &frame);
  glDeleteRenderbuffers(1, &store);
  return cell;
}

/// The bits of a cell at `text_scale`. Its edges run between the pixels' centres, which rounds the steps off.
std::vector<GLubyte> enlarged(const Cell& cell) {
  const int size = kCell * text_scale;
  // `size` is a multiple of 40 and so of 8: each row fills whole bytes, and the bits need no
  // padding.
  std::vector<GLubyte> bits(std::size_t(size) * size / 8);
  // At scale 2 the pixels 0, 1, 2 fall on 0 (clamped from -0.25), 0.25 and 0.75. The upper limit
  // of 38.999 keeps `int(u) + 1` at 39, the last index of the cell.
  const auto in_cell = [](int i) { return std::clamp((i + 0.5) / text_scale - 0.5, 0.0, kCell - 1.001); };
  for (int y = 0; y < size; ++y)
    for (int x = 0; x < size; ++x) {
      const double u = in_cell(x), v = in_cell(y);
      const auto across = [&](int row) { return std::lerp(cell[row][int(u)], cell[row][int(u) + 1], u - int(u)); };
      // Blends the four neighbours and sets the bit above about 107 of 255. Between a lit and a
      // dark pixel, 0.25 of the way gives 191 and is set, 0.75 gives 64 and is not. The leftmost
      // pixel is the highest bit, as glBitmap expects.
      if (std::lerp(across(int(v)), across(int(v) + 1), v - int(v)) > 0.42 * 255)
        bits[(std::size_t(y) * size + x) / 8] |= GLubyte(0x80 >> x % 8);
    }
  return bits;
}

void draw_enlarged_letter(void* font, unsigned char letter) {
  static std::map<std::pair<void*, unsigned char>, std::vector<GLubyte>> known;
  const int size = kCell * text_scale;
  std::vector<GLubyte>& bits = known[{font, letter}];
  // The size tells whether the kept bits fit: a new entry is empty, and a changed `text_scale`
  // gives another size. Only then is the letter read again.
  if (bits.size() != std::size_t(size) * size / 8) bits = enlarged(read_letter(font, letter));
  glPushClientAttrib(GL_CLIENT_PIXEL_STORE_BIT);
  // Rows have 5 bytes per step of scale, 10 at scale 2, which the default alignment of 4 would
  // misread.
  glPixelStorei(GL_UNPACK_ALIGNMENT, 1);
  const float margin = float(kMargin * text_scale);
  // The origin skips the enlarged margin, so the letter stands where the small one would. The
  // raster position then moves on by the enlarged width, ready for the next letter.
  glBitmap(size, size, margin, margin, float(glutBitmapWidth(font, letter) * text_scale), 0, bits.data());
  glPopClientAttrib();
}

void draw_letters(void* font, const std::string& text) {
  for (unsigned char c : latin1_text(text))
    text_scale > 1 ? draw_enlarged_letter(font, c) : glutBitmapCharacter(font, c);
}

}  // namespace

// Text that is already Latin-1 mostly passes unchanged, because a byte that begins no complete
// UTF-8 sequence is copied as it is. Letters beyond Latin-1 become one `other` each.
std::string latin1_text(std::string_view text, char other) {
  std::string out;
  out.reserve(text.size());
  for (std::size_t i = 0; i < text.size(); ++i) {
    const unsigned char c = (unsigned char)text[i];
    int more = c >= 0xf0 ? 3 : c >= 0xe0 ? 2 : c >= 0xc2 ? 1 : 0;
    // Setting `more` to 0 also ends this loop, so a sequence cut off by the end of the text isn't
    // read further.
    for (int k = 1; k <= more; ++k)
      if (i + k >= text.size() || (text[i + k] & 0xc0) != 0x80) more = 0;  // no UTF-8, but a letter as it is
    // Lead bytes c2 and c3 cover 80 to ff: c3 a9 gives e9.
    if (more == 1 && c <= 0xc3)
      out += char((c << 6 | (text[i + 1] & 0x3f)) & 0xff);
    else if (more)
      out += other;
    else
      out += char(c);
    i += more;
  }
  return out;
}

// The way back for single bytes: e9 becomes c3 a9, and ASCII stays one byte.
std::string utf8_text(std::string_view latin1) {
  std::string out;
  for (unsigned char c : latin1) {
    if (c >= 0x80) out += char(0xc0 | c >> 6);
    out += char(c < 0x80 ? c : 0x80 | (c & 0x3f));
  }
  return out;
}

void set_text_font(int font) {
  current_font = font;
}
int text_font() {
  return current_font;
}
bool bitmap_text_off() {
  return current_font == kNoText;
}
// Goes to font 0, not to the font before 21; any other font is left alone.
void switch_bitmap_text_on() {
  if (bitmap_text_off()) set_text_font(0);
}

void draw_text_font(int font, const std::string& text, const Vector3& at) {
  if (!can_draw()) return;
  glRasterPos3d(at.x, at.y, at.z);
  draw_letters(glut_font(font), text);
}
void draw_text(const std::string& text, const Vector3& at) {
  draw_text_font(current_font, text, at);
}

// Draws piecewise, with marks in the text: ^ and _ move up and down, and a backquote with a letter
// changes the font. A shift lasts until the opposite mark, so "x^2_" ends on the line where it
// began.
void draw_label_3d(const std::string& text, const Vector3& at) {
  if (!can_draw()) return;
  const float raise = 5.0f * float(text_scale);  // pixels
  void* font = glut_font(current_font);
  glRasterPos3d(at.x, at.y, at.z);
  for (std::size_t i = 0; i < text.size(); ++i) {
    if (text[i] == '^' || text[i] == '_') {
      // An empty bitmap draws nothing but moves the raster position in pixels, whatever the
      // matrices are.
      glBitmap(0, 0, 0, 0, 0, text[i] == '^' ? raise : -raise, nullptr);
    } else if (text[i] == '`' && i + 1 < text.size()) {
      const char letter = text[++i];
      // Any other letter after the backquote gives font 0, not the font that `font` chose.
      font = glut_font(letter == 'h' ? 1 : letter == 'H' ? 2 : letter == 'T' ? 3 : 0);
    } else {
      // The search starts one letter further on, so a lone backquote at the end is drawn and the
      // loop still advances.
      const std::size_t end = std::min(text.find_first_of("^_`", i + 1), text.size());
      draw_letters(font, text.substr(i, end - i));
      i = end - 1;
    }
  }
}

int text_width(int font, const std::string& text) {
  // Without windows GLUT can't be asked; 8 is the width of the default font, taken for each byte.
  if (!program.graphics) return 8 * int(text.size());
  int width = 0;
  for (unsigned char c : latin1_text(text)) width += glutBitmapWidth(glut_font(font), c);
  return width;
}
int text_width_current(const std::string& text) {
  return text_width(current_font, text);
}
int text_height_current() {
  return glutBitmapHeight(glut_font(current_font));
}

}  // namespace vortikal
