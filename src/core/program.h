#pragma once

#include <string>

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

/// True once the user has asked to stop the present long operation (Ctrl-C or Escape); long loops ask it now and then.
bool user_interrupt_requested();
/// Called by the signal handler and by the windows.
void request_user_interrupt();
/// Forgets an old request; called before every typed line.
void clear_user_interrupt();
/// Lets windows answer inside long loops; empty without graphics.
extern Slot<void()> pump_window_events;

/// Asks for a redraw of the view window; raises `dirty`.
void redisplay_view();
extern Slot<void()> post_view_redisplay;

}  // namespace vortikal
