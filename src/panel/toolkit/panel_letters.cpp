/*
 * Draws text in any size and at any turn as textured quads. paint_letters renders the bitmap font
 * once into a texture through a framebuffer, and draw_small_letters cuts a cell out of it for each
 * byte of the text. Both must agree on the cells and on the room around the letters.
 */
#include "panel/toolkit/panel_letters.h"

#define GL_GLEXT_PROTOTYPES
#include <GL/freeglut.h>
#include <GL/glext.h>

#include "platform/gl_objects.h"

namespace vortikal {

namespace {

// All letters of the font stand in one picture, in rows of sixteen, and are drawn from there in any size.
constexpr int kPicture = 512, kCellWidth = 32, kCellHeight = 32, kInRow = 16;
constexpr int kLeft = 4, kBelow = 8;  // room before and under a letter
void* const kFont = GLUT_BITMAP_HELVETICA_18;

void paint_letters() {
  // Needs the texture to be bound already; the null pointer only reserves its room.
  glTexImage2D(GL_TEXTURE_2D, 0, GL_RGBA8, kPicture, kPicture, 0, GL_RGBA, GL_UNSIGNED_BYTE, nullptr);
  GLint texture = 0, frame_before = 0;
  glGetIntegerv(GL_TEXTURE_BINDING_2D, &texture);
  // Painting happens amid other drawing, so the framebuffer in use is bound again afterwards.
  glGetIntegerv(GL_FRAMEBUFFER_BINDING, &frame_before);
  GLuint frame = 0;
  glGenFramebuffers(1, &frame);
  glBindFramebuffer(GL_FRAMEBUFFER, frame);
  glFramebufferTexture2D(GL_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, GL_TEXTURE_2D, GLuint(texture), 0);
  glPushAttrib(GL_ALL_ATTRIB_BITS);
  for (const GLenum feature : {GL_TEXTURE_2D, GL_BLEND, GL_DEPTH_TEST, GL_LIGHTING, GL_SCISSOR_TEST})
    glDisable(feature);
  glViewport(0, 0, kPicture, kPicture);
  glClearColor(1, 1, 1, 0);  // white all over, so that soft edges have no dark seam
  glClear(GL_COLOR_BUFFER_BIT);
  glColor4d(1, 1, 1, 1);
  for (int letter = 32; letter < 256; ++letter) {
    // Window positions bypass the matrices, so those of the page can stay. Letter 65 is in column
    // 1 of row 4 and starts at (36, 136).
    glWindowPos2i(letter % kInRow * kCellWidth + kLeft, letter / kInRow * kCellHeight + kBelow);
    glutBitmapCharacter(kFont, letter);
  }
  glPopAttrib();
  glBindFramebuffer(GL_FRAMEBUFFER, GLuint(frame_before));
  glDeleteFramebuffers(1, &frame);
  glGenerateMipmap(GL_TEXTURE_2D);
  // Only after glPopAttrib, which would bring the old filters of the bound texture back.
  glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, GL_LINEAR_MIPMAP_LINEAR);
  glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAG_FILTER, GL_LINEAR);
  glTexParameterf(GL_TEXTURE_2D, GL_TEXTURE_LOD_BIAS, -0.7f);
}

}  // namespace

void draw_small_letters(const std::string& text, double x, double y, double pixel) {
  static WindowTexture letters;
  // Saved before the bind, so that the caller's texture returns. The blend function is the
  // caller's.
  glPushAttrib(GL_ENABLE_BIT | GL_TEXTURE_BIT);
  letters.bind(paint_letters);
  glEnable(GL_TEXTURE_2D);
  glEnable(GL_BLEND);
  glTexEnvi(GL_TEXTURE_ENV, GL_TEXTURE_ENV_MODE, GL_MODULATE);
  glBegin(GL_QUADS);
  // Unsigned, or bytes above 127 would give negative cells.
  for (const unsigned char letter : text) {
    const double u = letter % kInRow * kCellWidth, v = letter / kInRow * kCellHeight;
    const double left = x - kLeft * pixel, bottom = y - kBelow * pixel;
    const auto corner = [&](int right, int up) {
      glTexCoord2d((u + right * kCellWidth) / kPicture, (v + up * kCellHeight) / kPicture);
      glVertex2d(left + right * kCellWidth * pixel, bottom + up * kCellHeight * pixel);
    };
    corner(0, 0), corner(1, 0), corner(1, 1), corner(0, 1);
    // Steps by the letter's own width, so the cells, wider than that, overlap in their empty
    // parts.
    x += glutBitmapWidth(kFont, letter) * pixel;
  }
  glEnd();
  glPopAttrib();
}

}  // namespace vortikal
