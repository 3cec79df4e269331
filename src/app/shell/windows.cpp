#include "app/shell/windows.h"

#include <algorithm>
#include <utility>

#include <GL/freeglut.h>

#include "app/shell/changes.h"
#include "app/shell/display.h"
#include "app/shell/loop.h"
#include "app/shell/menus.h"
#include "app/shell/modes.h"
#include "app/shell/shell_options.h"
#include "core/bounds.h"
#include "core/kept.h"
#include "core/link.h"
#include "core/output.h"
#include "core/parameters.h"
#include "core/program.h"
#include "core/time.h"

namespace vortikal {

std::array<WindowRecord, 10> windows;
int stopped_frames = 0;
Slot<void()> open_panel_window;

namespace {

std::array<WindowHandlers, 10> handlers;
int modifiers_now = 0;
bool view_frame_stopped = false;  ///< the last one
WindowPlace before_full_screen;   ///< of the view; without a size otherwise

void set_size(WindowRecord& window, int width, int height) {
  const bool halved = &window == &windows[kViewWindow] && shell_options.split_stereo;
  window.width = width, window.height = height;
  window.mouse_width = halved ? width / 2 : width, window.mouse_height = height;
}

int index_of_current() {
  const int id = glutGetWindow();
  for (std::size_t i = 0; i < windows.size(); ++i)
    if (windows[i].open && windows[i].id == id) return int(i);
  return -1;
}

bool shows_text(int index) {
  return index == kCommandWindow || index == kHelpWindow;
}
/// A key that is typed into a line does nothing before Return.
bool key_acts(int index, int key) {
  return key == '\r' || !(shows_text(index) || index == kPanelWindow);
}

/// Keeps an event of the current window until it can run commands.
template <class Handle>
void keep(Handle handle, bool interrupts = false) {
  const int index = index_of_current();
  if (index < 0) return;
  post_event(
      [index, handle, modifiers = glutGetModifiers()] {
        if (!windows[index].open) return;
        const CurrentWindow current(windows[index].id);
        const Kept held(modifiers_now, modifiers);
        handle(index, handlers[index]);
      },
      interrupts);
}

void window_display() {
  const int index = index_of_current();
  if (index < 0) return;
  wake_main_loop();
  // A script that a picture calls on its way answers the windows too.
  if (index == kViewWindow && is_drawing()) return redisplay_view();
  const auto draw = [index] {
    if (handlers[index].display) handlers[index].display();
    if (index == kViewWindow) return;
    draw_menu(index);
    glutSwapBuffers();
  };
  run_frame(index, draw);
}
void window_reshape(int width, int height) {
  const int index = index_of_current();
  if (index < 0) return;
  wake_main_loop();
  set_size(windows[index], width, height);
  run_guarded("the new size", [&] {
    if (handlers[index].reshape) handlers[index].reshape(width, height);
  });
  // Some drivers give the first frame after this still the old size.
  post_event([index] { redisplay_window(index); });
}

// Keys that come up, of which only the view wants to know. What went down over another window may come up here, and
// the other way round.

constexpr unsigned char kEscape = 27;
int held_key = -1;             ///< the last one that went down in the view
bool escape_is_spent = false;  ///< it has closed another window, and is still held

void window_keyboard_up(unsigned char key, int x, int y) {
  const int held = std::exchange(held_key, -1);
  if (key == kEscape && held != kEscape) {
    escape_is_spent = !all_keys_are_up();
    return;
  }
  keep([=](int, const WindowHandlers& h) {
    if (h.keyboard_up) h.keyboard_up(key, x, y);
  });
}
void notice_lost_key(int x, int y) {
  if (held_key < 0 || index_of_current() != kViewWindow || !all_keys_are_up()) return;
  if (held_key == kEscape)
    held_key = -1;
  else
    window_keyboard_up((unsigned char)held_key, x, y);
}

void window_mouse(int button, int state, int x, int y) {
  notice_lost_key(x, y);
  keep([=](int index, const WindowHandlers& h) {
    if (state == GLUT_DOWN && !shows_text(index)) undo_pending = true;
    if (!shows_text(index)) note_possible_change();  // first, since a command may show what ends with the next change
    if (!menu_takes_mouse(index, button, state, x, y) && h.mouse) h.mouse(button, state, x, y);
  });
}
void window_motion(int x, int y) {
  keep([=](int index, const WindowHandlers& h) {
    if (!menu_takes_motion(index, x, y) && h.motion) h.motion(x, y);
    if (!shows_text(index)) index == kPanelWindow ? note_possible_change() : redisplay_view();
  });
}
void window_passive_motion(int x, int y) {
  notice_lost_key(x, y);
  keep([=](int index, const WindowHandlers& h) {
    if (!menu_takes_motion(index, x, y) && h.passive_motion) h.passive_motion(x, y);
  });
}
/// A quick mouse leaves without a last move: what it pointed at would stay marked.
void window_entry(int state) {
  if (state != GLUT_LEFT) return;
  if (const auto place = free_mouse_place()) window_passive_motion(place->first, place->second);
}
void window_keyboard(unsigned char key, int x, int y) {
  constexpr unsigned char kControlC = 3;
  const bool interrupts = key == kEscape || key == kControlC;
  if (index_of_current() == kViewWindow) {
    if (key == kEscape && escape_is_spent) return;  // a held key repeats
    held_key = key;
  }
  keep(
      [=](int index, const WindowHandlers& h) {
        if (key == kEscape && menu_takes_escape()) return;
        if (key_acts(index, key)) undo_pending = true;
        // Who has stopped a frame doesn't ask for it again.
        if (key_acts(index, key) && !(interrupts && view_frame_stopped)) note_possible_change();
        if (h.keyboard) h.keyboard(key, x, y);
      },
      interrupts);
}
void window_special(int key, int x, int y) {
  if (key >= GLUT_KEY_SHIFT_L || key == GLUT_KEY_NUM_LOCK) return;  // by themselves these say nothing
  keep([=](int index, const WindowHandlers& h) {
    if (key_acts(index, 0)) undo_pending = true;
    if (key_acts(index, 0)) note_possible_change();
    if (h.special) h.special(key, x, y);
  });
}
void window_close() {
  const int index = index_of_current();
  if (index < 0) return;
  windows[index].open = false;
  windows[index].id = 0;
  post_event([close = handlers[index].close] {
    if (close) close();
    note_possible_change();
  });
}

}  // namespace

CurrentWindow::CurrentWindow(int glut_id) : outer_(0) {
  if (!program.graphics || glut_id == 0) return;
  outer_ = glutGetWindow();
  if (outer_ != glut_id) glutSetWindow(glut_id);
}
CurrentWindow::~CurrentWindow() {
  if (outer_ && glutGetWindow() != outer_) glutSetWindow(outer_);
}

void run_frame(int index, const std::function<void()>& draw) {
  static std::array<bool, 10> failing;
  const int before = stopped_frames;
  // While work goes on, it is the work that was interrupted.
  const Tells tells = failing[index] ? Tells::Nothing : at_rest() ? Tells::Everything : Tells::Failures;
  stopped_frames += !run_guarded("disp", draw, tells);
  const bool drawn = stopped_frames == before;
  failing[index] = !drawn && !user_interrupt_requested();
  if (index != kViewWindow) return;
  view_frame_stopped = !drawn;
  if (!drawn) par.dirty = par.locdirty = 0;
}

int input_modifiers() {
  return modifiers_now;
}

bool windows_exist_for(std::string_view command) {
  return program.graphics || report_failure("!`" + std::string(command) + "' needs windows");
}

/// Larger ones overflow the sizes of X or take gigabytes.
bool size_is_possible(int width, int height) {
  return count_in_bounds("the side of a window", std::max({width, height, 1}), 1, 8192);
}

bool open_window(int index, const std::string& title, const WindowPlace& place, const WindowHandlers& wanted) {
  if (!program.graphics) return false;
  WindowRecord& window = windows[index];
  if (window.open) {
    const CurrentWindow current(window.id);
    glutShowWindow();
    glutPopWindow();
    return true;
  }
  if (!size_is_possible(place.width, place.height)) return false;
  handlers[index] = wanted;
  const int before = glutGetWindow();
  glutInitWindowPosition(place.x, place.y);
  glutInitWindowSize(std::max(place.width, 1), std::max(place.height, 1));
  window.id = glutCreateWindow(title.c_str());
  window.open = true;
  window.x = place.x, window.y = place.y;
  set_size(window, place.width, place.height);
  glutDisplayFunc(window_display);
  glutReshapeFunc(window_reshape);
  glutMouseFunc(window_mouse);
  glutMotionFunc(window_motion);
  glutPassiveMotionFunc(window_passive_motion);
  glutEntryFunc(window_entry);
  glutKeyboardFunc(window_keyboard);
  if (wanted.keyboard_up) glutKeyboardUpFunc(window_keyboard_up);
  glutSpecialFunc(window_special);
  glutCloseFunc(window_close);
  if (before) glutSetWindow(before);
  return true;
}
void close_window(int index) {
  if (!program.graphics || !windows[index].open) return;
  const int id = windows[index].id;
  windows[index].open = false;
  windows[index].id = 0;
  glutDestroyWindow(id);
}

void hide_window(int index) {
  if (!program.graphics || !windows[index].open) return;
  const CurrentWindow current(windows[index].id);
  glutHideWindow();
}

void draw_current_window() {
  window_display();
}
void redisplay_window(int index) {
  if (!program.graphics || index < 0 || index >= int(windows.size()) || !windows[index].open) return;
  glutPostWindowRedisplay(windows[index].id);
  wake_main_loop();
}

void check_gl_error(const char* label) {
  static int count = 0;
  if (!program.graphics) return;
  if (const GLenum error = glGetError(); error != GL_NO_ERROR)
    output_textf("*** OpenGL Error in %s: %d %s %d\n\n", label, int(error), gluErrorString(error), ++count);
}

void update_window_geometry() {
  if (!program.graphics) return;
  for (WindowRecord& window : windows) {
    if (!window.open) continue;
    const CurrentWindow current(window.id);
    // Windows are placed by the corner of their frame.
    window.x = glutGet(GLUT_WINDOW_X) - glutGet(GLUT_WINDOW_BORDER_WIDTH);
    window.y = glutGet(GLUT_WINDOW_Y) - glutGet(GLUT_WINDOW_HEADER_HEIGHT);
    set_size(window, glutGet(GLUT_WINDOW_WIDTH), glutGet(GLUT_WINDOW_HEIGHT));
  }
}
void set_window_size(int index, int width, int height) {
  if (!program.graphics || !windows[index].open || width < 1 || height < 1 || !size_is_possible(width, height)) return;
  const CurrentWindow current(windows[index].id);
  glutReshapeWindow(width, height);
  // What follows counts on the new size. A window manager may refuse it, so the wait is short.
  for (const Stopwatch watch;
       watch.seconds() < 0.5 && (windows[index].width != width || windows[index].height != height);)
    answer_windows(0.05);
}

void set_window_place(int index, const WindowPlace& place) {
  if (!program.graphics || !windows[index].open || !size_is_possible(place.width, place.height)) return;
  {
    const CurrentWindow current(windows[index].id);
    glutPositionWindow(place.x, place.y);
  }
  windows[index].x = place.x, windows[index].y = place.y;
  set_window_size(index, place.width, place.height);
}

bool view_fills_screen() {
  const WindowRecord& window = windows[kViewWindow];
  if (!program.graphics || window.width != screen_width() || window.height != screen_height()) return false;
  const CurrentWindow current(window.id);
  return glutGet(GLUT_WINDOW_HEADER_HEIGHT) <= 0;  // a title bar pushes the lower edge off the screen
}
void toggle_full_screen() {
  if (!program.graphics) return;
  update_window_geometry();
  const WindowRecord& window = windows[kViewWindow];
  const bool full = view_fills_screen();
  const WindowPlace before = std::exchange(
      before_full_screen, full ? WindowPlace{} : WindowPlace{window.x, window.y, window.width, window.height});
  {
    const CurrentWindow current(window.id);
    ask_for_full_screen(!full);
    glutPopWindow();
  }
  // Without a window manager the window stays as it was.
  const WindowPlace screen{0, 0, screen_width(), screen_height()};
  set_window_place(kViewWindow, !full ? screen : before.width ? before : window_place(kViewWindow));
}
bool leave_full_screen() {
  if (!before_full_screen.width || !view_fills_screen()) return false;
  toggle_full_screen();
  return true;
}

int screen_width() {
  return program.graphics ? glutGet(GLUT_SCREEN_WIDTH) : 0;
}
int screen_height() {
  return program.graphics ? glutGet(GLUT_SCREEN_HEIGHT) : 0;
}

void set_view_cursor(int state) {
  if (!program.graphics || !windows[kViewWindow].open) return;
  const CurrentWindow current(windows[kViewWindow].id);
  glutSetCursor(state == 1 || shell_options.hide_cursor ? GLUT_CURSOR_NONE : GLUT_CURSOR_INHERIT);
}

}  // namespace vortikal
