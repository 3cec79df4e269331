/*
 * Draws the texts over the view in each frame and turns clicks on buttons into command lines.
 * txt_draw_all drops expired texts, refreshes those whose wording changes, draws the ones that are
 * due and asks for a later frame when one is needed. Drawing and clicking both find a text through
 * window_place, so a button is hit where it is seen. last_motion and cursor_hidden join the mouse
 * to the drawing: txt_wake restarts the time after which texts and cursor hide. A command run by a
 * click may change txt_objects, so nothing here keeps a pointer into the list from one event to
 * the next.
 */
#include "panel/text/txt_drawing.h"

#include <algorithm>
#include <optional>
#include <utility>

#include <GL/freeglut.h>

#include "app/shell/display.h"
#include "app/shell/modes.h"
#include "app/shell/timers.h"
#include "app/shell/windows.h"
#include "command/trust.h"
#include "core/link.h"
#include "core/output.h"
#include "core/program.h"
#include "core/strings.h"
#include "core/time.h"
#include "dynamics/measures/knot_codes.h"
#include "panel/text/txt_objects.h"
#include "render/camera/camera.h"
#include "render/camera/trackball.h"
#include "render/specials/labels.h"
#include "render/specials/special_options.h"

namespace vortikal {

Slot<void()> text_button_pressed;

namespace {

// Elapsed seconds at the last txt_wake; the hiding delays count from here.
double last_motion = 0;
bool cursor_hidden = false;
// The id of the button that is pressed and not yet released, or 0 for none, as txt_create gives
// ids from 1. Unlike a pointer, an id does no harm when the text is deleted before the release.
int pressed_id = 0;

struct Box {
  double left, bottom, right, top;
  bool contains(double x, double y) const { return x > left && x < right && y > bottom && y < top; }
};

/// The point of the scene at which a text stands that isn't placed in the window, and the bead that it follows, if any.
/// Nothing while the bead or component doesn't exist.
std::optional<Vector3> scene_place(const TxtObject& object, int& bead) {
  if (object.is(kTxtBead)) {
    const std::optional<Vector3> point = object.point.place();
    if (!point) return {};
    bead = object.point.bead();
    // A text at a crossing stands halfway between the two strands. Without a second place the
    // midpoint is taken of the point with itself, which leaves it where it is.
    return vec_midpoint(*point, object.crossed ? object.crossed->place().value_or(*point) : *point);
  }
  if (!object.is(kTxtBegin | kTxtEnd)) return object.position;
  const int k = object.component.number();
  if (k < 0) return {};
  const ComponentRecord& component = link.component[k];
  return link.position[bead = object.is(kTxtBegin) ? component.first : component.last];
}

// A bead for which component_of_bead gives a negative number counts as visible.
bool is_out_of_sight(int bead) {
  const int component = component_of_bead(bead);
  return component >= 0 && link.component[component].hidden();
}

/// Where the text begins in the window; nothing while the bead or component doesn't exist or is hidden.
std::optional<Vector3> window_place(const TxtObject& object) {
  Vector3 place = object.position;
  if (object.is(kTxtKinds)) {
    int bead = -1;
    const std::optional<Vector3> point = scene_place(object, bead);
    if (!point) return {};
    if (is_out_of_sight(bead) || (object.crossed && is_out_of_sight(object.crossed->bead()))) return {};
    place = *point;
    Vector3 seen = view_project(place);
    // A lifted text moves object.lift units of the scene along the line of sight, from depth 1
    // towards depth 0, and is projected again to get its new depth. Other texts at a bead get a
    // depth just for that bead.
    if (object.is(kTxtLifted)) {
      const Vector3 towards = view_unproject({seen.x, seen.y, 0}) - view_unproject({seen.x, seen.y, 1});
      seen = view_project(place + object.lift * vec_unit(towards));
    } else if (bead >= 0) {
      seen.z = depth_before_tube(place, bead);
    }
    // For a world text, position is the scene point already used above, so it must not be added
    // again. For the others it is an offset in pixels, and a z other than 0 replaces the depth
    // found so far.
    if (!object.is(kTxtWorld)) {
      seen.x += object.position.x, seen.y += object.position.y;
      if (object.position.z != 0) seen.z = object.position.z;
    }
    place = seen;
  }
  const WindowRecord& window = windows[kViewWindow];
  place.x += window.mouse_width * object.x_fraction;
  place.y += window.height * object.y_fraction;
  // Up to here place is the anchor; from here on it is the left end of the text. A centred text 60
  // wide with its anchor at 400 begins at 370, a right-aligned one at 340.
  if (object.alignment == TxtAlignment::Right) place.x -= object.width;
  if (object.alignment == TxtAlignment::Centre) place.x -= object.width / 2;
  return place;
}
// Used for the fill and for clicks alike, so the two agree. With margin 5, width 40 and place
// (100, 50) it reaches from 95 to 145 across and from 45 to 62.5 upwards.
Box box_around(const TxtObject& object, const Vector3& place) {
  const double m = object.margin;
  return {place.x - m, place.y - m, place.x + object.width + m, place.y + 2.5 * m};
}

void set_colour(const Colour& colour) {
  glColor4d(colour.red, colour.green, colour.blue, colour.alpha);
}

/// Nothing is drawn of a text that begins outside the window, so it begins with its first letter inside.
void draw_from_edge(int font, std::string text, Vector3 at) {
  // Whole letters are dropped until the rest begins at 0 or later. With letters 8 wide and a start
  // at -12, two go and the text begins at 4.
  while (at.x < 0 && !text.empty()) {
    std::size_t bytes = 1;
    while (bytes < text.size() && (text[bytes] & 0xc0) == 0x80) ++bytes;  // of one letter in UTF-8
    at.x += text_width(font, text.substr(0, bytes));
    text.erase(0, bytes);
  }
  draw_text_font(font, text, at);
}

void txt_render_aux(const TxtObject& object) {
  const std::optional<Vector3> place = window_place(object);
  if (!place) return;
  const bool selected = object.is(kTxtSelected);
  if (object.is(kTxtFill)) {
    const Box box = box_around(object, *place);
    // Depth grows away from the eye, so the fill lies just behind its own letters.
    const double behind = place->z + 1e-4;
    set_colour(selected ? object.selected_fill_colour : object.fill_colour);
    glBegin(GL_QUADS);
    glVertex3d(box.left, box.bottom, behind), glVertex3d(box.right, box.bottom, behind);
    glVertex3d(box.right, box.top, behind), glVertex3d(box.left, box.top, behind);
    glEnd();
  }
  // The text stands in the middle of a box of fixed width.
  const double inset = object.fixed_width > 0 ? (object.width - text_width(object.font, object.text)) / 2 : 0;
  const Colour white{1, 1, 1, 1};
  set_colour(selected ? object.selected_colour
                      : object.colour.value_or(object.is(kTxtFill) ? white : readable_colour(white)));
  draw_from_edge(object.font, object.text, *place + Vector3{inset, 0, 0});
}

/// A reflection turns it.
void refresh_sign(TxtObject& object) {
  const std::optional<Vector3> over = object.point.place(), under = object.crossed->place();
  if (!over || !under) return;
  const auto along = [](int bead) { return link.position[link.next[bead]] - link.position[bead]; };
  // The sign is that of (over x under) . (over - under), with each strand's direction taken from
  // its bead to the next one. An upper strand along x and a lower one along y, one unit beneath,
  // give z . z = 1 and so "+". Turning both strands round changes nothing. The object must have
  // its crossed bead set.
  const Vector3 turn = vec_cross(along(object.point.bead()), along(object.crossed->bead()));
  const double sign = vec_dot(turn, *over - *under);
  // At exactly 0, as with parallel strands, the last sign stays.
  if (sign != 0) object.set_text(sign > 0 ? "+" : "-");
}

/// Texts that tell something new in every frame.
void refresh_texts(double now) {
  std::string code, summary;
  const auto shows_code = [](const TxtObject& object) { return object.is(kTxtDowker | kTxtXingInfo); };
  // The code and its summary come from one calculation per frame, shared by all texts that show
  // them, and it is left out when none does.
  if (std::ranges::any_of(txt_objects, shows_code)) code = dowker_code_string(&summary);
  for (TxtObject& object : txt_objects) {
    if (object.is(kTxtDowker)) object.set_text(code);
    if (object.is(kTxtXingInfo)) object.set_text(summary);
    if (object.is(kTxtXingSign)) refresh_sign(object);
    if (object.is(kTxtTimer)) object.set_text("for " + format_duration(now - object.started));
  }
}

/// Asks for a frame when the next text appears, vanishes or goes on.
void schedule_next_frame(double now) {
  constexpr double kTimerPause = 0.25;
  static double scheduled = 0;
  // So far off that it means no moment was found; the test against now + 1e8 below recognises it.
  double next = 1e9 + now;
  auto consider = [&](double moment) {
    if (moment > now) next = std::min(next, moment);
  };
  for (const TxtObject& object : txt_objects) {
    consider(object.expiry);
    consider(object.awake);
    if (txt_defaults.autohide) consider(last_motion + object.hide_delay);
    if (object.is(kTxtTimer) && !object.is(kTxtOff)) consider(now + kTimerPause);
  }
  if (txt_defaults.autohide && !cursor_hidden) consider(last_motion + txt_defaults.hide_delay);
  // A frame already asked for that comes no later than this one is enough, since drawing it calls
  // this function again.
  if (next > now + 1e8 || (scheduled > now && scheduled <= next)) return;
  scheduled = next;
  // The extra hundredth lets the moment pass first: expiry and hiding are tested with a strict <,
  // so a frame exactly on time would still show the old state.
  after_delay(next - now + 0.01, redisplay_view);
}

int mode_with_texts = kViewing;  ///< others may have pictures without them

void txt_draw_all() {
  mode_with_texts = interaction_mode();
  const double now = elapsed_seconds();
  // Expired texts go even while texts are switched off, as this stands before the test of shown.
  txt_objects.remove_if([now](const TxtObject& object) { return object.expiry < now; });
  if (txt_defaults.autohide && !cursor_hidden && last_motion + txt_defaults.hide_delay < now) {
    cursor_hidden = true;
    set_view_cursor(1);
  }
  if (txt_defaults.shown && !txt_objects.empty()) {
    refresh_texts(now);
    const WindowRecord& window = windows[kViewWindow];
    // window_place projects with these matrices, so they must be fresh before the first text is
    // drawn.
    refresh_view_matrices();
    // This saves the switches, blending and polygon mode but not the matrices, which are pushed
    // and popped on their own below.
    glPushAttrib(GL_ALL_ATTRIB_BITS);
    for (const GLenum feature : {GL_LIGHTING, GL_TEXTURE_1D, GL_TEXTURE_2D, GL_FOG, GL_CULL_FACE}) glDisable(feature);
    glEnable(GL_BLEND);
    glBlendFunc(GL_SRC_ALPHA, GL_ONE_MINUS_SRC_ALPHA);
    glPolygonMode(GL_FRONT_AND_BACK, GL_FILL);
    glMatrixMode(GL_PROJECTION);
    glPushMatrix();
    glLoadIdentity();
    // With near 0 and far -1 a z becomes 2z - 1 after projection, so 0 is nearest, 1 farthest, and
    // 0.25 ends at depth 0.25 in the default depth range.
    glOrtho(0, window.width, 0, window.height, 0, -1);  // so that z is the depth
    glMatrixMode(GL_MODELVIEW);
    glPushMatrix();
    glLoadIdentity();
    for (const TxtObject& object : txt_objects) {
      const bool hidden = txt_defaults.autohide && last_motion + object.hide_delay < now;
      if (!object.is(kTxtOff) && now >= object.awake && !hidden) txt_render_aux(object);
    }
    glPopMatrix();
    glMatrixMode(GL_PROJECTION);
    glPopMatrix();
    glMatrixMode(GL_MODELVIEW);
    glPopAttrib();
  }
  schedule_next_frame(now);
}

// The mouse counts y down from the top and the texts count up from the bottom: in a window 600
// high, a click at 580 is tested at 20. Where buttons overlap, the earliest in the list gets the
// click.
const TxtObject* button_at(int x, int y) {
  for (const TxtObject& object : txt_objects) {
    if (!object.is_button() || object.is(kTxtOff)) continue;
    if (box_around(object, *window_place(object)).contains(within_half(x), windows[kViewWindow].height - y))
      return &object;
  }
  return nullptr;
}

bool txt_button_click(const MouseEvent& event) {
  // In a mode with its own picture a button counts only if txt_draw_all last ran in that same
  // mode; otherwise a click could hit a button that isn't on the screen.
  const bool seen = !mode_has_own_picture() || interaction_mode() == mode_with_texts;
  if (!txt_defaults.shown || !seen || event.button > GLUT_RIGHT_BUTTON) return false;
  const TxtObject* button = button_at(event.x, event.y);
  // Cleared at press and release alike, so an action runs only when both fall on the same button:
  // down on 3 and up on 4 runs nothing.
  const int pressed = std::exchange(pressed_id, 0);
  if (!button) return false;
  txt_wake();
  if (event.state == GLUT_DOWN)
    pressed_id = button->id;
  else if (pressed == button->id)
    txt_run_action(*button);
  else
    return false;
  return true;
}

void txt_autohide_motion(int, int) {
  if (txt_defaults.autohide) txt_wake();
}

}  // namespace

void txt_run_action(const TxtObject& object) {
  if (object.is(kTxtSelect)) {
    // The object is const here, so its entry in the list is found by id and marked there, after
    // the whole group has lost its mark.
    const int id = object.id;
    txt_unselect_group(object.group);
    for (TxtObject& other : txt_objects)
      if (other.id == id) other.flags |= kTxtSelected;
  }
  txt_wake();
  const StoredLine line = object.action;  // it may delete the object
  text_button_pressed();
  // Lives until the function returns, so it spans the command line but not the slot called before
  // it.
  std::optional<SilentScope> silence;
  if (object.is(kTxtSilent)) silence.emplace();
  line.run_at_click();
}

Vector3 txt_world_position_by_id(int id) {
  const auto found = std::ranges::find(txt_objects, id, &TxtObject::id);
  if (found == txt_objects.end()) return kOrigin;
  if (int bead; found->is(kTxtKinds)) return scene_place(*found, bead).value_or(kOrigin);
  // A text that isn't one of kTxtKinds always has a place in the window, so the result can be read
  // without a test.
  const Vector3 place = *window_place(*found);
  // In the middle of the scene: a model right before the eye would fill the window.
  return view_unproject({place.x, place.y, view_project(kOrigin).z});
}

void txt_wake() {
  // Seconds since the wake before this one; last_motion is set to the present in the same step.
  const double still = elapsed_seconds() - std::exchange(last_motion, elapsed_seconds());
  if (std::exchange(cursor_hidden, false)) set_view_cursor(0);
  const auto was_hidden = [still](const TxtObject& object) { return object.hide_delay < still; };
  // A frame is drawn only if some text had time to vanish: after 3 still seconds one with a delay
  // of 2 has to come back, one with a delay of 5 is still there.
  if (txt_defaults.autohide && std::ranges::any_of(txt_objects, was_hidden)) redisplay_view();
}

void register_txt_drawing() {
  on_draw(DrawStep::Texts, txt_draw_all);
  on_mouse(InputStep::TextButtons, txt_button_click);
  on_passive_motion(txt_autohide_motion);
}

}  // namespace vortikal
