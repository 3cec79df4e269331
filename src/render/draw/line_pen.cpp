#include "render/draw/line_pen.h"

#include <algorithm>

#include <GL/gl.h>

#include "render/appearance/gl_options.h"
#include "render/draw/beads.h"

namespace vortikal {

LinePen::LinePen() : LinePen(line_style.line_width) {}

LinePen::LinePen(double width) : textured_(glIsEnabled(GL_TEXTURE_2D)) {
  if (textured_) glDisable(GL_TEXTURE_2D);
  glPushAttrib(GL_MULTISAMPLE_BIT | GL_LINE_BIT | GL_COLOR_BUFFER_BIT);
  glDisable(GL_MULTISAMPLE);  // with several samples in a pixel GL ignores both switches
  if (!glIsEnabled(GL_BLEND)) {
    glEnable(GL_BLEND);
    glBlendFunc(GL_SRC_ALPHA, GL_ONE_MINUS_SRC_ALPHA);
  }
  glEnable(GL_ALPHA_TEST);  // the unseen corners of a round point hide nothing
  glAlphaFunc(GL_GREATER, 0);
  glLineWidth(float(std::max(1.0, width) * line_width_scale));
}

LinePen::~LinePen() {
  glPopAttrib();
  if (textured_) glEnable(GL_TEXTURE_2D);
}

}  // namespace vortikal
