/*
 * Draws the stack as a square grid of tangles in the view window and switches that window between
 * the stack and the link. The registered mode ties the display function and the flag
 * interactive_tc to kTangleCalculator, so changing the mode is all that the enter, leave and
 * button functions need to do for the picture. While drawing, StackCamera replaces the view's
 * matrices and drawing state, and each tangle is scaled to its cell by a factor kept in
 * display_scale.
 */
#include "tangle/calculator/calculator_view.h"

#include <algorithm>
#include <cmath>
#include <string>

#include <GL/glu.h>

#include "app/shell/display.h"
#include "app/shell/modes.h"
#include "app/shell/windows.h"
#include "core/borrowing.h"
#include "core/kept.h"
#include "core/program.h"
#include "render/appearance/materials.h"
#include "render/camera/camera.h"
#include "render/draw/beads.h"
#include "render/draw/primitives.h"
#include "render/draw/tube_geometry.h"
#include "render/view/draw_params.h"
#include "tangle/calculator/calculator.h"
#include "tangle/calculator/tangle.h"

namespace vortikal {

namespace {

// Radii in the tangle's own units. They are drawn under glScaled, so strands and beads get thinner
// as a tangle grows.
constexpr double kStrand = 0.06, kBead = 0.18;

/// With half the size of a tangle in units of the view.
void draw_tangle(Tangle& tangle, const std::string& label, double tangle_drawing_scale) {
  // Zero marks a shape that has changed since it was last measured. Measuring also centres the
  // beads, which the scaling about the origin relies on. Half a width of 4.5 and half a height of
  // 1.5 give 1 / 4.5; the 1e-6 avoids a division by zero if all beads share one place.
  if (tangle.display_scale == 0) {
    const Vector3 corner = centre_beads_in_tangle(tangle).high;
    tangle.display_scale = 1 / std::max({corner.x, corner.y, 1e-6});
  }
  glPushMatrix();
  const double scale = tangle_drawing_scale * tangle.display_scale;
  glScaled(scale, scale, scale);
  use_material(kCylinderMaterial);
  // Joined beads name each other as neighbours, so comparing their addresses draws the strand
  // between them once instead of twice.
  for (const Bead& bead : tangle.beads)
    for (const Bead* other : bead.neighbour)
      if (other && &bead < other) draw_cylinder(bead.position, other->position, kStrand);
  use_material(kBeadMaterial);
  for (const Bead& bead : tangle.beads) draw_bead(bead.position, kBead);
  glPopMatrix();
  glDisable(GL_LIGHTING);
  // With a dark rim, since it may lie on a bead.
  const Vector3 corner = tangle_drawing_scale * Vector3{1, -1, 0.34};
  // The dark copies lie one pixel aside and one pixel further from the eye, so the white label
  // drawn last passes the depth test against them.
  const double pixel = 1 / drawn_pixels_per_unit();
  glColor3d(0, 0, 0);
  for (const Vector3& aside : {kAxisX, -kAxisX, kAxisY, -kAxisY})
    draw_label_3d(label, corner + pixel * (aside - kAxisZ));
  glColor3d(1, 1, 1);
  draw_label_3d(label, corner);
  glEnable(GL_LIGHTING);
}

/// The stack is seen from the front and solid, wherever the eye that sees the link has gone and through whatever fog.
class StackCamera {
 public:
  explicit StackCamera(double aspect) {
    // The attributes cover the enabled features, depth and polygon state, but not the matrices,
    // which are therefore pushed one by one. The enable bit also restores the lighting that
    // draw_tangle switches.
    glPushAttrib(GL_ENABLE_BIT | GL_DEPTH_BUFFER_BIT | GL_POLYGON_BIT);
    for (const GLenum feature : {GL_FOG, GL_BLEND, GL_CULL_FACE}) glDisable(feature);
    glEnable(GL_DEPTH_TEST);
    glDepthFunc(GL_LESS);
    glPolygonMode(GL_FRONT_AND_BACK, GL_FILL);
    glMatrixMode(GL_PROJECTION);
    glPushMatrix();
    glLoadIdentity();
    gluPerspective(60 * view.pixel_aspect_y, aspect * view.pixel_aspect_x / view.pixel_aspect_y, 1, 28);
    glMatrixMode(GL_MODELVIEW);
    glPushMatrix();
    glLoadIdentity();
    glTranslated(0, 0, -8);
  }
  ~StackCamera() {
    glMatrixMode(GL_PROJECTION);
    glPopMatrix();
    glMatrixMode(GL_MODELVIEW);
    glPopMatrix();
    glPopAttrib();
  }
  StackCamera(const StackCamera&) = delete;
  StackCamera& operator=(const StackCamera&) = delete;
};

/// Into a part of the window that begins so many pixels from its left edge.
void draw_tangle_stack(int left, int width, int height) {
  const StackCamera camera(double(width) / height);
  const Kept way(pfun, default_primitives());  // that of the link may leave holes
  // The smallest square grid that holds the stack: five tangles need 3 by 3.
  const int n = std::max(1, int(std::ceil(std::sqrt(double(tangle_stack.size())))));
  int i = 0;
  for (Tangle& tangle : tangle_stack) {
    constexpr double kFilled = 0.65;
    // Viewports count from the bottom left, so tangle 0 gets the last column of the lowest row,
    // and later ones go left and then up. With n = 3, tangle 4 is in column 3 - 1 - 1 = 1 of row
    // 1, the middle.
    glViewport(left + (n - 1 - i % n) * (width / n), i / n * (height / n), width / n, height / n);
    // Half of the filled part of a cell, from pixels to units: a part of 900 by 600 with n = 3
    // gives 0.65 * 600 / 3 / 2 = 65 pixels before the division.
    draw_tangle(tangle, "`H" + std::to_string(i), kFilled * std::min(width, height) / n / 2 / drawn_pixels_per_unit());
    ++i;
  }
}

void tangle_calc_display_function() {
  const WindowRecord& window = windows[kViewWindow];
  glClearColor(0.1f, 0.3f, 0.3f, 1);
  glClear(GL_COLOR_BUFFER_BIT | GL_DEPTH_BUFFER_BIT);
  ensure_draw_tables();
  const int width = std::max(window.mouse_width, 1);  // each eye has its half of a split window
  for (int left = 0; left + width <= window.width; left += width)
    draw_tangle_stack(left, width, std::max(window.height, 1));
  // The grid has left the viewport on its last cell, so the whole window is set again before the
  // frame is shown.
  glViewport(0, 0, window.width, window.height);
  show_view_frame();
}

}  // namespace

void show_tangle_stack() {
  end_borrowing();
  set_interaction_mode(kTangleCalculator);
}
void tcalc_view_enter() {
  // Makes repeated calls harmless: with the stack already in view, the drawing parameters are not
  // handled a second time.
  if (interaction_mode() == kTangleCalculator || !program.graphics) return;
  show_tangle_stack();
  save_restore_draw_params(0);
}
void tcalc_view_leave() {
  set_interaction_mode(kViewing);
}
void tcalc_button_op(int character) {
  show_tangle_stack();
  execute_tc_command(char(character));
}

void register_calculator_view() {
  register_interaction_mode(kTangleCalculator, {.enter = [] { interactive_tc = true; },
                                                .leave = [] { interactive_tc = false; },
                                                .display = tangle_calc_display_function});
}

}  // namespace vortikal
