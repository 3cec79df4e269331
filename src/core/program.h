#pragma once

#include <functional>
#include <string>
#include <string_view>

#include "core/hooks.h"

namespace vortikal {

/// Facts about this run.
struct Program {
  bool graphics = false;  ///< there are windows; without them GL setters, drawing commands and image loaders do nothing
  bool running = true;    ///< cleared first thing at exit; long loops stop when it is off
  bool main_loop = false;   ///< window events are being handled
  std::string home;         ///< folder of the installation: colours, prologs, scripts
  std::string preferences;  ///< folder .Vortikal in the user's home
  std::string temporary;    ///< folder of this process; made at its first need, see temporary_folder()
  std::string user, host;
  double version = 1.0;
  int build = 1;
};
extern Program program;

/// True once the user has asked to stop the present long operation (Ctrl-C or Escape). For loops that have something to
/// keep or to tell when they stop half-way; the others call `end_if_interrupted`.
bool user_interrupt_requested();
/// Called by the signal handler and by the windows.
void request_user_interrupt();
/// Forgets an old request; called before every typed line.
void clear_user_interrupt();
/// Whether a key that interrupts waits to be handled; empty without graphics.
extern Slot<bool()> interrupting_key_waits;

/// Passes through everything up to `run_guarded`, which alone catches it.
struct Interrupted {};
/// Ends what runs now when the user has asked for it.
inline void end_if_interrupted() {
  if (user_interrupt_requested()) throw Interrupted();
}

/// Which ends of guarded work the user hears of.
enum class Tells { Everything, Failures, Nothing };
/// Everything that the program does in answer to a line, an event or a timer runs in here, under a name that the user
/// knows. No exception comes out: it becomes a message, and the answer is false.
bool run_guarded(std::string_view name, const std::function<void()>& work, Tells tells = Tells::Everything);
/// Lets windows answer inside long loops; empty without graphics.
extern Slot<void()> pump_window_events;

/// Asks for a redraw of the view window; raises `dirty`.
void redisplay_view();
extern Slot<void()> post_view_redisplay;

}  // namespace vortikal
