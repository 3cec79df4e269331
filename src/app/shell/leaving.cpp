#include "app/shell/leaving.h"

#include "app/shell/command_window.h"
#include "app/shell/loop.h"
#include "app/shell/shell_options.h"
#include "core/output.h"
#include "core/program.h"
#include "core/time.h"

// Last, since Xlibint.h defines macros with everyday names.
#include <GL/glx.h>
#include <X11/Xlibint.h>

namespace vortikal {

namespace {

struct {
  Window window = 0;
  Atom wish = 0;
  Bool (*decode)(Display*, XEvent*, xEvent*) = nullptr;  ///< Xlib's own
} closing;

/// GLUT destroys a window as soon as it sees the window manager's message, so the message is emptied while Xlib reads
/// it. It stays in the queue, where it wakes the main loop. The display is locked here: no calls of Xlib.
Bool decode_client_message(Display* display, XEvent* event, xEvent* wire) {
  if (!closing.decode(display, event, wire)) return False;
  XClientMessageEvent& message = event->xclient;
  if (message.window == closing.window && Atom(message.data.l[0]) == closing.wish) {
    message.data.l[0] = None;
    post_event([] { leave_when_confirmed("close the window again to leave the program\n"); });
  }
  return True;
}

}  // namespace

void leave_when_confirmed(std::string_view question) {
  constexpr double kSecondsToConfirm = 10;
  static double asked = -kSecondsToConfirm;
  if (program.graphics && elapsed_seconds() - asked > kSecondsToConfirm) {
    asked = elapsed_seconds();
    if (!shell_options.exhibit) open_command_window();  // closed or covered, nobody would see the question
    return output_text(question);
  }
  program.running = false;
}

void confirm_closing_of_current_window() {
  Display* display = glXGetCurrentDisplay();
  if (!display || closing.decode) return;
  closing.window = glXGetCurrentDrawable();
  closing.wish = XInternAtom(display, "WM_DELETE_WINDOW", False);
  closing.decode = XESetWireToEvent(display, ClientMessage, decode_client_message);
}

}  // namespace vortikal
