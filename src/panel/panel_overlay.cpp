/*
 * Draws the control panel over the view and passes the mouse on to it. `place` holds where the
 * panel lies and how large it is, and both the drawing and panel_point use it, so clicks land on
 * what is seen. A press records what was grabbed together with the place at that moment; motion
 * works from this record until the release clears it. Events that do not concern the panel return
 * false.
 */
#include "panel/panel_overlay.h"

#include <cmath>
#include <utility>

#include <GL/freeglut.h>

#include "app/display.h"
#include "app/flat_drawing.h"
#include "app/modes.h"
#include "app/startup.h"
#include "app/timers.h"
#include "app/windows.h"
#include "core/program.h"
#include "panel/panel_drawing.h"
#include "panel/panel_window.h"
#include "text/txt_objects.h"

namespace vortikal {

namespace {

struct Place {
  double x = 0, y = 0;  ///< of the lower left corner in the view, pixels
  double scale = 2;     ///< pixels for a panel unit
};
Place place;

enum Grab { kNothing, kObject, kMoving, kZooming };
struct {
  Grab grab = kNothing;
  Place place;                      ///< at the press
  double panel_x = 0, panel_y = 0;  ///< of the press on the panel
  int x = 0, y = 0;                 ///< of the press in the window
} press;

struct PanelPoint {
  double x, y;
};
// The mouse counts y downwards from the top and the panel upwards, hence the height. With the
// panel at 0, 0, a scale of 2 and a view 600 high, the pixel 100, 500 is the point 50, 50.
PanelPoint panel_point(int x, int y) {
  return {(x - place.x) / place.scale, (windows[kViewWindow].height - y - place.y) / place.scale};
}

void draw_overlay() {
  if (!txt_settings.panel_in_view || !program.graphics) return;
  static bool first = true;
  if (std::exchange(first, false) && shell_options.split_stereo) schedule_own_script("overlay-stereo.vxc", 0.1);
  refresh_panel();
  const FlatDrawing flat(windows[kViewWindow].width, windows[kViewWindow].height);
  glEnable(GL_BLEND);
  glBlendFunc(GL_SRC_ALPHA, GL_ONE_MINUS_SRC_ALPHA);
  // The shift comes before the scaling, so that `place` is in pixels; after both, drawing is in
  // panel units.
  glTranslated(place.x, place.y, 0);
  glScaled(place.scale, place.scale, 1);
  glColor4d(0, 0, 0.25, 0.6);
  glRectd(0, 0, windows[kPanelWindow].max_x, windows[kPanelWindow].max_y);
  draw_panel_objects(current_panel(), panel_grab(), place.scale);
}

bool overlay_mouse(const MouseEvent& event) {
  if (!txt_settings.panel_in_view) return false;
  const auto [x, y] = panel_point(event.x, event.y);
  // A release counts wherever the pointer is, as long as the press was taken here; otherwise a
  // drag that ends outside the panel would not end.
  if (event.state == GLUT_UP) {
    const Grab grab = std::exchange(press.grab, kNothing);
    if (grab == kObject) release_panel(x, y);
    if (grab != kNothing) redisplay_view();
    return grab != kNothing;
  }
  const WindowRecord& panel = windows[kPanelWindow];
  // Buttons above the right one, such as the wheel in freeglut, are passed on.
  if (x < 0 || y < 0 || x > panel.max_x || y > panel.max_y || event.button > GLUT_RIGHT_BUTTON) return false;
  // press_panel is reached only for the left button; when it finds no object there, the background
  // is grabbed.
  const Grab grab = event.button == GLUT_RIGHT_BUTTON    ? kZooming
                    : event.button == GLUT_MIDDLE_BUTTON ? kMoving
                    : press_panel(x, y)                  ? kObject
                                                         : kMoving;
  press = {grab, place, x, y, event.x, event.y};
  redisplay_view();
  return true;
}

bool overlay_motion(int x, int y) {
  switch (press.grab) {
    case kNothing:
      return false;
    case kObject: {
      const auto [px, py] = panel_point(x, y);
      drag_panel(px, py);
      break;
    }
    case kMoving:
      // The place is worked out from the press and not from the last motion, so rounding does not
      // add up.
      place.x = press.place.x + x - press.x;
      place.y = press.place.y + press.y - y;
      break;
    case kZooming:
      // The point under the press stays where it is.
      place.scale = press.place.scale * std::exp2((x - press.x) / 300.0);
      place.x = press.place.x + (press.place.scale - place.scale) * press.panel_x;
      place.y = press.place.y + (press.place.scale - place.scale) * press.panel_y;
  }
  redisplay_view();
  return true;
}

}  // namespace

void register_panel_overlay() {
  on_draw(DrawStep::Texts, draw_overlay);
  on_mouse(InputStep::PanelOverlay, overlay_mouse);
  on_motion(InputStep::PanelOverlay, overlay_motion);
}

}  // namespace vortikal
