#include "app/shell/view_window.h"

#include <algorithm>
#include <memory>
#include <vector>

#include <GL/freeglut.h>
#include <GL/glx.h>
#include <X11/XKBlib.h>

#include "app/shell/display.h"
#include "app/shell/leaving.h"
#include "app/shell/shell_options.h"
#include "core/output.h"
#include "core/parameters.h"
#include "core/program.h"

namespace vortikal {

bool hardware_accumulation = false;

namespace {

std::vector<void (*)()> graphics_starters;

void glut_error(const char* format, va_list arguments) {
  fatal_error(text_vprintf(format, arguments));
}
void glut_warning(const char* format, va_list arguments) {
  if (par.Debug) output_text(text_vprintf(format, arguments) + "\n");
}
/// The X server has gone, and every window with it.
int connection_lost(Display*) {
  program.graphics = false;
  console_window = nullptr;
  exit_program(1);
}

/// Takes the buffers that were asked for as far as the display has them.
void choose_display_mode() {
  const unsigned basic = GLUT_RGBA | GLUT_DOUBLE | GLUT_DEPTH;
  unsigned mode = basic;
  const struct {
    bool wanted;
    unsigned bit;
    const char* name;
  } extras[] = {{shell_options.accumulation, GLUT_ACCUM, "accumulation buffer"},
                {shell_options.stencil, GLUT_STENCIL, "stencil buffer"},
                {shell_options.quad_buffer_stereo, GLUT_STEREO, "stereo display"}};
  for (const auto& extra : extras) {
    if (!extra.wanted) continue;
    glutInitDisplayMode(mode | extra.bit);
    if (glutGet(GLUT_DISPLAY_MODE_POSSIBLE))
      mode |= extra.bit;
    else
      report_messagef("!there is no %s", extra.name);
  }
  // Smooth edges, wherever the display can draw them beside all that.
  glutSetOption(GLUT_MULTISAMPLE, 4);
  glutInitDisplayMode(mode | GLUT_MULTISAMPLE);
  if (glutGet(GLUT_DISPLAY_MODE_POSSIBLE)) mode |= GLUT_MULTISAMPLE;
  if (!(mode & GLUT_STEREO)) shell_options.quad_buffer_stereo = false;
  glutInitDisplayMode(mode);
}

}  // namespace

void on_graphics_start(void (*function)()) {
  graphics_starters.push_back(function);
}

void reshape_view_window(int width, int height) {
  glViewport(0, 0, width, height);
  reshape_hooks.run(width, height);
}

void print_gl_facts() {
  if (!program.graphics) return;
  const CurrentWindow view(windows[kViewWindow].id);
  const auto text = [](GLenum name) {
    const GLubyte* found = glGetString(name);
    return found ? reinterpret_cast<const char*>(found) : "?";
  };
  const auto number = [](GLenum name) {
    GLint found = 0;
    glGetIntegerv(name, &found);
    return found;
  };
  output_textf("OpenGL %s\n%s, %s\nshading language %s\n", text(GL_VERSION), text(GL_VENDOR), text(GL_RENDERER),
               text(GL_SHADING_LANGUAGE_VERSION));
  output_textf("bits: red %d, green %d, blue %d, alpha %d, depth %d, stencil %d, accumulation %d\n",
               number(GL_RED_BITS), number(GL_GREEN_BITS), number(GL_BLUE_BITS), number(GL_ALPHA_BITS),
               number(GL_DEPTH_BITS), number(GL_STENCIL_BITS), number(GL_ACCUM_RED_BITS));
  hardware_accumulation = number(GL_ACCUM_RED_BITS) >= 8;
}

bool open_view_window() {
  // GLUT ends the program when there is no display, so it is asked before. The question stays open until GLUT has
  // connected, since some servers start anew when nobody is left.
  const std::unique_ptr<Display, int (*)(Display*)> probe(XOpenDisplay(nullptr), XCloseDisplay);
  int error, event;
  if (!probe || !glXQueryExtension(probe.get(), &error, &event)) return false;
  int count = 1;
  char name[] = "vortikal";
  char* arguments[] = {name, nullptr};
  glutInitErrorFunc(glut_error);
  glutInitWarningFunc(glut_warning);
  glutInit(&count, arguments);
  XSetIOErrorHandler(connection_lost);
  glutSetOption(GLUT_ACTION_ON_WINDOW_CLOSE, GLUT_ACTION_CONTINUE_EXECUTION);
  choose_display_mode();
  program.graphics = true;
  open_window(kViewWindow, "Vortikal", window_place(kViewWindow), view_handlers());
  post_view_redisplay = [] { redisplay_window(kViewWindow); };
  {
    const CurrentWindow current(windows[kViewWindow].id);
    confirm_closing_of_current_window();
    XkbSetDetectableAutoRepeat(glXGetCurrentDisplay(), True, nullptr);  // a held key doesn't come up in between
    for (const auto start : graphics_starters) start();
    const SilentScope silence;
    print_gl_facts();
  }
  reshape_view();
  return true;
}

}  // namespace vortikal
