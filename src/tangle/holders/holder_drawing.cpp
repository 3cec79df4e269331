/*
 * Draws each tangle holder as a ring with an L and a number beside it. The ring and the letter are
 * made once in unit size about the origin, and the holder's frame puts them in place. The number
 * is worked out in window coordinates, so it is drawn after the matrix is restored. Holders whose
 * beads aren't all open ends, or that have no frame, are skipped but still counted, which keeps
 * the numbers equal to those of the list.
 */
#include "tangle/holders/holder_drawing.h"

#include <algorithm>
#include <cmath>
#include <string>

#include <GL/gl.h>

#include "app/shell/windows.h"
#include "core/link.h"
#include "core/numbers.h"
#include "core/parameters.h"
#include "render/camera/camera.h"
#include "render/specials/labels.h"
#include "render/specials/special_items.h"
#include "render/specials/special_options.h"
#include "tangle/holders/holders.h"

namespace vortikal {

namespace {

void draw_ring() {
  constexpr int kSides = 33;
  constexpr PackedColour kWhite = 0xFFFFFF;
  (par.background & kWhite) == kWhite ? glColor3d(0, 0, 0) : gl_text_colour(~PackedColour{});
  glBegin(GL_QUAD_STRIP);
  // One pass more than there are sides, so that the last pair of points falls on the first and
  // closes the ring.
  for (int i = 0; i <= kSides; ++i) {
    const double angle = 2 * kPi * i / kSides, x = std::cos(angle), y = std::sin(angle);
    glVertex2d(x, y);
    glVertex2d(0.9 * x, 0.9 * y);
  }
  glEnd();
}

void draw_letter(double z) {
  glBegin(GL_QUADS);
  // Two rectangles of four corners each: the upright line, 0.16 wide and 1.44 high, and the foot,
  // from its right edge to 0.48.
  for (const auto& [x, y] : {std::pair{-0.08, 0.72},
                             {-0.08, -0.72},
                             {0.08, -0.72},
                             {0.08, 0.72},
                             {0.08, -0.72},
                             {0.48, -0.72},
                             {0.48, -0.56},
                             {0.08, -0.56}})
    glVertex3d(x, y, z);
  glEnd();
}

/// The front is coloured, the back is grey and has a slanted bar.
void draw_tangle_holder_glyph() {
  draw_ring();
  anaglyph_greys ? glColor3d(0.7, 0.7, 0.7) : glColor3d(1, 0.7, 0.4);
  // The two letters stand 0.04 to either side of the ring's plane, so they don't coincide, and
  // each side shows its own.
  draw_letter(0.04);
  glColor3d(0.5, 0.5, 0.5);
  draw_letter(-0.04);
  glBegin(GL_QUADS);
  for (const auto& [x, y] : {std::pair{0.08, 0.72}, {0.08, -0.72}, {-0.08, -0.72}, {-0.08, 0.72}}) {
    // The bar is the upright line at three quarters of its size, 1.08 long, turned by 60 degrees
    // and raised by 0.18.
    const Vector3 p = vec2_rotate({0.75 * x, 0.75 * y, 0}, -kPi / 3);
    glVertex3d(p.x, p.y + 0.18, -0.04);
  }
  glEnd();
}

/// Before the strands that end here, which would hide it, and with a dark rim, so that it can be read on any colour.
void draw_number(int number, const TangleHolder& holder, const HolderFrame& frame) {
  const std::string label = "`H" + std::to_string(number);
  // In the glyph's measure this is 0.6 to the right, between the end of the foot at 0.48 and the
  // ring's inner edge at 0.9.
  const Vector3 at = frame.centre + 0.6 * frame.radius * frame.u;
  Vector3 seen = view_project(at);
  // A smaller depth is nearer to the viewer, so the least of the four clears every tube that ends
  // here.
  for (const int bead : holder.bead) seen.z = std::min(seen.z, depth_before_tube(at, bead));
  glColor3d(0, 0, 0);
  // The dark copies are moved by one unit of the window to each side and lie 1e-5 deeper, so the
  // white label stays in front of them.
  for (const Vector3& aside : {kAxisX, -kAxisX, kAxisY, -kAxisY})
    draw_label_3d(label, view_unproject(seen + aside + 1e-5 * kAxisZ));
  glColor3d(1, 1, 1);
  draw_label_3d(label, view_unproject(seen));
}

void draw_tangle_holders() {
  if (tangle_holders.empty()) return;
  glPushAttrib(GL_ENABLE_BIT);
  // Both sides of the glyph have to be seen. The attributes pushed above bring the old state back.
  glDisable(GL_CULL_FACE);
  int number = -1;
  for (const TangleHolder& holder : tangle_holders) {
    ++number;
    if (!std::ranges::all_of(holder.bead, bead_is_open_end)) continue;  // of a file that is only shown or still read
    const std::optional<HolderFrame> frame = holder_frame(holder, link.position);
    if (!frame) continue;
    glPushMatrix();
    // A point meets these in reverse: it is turned into the frame, then scaled by the radius, then
    // moved to the middle.
    glTranslated(frame->centre.x, frame->centre.y, frame->centre.z);
    glScaled(frame->radius, frame->radius, frame->radius);
    gl_mult_frame(frame->u, frame->v, frame->w);
    draw_tangle_holder_glyph();
    glPopMatrix();
    draw_number(number, holder, *frame);
  }
  glPopAttrib();
}

}  // namespace

void register_holder_drawing() {
  register_special_item(kSpecialTangleHolders, ItemLight::Flat, draw_tangle_holders);
}

}  // namespace vortikal
