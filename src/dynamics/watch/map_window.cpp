/*
 * Shows the proximity map in its own window and lets keys and mouse change the view or choose a
 * pair of items. Drawing, picking and dragging share `map`: `display` turns cells into places in
 * the unit square, and `pick_cell` undoes the same steps in reverse. No distances are stored here,
 * so each repaint asks `map_distance` and `map_colour` for all cells again. Handlers first ask
 * `has_map`, because the cells index the beads of the present link.
 */
#include "dynamics/watch/map_window.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include <GL/freeglut.h>

#include "app/shell/command_window.h"
#include "app/shell/modes.h"
#include "app/shell/windows.h"
#include "command/command.h"
#include "core/link.h"
#include "core/numbers.h"
#include "core/output.h"
#include "core/parallel.h"
#include "core/program.h"
#include "dynamics/watch/proximity_map.h"

namespace vortikal {

namespace {

constexpr int kEscape = 27, kMargin = 20, kTitleBar = 30;
ProximityMap& map = proximity_map;

const WindowRecord& window() {
  return windows[kMapWindow];
}

// Drawing. The map fills the unit square in the middle of the window.

struct Projection {
  double left, right, bottom, top;
};
// The shorter side of the window spans 0 to 1 and the longer one gets equal margins. A window of
// 800 by 400 has a = 2, so x runs from -0.5 to 1.5 and y from 0 to 1.
Projection projection() {
  const double a = double(window().width) / std::max(window().height, 1);
  const double x = std::max(a - 1, 0.0) / 2, y = std::max(1 / a - 1, 0.0) / 2;
  return {-x, 1 + x, -y, 1 + y};
}
void reshape(int width, int height) {
  const Projection p = projection();
  glViewport(0, 0, width, height);
  glMatrixMode(GL_PROJECTION);
  glLoadIdentity();
  glOrtho(p.left, p.right, p.bottom, p.top, -1, 1);
  glMatrixMode(GL_MODELVIEW);
  glLoadIdentity();
}

/// Paints the cells through textures, one for every square of this many cells.
void draw_cells() {
  constexpr int kTile = 1024;
  const int n = map.n;
  std::vector<unsigned char> pixels(std::size_t(3) * kTile * kTile);
  unsigned texture;
  glGenTextures(1, &texture);
  glBindTexture(GL_TEXTURE_2D, texture);
  glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, GL_NEAREST);
  // Without smoothing, a cell stays one even square when enlarged.
  glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAG_FILTER, GL_NEAREST);
  glTexEnvi(GL_TEXTURE_ENV, GL_TEXTURE_ENV_MODE, GL_REPLACE);
  // Rows are packed at three bytes a pixel. The default alignment of 4 would skew the picture
  // wherever 3 * width isn't a multiple of 4.
  glPixelStorei(GL_UNPACK_ALIGNMENT, 1);
  glEnable(GL_TEXTURE_2D);
  for (int x = 0; x < n; x += kTile)
    for (int y = 0; y < n; y += kTile) {
      // The last tiles are cut off at n: with 1500 cells the second tile is 476 wide.
      const int width = std::min(kTile, n - x), height = std::min(kTile, n - y);
      // Each row fills its own stretch of the buffer, so rows can be done at once. The GL calls
      // stay outside, on the thread that has the context.
      parallel_for(height, [&](int row) {
        unsigned char* pixel = &pixels[std::size_t(3) * width * row];
        for (int i = 0; i < width; ++i) {
          const Colour colour = map_colour(map_distance(x + i, y + row));
          for (double channel : {colour.red, colour.green, colour.blue})
            *pixel++ = (unsigned char)(255 * clamp01(channel));
        }
      });
      glTexImage2D(GL_TEXTURE_2D, 0, GL_RGB, width, height, 0, GL_RGB, GL_UNSIGNED_BYTE, pixels.data());
      glBegin(GL_QUADS);
      for (int corner = 0; corner < 4; ++corner) {
        // The corners go round the square: (0,0), (1,0), (1,1), (0,1).
        const int u = corner == 1 || corner == 2, v = corner / 2;
        glTexCoord2i(u, v);
        glVertex2i(x + u * width, y + v * height);
      }
      glEnd();
    }
  glDisable(GL_TEXTURE_2D);
  glDeleteTextures(1, &texture);
}

void display() {
  glClearColor(0, 0, 0, 1);
  glClear(GL_COLOR_BUFFER_BIT | GL_DEPTH_BUFFER_BIT);
  if (!has_map()) return;
  const double half = map.n / 2.0;
  // The last transformation acts first: the middle of the map goes to the origin, is scaled and
  // turned there, then moves back with the offset added, and n cells shrink to the unit square. So
  // `xoff` and `yoff` count cells of the unscaled map, and zoom and rotation leave the middle in
  // place. A change here needs its inverse in `pick_cell`.
  glPushMatrix();
  glScaled(1.0 / map.n, 1.0 / map.n, 1);
  glTranslated(half + map.xoff, half + map.yoff, 0);
  glRotated(map.angle, 0, 0, 1);
  glScaled(map.scale, map.scale, 1);
  glTranslated(-half, -half, 0);
  draw_cells();
  if (map.selected) {
    glColor3d(1, 1, 1);
    glBegin(GL_LINE_LOOP);
    for (auto [x, y] : {std::pair(0, 0), {1, 0}, {1, 1}, {0, 1}}) glVertex3d(map.cx + x, map.cy + y, 0.2);
    glEnd();
  }
  glPopMatrix();
}

// Keys and mouse

void print_selected_distance() {
  output_textf("distance between %s %d and %d is %f\n", map_item_word(), map.cx, map.cy, map_distance(map.cx, map.cy));
}

void keyboard(unsigned char key, int x, int y) {
  if (key == kEscape) return command_line_key(key, x, y);
  // Doubling the mode gives the next one, and after angle it begins again with edges.
  if (key == 'm') return execute_commandf("map mode %d", map.mode == kMapAngle ? kMapEdges : 2 * map.mode);
  const bool smaller = key == ',' || key == '<', larger = key == '.' || key == '>';
  if (key != ' ' && !smaller && !larger) return complain_wrong_window();
  if (!has_map()) return;
  map.selected = true;
  // The step moves `cx` and `cy`, so it comes before the repaint.
  if (key != ' ') map_gradient_step(larger);
  map_redisplay();
  if (key == ' ') print_selected_distance();
}

void special(int key, int, int) {
  if (!has_map()) return;
  map.selected = true;
  // Adding n before the remainder keeps it from being negative: with 100 beads, left from 0 gives
  // (0 - 1 + 100) % 100 = 99.
  map.cx = (map.cx + (key == GLUT_KEY_RIGHT) - (key == GLUT_KEY_LEFT) + map.n) % map.n;
  map.cy = (map.cy + (key == GLUT_KEY_UP) - (key == GLUT_KEY_DOWN) + map.n) % map.n;
  if (key == GLUT_KEY_PAGE_UP || key == GLUT_KEY_PAGE_DOWN) map_gradient_step(key == GLUT_KEY_PAGE_UP);
  map_redisplay();
  print_selected_distance();
}

enum class DragKind { None, Zoom, Pan, Rotate, Pick };
struct {
  DragKind kind = DragKind::None;
  int x = 0, y = 0;    ///< of the press, y from the bottom
  // Drags are reckoned from this copy and the whole way since the press, so rounding doesn't add
  // up from one event to the next.
  ProximityMap start;  ///< the view at the press
} drag;

/// The cell under a point of the window: the way of `display` backwards.
void pick_cell(int x, int y) {
  const Projection p = projection();
  const double half = map.n / 2.0;
  const double across = p.left + (p.right - p.left) * x / std::max(window().width, 1);
  const double up = p.bottom + (p.top - p.bottom) * y / std::max(window().height, 1);
  // Place in cells, measured from the middle of the map. With 100 cells, no offset and a square
  // window 500 wide, x = 250 gives 0.5 * 100 - 50 = 0, which becomes cell 50 below.
  const Vector3 turned{across * map.n - half - map.xoff, up * map.n - half - map.yoff, 0};
  const Vector3 cell = vec2_rotate(turned, -map.angle * kDegree) / map.scale + Vector3{half, half, 0};
  // Unlike `clamp`, these give a cell for a place that isn't a number.
  map.cx = int(std::fmax(std::fmin(cell.x, map.n - 1.0), 0.0));
  map.cy = int(std::fmax(std::fmin(cell.y, map.n - 1.0), 0.0));
  map.selected = true;
  if (par.Debug) std::fprintf(stderr, "%d %d %f %f\n", x, y, cell.x, cell.y);
}

void motion(int x, int y) {
  if (!has_map() || drag.kind == DragKind::None) return;
  // GLUT counts y from the top, the map from the bottom.
  y = window().height - y;
  // The map spans the shorter side, whatever the zoom: 200 cells in 400 pixels make half a cell
  // for each pixel.
  const double cells_per_pixel = double(map.n) / std::max(std::min(window().width, window().height), 1);
  switch (drag.kind) {
    case DragKind::Zoom:
      // The scale doubles for every 100.2 pixels to the right and halves for as many to the left.
      map.scale = drag.start.scale * std::exp2((x - drag.x) / 100.2);
      break;
    case DragKind::Pan:
      map.xoff = drag.start.xoff + cells_per_pixel * (x - drag.x);
      map.yoff = drag.start.yoff + cells_per_pixel * (y - drag.y);
      break;
    case DragKind::Rotate:
      // Turns in steps of 15 degrees, by integer division: 50 pixels from angle 0 give 50 / 15 =
      // 3, so 45.
      map.angle = 15 * (round_to_int(fmod_floor(drag.start.angle + (x - drag.x) + 3600, 360)) / 15);
      break;
    default:
      pick_cell(x, y);
  }
  map_redisplay();
  redisplay_window(kPanelWindow);
}

void mouse(int button, int state, int x, int y) {
  // Any press or release ends the drag before, so `motion` does nothing until a press has chosen a
  // new kind.
  drag.kind = DragKind::None;
  if (!has_map() || state != GLUT_DOWN) return;
  const int keys = input_modifiers();
  drag.kind = button == GLUT_RIGHT_BUTTON || keys & GLUT_ACTIVE_SHIFT   ? DragKind::Zoom
              : button == GLUT_MIDDLE_BUTTON || keys & GLUT_ACTIVE_CTRL ? DragKind::Pan
              : keys & GLUT_ACTIVE_ALT                                  ? DragKind::Rotate
                                                                        : DragKind::Pick;
  drag.x = x;
  drag.y = window().height - y;
  drag.start = map;
  // Handling the press as a motion of no length lets a mere click pick a cell. It passes the raw y
  // because `motion` turns it over itself. Zoom and pan change nothing yet, but a rotation already
  // snaps to a multiple of 15.
  motion(x, y);
}

}  // namespace

bool map_window_is_open() {
  return window().open;
}

void map_open_window(int width, int height) {
  if (!program.graphics) return;
  if (std::min(width, height) <= 4) return report_message("!not good values for window dimensions");
  const WindowPlace place{screen_width() - width - kMargin, screen_height() - height - kMargin - kTitleBar, width,
                          height};
  // An open window only changes its place and size. The view and the selected pair are kept.
  if (map_window_is_open()) {
    report_message("!already opened, resizing");
    return set_window_place(kMapWindow, place);
  }
  // A new window starts unturned, unscaled and without a selection, but the offsets stay as they
  // were.
  map.selected = false;
  map.cx = map.cy = 0;
  map.angle = 0;
  map.scale = 1;
  open_window(kMapWindow, "Vortikal Proximity Map", place,
              {.display = display,
               .reshape = reshape,
               .mouse = mouse,
               .motion = motion,
               .keyboard = keyboard,
               .special = special,
               .close = [] { map.selected = false; }});  // the view marks the selected pair
}
void map_close_window() {
  close_window(kMapWindow);
}

void map_redisplay() {
  redisplay_window(kMapWindow);
  if (!map.on_top || !map_window_is_open()) return;
  // `glutPopWindow` raises the current window, so the one of the map must be made current first.
  const CurrentWindow current(window().id);
  glutPopWindow();
}

}  // namespace vortikal
