/*
 * Hands the events of the view window to whoever has the first claim on them: functions registered
 * by step, the user's bound keys, the present interaction mode, or the defaults of plain viewing.
 * The table from view_handlers() stays the same for the whole run; its functions look up the
 * mode's record at each event, so a change of mode counts from the next event on. Idle work
 * follows the mode too, and Escape ends it through stop_idle_work(), which also leads back to
 * viewing.
 */
#include "app/shell/modes.h"

#include <algorithm>
#include <cstdlib>
#include <map>
#include <ranges>
#include <utility>
#include <vector>

#include <GL/freeglut.h>

#include "app/shell/command_window.h"
#include "app/shell/display.h"
#include "app/shell/loop.h"
#include "app/shell/menus.h"
#include "app/shell/timers.h"
#include "app/shell/view_window.h"
#include "app/shell/windows.h"
#include "command/command.h"
#include "command/trust.h"
#include "core/borrowing.h"
#include "core/output.h"
#include "core/program.h"

namespace vortikal {

namespace {

constexpr int kEscape = 27;

std::map<int, InteractionModeRecord> modes;
int mode_now = kViewing;
void (*idle_function)() = nullptr;
void (*idle_function_ended)() = nullptr;
void (*passive_handler)(int x, int y) = nullptr;
std::vector<void (*)(int x, int y)> passive_listeners;

/// Functions that may take an event, in order of their step.
template <class... Event>
struct Takers {
  using Function = bool (*)(Event...);
  // Functions of the same step stay in the order in which they were added, and the first that
  // returns true ends the search.
  std::multimap<InputStep, Function> functions;
  bool take(Event... event) const {
    return std::ranges::any_of(functions, [&](const auto& entry) { return entry.second(event...); });
  }
  bool take_at(InputStep step, Event... event) const {
    const auto [first, end] = functions.equal_range(step);
    return std::any_of(first, end, [&](const auto& entry) { return entry.second(event...); });
  }
};
Takers<const MouseEvent&> mouse_takers;
Takers<int, int> motion_takers;
Takers<const KeyEvent&> key_takers;

// Viewing may be without a registered record. The lookup then creates an empty one, whose null
// functions select the defaults.
const InteractionModeRecord& record() {
  return modes[mode_now];
}
/// Where the mouse functions of the present mode stand.
const InteractionModeRecord& mouse_record() {
  return record().view_mouse ? modes[kViewing] : record();
}

const std::map<int, const char*> kSpecialKeys = {
    {GLUT_KEY_F1, "F1"},     {GLUT_KEY_F2, "F2"},       {GLUT_KEY_F3, "F3"},   {GLUT_KEY_F4, "F4"},
    {GLUT_KEY_F5, "F5"},     {GLUT_KEY_F6, "F6"},       {GLUT_KEY_F7, "F7"},   {GLUT_KEY_F8, "F8"},
    {GLUT_KEY_F9, "F9"},     {GLUT_KEY_F10, "F10"},     {GLUT_KEY_F11, "F11"}, {GLUT_KEY_F12, "F12"},
    {GLUT_KEY_LEFT, "left"}, {GLUT_KEY_RIGHT, "right"}, {GLUT_KEY_UP, "up"},   {GLUT_KEY_DOWN, "down"},
    {GLUT_KEY_HOME, "home"}};

// Keys outside the table share the name "other", which bindkey refuses because the table doesn't
// hold it.
const char* special_key_name(int key) {
  const auto known = kSpecialKeys.find(key);
  return known == kSpecialKeys.end() ? "other" : known->second;
}
bool is_key_name(const std::string& name) {
  return name == "space" || std::ranges::count(kSpecialKeys | std::views::values, name);
}

/// Command lines by key: one letter, "space", or the name of a special key.
std::map<std::string, StoredLine> bound_keys;

bool run_bound_key(const std::string& name) {
  const auto found = bound_keys.find(name);
  if (found == bound_keys.end() || found->second.outlived()) return false;
  // A copy, since the command may bind this key anew or unbind it, which would change or erase the
  // entry while it runs.
  const StoredLine kept = found->second;
  kept.run_at_click();
  return true;
}

void bindkey_command(const CommandWords& line) {
  std::erase_if(bound_keys, [](const auto& bound) { return bound.second.outlived(); });
  if (line.count() == 0) {
    for (const auto& [key, bound] : bound_keys) output_textf("%s  %s\n", key.c_str(), bound.text().c_str());
    return;
  }
  const std::string& key = line.word(1);
  const std::string text = line.line_from(2);
  if (key.size() > 1 && !is_key_name(key)) return report_messagef("!there is no key `%s'", key.c_str());
  bind_key(key, StoredLine(text));
}
/// The user's keys keep their meaning.
bool harmless_bindkey(const CommandWords& line) {
  const auto found = bound_keys.find(line.word(1));
  return found == bound_keys.end() || found->second.strangers();
}

bool escape_is_down = false;  ///< and has not just closed a menu or ended the typing of a value
bool escape_has_ended_run = false;

// The release of Escape goes on to the mode only when its press got past the panel and ended no
// run. The takers hear of other releases, but not of this one.
void key_comes_up(unsigned char key, int x, int y) {
  if (key == kEscape && std::exchange(escape_has_ended_run, false)) return;
  if (key == kEscape && !std::exchange(escape_is_down, false)) return;
  if (record().keyboard_up) return record().keyboard_up(key, x, y);
  if (key != kEscape) key_takers.take({nullptr, key, false, x, y, input_modifiers()});
}

/// One press does one thing: true when that was to end what ran, also for a held key that comes again.
bool escape_ends_run() {
  const bool viewing = mode_now == kViewing || mode_now == kEditing;
  const bool runs = idle_function || (viewing ? has_idle_command() : mode_now != kCeltic);
  // The flag stays set until Escape comes up. While the key is held, its first press stops the run
  // and the repeats return true here as well, so they don't go on to leave full screen.
  escape_has_ended_run |= runs || key_has_ended_command();
  if (escape_has_ended_run) stop_idle_work();
  return escape_has_ended_run;
}
void escape() {
  if (escape_ends_run()) return;
  leave_full_screen();
  stop_idle_work();
}

/// The right button zooms when it is dragged; a click opens the menu.
void menu_click(int state, int x, int y) {
  static int pressed_x = 0, pressed_y = 0;
  constexpr int kStill = 3;  // pixels
  // Pressed at (100, 100) and released at (103, 98), the mouse has moved 3 and 2 pixels, so the
  // menu opens; a release at x = 104 counts as a drag.
  if (state == GLUT_DOWN)
    pressed_x = x, pressed_y = y;
  else if (std::abs(x - pressed_x) <= kStill && std::abs(y - pressed_y) <= kStill)
    open_menu(kViewWindow, x, y);
}

}  // namespace

void complain_wrong_window() {
  static int keys = 0;
  ++keys;
  if (keys % 5 == 0) output_text("\nMaybe you want to be typing into the command window?\n\n");
  if (keys % 14 == 0) report_message("!Approaching maximum anger level!");
}

// Gives back what the key did before, empty if it was unbound, so a caller can restore it. An
// empty line unbinds the key.
StoredLine bind_key(const std::string& key, const StoredLine& line) {
  const StoredLine before = std::exchange(bound_keys[key], line);
  if (line.empty()) bound_keys.erase(key);
  return before;
}

void register_key_commands() {
  register_command("bindkey", bindkey_command, harmless_bindkey);
}

void register_interaction_mode(int mode, const InteractionModeRecord& record) {
  modes[mode] = record;
}

void set_interaction_mode(int mode) {
  // Refusing unknown numbers here also keeps the lookups below from creating empty records for
  // them.
  if (mode != kViewing && !modes.contains(mode)) return report_messagef("!there is no interaction mode %d", mode);
  if (!program.graphics) {
    mode_now = mode;
    return;
  }
  const CurrentWindow view(windows[kViewWindow].id);
  if (modes[mode].idle) set_idle_function(nullptr);  // it would hold the mode's own work up
  // The old mode is still the present one while it leaves, and the new one already is when it
  // enters. A leave function must not call stop_idle_work(), which would come back here and call
  // it again without end.
  if (record().leave) record().leave();
  mode_now = mode;
  if (record().enter) record().enter();
  reshape_view();
  wake_main_loop();
}
int interaction_mode() {
  return mode_now;
}
bool mode_has_own_picture() {
  return program.graphics && record().display;
}
void leave_unseen_picture() {
  if (!program.graphics && record().display) end_borrowing();
}
bool mouse_turns_view() {
  // Comparing addresses is enough, since entries of a std::map don't move when others are added.
  return &mouse_record() == &modes[kViewing];
}

void set_idle_function(void (*function)(), void (*ended)()) {
  // The former function's end is announced once, but not when the same `ended` comes again, as for
  // a run that goes on. It is cleared before the call, so last() may itself call
  // set_idle_function(nullptr) without being called twice. Whatever idle function last() sets is
  // overwritten below.
  if (const auto last = std::exchange(idle_function_ended, nullptr); last && last != ended) last();
  idle_function_ended = ended;
  idle_function = function;
  wake_main_loop();
}
// One source works per round: the idle function, else the mode's own work, else the idle command.
// Only the last can make the result false; the other two count as work whatever they did.
bool run_idle_work() {
  bool working = true;
  const auto work = [&] {
    if (idle_function)
      idle_function();
    else if (record().idle)
      record().idle();
    else
      working = (mode_now == kViewing || mode_now == kEditing) && program.graphics && run_idle_command();
  };
  // The next round would fail too. A run that the user ends is no error.
  if (!run_guarded("the run", work, Tells::Failures)) stop_idle_work();
  return working;
}
void reshape_view() {
  if (!program.graphics || !windows[kViewWindow].open) return;
  const CurrentWindow current(windows[kViewWindow].id);
  view_handlers().reshape(windows[kViewWindow].width, windows[kViewWindow].height);
  redisplay_view();
}
void stop_idle_work() {
  set_idle_function(nullptr);
  set_idle_command("");
  if (mode_now == kEditing)
    mode_now = kViewing;                                 // the picture is the same
  else if (mode_now != kViewing && mode_now != kCeltic)  // that board goes with its page
    set_interaction_mode(kViewing);
}

void set_passive_motion_handler(void (*handler)(int x, int y)) {
  // There is one such handler, and a new one replaces it; the listeners of on_passive_motion() add
  // up instead.
  passive_handler = handler;
}
void on_mouse(InputStep step, bool (*function)(const MouseEvent&)) {
  mouse_takers.functions.emplace(step, function);
}
void on_motion(InputStep step, bool (*function)(int x, int y)) {
  motion_takers.functions.emplace(step, function);
}
void on_passive_motion(void (*function)(int x, int y)) {
  passive_listeners.push_back(function);
}
void on_key(InputStep step, bool (*function)(const KeyEvent&)) {
  key_takers.functions.emplace(step, function);
}

const WindowHandlers& view_handlers() {
  static const WindowHandlers handlers = {
      .display =
          [] {
            if (!record().display) return display_scene();
            const WholeDrawing whole;
            record().display();
          },
      .reshape = [](int w, int h) { record().reshape ? record().reshape(w, h) : reshape_view_window(w, h); },
      .mouse =
          [](int button, int state, int x, int y) {
            if (mouse_takers.take({button, state, x, y})) return;
            if (mouse_record().mouse) mouse_record().mouse(button, state, x, y);
            // The mode's mouse function has had this event too, so a right drag can zoom while
            // menu_click() only watches for a click.
            if (button == GLUT_RIGHT_BUTTON && mouse_turns_view()) menu_click(state, x, y);
          },
      .motion =
          [](int x, int y) {
            if (!motion_takers.take(x, y) && mouse_record().motion) mouse_record().motion(x, y);
          },
      .passive_motion =
          [](int x, int y) {
            if (mouse_record().passive_motion) mouse_record().passive_motion(x, y);
            for (const auto listener : passive_listeners) listener(x, y);
            // Unlike the listeners, this handler counts y from the bottom: in a window 600 high,
            // 10 becomes 590.
            if (passive_handler) passive_handler(x, windows[kViewWindow].height - y);
          },
      .keyboard =
          [](unsigned char key, int x, int y) {
            const KeyEvent event{nullptr, key, true, x, y, input_modifiers()};
            // This comes before escape_is_down is set, so when the panel takes an Escape, its
            // release is dropped as well. A function of this step that declines may be asked again
            // by take() below, and should then give the same answer.
            if (key_takers.take_at(InputStep::PanelOverlay, event)) return;
            escape_is_down = key == kEscape;
            if (record().keyboard) {
              // Outside viewing, editing and kCeltic the mode itself counts as a run. Escape
              // therefore ends such a mode, and its keyboard function doesn't get the key.
              if (key != kEscape || !escape_ends_run()) record().keyboard(key, x, y);
              return;
            }
            // The order decides what a key means: a line being typed comes before bound keys, so a
            // bound letter can still be part of its text, and bound keys come before the
            // registered functions.
            if (line_goes_on_from_view(key)) return;
            if (key == kEscape) return escape();
            if (run_bound_key(key == ' ' ? "space" : std::string(1, char(key)))) return;
            const bool has_meaning = key_takers.take(event);
            if (!line_begins_in_view(key, has_meaning) && !has_meaning) complain_wrong_window();
          },
      .keyboard_up = key_comes_up,
      .special =
          [](int key, int x, int y) {
            const char* name = special_key_name(key);
            // Special keys carry a name and the character 0, letters a null name and their
            // character. The mode's keyboard function isn't asked about special keys.
            const KeyEvent event{name, 0, true, x, y, input_modifiers()};
            if (!key_takers.take_at(InputStep::PanelOverlay, event) && !run_bound_key(name)) key_takers.take(event);
          },
      .close = [] { program.running = false; },
  };
  return handlers;
}

}  // namespace vortikal
