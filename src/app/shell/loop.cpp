#include "app/shell/loop.h"

#include <algorithm>
#include <cerrno>
#include <cmath>
#include <csignal>
#include <cstdlib>
#include <ctime>
#include <deque>
#include <iterator>
#include <string>
#include <utility>

#include <GL/freeglut.h>
#include <GL/glx.h>
#include <X11/keysym.h>
#include <fcntl.h>
#include <poll.h>
#include <unistd.h>

#include "app/shell/changes.h"
#include "app/shell/command_window.h"
#include "app/shell/modes.h"
#include "app/shell/shell_options.h"
#include "app/shell/timers.h"
#include "app/shell/windows.h"
#include "command/command.h"
#include "command/secrets.h"
#include "core/kept.h"
#include "core/output.h"
#include "core/program.h"
#include "core/time.h"

namespace vortikal {

namespace {

/// Long loops may ask for window events as often as they like. Windows answer at most every 20 ms and take at most a
/// fifth of the time.
constexpr double kPumpInterval = 0.02, kLargestShare = 0.2;

struct Event {
  std::function<void()> function;
  bool interrupts;
};
std::deque<Event> events;
bool woken = false;
bool pumping = false, resting = false;
bool command_ended = false;  ///< by a key that waits for its own turn
bool key_is_spent = false;   ///< the key that is handled now has done so
constexpr int kSignals[] = {SIGINT, SIGTERM, SIGHUP};
volatile std::sig_atomic_t signalled = 0;   // Ctrl-C, or the end
volatile std::sig_atomic_t end_wanted = 0;  // the signal that ends the program

struct {
  bool wanted = false;
  bool batch = false;  // prepared input without windows, which Ctrl-C stops as a whole
  bool ended = false;
  std::string waiting;   // read, but not run yet
  std::size_t next = 0;  // where its next line begins
} input;

Display* display() {
  static Display* connection = nullptr;
  if (!connection && program.graphics) connection = glXGetCurrentDisplay();
  return connection;
}

/// Once the end is wanted, answers that nobody takes don't hold it up.
void drop_untaken_answers(int) {
  const int error = errno;
  pollfd answers{STDOUT_FILENO, POLLOUT, 0};
  if (::poll(&answers, 1, 0) == 0) {
    const int nowhere = ::open("/dev/null", O_WRONLY | O_CLOEXEC);
    ::dup2(nowhere, STDOUT_FILENO);  // where the write that waits goes on
    ::close(nowhere);
  }
  ::alarm(1);
  errno = error;
}
void take_signal(int number) {
  // A command that never looks up must not keep the program from its end.
  static volatile std::time_t first_asked = 0;
  if (end_wanted && number != SIGINT && std::time(nullptr) > first_asked + 1) std::_Exit(128 + number);
  if (!end_wanted) first_asked = std::time(nullptr);
  signalled = 1;
  if (number != SIGINT || input.batch) end_wanted = number;
  if (end_wanted) ::alarm(1);
  request_user_interrupt();
}
/// When nobody reads the answers to standard input any more, the run ends. Other pipes just fail to be written.
void take_broken_pipe(int number) {
  const int error = errno;
  pollfd answers{STDOUT_FILENO, 0, 0};
  if (input.wanted && !end_wanted && ::poll(&answers, 1, 0) > 0) take_signal(number);
  errno = error;
}

/// The user has asked for the end of what runs now, behind the event that started it.
bool interrupting_event_waits() {
  return std::any_of(events.begin(), events.end(), [](const Event& event) { return event.interrupts; });
}
void notice_interrupts() {
  if (interrupting_event_waits()) request_user_interrupt();
}

/// Looks for Escape or Ctrl-C among the events that wait, and leaves them there. Those that have come before a frame
/// aren't meant for it.
bool key_waits_that_interrupts() {
  if (!resting && interrupting_event_waits()) return true;
  if (!display()) return false;
  struct Search {
    unsigned escape, c;
    bool found = false;
  } search{XKeysymToKeycode(display(), XK_Escape), XKeysymToKeycode(display(), XK_c)};
  const auto look_at = [](Display*, XEvent* event, XPointer place) -> Bool {
    Search& search = *reinterpret_cast<Search*>(place);
    const XKeyEvent& key = event->xkey;
    search.found |= event->type == KeyPress &&
                    (key.keycode == search.escape || (key.keycode == search.c && (key.state & ControlMask)));
    return False;
  };
  XEvent none;
  XCheckIfEvent(display(), &none, look_at, reinterpret_cast<XPointer>(&search));
  return search.found;
}

/// To be called after each command, before the wish to end it is forgotten.
void notice_ended_command() {
  if (user_interrupt_requested() && key_waits_that_interrupts()) command_ended = true;
}

bool handle_events() {
  // What an event posts itself comes in the next round, after the windows.
  const std::size_t count = events.size();
  for (std::size_t i = 0; i < count && program.running; ++i) {
    const Event event = std::move(events.front());
    events.pop_front();
    key_is_spent = event.interrupts && std::exchange(command_ended, false);
    run_guarded("this event", event.function);
    notice_ended_command();
  }
  if (count > 0) run_guarded("disp", show_changes);
  return count > 0;
}

/// Whatever was to be stopped has ended, so the frames that wait are drawn whole.
void answer_windows_at_rest() {
  clear_user_interrupt();
  const int stopped = stopped_frames;
  const Kept now(resting, true);
  answer_windows();
  if (stopped_frames != stopped) signalled = end_wanted;  // that was all that Ctrl-C meant
}

void answer_now_and_then(void (*answer)()) {
  static double next = 0;
  const double start = elapsed_seconds();
  if (pumping || start < next) return;
  answer();
  const double end = elapsed_seconds();
  next = end + std::max(kPumpInterval, (end - start) / kLargestShare);
}

void pump() {
  answer_now_and_then([] { answer_windows(); });
}

/// Answers leave only when the windows show what they tell.
void flush_answers() {
  if (program.graphics) {
    answer_windows_at_rest();
    if (display()) XSync(display(), False);
  }
  std::fflush(stdout);
}

/// Somebody who types in a terminal sees when the program listens.
void ask_terminal() {
  if (!input.wanted || program.graphics || !::isatty(STDIN_FILENO) || !::isatty(STDOUT_FILENO)) return;
  if (program.running) std::fputs(prompt().c_str(), stdout);
  std::fflush(stdout);
}

/// Runs the lines that have come in; what the user did in the windows before them comes first.
void run_input_lines() {
  char piece[65536];
  const ssize_t n = ::read(STDIN_FILENO, piece, sizeof piece);
  if (n < 0 && (errno == EINTR || errno == EAGAIN)) return;
  if (n > 0)
    input.waiting.append(piece, std::size_t(n));
  else
    input.ended = true;
  if (program.graphics) {
    answer_windows_at_rest();
    handle_events();
  }
  if (input.ended && !input.waiting.empty()) input.waiting += '\n';
  for (std::size_t end; program.running && (end = input.waiting.find('\n', input.next)) != std::string::npos;) {
    const std::string line = input.waiting.substr(input.next, end - input.next);
    input.next = end + 1;
    if (shell_options.echo) output_text(prompt() + without_secrets(line) + "\n");
    execute_typed_line(line);
    notice_ended_command();
    if (run_due_commands() || !line.empty()) run_guarded("disp", show_changes);
    answer_now_and_then(answer_windows_at_rest);
    handle_events();
    // In a terminal Ctrl-C stops a line; a prepared input is stopped as a whole.
    if (signalled && !end_wanted && !::isatty(STDIN_FILENO)) end_wanted = SIGINT;
    if (end_wanted) program.running = false;
    signalled = 0;
  }
  input.waiting.erase(0, std::exchange(input.next, 0));
  flush_answers();
  if (input.ended) program.running = false;
  ask_terminal();
}

/// About the current window.
void ask_window_manager(const char* wish, long value, const char* state = nullptr) {
  if (!display()) return;
  XEvent event{};
  event.xclient.type = ClientMessage;
  event.xclient.window = glXGetCurrentDrawable();
  event.xclient.message_type = XInternAtom(display(), wish, False);
  event.xclient.format = 32;
  event.xclient.data.l[0] = value;
  if (state) event.xclient.data.l[1] = long(XInternAtom(display(), state, False));
  XSendEvent(display(), DefaultRootWindow(display()), False, SubstructureNotifyMask | SubstructureRedirectMask, &event);
}

/// Sleeps until a window, a timer, the user's Ctrl-C or, with true as the answer, standard input wants something.
bool wait(double seconds) {
  // Signals are let in only while sleeping, so that none is missed between the question and the sleep.
  sigset_t taken, before;
  sigemptyset(&taken);
  for (int number : kSignals) sigaddset(&taken, number);
  ::sigprocmask(SIG_BLOCK, &taken, &before);
  pollfd sources[] = {{input.wanted ? STDIN_FILENO : -1, POLLIN, 0},
                      {display() ? ConnectionNumber(display()) : -1, POLLIN, 0}};
  if (signalled || end_wanted || (display() && XPending(display()))) seconds = 0;
  seconds = std::min(seconds, 3600.0);  // a timer may be due later than time_t can tell
  const timespec limit{time_t(seconds), long(1e9 * (seconds - std::floor(seconds)))};
  std::fflush(stdout);  // whoever reads the answers sees what timers and other programs have caused
  ::ppoll(sources, 2, seconds < 0 ? nullptr : &limit, &before);
  ::sigprocmask(SIG_SETMASK, &before, nullptr);
  // With nothing running there is nothing else that Ctrl-C could stop.
  if (signalled || end_wanted) program.running = false;
  return sources[0].revents != 0;
}

}  // namespace

void post_event(std::function<void()> event, bool interrupts) {
  events.push_back({std::move(event), interrupts});
}

std::string take_input_read_ahead() {
  const std::size_t start = input.next, end = input.waiting.find('\n', start);
  input.next = end == std::string::npos ? input.waiting.size() : end + 1;
  return input.waiting.substr(start, input.next - start);
}

bool key_has_ended_command() {
  return key_is_spent;
}

void wake_main_loop() {
  woken = true;
}

void answer_windows(double patience) {
  notice_interrupts();
  if (patience > 0 && !user_interrupt_requested()) {
    std::fflush(stdout);
    pollfd window_events{display() ? ConnectionNumber(display()) : -1, POLLIN, 0};
    if (!display() || !XPending(display())) ::poll(&window_events, 1, int(std::ceil(1000 * patience)));
  }
  if (!program.graphics || pumping) return;
  const Kept now(pumping, true);
  const CurrentWindow keep(glutGetWindow());
  glutMainLoopEvent();
  notice_interrupts();
}

bool all_keys_are_up() {
  if (!display()) return false;
  char keys[32];
  XQueryKeymap(display(), keys);  // whatever came before its answer has arrived with it
  bool up = std::all_of(std::begin(keys), std::end(keys), [](char eight) { return eight == 0; });
  const auto look_at = [](Display*, XEvent* event, XPointer up) -> Bool {
    if (event->type == KeyRelease) *reinterpret_cast<bool*>(up) = false;
    return False;  // it stays in the queue
  };
  XEvent none;
  XCheckIfEvent(display(), &none, look_at, reinterpret_cast<XPointer>(&up));
  return up;
}

std::optional<std::pair<int, int>> free_mouse_place() {
  Window root, child;
  int root_x, root_y, x, y;
  unsigned held;
  constexpr unsigned kButtons = Button1Mask | Button2Mask | Button3Mask;
  if (!display() || !XQueryPointer(display(), glXGetCurrentDrawable(), &root, &child, &root_x, &root_y, &x, &y, &held))
    return {};
  return held & kButtons ? std::nullopt : std::optional(std::pair(x, y));
}

void ask_for_keyboard() {
  ask_window_manager("_NET_ACTIVE_WINDOW", 1);  // from an application
}
void ask_for_full_screen(bool full) {
  ask_window_manager("_NET_WM_STATE", full, "_NET_WM_STATE_FULLSCREEN");
}

bool at_rest() {
  return resting;
}

int run_main_loop(bool standard_input) {
  input.wanted = standard_input;
  input.batch = standard_input && !program.graphics && !::isatty(STDIN_FILENO);
  program.main_loop = program.graphics;
  pump_window_events = pump;
  if (program.graphics) interrupting_key_waits = key_waits_that_interrupts;
  for (int number : kSignals) std::signal(number, take_signal);
  std::signal(SIGPIPE, take_broken_pipe);
  std::signal(SIGALRM, drop_untaken_answers);
  ask_terminal();
  bool was_idle = false;
  while (program.running) {
    woken = false;
    answer_windows_at_rest();
    std::fflush(stdout);     // what timers and other programs have made it say
    clear_user_interrupt();  // it was meant for what ran before
    const bool handled = handle_events();
    const bool due = run_due_commands();
    if (due) run_guarded("disp", show_changes);
    const bool idle = run_idle_work();
    if (!program.running) break;
    if (idle && signalled) stop_idle_work();
    if (idle) {
      run_guarded("disp", show_idle_changes);
    } else if (was_idle) {
      note_possible_change();
      run_guarded("disp", show_changes);
    }
    was_idle = idle;
    if (handled || due || idle) signalled = end_wanted;
    if (wait(handled || due || idle || woken ? 0 : seconds_to_next_command())) run_input_lines();
  }
  program.main_loop = false;
  return end_wanted ? 128 + end_wanted : 0;
}

}  // namespace vortikal
