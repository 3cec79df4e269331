/*
 * Sends the events of the view window to whoever should have them. Modules register mode records
 * by number and taker functions by step; view_handlers looks up the present mode at each event, so
 * a change of mode needs no new callbacks. Mouse and motion events go to the takers first and to
 * the mode only if none took them, while a mode's own keyboard function comes before the key
 * takers. Idle work is chosen here as well, from a function, the mode or a command.
 */
#include "app/modes.h"

#include <GL/freeglut.h>

#include <map>

#include "app/display.h"
#include "app/loop.h"
#include "app/timers.h"
#include "app/view_window.h"
#include "app/windows.h"
#include "command/command.h"
#include "core/output.h"
#include "core/program.h"

namespace vortikal {

namespace {

constexpr int kEscape = 27;

// Looking up a number with [] adds an empty record if there is none. So kViewing works
// unregistered, and the standard functions of the view step in for it.
std::map<int, InteractionModeRecord> modes;
int mode_now = kViewing;
void (*idle_function)() = nullptr;
void (*passive_handler)(int x, int y) = nullptr;

/// Functions that may take an event, in order of their step.
template <class... Event>
struct Takers {
  using Function = bool (*)(Event...);
  // A multimap keeps functions with equal steps in the order in which they were added, so the
  // order of registration decides among them.
  std::multimap<InputStep, Function> functions;
  // The first function that returns true ends the search, and those after it don't hear of the
  // event.
  bool take(Event... event) const {
    for (const auto& [step, function] : functions)
      if (function(event...)) return true;
    return false;
  }
};
Takers<const MouseEvent&> mouse_takers;
Takers<int, int> motion_takers;
Takers<const KeyEvent&> key_takers;

const InteractionModeRecord& record() { return modes[mode_now]; }
/// Where the mouse functions of the present mode stand.
const InteractionModeRecord& mouse_record() { return record().view_mouse ? modes[kViewing] : record(); }

const char* special_key_name(int key) {
  static const char* const function_keys[] = {"F1", "F2", "F3", "F4", "F5", "F6", "F7", "F8", "F9", "F10", "F11", "F12"};
  // GLUT numbers F1 to F12 from 1 to 12, so key 1 is the name at index 0.
  if (key >= 1 && key <= 12) return function_keys[key - 1];
  switch (key) {
    case GLUT_KEY_LEFT: return "left";
    case GLUT_KEY_UP: return "up";
    case GLUT_KEY_RIGHT: return "right";
    case GLUT_KEY_DOWN: return "down";
    case GLUT_KEY_HOME: return "home";
    default: return "other";
  }
}

}  // namespace

void register_interaction_mode(int mode, const InteractionModeRecord& record) { modes[mode] = record; }

void set_interaction_mode(int mode) {
  // Asked with contains, because [] would create the missing mode.
  if (mode != kViewing && !modes.contains(mode)) return report_messagef("!there is no interaction mode %d", mode);
  if (!program.graphics) {
    mode_now = mode;
    return;
  }
  const CurrentWindow view(windows[kViewWindow].id);
  // record() follows mode_now, so leave must be called before the assignment and enter after it.
  // Setting the present mode again runs both as well.
  if (record().leave) record().leave();
  mode_now = mode;
  if (record().enter) record().enter();
  // The window itself hasn't changed, so GLUT sends no reshape; the new mode is given the present
  // size here.
  if (!record().reshape) view_reshape(windows[kViewWindow].width, windows[kViewWindow].height);
  else record().reshape(windows[kViewWindow].width, windows[kViewWindow].height);
  redisplay_view();
  wake_main_loop();
}
int interaction_mode() { return mode_now; }

void set_idle_function(void (*function)()) {
  idle_function = function;
  wake_main_loop();
}
// At most one kind of work runs in a call: the idle function, else that of the mode, else the idle
// command, which needs the viewing mode and graphics. The result tells the caller whether there
// was any work.
bool run_idle_work() {
  if (idle_function) return idle_function(), true;
  if (record().idle) return record().idle(), true;
  return mode_now == kViewing && program.graphics && run_idle_command();
}
// Clears all three sources of idle work. The mode is left through set_interaction_mode, so its
// leave function still runs.
void stop_idle_work() {
  idle_function = nullptr;
  set_idle_command("");
  if (mode_now != kViewing) set_interaction_mode(kViewing);
}

void set_passive_motion_handler(void (*handler)(int x, int y)) { passive_handler = handler; }
void on_mouse(InputStep step, bool (*function)(const MouseEvent&)) { mouse_takers.functions.emplace(step, function); }
void on_motion(InputStep step, bool (*function)(int x, int y)) { motion_takers.functions.emplace(step, function); }
void on_key(InputStep step, bool (*function)(const KeyEvent&)) { key_takers.functions.emplace(step, function); }

const WindowHandlers& view_handlers() {
  static const WindowHandlers handlers = {
      .display = [] { record().display ? record().display() : display_view(); },
      .reshape = [](int w, int h) { record().reshape ? record().reshape(w, h) : view_reshape(w, h); },
      .mouse =
          [](int button, int state, int x, int y) {
            // The mode sees a click only when no taker wanted it.
            if (!mouse_takers.take({button, state, x, y}) && mouse_record().mouse) mouse_record().mouse(button, state, x, y);
          },
      .motion =
          [](int x, int y) {
            if (!motion_takers.take(x, y) && mouse_record().motion) mouse_record().motion(x, y);
          },
      .passive_motion =
          [](int x, int y) {
            if (mouse_record().passive_motion) mouse_record().passive_motion(x, y);
            // Runs in addition to the mode's function, with y counted from the bottom: in a window
            // 600 high, y = 10 arrives as 590.
            if (passive_handler) passive_handler(x, windows[kViewWindow].height - y);
          },
      .keyboard =
          [](unsigned char key, int x, int y) {
            // A mode with its own keyboard function gets Escape too, and must leave by itself if
            // that key is to end it.
            if (record().keyboard) return record().keyboard(key, x, y);
            if (key == kEscape) return set_interaction_mode(kViewing);
            key_takers.take({nullptr, key, true, x, y, input_modifiers()});
          },
      .keyboard_up =
          [](unsigned char key, int x, int y) {
            if (record().keyboard_up) return record().keyboard_up(key, x, y);
            // The takers aren't told of the press of Escape, so its release is kept from them as
            // well.
            if (key != kEscape) key_takers.take({nullptr, key, false, x, y, input_modifiers()});
          },
      .special =
          [](int key, int x, int y) { key_takers.take({special_key_name(key), 0, true, x, y, input_modifiers()}); },
      .close = [] { program.running = false; },
  };
  return handlers;
}

}  // namespace vortikal
