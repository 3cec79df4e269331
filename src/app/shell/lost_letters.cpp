/*
 * Puts a function of its own into Xlib's path for key presses, so that a callback hears of keys
 * that give no Latin-1 text. While the display is locked the event is only copied and posted;
 * looking up its symbol is left to the posted function.
 */
#include "app/shell/lost_letters.h"

#include "app/shell/loop.h"

// Last, since Xlibint.h defines macros with everyday names.
#include <GL/glx.h>
#include <X11/Xlibint.h>
#include <X11/Xutil.h>

namespace vortikal {

namespace {

void (*lost_letter)() = nullptr;
Window deaf_window = 0;
Bool (*decode)(Display*, XEvent*, xEvent*) = nullptr;  ///< Xlib's own

bool is_lost(XKeyEvent key) {
  char text[8];
  KeySym symbol = 0;
  if (XLookupString(&key, text, sizeof text, &symbol, nullptr) > 0) return false;
  constexpr KeySym kFirstUnicode = 0x1000100, kLastUnicode = 0x110ffff, kFirstFunction = 0xfe00;
  return (symbol > 0xff && symbol < kFirstFunction) || (symbol >= kFirstUnicode && symbol <= kLastUnicode);
}

/// The display is locked here: no calls of Xlib.
Bool decode_key(Display* display, XEvent* event, xEvent* wire) {
  if (!decode(display, event, wire)) return False;
  if (event->xkey.window != deaf_window)
    post_event([key = event->xkey] {
      if (is_lost(key)) lost_letter();
    });
  return True;
}

}  // namespace

void on_lost_letter(void (*function)()) {
  Display* display = glXGetCurrentDisplay();
  // A second call changes nothing: decode would then hold decode_key itself, which would call
  // itself without end.
  if (!display || decode) return;
  lost_letter = function;
  deaf_window = glXGetCurrentDrawable();
  decode = XESetWireToEvent(display, KeyPress, decode_key);
}

}  // namespace vortikal
