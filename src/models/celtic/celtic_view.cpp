/*
 * Turns the view window into an editor for the Celtic grid: it draws the grid, breaklines and
 * strands, finds what lies under the mouse and changes it on a click. `celtic_enter` saves the
 * zoom, shift and rotation of the ordinary view and switches the interaction mode, whose callbacks
 * then run the window until `give_window_back` restores what was saved. Mouse places pass through
 * `grid_point` to `hover_at`, which fills `celtic_grid.hover`; the click code and the highlight
 * both read it from there. Edits end in `celtic_grid_edited`. Drawing and picking share
 * `on_far_side`, so `look_for_far_side` has to run before either of them.
 */
#include "models/celtic/celtic_view.h"

#include <algorithm>
#include <cmath>
#include <string>
#include <utility>

#include <GL/freeglut.h>

#include "app/shell/display.h"
#include "app/shell/leaving.h"
#include "app/shell/loop.h"
#include "app/shell/modes.h"
#include "app/shell/view_window.h"
#include "app/shell/windows.h"
#include "command/command.h"
#include "command/reset.h"
#include "command/trust.h"
#include "core/borrowing.h"
#include "core/geometry.h"
#include "core/numbers.h"
#include "core/output.h"
#include "core/parameters.h"
#include "core/program.h"
#include "models/celtic/celtic_copy.h"
#include "models/celtic/celtic_generators.h"
#include "models/celtic/celtic_grid.h"
#include "models/celtic/celtic_settings.h"
#include "models/celtic/celtic_trace.h"
#include "panel/toolkit/panel_window.h"
#include "render/appearance/gl_options.h"
#include "render/camera/camera.h"
#include "render/camera/trackball.h"
#include "render/draw/display_functions.h"
#include "render/view/link_zoom.h"
#include "render/view/portals.h"
#include "scenery/objects/scenery_drawing.h"

namespace vortikal {

namespace {

constexpr double kHalfSize = 10;    // of what the smaller side of the window shows at zoom 1
constexpr double kDepth = 10'000;   // far more than any grid is deep
constexpr double kLayerStep = 0.1;  // later layers lie above earlier ones
// More than the seven layers add up to (7 * 0.1 = 0.7), so on a flat grid a highlight lies above
// the layers that are drawn after it.
constexpr double kHoverHeight = 1;
constexpr double kStrandPixels = 5;  // at zoom 1
// Free space beside the upper strand in grid units, measured at right angles to that strand;
// `gap_under` adds it to the strand's own width.
constexpr double kStrandGap = 0.13;  // a cell is 2 wide
constexpr double kFirstZoom = 1.5;
constexpr unsigned char kEscape = 27;

// State of the window that outlasts a visit: after leaving, the zooms and the generation stay for
// the next `celtic_enter`, while `give_window_back` clears the modes that depend on a held key or
// button.
struct {
  bool entered = false;
  bool cells = false;  ///< clicks take cells in and out of use, while a key is held
  bool info = false;   ///< and cells under the mouse are told about
  int told = -1;       ///< the cell that was told about last
  bool numbers = false;
  bool moving = false;  ///< the middle button shifts the grid
  int last_x = 0, last_y = 0;
  int generation = -1;                               ///< of the last grid that was shown
  double own_zoom = kFirstZoom, zoom_before = 1;     ///< the other one of `vscale`, by whether the window is entered
  double wanted_zoom = kFirstZoom, fitted_zoom = 0;  ///< before and after the view has shrunk for a large grid
  int link_before = 0;                               ///< which one was seen with this shift and rotation
  Vector3 shift_before;
  Matrix4 rotation_before;
} window;

// Size of a pixel at zoom 1. In a window of 600 by 400 it is 20 / 400 = 0.05. Callers that need
// grid units as they appear on the screen still have to divide by `par.vscale`. The inner maximum
// keeps a window without height or width from causing a division by zero.
double units_per_pixel() {
  const WindowRecord& view = windows[kViewWindow];
  return 2 * kHalfSize / std::max(std::min(view.width, view.height), 1);
}

// Drawing.

/// A closed surface hides its far side. A flat grid is seen from either side.
bool has_far_side = false;
// Has a meaning only while `has_far_side` is true, since `look_for_far_side` leaves the old value
// in place for a flat grid.
bool inside_out = false;  ///< its normals point inwards, as after mirroring
// The grid counts as closed when some normals point clearly to the viewer and others clearly away.
// Whether they point outwards is then decided by a sum over all cells: with the middle at the
// origin, a cell centred at (0, 0, 3) with normal (0, 0, -1) adds -3, and a negative total means
// inside out. An empty grid leaves at the early return.
void look_for_far_side() {
  const std::vector<CelticCell>& cells = celtic_grid.cells;
  const auto faces = [&](double side) {
    return std::any_of(cells.begin(), cells.end(),
                       [side](const CelticCell& cell) { return side * cell.normal.z > 0.01; });
  };
  has_far_side = faces(1) && faces(-1);
  if (!has_far_side) return;
  Vector3 middle;
  for (const CelticCell& cell : cells) middle += cell.centre / double(cells.size());
  double outwards = 0;
  for (const CelticCell& cell : cells) outwards += vec_dot(cell.normal, cell.centre - middle);
  inside_out = outwards < 0;
}
// Cells seen nearly edge-on, with a z between -0.01 and 0.01, count as visible. On an inside-out
// surface the sign is turned, so a normal with z = 0.5 is on the far side there.
bool on_far_side(const Vector3& normal) {
  return has_far_side && (inside_out ? -normal.z : normal.z) < -0.01;
}

void set_colour(const Colour& c) {
  glColor3d(c.red, c.green, c.blue);
}
void vertex(const Vector3& p) {
  glVertex3d(p.x, p.y, p.z);
}
void line(const Vector3& a, const Vector3& b) {
  vertex(a), vertex(b);
}
/// To be called between glBegin(GL_LINES) and glEnd, like the next ones.
void outline(const std::array<Vector3, 4>& corners) {
  for (int k = 0; k < 4; ++k) line(corners[k], corners[celtic_turn(k, 1)]);
}
// Null both at the rim, where the index is negative, and beside a cell that is out of use; strands
// can't run to either.
const CelticCell* neighbour_in_use(const CelticCell& cell, int side) {
  const int other = cell.across[side].cell;
  return other >= 0 && celtic_grid.cells[other].in_use ? &celtic_grid.cells[other] : nullptr;
}

// Draws the ways that the tracer may take: the square of tertiary points and its diagonals, four
// lines across each side shared with a cell in use, and one line around each corner.
void tertiary_lines(const CelticCell& cell, int index) {
  const auto& t = cell.tertiary;
  outline(t);
  line(t[0], t[2]), line(t[1], t[3]);
  for (int k = 0; k < 4; ++k) {
    const CelticNeighbour across = cell.across[k];
    const CelticCell* other = neighbour_in_use(cell, k);
    // Both cells see the shared side, so the one with the lower index draws its lines. Equality
    // lets a cell that is its own neighbour draw them too.
    if (other && across.cell >= index) {
      const Vector3 &near = other->tertiary[celtic_turn(across.side, 1)], &far = other->tertiary[across.side];
      const Vector3& next = t[celtic_turn(k, 1)];
      line(t[k], near), line(next, far), line(t[k], far), line(next, near);
    }
    // The cell diagonally opposite is reached by way of the neighbour across side k. A corner
    // neighbour therefore has to imply that neighbour, because `across.cell` serves as an index
    // below without a check of its own.
    const int corner = celtic_corner_neighbour(cell, k);
    if (corner >= 0 && celtic_grid.cells[corner].in_use) {
      const int side = celtic_grid.cells[across.cell].across[celtic_turn(across.side, 1)].side;
      line(t[k], celtic_grid.cells[corner].tertiary[celtic_turn(side, 1)]);
    }
  }
}

// `draw` runs between glBegin and glEnd, so it may send vertices but can't change the line width
// or begin a shape of its own. Cells out of use or on the far side are skipped here, which spares
// the callers that test.
template <class Draw>
void lines_of_cells(const Colour& colour, float width, Draw draw) {
  set_colour(colour);
  glLineWidth(width);
  glBegin(GL_LINES);
  for (std::size_t i = 0; i < celtic_grid.cells.size(); ++i)
    if (celtic_grid.cells[i].in_use && !on_far_side(celtic_grid.cells[i].normal)) draw(celtic_grid.cells[i], int(i));
  glEnd();
}

/// The edge that a click would change, or in cell mode the cell.
void draw_hover(bool primary) {
  const CelticHover& hover = celtic_grid.hover;
  if (hover.cell < 0) return;
  const CelticCell& cell = celtic_grid.cells[hover.cell];
  const int side = hover.side;
  glPushMatrix();
  // The matrix is pushed around this so that the extra height doesn't add to the layers that
  // follow, whose steps accumulate.
  glTranslated(0, 0, kHoverHeight);
  glLineWidth(4);
  set_colour(primary ? celtic_colours.primary_hover : celtic_colours.secondary_hover);
  glBegin(GL_LINES);
  // An edge crossed by a breakline of the other kind isn't lit, in step with `click_on_hovered`,
  // which refuses to change it.
  if (primary && hover.primary && cell.in_use && !cell.secondary[side]) {
    line(cell.corner[side], cell.corner[celtic_turn(side, 1)]);
  } else if (primary && window.cells) {
    // Cells out of use are outlined as well, so that one can be found again and put back. The four
    // extra lines lead to the neighbours and show how the cell is joined to the grid, even where
    // its sides are glued to distant cells.
    outline(cell.corner);
    for (int k = 0; k < 4; ++k)
      if (const CelticNeighbour n = cell.across[k]; n.cell >= 0)
        line(cell.tertiary[k], celtic_grid.cells[n.cell].tertiary[n.side]);
  } else if (!primary && hover.secondary && cell.in_use && !cell.primary[side] && cell.across[side].cell >= 0) {
    // The line is drawn in two halves, each within its own cell, because neighbours across a glued
    // side need not lie next to each other.
    const CelticCell& other = celtic_grid.cells[cell.across[side].cell];
    line(cell.centre, cell.middle[side]);
    line(other.centre, other.middle[cell.across[side].side]);
  }
  glEnd();
  glPopMatrix();
}

/// Above all layers. The digits of the corners stand beside the strands, which run through the corners themselves.
void draw_numbers() {
  constexpr double kOutward = 0.45;
  const auto draw_number = [](std::size_t number, const Vector3& at) {
    const std::string text = std::to_string(number);
    // Half of a text of 8 by 10 pixels per digit, used to centre it. The model view is scaled by
    // the zoom, so pixels are divided by it: at 0.05 units per pixel and zoom 2, the 8 pixels of
    // half a two-digit number are 0.2 grid units.
    const Vector3 half_size{4.0 * double(text.size()), 5, 0};  // pixels
    draw_text(text, at - half_size * (units_per_pixel() / par.vscale) + kHoverHeight * kAxisZ);
  };
  set_colour(celtic_colours.primary_hover);  // the grid's own colour is too dark to read
  for (std::size_t i = 0; i < celtic_grid.cells.size(); ++i) {
    const CelticCell& cell = celtic_grid.cells[i];
    if (!cell.in_use || on_far_side(cell.normal)) continue;
    draw_number(i, cell.centre);
    for (std::size_t k = 0; k < 4; ++k) draw_number(k, vec_lerp(cell.tertiary[k], cell.corner[k], kOutward));
  }
}

/// Every strand has a colour of its own until the user chooses one for all.
void set_path_colour(const CelticPath& path) {
  // The default colour stands for no choice, so choosing that same white again gives the strands
  // their own colours back.
  const Colour& chosen = celtic_colours.path;
  set_colour(chosen == CelticColours().path ? path.colour : chosen);
}

void draw_path_lines() {
  glLineWidth(1.5);
  for (const CelticPath& path : celtic_trace().paths) {
    set_path_colour(path);
    // The loop adds the line from the last point to the first, which an open strand doesn't have
    // yet.
    glBegin(path.closed ? GL_LINE_LOOP : GL_LINE_STRIP);
    for (const CelticPathPoint& point : path.points) vertex(celtic_position(point));
    glEnd();
  }
}

// Given in grid units at zoom 1, so strands grow with the zoom. With 400 pixels on the smaller
// side this is 2.5 * 0.05 = 0.125; in a smaller window the strands take up more of a cell.
double half_strand() {
  return kStrandPixels / 2 * units_per_pixel();
}
/// The strands lie flat on the grid, whatever its shape.
void draw_band(const Vector3& a, const Vector3& b, const Vector3& normal) {
  // The cross product lies in the surface and at right angles to the strand. Its length doesn't
  // matter, so callers may pass a sum of two normals. The vertices go around the rectangle, as
  // GL_QUADS expects.
  const Vector3 aside = half_strand() * vec_unit(vec_cross(normal, b - a));
  vertex(a + aside), vertex(a - aside), vertex(b - aside), vertex(b + aside);
}
// Rounds the joint between two bands, whose square ends would leave a notch on the outside of a
// turn. It opens its own polygon, so it can't be called while the quads are still being sent.
void draw_disc(const Vector3& centre, const Vector3& normal) {
  constexpr int kSides = 16;
  static const std::array<Vector3, kSides> rim = [] {
    std::array<Vector3, kSides> points;
    for (int i = 0; i < kSides; ++i) points[i] = vec_from_cylindrical(1, 2 * kPi * i / kSides, 0);
    return points;
  }();
  Vector3 p, q;
  vec_unit_perp(p, q, normal);
  glBegin(GL_POLYGON);
  for (const Vector3& point : rim) vertex(centre + half_strand() * (point.x * p + point.y * q));
  glEnd();
}

/// Half the length that a strand leaves free where another one passes over it: more where they cross at an angle.
double gap_under(const CelticPath& path, std::size_t i) {
  // The point must have a partner. `draw_interlace` sees to that by calling this for signed
  // points, and the tracer signs nothing but crossings.
  const CelticPathPoint& point = path.points[i];
  const CelticPath& other = celtic_trace().paths[point.partner_path];
  const Vector3 along = celtic_position(path.after(i)) - celtic_position(point);
  const Vector3 over = celtic_position(other.after(std::size_t(point.partner_point))) -
                       celtic_position(other.points[std::size_t(point.partner_point)]);
  const double cosine = std::fabs(vec_dot(vec_unit(along), vec_unit(over)));
  // The floor keeps the sine at 0.1 or more, so nearly parallel strands don't divide by zero.
  const double sine = std::sqrt(std::max(1 - cosine * cosine, 0.01));
  // Measured along the lower strand, from the crossing to where its farther edge is clear of the
  // upper one. With a half width of 0.125, a right angle gives 0.125 + 0.13 = 0.255 and 45 degrees
  // gives (0.213 + 0.13) / 0.707 = 0.49. The cap leaves at least a tenth of the line standing at
  // each end.
  return std::min((half_strand() * (1 + cosine) + kStrandGap) / sine, 0.4 * vec_length(along));
}
void draw_interlace() {
  for (const CelticPath& path : celtic_trace().paths) {
    // An unfinished strand has no line from its last point to the first, which `after` would
    // supply here.
    if (!path.closed) continue;
    set_path_colour(path);
    glBegin(GL_QUADS);
    for (std::size_t i = 0; i < path.points.size(); ++i) {
      const Vector3 from = celtic_position(path.points[i]), to = celtic_position(path.after(i));
      const Vector3 normal = celtic_normal(path.points[i]) + celtic_normal(path.after(i));
      if (on_far_side(normal)) continue;
      const int side = normal.z < 0 ? -1 : 1;  // from behind, the upper strand is the lower one
      // A sign of 0 means no crossing, or one that hasn't been signed yet, and gets an unbroken
      // band. On a cell seen from behind, -1 times -1 is 1, so a strand that goes under is drawn
      // whole there.
      if (side * path.points[i].sign >= 0) {
        draw_band(from, to, normal);
        continue;
      }
      const Vector3 middle = path.middle(i), gap = gap_under(path, i) * vec_unit(to - from);
      draw_band(from, middle - gap, normal);
      draw_band(middle + gap, to, normal);
    }
    glEnd();
    for (const CelticPathPoint& point : path.points)
      if (!on_far_side(celtic_normal(point))) draw_disc(celtic_position(point), celtic_normal(point));
  }
}

void draw_nugatory_points() {
  glColor3d(0.3, 0.5, 0.7);
  // Keeps the large point size from reaching what is drawn later, such as the scenery.
  glPushAttrib(GL_POINT_BIT);
  glPointSize(float(16 * line_width_scale));
  glBegin(GL_POINTS);
  for (const CelticPath& path : celtic_trace().paths)
    for (std::size_t i = 0; i < path.points.size(); ++i)
      if (path.points[i].nugatory) vertex(path.middle(i));
  glEnd();
  glPopAttrib();
}

// The highlight belongs to the layer of its grid, so it disappears with that layer; the one for
// whole cells goes with the primary grid.
void draw_layer(CelticLayer layer) {
  const CelticColours& colours = celtic_colours;
  switch (layer) {
    case kTertiaryGrid:
      return lines_of_cells(colours.tertiary, 1, tertiary_lines);
    case kSecondaryGrid:
      lines_of_cells(colours.secondary, 1, [](const CelticCell& cell, int) {
        // The sides of the cells appear in this layer too. When the primary grid is shown, it lies
        // one step higher and covers them.
        outline(cell.corner);
        for (const Vector3& middle : cell.middle) line(cell.centre, middle);
      });
      return draw_hover(false);
    case kPrimaryGrid:
      lines_of_cells(colours.primary, 1.5, [](const CelticCell& cell, int) { outline(cell.corner); });
      return draw_hover(true);
    case kBreaklines:
      lines_of_cells(colours.secondary_break, 3, [](const CelticCell& cell, int) {
        for (int k = 0; k < 4; ++k)
          if (cell.secondary[k]) line(cell.centre, cell.middle[k]);
      });
      return lines_of_cells(colours.primary_break, 3, [](const CelticCell& cell, int) {
        for (int k = 0; k < 4; ++k)
          if (cell.primary[k]) line(cell.corner[k], cell.corner[celtic_turn(k, 1)]);
      });
    case kPathLines:
      return draw_path_lines();
    case kInterlace:
      return draw_interlace();
    case kNugatoryPoints:
      return draw_nugatory_points();
  }
}

// Where the mouse is.

Vector3 grid_point(int x, int y) {
  // Undoes what `celtic_display` does to the grid: first the shift, then the zoom. Window rows
  // count downwards, hence the turned y, and 0.5 aims at the middle of a pixel. In a window of 600
  // by 400, without shift and at zoom 1.5, pixel (400, 100) is at (5.025, 4.975) / 1.5 = (3.35,
  // 3.32).
  const WindowRecord& view = windows[kViewWindow];
  const double unit = units_per_pixel();
  return Vector3{(x + 0.5 - view.width / 2.0) * unit - par.trx, (view.height / 2.0 - y - 0.5) * unit - par.try_, 0} /
         par.vscale;
}

// Motion events arrive many times within one cell, so a cell is told about again only after
// another one has been.
void tell_about_cell(int index) {
  if (!window.info || window.told == index) return;
  window.told = index;
  const CelticCell& cell = celtic_grid.cells[index];
  const std::array<int, 4> marks = celtic_visits(index);
  output_textf("index: %d mark:%d %d %d %d  pbreak %d %d %d %d\n", index, marks[0], marks[1], marks[2], marks[3],
               cell.primary[0], cell.primary[1], cell.primary[2], cell.primary[3]);
}

void hover_at(const Vector3& point) {
  // Emptied first, so that a mouse over nothing leaves no hover. The old value is kept for the
  // comparison at the end, which saves a redraw when nothing has changed.
  const CelticHover before = std::exchange(celtic_grid.hover, {});
  CelticHover& hover = celtic_grid.hover;
  const int layers = celtic_settings.show;
  look_for_far_side();
  for (int i = 0; i < int(celtic_grid.cells.size()); ++i) {
    const CelticCell& cell = celtic_grid.cells[i];
    if (on_far_side(cell.normal)) continue;
    if (window.cells) {
      // The strip from the middle of side 0 to that of side 2, half a cell wide to either side,
      // covers the cell. The search goes on after a match, so the last of several overlapping
      // cells wins; among edges the first one does.
      if (in_segment_strip(vec_dist(cell.middle[3], cell.middle[1]) / 2, cell.middle[0], cell.middle[2], point))
        hover.cell = i;
      continue;
    }
    for (int k = 0; k < 4 && hover.cell < 0; ++k) {
      // A layer that isn't shown can't be picked. Where the strips of both kinds overlap, as near
      // the middle of a side, the primary edge comes first.
      hover.primary = layers & kPrimaryGrid &&
                      in_segment_strip(cell.pick_radius, cell.corner[k], cell.corner[celtic_turn(k, 1)], point);
      hover.secondary = !hover.primary && layers & kSecondaryGrid &&
                        in_segment_strip(cell.pick_radius, cell.centre, cell.middle[k], point);
      if (hover.primary || hover.secondary) hover.cell = i, hover.side = k;
    }
    if (hover.cell >= 0) break;
  }
  if (window.cells && hover.cell >= 0) tell_about_cell(hover.cell);
  if (hover != before) redisplay_view();
}

/// A breakline can't cross one of the other kind.
void click_on_hovered() {
  // In cell mode `hover_at` sets neither edge flag, so the first two branches fail and the cell
  // itself is toggled. The key handlers refresh the hover when that mode changes, so that a flag
  // from the other mode can't linger. A refused click returns before the grid is reported as
  // edited.
  const CelticHover& hover = celtic_grid.hover;
  if (hover.cell < 0) return;
  CelticCell& cell = celtic_grid.cells[hover.cell];
  if (hover.secondary && cell.across[hover.side].cell >= 0 && !cell.primary[hover.side])
    celtic_set_secondary(hover.cell, hover.side, !cell.secondary[hover.side]);
  else if (hover.primary && !cell.secondary[hover.side])
    celtic_set_primary(hover.cell, hover.side, !cell.primary[hover.side]);
  else if (window.cells)
    cell.in_use = !cell.in_use;
  else
    return;
  celtic_grid_edited();
}

void celtic_passive_motion(int x, int y) {
  hover_at(grid_point(x, y));
}

void tell_place(const Vector3& point) {
  if (!celtic_settings.debug) return;
  vec_print_labelled("loc ", point);
  output_text("\n");
}

void celtic_mouse(int button, int state, int x, int y) {
  const bool down = state == GLUT_DOWN;
  tell_place(grid_point(x, y));
  if (button == GLUT_LEFT_BUTTON) {
    if (!down) return;
    // The click acts on the place of the press, even when no motion event has come since the mouse
    // or the grid last moved.
    hover_at(grid_point(x, y));
    return click_on_hovered();
  }
  if (button == GLUT_MIDDLE_BUTTON) {
    window.moving = down;
    window.last_x = x, window.last_y = y;
    return;
  }
  trackball_mouse_plain(button, state, x, y);
}
/// The grid stays under the mouse.
void celtic_motion(int x, int y) {
  if (!window.moving) return trackball_motion(x, y);
  // The shift is applied outside the zoom, so it isn't divided by `par.vscale`: 10 pixels at 0.05
  // units are 0.5 at any zoom. y is subtracted because window rows count downwards.
  par.trx += (x - window.last_x) * units_per_pixel();
  par.try_ -= (y - window.last_y) * units_per_pixel();
  window.last_x = x, window.last_y = y;
}

// Keys.

struct CelticKey {
  unsigned char key;
  void (*run)();
  int paths = 0;  ///< the layer that shows the strands from now on; 0: as before
};
// None of the lambdas captures anything, so they convert to plain function pointers. The keys that
// work step by step turn on the path lines, as the interlace leaves out strands that aren't
// closed.
constexpr CelticKey kKeys[] = {
    {'D', celtic_make_dual},
    {'I', [] { window.numbers = !window.numbers; }},
    {'K', celtic_copy_to_arena},
    {'R', [] { output_textf("Auto complete turned %s.\n", celtic_settings.auto_complete ? "on" : "off"); }},
    {'c', [] { celtic_clear_breaklines(kClearPrimary | kClearSecondary | kClearUnused); }},
    {'d', celtic_discard_paths},
    {'k', celtic_report_step, kPathLines},
    {'n', celtic_new_path, kPathLines},
    {'p', celtic_print_path},
    {'r', [] { celtic_trace_all(); }, kInterlace},
    {'t', celtic_trace_slowly, kPathLines},
    {'x', [] { celtic_mirror(0); }},
    {'y', [] { celtic_mirror(1); }},
    {'z', celtic_rotate_random_cell}};

void celtic_keyboard(unsigned char key, int x, int y) {
  // Both keys hold the window in cell mode until they are released; `i` also has the cells told
  // about.
  if (key == 'i' || key == 'a') {
    window.info = key == 'i';
    window.cells = true;
  }
  for (const auto& [known, run, paths] : kKeys) {
    if (known != key) continue;
    run();
    // Keeps the three grids and the breaklines (1 + 2 + 4 + 8 = 15) and replaces the layers above
    // them. From the default 43, key `n` gives 16 | 11 = 27.
    if (paths) celtic_settings.show = paths | (celtic_settings.show & 15);
  }
  hover_at(grid_point(x, y));  // the grid may have turned under the mouse
}

void celtic_keyboard_up(unsigned char key, int x, int y) {
  window.info = false;
  const int letter = key & 31;  // Shift or Ctrl may have gone down after it
  if (letter == ('i' & 31) || letter == ('a' & 31)) {
    window.cells = false;
    hover_at(grid_point(x, y));
  }
  if (key == kEscape && !leave_full_screen()) {
    leave_when_confirmed("press Escape again to leave the program\n");
    ask_for_keyboard();  // the Command Window may have opened for the question, and would get the next Escape
  }
}

/// The ordinary view comes back as it was; a new link is seen from the front. The page doesn't stay without its window.
void give_window_back() {
  window.entered = window.cells = window.moving = false;
  // The window's zoom is put away for the next visit before the ordinary one overwrites it.
  window.own_zoom = par.vscale;
  par.vscale = window.zoom_before;
  keep_links_zoom_in(nullptr);
  par.trx = par.try_ = par.trz = 0;
  // Shift and rotation were saved for one link; another one starts from the zeros above.
  if (link_number == window.link_before) {
    par.trx = window.shift_before.x, par.try_ = window.shift_before.y, par.trz = window.shift_before.z;
    view.rotation_matrix = window.rotation_before;
  }
  set_idle_function(nullptr);
  // Leaves the mode alone if another one has already taken over.
  if (interaction_mode() == kCeltic) set_interaction_mode(kViewing);
  if (current_panel() == panel_mask(kCelticPanel)) set_panel_last_subpanel(int(panel_mask(kMainPanel)));
}
constexpr Borrower kCelticView{.give_back = give_window_back,
                               .after_reset = [] { set_panel_last_subpanel(int(panel_mask(kCelticPanel))); }};

void fill_empty_board() {
  if (!celtic_grid.cells.empty()) return;
  celtic_make_grid(4, 2, CelticShape::Rectangle);
  celtic_grid.made_by_window = true;
}

/// Shrinks the view until it shows the whole grid.
void fit_grid() {
  // Both are distances from the origin, thus half the extent of a grid centred there; the factor 2
  // below makes up for it.
  double width = 0, height = 0;
  for (const CelticCell& cell : celtic_grid.cells)
    for (const Vector3& corner : cell.corner)
      width = std::max(width, std::fabs(corner.x)), height = std::max(height, std::fabs(corner.y));
  constexpr double kMargin = 1.04;
  const double unit = kMargin * 2 / units_per_pixel();
  // With 600 by 400 pixels, `unit` is 1.04 * 2 / 0.05 = 41.6. A grid that reaches to x = 12 and y
  // = 4 fits at min(600 / 499.2, 400 / 166.4) = 1.2, so a wanted zoom of 1.5 shrinks to 1.2. A
  // small grid isn't enlarged beyond the wanted zoom.
  const double fits =
      std::min(windows[kViewWindow].width / (unit * width), windows[kViewWindow].height / (unit * height));
  par.vscale = window.fitted_zoom = std::min(window.wanted_zoom, fits);
}
/// A zoom that the user has chosen stays.
void fit_grid_again() {
  // The exact comparison works because `fit_grid` stores one value in both variables; any
  // difference means that the zoom was changed elsewhere.
  if (window.entered && par.vscale == window.fitted_zoom) fit_grid();
}
void celtic_reshape(int width, int height) {
  reshape_view_window(width, height);
  celtic_grid.hover = {};  // the grid has moved under the mouse
  fit_grid_again();
}

/// Draws the board, whatever the window shows otherwise.
void celtic_display() {
  if (!program.graphics || !windows[kViewWindow].open) return;
  const CurrentWindow current(windows[kViewWindow].id);
  const Colour& background = celtic_colours.background;
  look_for_far_side();
  // Covers the GL state set below, but not the matrices, which is why projection and model view
  // are pushed and popped separately.
  glPushAttrib(GL_ALL_ATTRIB_BITS);
  glColorMask(true, true, true, true);  // the user's `cmask' is for the link
  glClearColor(float(background.red), float(background.green), float(background.blue), 1);
  glClear(GL_COLOR_BUFFER_BIT | GL_DEPTH_BUFFER_BIT);
  for (const GLenum feature : {GL_LIGHTING, GL_TEXTURE_2D, GL_FOG, GL_BLEND, GL_CULL_FACE}) glDisable(feature);
  glEnable(GL_DEPTH_TEST);
  // At equal depth the later drawing wins, which lets the bands and discs of the strands overlap
  // within their layer.
  glDepthFunc(GL_LEQUAL);
  glPolygonMode(GL_FRONT_AND_BACK, GL_FILL);

  const double half_width = windows[kViewWindow].width * units_per_pixel() / 2,
               half_height = windows[kViewWindow].height * units_per_pixel() / 2;
  glMatrixMode(GL_PROJECTION);
  glPushMatrix();
  glLoadIdentity();
  glOrtho(-half_width, half_width, -half_height, half_height, -kDepth, kDepth);
  glMatrixMode(GL_MODELVIEW);
  glPushMatrix();
  glLoadIdentity();
  // Shift first, then zoom; `grid_point` and the dragging in `celtic_motion` rely on this order.
  glTranslated(par.trx, par.try_, par.trz);
  glScaled(par.vscale, par.vscale, par.vscale);
  for (const CelticLayer layer :
       {kTertiaryGrid, kSecondaryGrid, kPrimaryGrid, kBreaklines, kPathLines, kInterlace, kNugatoryPoints})
    if (celtic_settings.show & layer) {
      // The steps add up over the layers that are shown: with the default settings the interlace
      // is the fourth and lies at 0.4.
      glTranslated(0, 0, kLayerStep);
      draw_layer(layer);
    }
  if (window.numbers && celtic_settings.show & kPrimaryGrid) draw_numbers();
  draw_scenery();
  glPopMatrix();
  glMatrixMode(GL_PROJECTION);
  glPopMatrix();
  glMatrixMode(GL_MODELVIEW);
  glPopAttrib();
  show_view_frame();
}

}  // namespace

// Does the work of a left click for a place given in grid units instead of pixels. The hover is
// cleared at the end, since the mouse itself may be elsewhere.
void celtic_click_at(double x, double y) {
  hover_at({x, y, 0});
  tell_place({x, y, 0});
  click_on_hovered();
  tell_place({x, y, 0});  // the button comes up
  celtic_grid.hover = {};
}

void celtic_show_new_grid() {
  if (!window.entered) return;
  fill_empty_board();  // `undo' may have taken the only design
  // Lets `celtic_enter` see later whether the grid was replaced while the window was away.
  window.generation = celtic_grid.generation;
  // The zoom that an earlier grid needed isn't the user's choice.
  if (par.vscale != window.fitted_zoom) window.wanted_zoom = par.vscale;
  par.trx = par.try_ = 0;  // the last one may have been shifted until a smaller one can't be seen
  // Comes after the wanted zoom has been noted, because it overwrites both `par.vscale` and the
  // fitted zoom that was compared with it.
  fit_grid();
  celtic_grid_edited();
}

void celtic_enter() {
  // A second entry would save the window's own zoom and shift as those of the ordinary view, which
  // would then be lost.
  if (window.entered || !program.graphics) return;
  borrow_scene(kCelticView);
  window.entered = true;
  window.zoom_before = par.vscale;
  window.link_before = link_number;
  // Saved before `untran` runs and the zoom is exchanged below; the link number noted above tells
  // later whether these still apply.
  window.shift_before = {par.trx, par.try_, par.trz}, window.rotation_before = view.rotation_matrix;
  keep_links_zoom_in(&window.zoom_before);
  set_portal_vscale("celtic", &window.zoom_before);
  set_interaction_mode(kCeltic);
  celtic_grid.saving = CelticSaving::EveryLink;
  fill_empty_board();
  execute_command("untran");
  par.vscale = window.own_zoom;
  // An unchanged grid keeps a zoom that the user chose on the last visit and is refitted
  // otherwise. A grid made in the meantime is centred, fitted and reported as edited.
  window.generation == celtic_grid.generation ? fit_grid_again() : celtic_show_new_grid();
}

void celtic_leave() {
  end_borrowing(kCelticView);
}

void register_celtic_view() {
  celtic_display_hook = celtic_display;
  add_reset_hook(ResetStep::Models, [] {
    // Generation -1 makes the next entry treat whatever grid there is as new.
    if (!reset_keeps_view()) window.own_zoom = kFirstZoom, window.generation = -1;
  });
  register_interaction_mode(kCeltic, {.leave = celtic_leave,
                                      .display = celtic_display,
                                      .reshape = celtic_reshape,
                                      .mouse = celtic_mouse,
                                      .motion = celtic_motion,
                                      .passive_motion = celtic_passive_motion,
                                      .keyboard = celtic_keyboard,
                                      .keyboard_up = celtic_keyboard_up});
}

}  // namespace vortikal
