/*
 * Runs the control panel's window: it picks the page to show, turns mouse and key events into
 * changes of sliders, buttons and boxes, and has the page drawn. An event is mapped to panel
 * units, the sliders are brought up to date, and a press is matched against the visible objects.
 * What the press takes hold of is kept as the grab in the shared state, which drags, keys and the
 * release then work on. Changes of the page go through set_panel, which does nothing until the
 * window has been opened once.
 */
#include "panel/toolkit/panel_window.h"

#include <algorithm>
#include <cmath>
#include <filesystem>
#include <utility>

#include <GL/freeglut.h>

#include "app/shell/changes.h"
#include "app/shell/command_window.h"
#include "app/shell/loop.h"
#include "app/shell/modes.h"
#include "app/shell/shell_options.h"
#include "app/shell/timers.h"
#include "app/shell/view_window.h"
#include "app/shell/windows.h"
#include "command/command.h"
#include "command/language.h"
#include "command/trust.h"
#include "core/borrowing.h"
#include "core/bounds.h"
#include "core/link.h"
#include "core/numbers.h"
#include "core/output.h"
#include "core/parameters.h"
#include "core/program.h"
#include "core/strings.h"
#include "core/time.h"
#include "panel/toolkit/panel_drawing.h"
#include "render/camera/trackball.h"

namespace vortikal {

namespace {

constexpr double kDoubleClick = 0.204;       // seconds
constexpr double kPanelShape = 827.0 / 429;  // height : width
// A character is taken only while the text is shorter than this. Typing starts with at most 7
// characters, so there is room for one more.
constexpr std::size_t kLongestTyped = 8;

// A registered page and whether its build has run; the flag belongs to the record, so each record
// of a panel builds its own objects.
struct Page : PanelPage {
  bool built = false;
};
// In order of registration. A build may append to it while for_pages walks it, so no reference
// into it may be kept across such a call.
std::vector<Page> pages;

struct {
  // Masks, not numbers. With 0 no page matches, so the first set_panel has nothing to leave.
  unsigned panel = 0, subpanel = 0;
  // Sub-panel masks by panel number, one entry for each bit of a panel mask.
  std::vector<unsigned> last = std::vector<unsigned>(32, 1);
  unsigned chosen = 1;  ///< the last panel that no stranger's line has brought up
  bool exists = false;  // its window has been opened; it may be closed now
  bool on = true;
  bool values_changed = false;  // sliders are read again with the next frame
  double angle = 0;
  PanelGrab grab;
  const PanelObject* pressed = nullptr;  ///< the slider where another press makes a double click
  int fresh_presses = 0;                 ///< of sliders; with the last of them that chance ends
  double measured_x = 0, measured_y = 0;
  std::string last_button;
  const PanelObject* clicked = nullptr;
  bool clicked_again = false;
} state;

constexpr unsigned kRavelixStart = 8;  ///< the sub-panel; Ravelix has none with the mask 1

/// From pixels of the window to panel units, turned back with the panel.
PanelPoint panel_point(int window_x, int window_y) {
  const WindowRecord& window = windows[kPanelWindow];
  const double width = std::max(window.width, 1), height = std::max(window.height, 1);
  // Window rows count downwards and panel units upwards, hence the flip. With 400 x 800 pixels for
  // 160 x 320 units, pixel (100, 200) becomes (40, 240).
  const PanelPoint p{window_x * window.max_x / width, (height - window_y) * window.max_y / height};
  const double cx = window.max_x / 2, cy = window.max_y / 2, c = std::cos(state.angle), s = std::sin(state.angle);
  if (state.angle != 0 && par.Debug >= 1000) output_text("r");
  // The offset from the centre is turned by the negative angle. At a quarter turn (c = 0, s = 1)
  // the offset (0, 10) becomes (10, 0).
  const double dx = p.x - cx, dy = p.y - cy;
  return {cx + c * dx + s * dy, cy - s * dx + c * dy};
}

// Sets the knobs from the values they are bound to; refresh_panel calls it once after any number
// of requests.
void read_sliders() {
  for (const auto& object : panel_objects()) {
    PanelSlider* slider = object->slider();
    if (!slider) continue;
    const double fraction = slider->fraction;
    slider->slider_sync_from_value();
    // A knob in the user's hand stays between two whole numbers, or a slow drag would never reach the next one.
    const bool held = state.grab.kind == PanelGrab::Slider && state.grab.object == object.get();
    // If the held fraction stands for 5.3 and the int is 5, the fraction is kept. If something
    // else has set the int to 8 meanwhile, the knob follows the int.
    if (held && slider->int_value && *slider->int_value == round_to_int(slider->value_at(fraction)))
      slider->fraction = fraction;
  }
  state.values_changed = false;
}

/// While debugging, a run of clicks on the background leaves an odd shape alone from the sixth on.
bool odd_shape_is_wanted() {
  constexpr int kPause = 20000;  // ms; it ends a run
  static int before = 0, count = 0;
  const int now = int(1000 * elapsed_seconds());
  if (par.Debug) output_textf("iii: %d %d %d\n", now, before, count);
  // The exchange stores this click's time and yields the previous one, so the pause is measured
  // from click to click and not from the start of the run.
  if (now - std::exchange(before, now) > kPause) count = 0;
  // The count grows without debugging too, but the answer is then false.
  return count++ >= 5 && par.Debug;
}

/// Back to the shape in which everything is readable, when the user has pulled the window far out of it.
void fix_control_panel_aspect() {
  if (odd_shape_is_wanted()) return output_text("Ignoring fix_control_panel_aspect ().\n");
  const int width = windows[kPanelWindow].width, height = windows[kPanelWindow].height;
  // The ratio of the present shape to the wanted one, 1 being exact. The limits are reciprocal, so
  // too tall and too wide are tolerated alike, by about a tenth.
  const double off = double(height) / std::max(width, 1) / kPanelShape;
  if (off >= 0.909091 && off <= 1.1) return;
  // Two candidates, one that keeps the height and one that keeps the width; the one with the
  // smaller area wins. 600 x 600 gives 311 x 600 or 600 x 1157, so 311 x 600 is taken.
  const int narrower = int(height / kPanelShape + 0.5), lower = int(width * kPanelShape + 0.5);
  const bool keep_height = double(height) * narrower < double(width) * lower;
  int new_width = keep_height ? narrower : width, new_height = keep_height ? height : lower;
  // The smallest size, in nearly the same shape: 40 * 827 / 429 is about 77.
  if (new_width < 40) new_width = 40, new_height = 77;
  if (par.Debug) output_textf("Reshaping control panel to (%d, %d).\n", new_width, new_height);
  set_window_size(kPanelWindow, new_width, new_height);
}

// Sliders.

void set_slider(PanelSlider& slider, double value) {
  // Stored before the callback, which gets no argument and has to find the new value in place.
  slider.store(value);
  state.clicked = nullptr;  // the next click of a button begins a new series
  if (slider.callback) slider.callback();
}

// Ends typing and stores the number if it is acceptable. The grab is emptied before anything else,
// so the slider's callback already finds the typing over.
void finish_typing() {
  if (state.grab.kind != PanelGrab::Typing) return;
  const PanelGrab grab = std::exchange(state.grab, {});
  // A value of 3.14159265 is offered as 3.14159; storing that untouched text would cut off digits.
  if (grab.text == grab.text_before) return;  // which may be shorter than the value
  PanelSlider& slider = *grab.object->slider();
  const Value typed = parse_value(grab.text);
  if (!(typed.kind & kNumeric)) return;
  // An int is held to least and most here, not to the min and max of the knob. A refused number
  // leaves the old value.
  if (slider.int_value && !count_in_bounds(string_trim(slider.label), typed.real, slider.least, slider.most)) return;
  set_slider(slider, slider.whole() ? typed.integer : typed.real);
}

void start_typing(PanelObject& object) {
  const PanelSlider& slider = *object.slider();
  std::string text = slider.whole() ? text_printf("%d", round_to_int(*slider.value)) : text_printf("%f", *slider.value);
  // 2.500000 becomes 2.5, and 3.000000 becomes "3." with its point. Ints are left out, or 100
  // would turn into 1.
  if (!slider.whole()) text.erase(text.find_last_not_of('0') + 1);
  text.resize(std::min<std::size_t>(text.size(), 7));
  state.grab = {PanelGrab::Typing, &object};
  state.grab.text = state.grab.text_before = text;
  state.grab.cursor = text.size();
}

/// The time for the second press runs when the windows have answered the first: a frame may take longer than a click.
void await_double_click(const PanelObject& object) {
  state.pressed = &object;
  ++state.fresh_presses;
  // Each press starts its own timer, and only the last one to run out clears the mark. After
  // presses on A and then B the count is 2; A's timer makes it 1 and leaves B its full time.
  post_event([] {
    after_delay(kDoubleClick, [] {
      if (--state.fresh_presses == 0) state.pressed = nullptr;
    });
  });
}

void press_slider(PanelObject& object, PanelPoint p) {
  PanelSlider& slider = *object.slider();
  const SliderLayout layout = slider_layout(object);
  // Read before await_double_click, which makes this object the pressed one.
  const bool again = state.pressed == &object;
  await_double_click(object);
  // The second press edits the number if it falls on the value, and restores the initial value if
  // it falls on the label. Further left it is an ordinary press.
  if (again && p.x > layout.value_x) {
    if (p.x < layout.label_x) return start_typing(object);
    return set_slider(slider, slider.initial);
  }
  // A wheel can be seized anywhere along its track, a knob only where it stands. A press beside
  // them takes no grab but still counts as the first of a double click.
  const bool wheel = slider.flags & kUnbounded;
  const double left = wheel ? layout.track_x : layout.knob_x(slider.fraction);
  const double width = wheel ? layout.track_width : layout.knob;
  if (p.x > left && p.x < left + width && p.y > object.y + 1 && p.y < object.y + 1 + layout.knob) {
    state.grab = {PanelGrab::Slider, &object};
    state.grab.last_x = p.x;
  }
}

void drag_slider(PanelObject& object, PanelPoint p) {
  PanelSlider& slider = *object.slider();
  // Movement is relative to the last pointer position, so the knob doesn't jump to the pointer: 10
  // units on a travel of 50 add 0.2 to the fraction.
  double f = slider.fraction + (p.x - state.grab.last_x) / slider_layout(object).travel();
  if (!(slider.flags & kUnbounded)) f = clamp01(f);
  slider.fraction = f;
  state.grab.last_x = p.x;
  set_slider(slider, slider.value_at(f));
}

// Groups of boxes: the mark under the pointer, or -1.

int mark_at(const PanelObject& object, const PanelRadio& radio, PanelPoint p) {
  // Needs at least one label, since the height is divided by the count.
  const int count = int(radio.labels.size());
  const double item_height = object.height / count, half = 0.45 * item_height;
  // Rows count from below, items from the top: with 4 items in a height of 40, a point 35 above
  // the lower edge is in row 3 and means item 0. A release may lie far outside, so the row is
  // clamped; the distance test then rejects the point.
  const int row = std::clamp(int((p.y - object.y) / item_height), 0, count - 1);
  const double dx = p.x - (object.x + item_height / 2), dy = p.y - (object.y + item_height * (row + 0.5));
  const bool inside =
      radio.style == 0 ? dx * dx + dy * dy <= half * half : std::fabs(dx) <= half && std::fabs(dy) <= half;
  return inside ? count - 1 - row : -1;
}

void release_radio(PanelObject& object, int item, PanelPoint p) {
  PanelRadio& radio = *object.radio();
  // Press and release must hit the same mark, so moving off it before letting go cancels the
  // click.
  if (item < 0 || mark_at(object, radio, p) != item) return;
  // Kept for the callback, which gets both the old mask and a pointer to the new one. In a group
  // of style 1, a click on bit 4 turns mask 5 into 1.
  const int old = *radio.mask;
  *radio.mask = radio.style == 0 ? radio.bit(item) : old ^ radio.bit(item);
  if (radio.callback) radio.callback(old, radio.mask);
}

// Gives the press to the first object created among those under the pointer; true if one took it.
// Buttons and boxes are only seized here and act on release.
bool press(PanelPoint p) {
  if (par.Debug >= 101) output_textf("mouse down at (%.2f, %.2f)\n", p.x, p.y);
  finish_typing();
  for (PanelObject* object : visible_panel_objects()) {
    const bool only_text = object->button() && object->button()->label_only;
    // Plain labels and hidden objects let the press through to what lies beneath them.
    if (only_text || object->hidden || !object->contains(p.x, p.y)) continue;
    // A disabled object swallows the press, so it doesn't count as one on the background.
    if (!object->enabled) return true;
    if (object->slider()) {
      press_slider(*object, p);
      return true;
    }
    state.grab = {object->button() ? PanelGrab::Button : PanelGrab::Radio, object};
    state.grab.inside = true;
    if (object->radio()) state.grab.item = mark_at(*object, *object->radio(), p);
    return true;
  }
  return false;
}

void measure(int button_state, PanelPoint p) {
  if (button_state != GLUT_UP) return;
  output_textf("x = %.1f, y = %.1f, dx = %.1f, dy = %.1f\n", p.x, p.y, p.x - state.measured_x, p.y - state.measured_y);
  state.measured_x = p.x, state.measured_y = p.y;
}

void panel_mouse(int button, int button_state, int x, int y) {
  if (!state.on || (button != GLUT_LEFT_BUTTON && button != GLUT_MIDDLE_BUTTON)) return;
  const PanelPoint p = panel_point(x, y);
  // Before the hit test, since a knob must be sought where its value puts it now.
  refresh_panel();
  if (button == GLUT_MIDDLE_BUTTON || input_modifiers() & GLUT_ACTIVE_SHIFT)
    measure(button_state, p);
  else if (button_state == GLUT_UP)
    panel_overlay_release(p);
  else if (!press(p))
    fix_control_panel_aspect();
}

void panel_motion(int x, int y) {
  if (state.on) panel_drag_motion(panel_point(x, y));
}

void panel_key(unsigned char key, int x, int y) {
  state.grab.kind == PanelGrab::Typing ? type_into_slider(key) : command_line_key(key, x, y);
}
void panel_special_key(int key, int x, int y) {
  if (state.grab.kind == PanelGrab::Typing) return move_slider_cursor(key == GLUT_KEY_RIGHT);
  // The function keys and Home act on the view as if pressed there; the remaining special keys go
  // to the command line.
  if (key > GLUT_KEY_F12 && key != GLUT_KEY_HOME) return command_line_special_key(key, x, y);
  const CurrentWindow view(windows[kViewWindow].id);
  undo_pending = true;
  view_handlers().special(key, x, y);
  note_possible_change();
}

void draw_control_panel() {
  refresh_panel();
  draw_panel_page(state.panel, state.on, state.angle, state.grab);
  if (state.on) draw_panel_portals(state.panel);
}
// The page keeps its extent in units and is stretched: at 320 pixels for 160 units, a pixel is
// worth 0.5.
void control_panel_reshape(int width, int height) {
  WindowRecord& window = windows[kPanelWindow];
  window.units_per_pixel_x = window.max_x / std::max(width, 1);
  window.units_per_pixel_y = window.max_y / std::max(height, 1);
}

void set_view_title(std::string_view title) {
  if (!windows[kViewWindow].open) return;
  const CurrentWindow current(windows[kViewWindow].id);
  // Copied into a string because a string_view need not end with a null character.
  glutSetWindowTitle(std::string(title).c_str());
}

template <class Function>
void for_pages(unsigned panel, unsigned subpanel, Function function) {
  // By index, with the size read anew each round: a function may register pages, which can move
  // the vector. Pages added that way are visited in the same walk.
  for (std::size_t i = 0; i < pages.size(); ++i)
    if (panel_mask(pages[i].panel) == panel && pages[i].subpanels & subpanel) function(pages[i]);
}

/// Pages read their scripts from the installation. The first page comes up by itself, and stays quiet.
void complain_of_missing_home() {
  static bool first = true;
  std::error_code error;
  if (std::exchange(first, false) || std::filesystem::is_directory(program.home, error)) return;
  output_text("\n");
  report_message("!Vortikal home was not found!");
  report_message("!Vortikal is not properly installed and will not work as expected");
}

/// A page that has taken the view over gives it back, since its tabs are gone.
void panel_closed() {
  state.grab = {};
  bool has_view = false;
  for_pages(state.panel, state.subpanel, [&](const Page& page) { has_view = has_view || page.leave; });
  if (has_view) set_panel_last_subpanel(panel_mask(kMainPanel));
}

/// At the start, and again after the user has closed the window.
void create_control_panel_window() {
  const WindowPlace place = window_place(kPanelWindow);
  const WindowHandlers handlers{.display = draw_control_panel,
                                .reshape = control_panel_reshape,
                                .mouse = panel_mouse,
                                .motion = panel_motion,
                                .keyboard = panel_key,
                                .special = panel_special_key,
                                .close = panel_closed};
  if (!open_window(kPanelWindow, "Vortikal Control Panel", place, handlers)) return;
  // The rest is done at the first opening only; a reopened window keeps its extent and its page.
  // The flag must be set before set_panel, which otherwise returns at once.
  if (std::exchange(state.exists, true)) return;
  WindowRecord& window = windows[kPanelWindow];
  window.name = "cpanel";
  window.max_x = 160;
  // Units are equally large both ways at the initial size: 429 x 827 pixels give a height of about
  // 308.
  window.max_y = 160.0 * place.height / std::max(place.width, 1);
  control_panel_reshape(place.width, place.height);
  if (shell_options.panel_in_view) {
    hide_window(kPanelWindow);
    panel_in_view = true;
  }
  schedule_own_script("interface/init.vxc", 0.2);
  set_panel(1, 1);
}

}  // namespace

// The record is copied, but its title is only a view, so the text must outlive the registration.
void register_panel_page(const PanelPage& page) {
  pages.push_back({page});
}

// An object counts only if it is enabled and belongs to this panel alone; one with mask 3 counts
// for neither panel 0 nor panel 1.
bool panel_has_content(int panel) {
  return std::ranges::any_of(pages, [panel](const Page& page) { return page.panel == panel; }) ||
         std::ranges::any_of(panel_objects(), [panel](const auto& object) {
           return object->enabled && object->panels == panel_mask(panel);
         });
}

void set_panel(unsigned panel, unsigned subpanel) {
  if (!state.exists) return;
  if (panel == panel_mask(kRavelixPanel) && subpanel == 1) subpanel = kRavelixStart;
  const bool changes = panel != state.panel || subpanel != state.subpanel;
  const Borrower* borrower = scene_borrower();
  if (panel != state.panel && !(borrower && borrower->own_panels & panel)) tell_borrower(kPageLeft);
  if (changes) {
    if (par.Debug && state.panel) output_textf("Leaving cp #%d/%d.\n", int(state.panel), int(state.subpanel));
    // The leave functions run while the state still names the old page.
    for_pages(state.panel, state.subpanel, [](Page& page) {
      if (page.leave) page.leave();
      if (!page.title.empty()) set_view_title("Vortikal Arena");
    });
    // A number half typed is dropped, not stored, because its slider goes out of sight.
    if (state.grab.kind == PanelGrab::Typing) state.grab = {};
  }
  // Set before build and enter, which can then ask for the current page.
  state.panel = panel;
  state.subpanel = subpanel;
  if (secure_level() < 2) state.chosen = panel, state.last[bit_index(panel)] = subpanel;
  if (changes) {
    complain_of_missing_home();
    if (par.Debug) output_textf("Entering control panel #%d/%d.\n", int(panel), int(subpanel));
    for_pages(panel, subpanel, [](Page& page) {
      const PanelPage now = page;  // a builder may register further pages
      // Marked as built before the call, so that a build which leads back to this page doesn't
      // make the objects twice.
      if (!std::exchange(page.built, true) && now.build) now.build();
      if (!now.title.empty()) set_view_title(now.title);
      if (now.enter) now.enter();
    });
  } else {
    for_pages(panel, subpanel, [](const Page& page) {
      if (page.chosen_again) page.chosen_again();
    });
  }
  update_control_panel();
}
void set_panel_last_subpanel(int mask) {
  set_panel(unsigned(mask), state.last[bit_index(unsigned(mask))]);
}
unsigned chosen_panel() {
  return state.chosen;
}
unsigned current_panel() {
  return state.panel;
}
unsigned current_subpanel() {
  return state.subpanel;
}
std::vector<unsigned>& last_subpanels() {
  return state.last;
}

// Cheap enough to call often: it only sets a flag and asks for a frame, and the sliders are read
// once when that is drawn.
void update_control_panel() {
  state.values_changed = true;
  redisplay_window(kPanelWindow);
}
bool panel_ready() {
  return state.exists && program.main_loop;
}
void reopen_panel() {
  if (state.exists && !windows[kPanelWindow].open) create_control_panel_window();
}
// Hidden and disabled objects are included; the caller has to test for them, as press does.
std::vector<PanelObject*> visible_panel_objects() {
  std::vector<PanelObject*> visible;
  for (const auto& object : panel_objects())
    if (object->shows_in(state.panel, state.subpanel)) visible.push_back(object.get());
  return visible;
}
void click_panel_button(PanelObject& object) {
  const PanelButton& button = *object.button();
  // Compares with the button clicked before; setting a slider in between clears that memory.
  state.clicked_again = std::exchange(state.clicked, &object) == &object;
  if (!button.callback) return;
  // Can be asked for only while the callback runs, and is emptied after it.
  state.last_button = button.off_label;
  button.callback(button.argument);
  state.last_button.clear();
}

bool button_clicked_again() {
  return state.clicked_again;
}

void panel_press_elsewhere() {
  finish_typing();
}
bool panel_overlay_press(PanelPoint p) {
  refresh_panel();
  return press(p);
}
void panel_drag_motion(PanelPoint p) {
  if (!state.grab.object) return;
  if (state.grab.kind == PanelGrab::Slider) drag_slider(*state.grab.object, p);
  // Leaving the button disarms it and coming back arms it again; the release looks only at this
  // flag.
  if (state.grab.kind == PanelGrab::Button) state.grab.inside = state.grab.object->contains(p.x, p.y);
  update_control_panel();
}
void panel_overlay_release(PanelPoint p) {
  // Typing starts with the second press of a double click, so the release of that press must not
  // end it.
  if (state.grab.kind == PanelGrab::Typing) return;
  // The grab ends first, since a button's command may change the panel or run for long.
  const PanelGrab grab = std::exchange(state.grab, {});
  if (grab.kind == PanelGrab::Button && grab.inside) {
    PanelButton& button = *grab.object->button();
    // Flips 0 and 1 before the callback, which thus sees the new state.
    if (button.state) *button.state = 1 - *button.state;
    click_panel_button(*grab.object);
  }
  if (grab.kind == PanelGrab::Radio) release_radio(*grab.object, grab.item, p);
}
const PanelGrab& panel_grab() {
  return state.grab;
}

// Call it only while the grab is that of typing: the object is taken for a slider without a test.
void type_into_slider(unsigned char key) {
  PanelGrab& grab = state.grab;
  const bool room = grab.text.size() < kLongestTyped;
  auto insert = [&] { grab.text.insert(grab.cursor++, 1, char(key)); };
  redisplay_window(kPanelWindow);
  switch (key) {
    case 8:
      if (grab.cursor > 0) grab.text.erase(--grab.cursor, 1);
      break;
    case 127:
      if (grab.cursor < grab.text.size()) grab.text.erase(grab.cursor, 1);
      break;
    case '\r':
      finish_typing();
      break;
    case 22:
      if (may_start_programs()) run_pasteboard_commands();
      break;
    case 27:
      // Gives up the typing; the slider keeps its value.
      grab = {};
      break;
    case '-':
      // A minus is taken only at the very front and only once.
      if (grab.cursor == 0 && !grab.text.starts_with('-') && room) insert();
      break;
    case '.':
      // One point at most, and none for a slider that has only an int.
      if (room && grab.text.find('.') == grab.text.npos && !grab.object->slider()->whole()) insert();
      break;
    default:
      if (key >= '0' && key <= '9' && room) insert();
  }
}
void move_slider_cursor(bool right) {
  PanelGrab& grab = state.grab;
  if (right)
    grab.cursor = std::min(grab.cursor + 1, grab.text.size());
  else if (grab.cursor > 0)
    --grab.cursor;
  redisplay_window(kPanelWindow);
}

void set_panel_angle(double radians) {
  state.angle = radians;
}
double panel_angle() {
  return state.angle;
}
void switch_panel(bool on) {
  state.on = on;
}
bool panel_is_on() {
  return state.on;
}
// The page's own functions come first, so an update they ask for reaches the sliders in the same
// call.
void refresh_panel() {
  for_pages(state.panel, state.subpanel, [](const Page& page) {
    if (page.refresh) page.refresh();
  });
  if (state.values_changed) read_sliders();
}
// Draws at once instead of waiting for the next frame, and so has to select the window and swap
// the buffers itself.
void draw_panel_now() {
  if (!windows[kPanelWindow].open) return;
  state.values_changed = true;  // the same line may have changed them
  const CurrentWindow current(windows[kPanelWindow].id);
  draw_control_panel();
  glutSwapBuffers();
}

void register_panel_window() {
  open_panel_window = create_control_panel_window;
  last_button_label = [] { return state.last_button; };
  knot_changed_hooks.add(KnotChangedStep::Rows, update_control_panel);
  trackball_hooks.add(TrackballStep::Zoomed, update_control_panel);
  update_sliders = update_control_panel;
  // The other panels start with sub-panel 1, which this one doesn't have.
  state.last[kRavelixPanel] = kRavelixStart;
}

}  // namespace vortikal
