/*
 * Draws the axes and the grids of the scene. The three drawing functions are handed to the special
 * items, the arrows as a lit item and the lines as flat ones. They read their settings at each
 * drawing, so a changed setting needs no further call. draw_rect_grid also serves other code,
 * which places the grid through the current matrix.
 */
#include "render/specials/axes_and_grid.h"

#include <algorithm>

#include <GL/gl.h>

#include "core/numbers.h"
#include "core/parameters.h"
#include "render/appearance/materials.h"
#include "render/draw/beads.h"
#include "render/draw/draw_knot.h"
#include "render/draw/line_pen.h"
#include "render/draw/primitives.h"
#include "render/draw/tube_geometry.h"
#include "render/specials/special_items.h"
#include "render/specials/special_options.h"

namespace vortikal {

double grid_raise = 0;

namespace {

void draw_axes() {
  const Vector3 ends[] = {kAxisX, kAxisY, kAxisZ};
  const PackedColour colours[] = {special_colours.colx, special_colours.coly, special_colours.colz};
  const double length = special_options.axis_length;
  const LinePen pen;
  glBegin(GL_LINES);
  for (int i = 0; i < 3; ++i) {
    gl_text_colour(colours[i]);
    glVertex3d(0, 0, 0);
    glVertex3d(length * ends[i].x, length * ends[i].y, length * ends[i].z);
  }
  glEnd();
  gl_text_colour(special_colours.colt);
  for (int i = 0; i < 3; ++i) draw_special_text(special_options.axis_labels[i], length * ends[i]);
}

void draw_frame_axes() {
  use_material(kArrowMaterial);
  for (const Vector3& axis : {kAxisX, kAxisY, kAxisZ}) draw_arrow(kOrigin, axis, par.fscale);
}

constexpr int kMostLines = 10'000;  // more than any screen has pixels

/// Spokes from the fraction `inner` of the radius outwards, and rings.
void draw_polar_grid(int spokes, double inner, double ring_step) {
  constexpr int kSides = 50;
  constexpr double kRadius = 10;
  const auto point = [](double r, double angle) { return vec_from_cylindrical(r, angle, 0); };
  spokes = std::max(spokes, 1);
  for (int i = 0; i < spokes; ++i)
    emit_line(point(kRadius, i * 2 * kPi / spokes), point(inner * kRadius, i * 2 * kPi / spokes));
  // The margin keeps the outermost ring in spite of rounding: a step of 5 gives rings at 5 and 10,
  // while 1.02 ends at 9.18. The step must be above 0, or the loop would not end.
  for (double r = ring_step; r < kRadius + 0.001; r += ring_step) {
    pfun.begin_closedline();
    for (int i = 0; i < kSides; ++i) pfun.vertex(point(r, i * 2 * kPi / kSides));
    pfun.end_closedline();
  }
}

void draw_grid() {
  glPushMatrix();
  // The lift is applied here and not in draw_rect_grid, so other callers of that function are not
  // moved by it.
  glTranslated(0, 0, grid_raise);
  if (par.grmode & 1) draw_rect_grid(special_colours.colG, special_colours.colg, par.grmajor, par.grminor, par.grsize);
  if (par.grmode & 2) {
    const LinePen pen(par.grlwidth * par.vscale);
    gl_text_colour(special_colours.colg);
    const int radials = std::clamp(par.grradials, 0, kMostLines);
    // With grradials at 12 this gives 48 spokes from radius 1 to 10, and the second call 12 from
    // the centre.
    draw_polar_grid(4 * radials, 0.1, 1.02);
    gl_text_colour(special_colours.colG);
    draw_polar_grid(radials, 0, 5);
  }
  glPopMatrix();
}

}  // namespace

void draw_rect_grid(PackedColour major, PackedColour minor, int majors, int minors, double size) {
  if (majors < 1) return;
  majors = std::min(majors, kMostLines);
  // Keeps majors * minors within kMostLines. The majors are cut first so that the upper bound is
  // at least 1, as std::clamp needs.
  minors = std::clamp(minors, 1, kMostLines / majors);
  // 20 majors of 5 minors at size 10 give a step of 0.2 and 101 positions, 21 of them major.
  const double step = 2 * size / (majors * minors), z = line_style.grid_height;
  const LinePen pen(par.grlwidth * par.vscale);
  glBegin(GL_LINES);
  // Major lines first: where two lines cross, the one that came first stays.
  for (const bool wanted : {true, false}) {
    gl_text_colour(wanted ? major : minor);
    for (int i = 0; i <= majors * minors; ++i) {
      if ((i % minors == 0) != wanted) continue;
      const double at = -size + i * step;
      glVertex3d(at, -size, z), glVertex3d(at, size, z);
      glVertex3d(-size, at, z), glVertex3d(size, at, z);
    }
  }
  glEnd();
}

void register_axes_and_grid() {
  register_special_item(kSpecialFrameAxes, ItemLight::Lit, draw_frame_axes);
  register_special_item(kSpecialAxes, ItemLight::Flat, draw_axes);
  register_special_item(kSpecialGrid, ItemLight::Flat, draw_grid);
}

}  // namespace vortikal
