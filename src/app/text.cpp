// Texts in bitmap fonts.

#include <GL/freeglut.h>

#include "app/windows.h"
#include "core/program.h"

namespace vortikal {

namespace {

int current_font = 0;

void* glut_font(int font) {
  switch (font) {
    case 1: return GLUT_BITMAP_HELVETICA_12;
    case 2: return GLUT_BITMAP_HELVETICA_18;
    case 3: return GLUT_BITMAP_TIMES_ROMAN_24;
    case 4: return GLUT_BITMAP_TIMES_ROMAN_10;
    case 5: return GLUT_BITMAP_9_BY_15;
    default: return GLUT_BITMAP_8_BY_13;
  }
}

void draw_letters(int font, const std::string& text) {
  for (unsigned char c : text) glutBitmapCharacter(glut_font(font), c);
}

}  // namespace

void draw_text_font(int font, const std::string& text, const Vector3& at) {
  if (!program.graphics) return;
  glRasterPos3d(at.x, at.y, at.z);
  draw_letters(font, text);
}
void draw_text(const std::string& text, const Vector3& at) { draw_text_font(current_font, text, at); }

void draw_label_3d(const std::string& text, const Vector3& at) { draw_text(text, at); }

int text_width(int font, const std::string& text) {
  int width = 0;
  if (program.graphics)
    for (unsigned char c : text) width += glutBitmapWidth(glut_font(font), c);
  else width = 8 * int(text.size());
  return width;
}
int text_width_current(const std::string& text) { return text_width(current_font, text); }

}  // namespace vortikal
