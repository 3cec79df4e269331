/*
 * Draws the panel inside the view window and takes the mouse and key input meant for it. A press
 * records what was grabbed together with the place at that moment; motion then works from this
 * record until the release clears the grab. The handlers return true for input they have taken and
 * false for the rest. Drawing and pressing both fit the scale first, so that a click meets what is
 * seen.
 */
#include "panel/pages/panel_overlay.h"

#include <algorithm>
#include <cmath>
#include <string_view>
#include <utility>

#include <GL/freeglut.h>

#include "app/shell/flat_drawing.h"
#include "app/shell/menus.h"
#include "app/shell/modes.h"
#include "app/shell/shell_options.h"
#include "app/shell/timers.h"
#include "app/shell/windows.h"
#include "panel/toolkit/panel_drawing.h"
#include "panel/toolkit/panel_window.h"

namespace vortikal {

namespace {

constexpr double kStartScale = 2;

struct Place {
  double x = 0, y = 0;         ///< of the lower left corner in the view, pixels
  double scale = kStartScale;  ///< pixels for a panel unit
};
Place place;
bool zoomed = false;  // by the user

/// Until the user chooses a size, the panel is never higher than the view: its tabs stand at the top.
void fit_into_view() {
  // A panel 300 high in a view 450 high gets the scale 1.5; in a view 900 high it stays at 2.
  if (!zoomed) place.scale = std::min(kStartScale, windows[kViewWindow].height / windows[kPanelWindow].max_y);
}

enum Grab { kNothing, kObject, kMoving, kZooming };
struct {
  Grab grab = kNothing;
  Place place;            ///< at the press
  PanelPoint on_panel{};  ///< of the press
  int x = 0, y = 0;       ///< of the press in the window
} press;

PanelPoint panel_point(int x, int y) {
  // The window counts y downwards and the panel upwards, hence the height minus y.
  return {(x - place.x) / place.scale, (windows[kViewWindow].height - y - place.y) / place.scale};
}

void draw_overlay() {
  if (!panel_in_view) return;
  static bool first = true;
  if (std::exchange(first, false) && shell_options.split_stereo) schedule_own_script("overlay-stereo.vxc", 0.1);
  refresh_panel();
  fit_into_view();
  const FlatDrawing flat(windows[kViewWindow].width, windows[kViewWindow].height);
  glEnable(GL_BLEND);
  glBlendFunc(GL_SRC_ALPHA, GL_ONE_MINUS_SRC_ALPHA);
  glTranslated(place.x, place.y, 0);
  glScaled(place.scale, place.scale, 1);
  glColor4d(0, 0, 0.25, 0.6);
  glRectd(0, 0, windows[kPanelWindow].max_x, windows[kPanelWindow].max_y);
  draw_panel_objects(current_panel(), panel_grab(), place.scale);
}

bool panel_overlay_mouse(const MouseEvent& event) {
  if (!panel_in_view) {
    if (event.state == GLUT_DOWN) panel_press_elsewhere();
    return false;
  }
  fit_into_view();
  const PanelPoint at = panel_point(event.x, event.y);
  if (event.state == GLUT_UP) {
    // A release is taken only if its press was.
    const Grab grab = std::exchange(press.grab, kNothing);
    if (grab == kObject) panel_overlay_release(at);
    return grab != kNothing;
  }
  const WindowRecord& panel = windows[kPanelWindow];
  // Buttons above the right one, such as the wheel in freeglut, are passed on.
  if (at.x < 0 || at.y < 0 || at.x > panel.max_x || at.y > panel.max_y || event.button > GLUT_RIGHT_BUTTON) {
    panel_press_elsewhere();
    return false;
  }
  // Only the left button asks for an object; where it finds none it moves the panel.
  const Grab grab = event.button == GLUT_RIGHT_BUTTON    ? kZooming
                    : event.button == GLUT_MIDDLE_BUTTON ? kMoving
                    : panel_overlay_press(at)            ? kObject
                                                         : kMoving;
  press = {grab, place, at, event.x, event.y};
  return true;
}

bool panel_overlay_motion(int x, int y) {
  switch (press.grab) {
    case kNothing:
      return false;
    case kObject:
      panel_drag_motion(panel_point(x, y));
      break;
    case kMoving:
      place.x = press.place.x + x - press.x;
      place.y = press.place.y + press.y - y;
      break;
    case kZooming:
      // Keeps `fit_into_view` from setting the scale again. A drag of 300 pixels to the right
      // doubles the scale, and one to the left halves it.
      zoomed = true;
      // The point under the press stays where it is.
      place.scale = press.place.scale * std::exp2((x - press.x) / 300.0);
      // With the press at 50 units and the scale going from 2 to 4, x moves by -100, since 50 * 2
      // equals 50 * 4 - 100.
      place.x = press.place.x + (press.place.scale - place.scale) * press.on_panel.x;
      place.y = press.place.y + (press.place.scale - place.scale) * press.on_panel.y;
  }
  return true;
}

/// While a slider's value is being typed, all keys are its own.
bool panel_overlay_key(const KeyEvent& event) {
  if (!panel_in_view || panel_grab().kind != PanelGrab::Typing) return false;
  // Key releases are taken too, so that none reaches another handler without its press.
  if (!event.down) return true;
  if (event.name)
    move_slider_cursor(std::string_view(event.name) == "right");
  else
    type_into_slider(event.key);
  return true;
}

}  // namespace

void register_panel_overlay() {
  draw_panel_overlay = draw_overlay;
  on_key(InputStep::PanelOverlay, panel_overlay_key);
  on_mouse(InputStep::PanelOverlay, panel_overlay_mouse);
  on_motion(InputStep::PanelOverlay, panel_overlay_motion);
}

}  // namespace vortikal
