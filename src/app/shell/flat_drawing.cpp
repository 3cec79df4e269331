/*
 * Draws the background, rectangles and rows of letters with OpenGL's fixed functions. A
 * FlatDrawing has to live around these calls: it saves the state and makes one unit one pixel,
 * then restores both. The colour of set_ink holds until the next such call.
 */
#include "app/shell/flat_drawing.h"

#include <GL/freeglut.h>

namespace vortikal {

namespace {

constexpr GLubyte kColours[][3] = {
    // in the order of Ink
    {0x1b, 0x1f, 0x27},  // Paper
    {0x26, 0x2c, 0x38},  // Raised
    {0x5c, 0x67, 0x7c},  // Bar
    {0xd5, 0xda, 0xe2},  // Text
    {0x8f, 0xd0, 0xff},  // Typed
    {0xff, 0x9a, 0x7a},  // Error
    {0xff, 0xd4, 0x79},  // Heading
    {0x2f, 0x5d, 0x8a},  // Marked
};

}  // namespace

FlatDrawing::FlatDrawing(int width, int height) {
  // The attribute bits leave out the matrices themselves, so those are pushed one by one below.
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
  // The attributes come last, since glPopAttrib also restores the matrix mode, which these lines
  // change.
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
  // The raster position takes over the current colour here, so set_ink has to come before it. A
  // height of 18 lifts the letters by 4 pixels, which leaves room for descenders.
  glRasterPos2i(x, y + window_font().height / 4);
  void* const font = window_font().number == 5 ? GLUT_BITMAP_9_BY_15 : GLUT_BITMAP_8_BY_13;
  for (unsigned char c : text) glutBitmapCharacter(font, c >= 0x80 && c < 0xa0 ? 0xbf : c);  // no blank for those
}
void fill_rectangle(int x, int y, int width, int height) {
  glRecti(x, y, x + width, y + height);
}

void set_ink(Ink ink) {
  glColor3ubv(kColours[int(ink)]);
}
void clear_window() {
  const auto& paper = kColours[int(Ink::Paper)];
  glClearColor(paper[0] / 255.f, paper[1] / 255.f, paper[2] / 255.f, 1);
  glClear(GL_COLOR_BUFFER_BIT);
}

}  // namespace vortikal
