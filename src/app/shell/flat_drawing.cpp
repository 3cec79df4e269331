#include "app/shell/flat_drawing.h"

#include <array>

#include <GL/freeglut.h>

namespace vortikal {

namespace {

std::array<GLubyte, 3> colour_of(Ink ink) {
  switch (ink) {
    case Ink::Paper:
      return {0x1b, 0x1f, 0x27};
    case Ink::Raised:
      return {0x26, 0x2c, 0x38};
    case Ink::Bar:
      return {0x5c, 0x67, 0x7c};
    case Ink::Typed:
      return {0x8f, 0xd0, 0xff};
    case Ink::Error:
      return {0xff, 0x9a, 0x7a};
    case Ink::Heading:
      return {0xff, 0xd4, 0x79};
    case Ink::Marked:
      return {0x2f, 0x5d, 0x8a};
    default:
      return {0xd5, 0xda, 0xe2};
  }
}

}  // namespace

FlatDrawing::FlatDrawing(int width, int height) {
  glPushAttrib(GL_ALL_ATTRIB_BITS);
  for (const GLenum feature : {GL_DEPTH_TEST, GL_LIGHTING, GL_TEXTURE_1D, GL_TEXTURE_2D, GL_BLEND, GL_FOG, GL_CULL_FACE,
                               GL_ALPHA_TEST, GL_STENCIL_TEST, GL_SCISSOR_TEST, GL_CLIP_PLANE0})
    glDisable(feature);
  glPolygonMode(GL_FRONT_AND_BACK, GL_FILL);
  glColorMask(GL_TRUE, GL_TRUE, GL_TRUE, GL_TRUE);
  glViewport(0, 0, width, height);
  glMatrixMode(GL_PROJECTION);
  glPushMatrix();
  glLoadIdentity();
  glOrtho(0, width, 0, height, -1, 1);
  glMatrixMode(GL_MODELVIEW);
  glPushMatrix();
  glLoadIdentity();
}
FlatDrawing::~FlatDrawing() {
  glMatrixMode(GL_PROJECTION);
  glPopMatrix();
  glMatrixMode(GL_MODELVIEW);
  glPopMatrix();
  glPopAttrib();
}

TextFont& window_font() {
  static TextFont font{5, 9, 18};
  return font;
}
void draw_row(std::string_view text, int x, int y) {
  glRasterPos2i(x, y + window_font().height / 4);
  void* const font = window_font().number == 5 ? GLUT_BITMAP_9_BY_15 : GLUT_BITMAP_8_BY_13;
  for (unsigned char c : text) glutBitmapCharacter(font, c);
}
void fill_rectangle(int x, int y, int width, int height) {
  glRecti(x, y, x + width, y + height);
}

void set_ink(Ink ink) {
  glColor3ubv(colour_of(ink).data());
}
void clear_window() {
  const auto paper = colour_of(Ink::Paper);
  glClearColor(paper[0] / 255.f, paper[1] / 255.f, paper[2] / 255.f, 1);
  glClear(GL_COLOR_BUFFER_BIT);
}

}  // namespace vortikal
