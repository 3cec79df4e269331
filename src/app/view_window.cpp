/*
 * Opens the main graphics window through GLUT if an X display with OpenGL can be reached; if not,
 * it answers false before GLUT is touched. Functions given to on_graphics_start earlier run once
 * the window is current, and then the first reshape sets the viewport and runs the reshape hooks.
 */
#include "app/view_window.h"

#include <GL/freeglut.h>
#include <GL/glx.h>

#include "app/display.h"
#include "app/loop.h"
#include "core/output.h"
#include "core/program.h"

namespace vortikal {

namespace {

// A static inside a function is built at its first use, so other files may register from their own
// static initialisers in any order.
std::vector<void (*)()>& graphics_starters() {
  static std::vector<void (*)()> functions;
  return functions;
}

/// GLUT ends the program when there is no display, so it is asked before.
bool display_has_opengl() {
  Display* display = XOpenDisplay(nullptr);
  if (!display) return false;
  int error, event;
  const bool good = glXQueryExtension(display, &error, &event);
  XCloseDisplay(display);
  return good;
}

}  // namespace

void on_graphics_start(void (*function)()) { graphics_starters().push_back(function); }

void view_reshape(int width, int height) {
  glViewport(0, 0, width, height);
  reshape_hooks.run(width, height);
}

bool open_view_window() {
  if (!display_has_opengl()) return false;
  int count = 1;
  char name[] = "vortikal";
  char* arguments[] = {name, nullptr};
  glutInit(&count, arguments);
  // Closing a window then returns control to the program, where freeglut would by default end the
  // process.
  glutSetOption(GLUT_ACTION_ON_WINDOW_CLOSE, GLUT_ACTION_CONTINUE_EXECUTION);
  glutInitDisplayMode(GLUT_RGBA | GLUT_DOUBLE | GLUT_DEPTH);
  program.graphics = true;
  open_window(kViewWindow, "Vortikal", window_place(kViewWindow), view_handlers());
  const CurrentWindow current(windows[kViewWindow].id);
  for (const auto start : graphics_starters()) start();
  view_reshape(windows[kViewWindow].width, windows[kViewWindow].height);
  post_view_redisplay = [] { redisplay_window(kViewWindow); };
  return true;
}

}  // namespace vortikal
