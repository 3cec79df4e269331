/*
 * Draws coloured marks and lines of text over the view. A mark sets its colour and draws a shape
 * whose size has first passed through outside_tube, so that the tube doesn't swallow it. Text goes
 * through two queues, filled while a frame is drawn; draw_text_lines empties both, so it has to
 * run after whatever adds lines to that frame. Lighting is left to the caller.
 */
#include "panel/editing/select_marks.h"

#include <algorithm>
#include <utility>
#include <vector>

#include <GL/gl.h>

#include "app/shell/windows.h"
#include "core/link.h"
#include "panel/editing/edit_settings.h"
#include "panel/editing/select_command.h"
#include "render/appearance/gl_options.h"
#include "render/camera/camera.h"
#include "render/draw/component_letters.h"
#include "render/draw/tube_geometry.h"
#include "render/specials/special_options.h"

namespace vortikal {

namespace {

std::vector<std::string> info_lines, help_lines;

/// Breaks lines that are wider than the window.
std::vector<std::string> fit_lines(const std::vector<std::string>& lines, int width) {
  std::vector<std::string> rows;
  for (const std::string& line : lines) {
    std::string row;
    // The search starts one past the word's beginning, so a later word keeps the space before it:
    // "ab cd" gives "ab" and " cd".
    for (std::size_t start = 0, end; start < line.size(); start = end) {
      end = std::min(line.find(' ', start + 1), line.size());
      const std::string word = line.substr(start, end - start);
      // An empty row takes a word of whatever width, so an overlong word gets a row to itself and
      // isn't broken. A word that starts a new row loses its leading space.
      if (row.empty() || text_width_current(row + word) <= width)
        row += word;
      else
        rows.push_back(std::exchange(row, word.substr(1)));
    }
    // An empty line still gives a row, which keeps its height on the screen.
    rows.push_back(row);
  }
  return rows;
}

void use_text_tint(const Tint& tint) {
  const Colour c = readable_colour({tint.red, tint.green, tint.blue});
  use_tint({c.red, c.green, c.blue});
}

}  // namespace

void use_tint(const Tint& tint) {
  glColor3d(tint.red, tint.green, tint.blue);
}
void gl_vertex(const Vector3& p) {
  glVertex3d(p.x, p.y, p.z);
}
void draw_marked_line(const Vector3& a, const Vector3& b) {
  glBegin(GL_LINES);
  gl_vertex(a), gl_vertex(b);
  glEnd();
}

void draw_shape(const Vector3& at, double size, const Tint& tint, void (*shape)()) {
  use_tint(tint);
  draw_placed(at, size, shape);
}
void draw_mark(int bead, const Vector3& at, double size, const Tint& tint, void (*shape)()) {
  // The user's scale is applied before the lower limit, so a small scale can't sink the mark into
  // the tube.
  draw_shape(at, outside_tube(bead, size * select_scale), tint, shape);
}
void draw_cylinder_mark(int bead, double radius, const Tint& tint) {
  use_tint(tint);
  draw_wire_cylinder(link.position[bead], link.position[link.next[bead]], outside_tube(bead, radius));
}
double bead_mark_size() {
  return knot_drawing_mode & kBeadLayer ? 2 * par.bradius : cylinder_mark_size();
}
double cylinder_mark_size() {
  return std::max(2 * par.cradius, par.bradius);
}
double outside_tube(int bead, double size) {
  const int component = component_of_bead(bead);
  // With a drawn radius of 0.5 the result is at least 0.7. A bead that belongs to no component has
  // no tube, and the size stays as asked.
  return component < 0 ? size : std::max(size, 1.4 * drawn_radius(link.component[component], bead));
}

void add_info_line(const std::string& text) {
  info_lines.push_back(text);
}
void add_help_line(const std::string& text) {
  if (edit_settings.show & kShowHelp) help_lines.push_back(text);
}

void draw_text_lines() {
  constexpr int kSmallestRow = 15, kMargin = 20, kHelpTop = 75;
  const int width = windows[kViewWindow].width, row_height = std::max(kSmallestRow, text_height_current());
  // The scene's depth must not cover the text.
  glDisable(GL_DEPTH_TEST);
  use_text_tint({1, 0.8, 0.6});
  int y = windows[kViewWindow].height - kMargin;
  for (const std::string& line : std::exchange(info_lines, {})) {
    draw_text(line, view_unproject({kMargin, double(y), 0.5}));
    y -= row_height;
  }
  // Two pixels less than the window, one for each side, which agrees with the smallest left edge
  // below.
  const std::vector<std::string> rows = fit_lines(std::exchange(help_lines, {}), width - 2);
  use_text_tint({1, 0.9, 0.8});
  // Counted from the bottom of the window. Three rows of 15 start at 75; six start at 90, so that
  // the last one still stands at 15.
  y = std::max(kHelpTop, row_height * int(rows.size()));
  for (const std::string& row : rows) {
    const int left = std::max(1, (width - text_width_current(row)) / 2);
    draw_text(row, view_unproject({double(left), double(y), 0.1}));
    y -= row_height;
  }
  // Switched on whatever it was before; the overlay's glPopAttrib brings back the earlier state.
  glEnable(GL_DEPTH_TEST);
}

}  // namespace vortikal
