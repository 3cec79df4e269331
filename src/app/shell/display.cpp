/*
 * Puts the frames of the view window together, shows them, and brings the program to its end.
 * Modules hang functions on the steps of a frame; `display_scene` runs the steps in order, unless
 * `whole_frame_hook` has drawn everything, and `show_view_frame` finishes the picture. A
 * `WholeDrawing` stands around the steps and restores GL's state if an exception cuts them short.
 */
#include "app/shell/display.h"

#include <cstdlib>
#include <exception>
#include <utility>
#include <vector>

#define GL_GLEXT_PROTOTYPES
#include <GL/freeglut.h>

#include "app/shell/menus.h"
#include "app/shell/modes.h"
#include "app/shell/timers.h"
#include "app/shell/view_window.h"
#include "app/shell/windows.h"
#include "core/files.h"
#include "core/output.h"
#include "core/parameters.h"
#include "core/program.h"

namespace vortikal {

Slot<bool()> whole_frame_hook;
bool double_buffered = true;
bool texts_drawn = true;
HookList<int, int, int> reshape_hooks;

namespace {

HookList<DrawStep> draw_steps;
bool drawing = false;
// Counted in `show_view_frame`, so that `draw_next_frame_soon` can tell whether somebody else has
// drawn.
long frames_shown = 0;
std::vector<void (*)()> exit_hooks, stopped_hooks;

// Saved and restored in this order. A switch that a step changes and that isn't listed stays as an
// exception left it.
constexpr GLenum kSwitches[] = {GL_LIGHTING,     GL_DEPTH_TEST,  GL_TEXTURE_1D,  GL_TEXTURE_2D,     GL_BLEND,
                                GL_FOG,          GL_CULL_FACE,   GL_ALPHA_TEST,  GL_COLOR_MATERIAL, GL_SCISSOR_TEST,
                                GL_NORMALIZE,    GL_MULTISAMPLE, GL_LINE_SMOOTH, GL_POINT_SMOOTH,   GL_CLIP_PLANE0,
                                GL_LINE_STIPPLE, GL_STENCIL_TEST};
constexpr GLenum kMatrices[][2] = {{GL_PROJECTION, GL_PROJECTION_STACK_DEPTH},
                                   {GL_TEXTURE, GL_TEXTURE_STACK_DEPTH},
                                   {GL_MODELVIEW, GL_MODELVIEW_STACK_DEPTH}};

// Both ends are included, and the values of `DrawStep` must follow each other without gaps.
void run_steps(DrawStep first, DrawStep last) {
  for (DrawStep step = first; step <= last; step = DrawStep(int(step) + 1))
    if (texts_drawn || (step != DrawStep::Readouts && step != DrawStep::Texts)) draw_steps.run_step(step);
}

// Some answers have more than one number, such as the two of `GL_POLYGON_MODE`, and GL would write
// past a single one.
int gl_number(GLenum what) {
  GLint numbers[4] = {};
  glGetIntegerv(what, numbers);
  return numbers[0];
}

}  // namespace

bool is_drawing() {
  return drawing;
}
// `state_` holds the four numbers of the viewport, eight single values, three stack depths and
// then the switches. The destructor reads them by position, so a change here needs the same change
// there.
WholeDrawing::WholeDrawing() : drawing_(drawing, true), exceptions_(std::uncaught_exceptions()) {
  if (!program.graphics) return;
  state_.resize(4);
  glGetIntegerv(GL_VIEWPORT, state_.data());
  for (const GLenum what : {GL_ATTRIB_STACK_DEPTH, GL_MATRIX_MODE, GL_DRAW_FRAMEBUFFER_BINDING, GL_DRAW_BUFFER,
                            GL_CURRENT_PROGRAM, GL_DEPTH_FUNC, GL_DEPTH_WRITEMASK, GL_POLYGON_MODE})
    state_.push_back(gl_number(what));
  for (const auto& matrix : kMatrices) state_.push_back(gl_number(matrix[1]));
  for (const GLenum what : kSwitches) state_.push_back(glIsEnabled(what));
}
WholeDrawing::~WholeDrawing() {
  // Compared with the count at the start, not with zero, so that a drawing that succeeds while an
  // older exception is under way counts as whole.
  if (std::uncaught_exceptions() == exceptions_) return;
  for (const auto function : stopped_hooks) function();
  if (state_.empty()) return;
  // These come first, since between `glBegin` and `glEnd` the queries and pops below would be
  // errors themselves.
  glEnd(), glEndList();  // with nothing begun these are errors, and no more
  auto was = state_.begin() + 4;
  // If the depth was 1 and is now 3, two are popped. This goes before the single values, because
  // popping changes many of them.
  for (const int depth = *was++; gl_number(GL_ATTRIB_STACK_DEPTH) > depth;) glPopAttrib();
  const GLenum matrix_mode = GLenum(*was++);
  // Bound before `glDrawBuffer`, which acts on the framebuffer that is bound.
  glBindFramebuffer(GL_FRAMEBUFFER, GLuint(*was++));
  glDrawBuffer(GLenum(*was++));
  glViewport(state_[0], state_[1], state_[2], state_[3]);
  glUseProgram(GLuint(*was++));
  glDepthFunc(GLenum(*was++));
  glDepthMask(GLboolean(*was++));
  glPolygonMode(GL_FRONT_AND_BACK, GLenum(*was++));
  // The colour mask isn't among the saved values and is simply opened.
  glColorMask(true, true, true, true);
  for (const auto& matrix : kMatrices) {
    glMatrixMode(matrix[0]);
    for (const int depth = *was++; gl_number(matrix[1]) > depth;) glPopMatrix();
  }
  // Only now, since the loop above has switched the mode for each matrix.
  glMatrixMode(matrix_mode);
  for (const GLenum what : kSwitches) *was++ ? glEnable(what) : glDisable(what);
  while (glGetError() != GL_NO_ERROR) continue;
}

void on_stopped_drawing(void (*function)()) {
  stopped_hooks.push_back(function);
}
void on_draw(DrawStep step, void (*function)()) {
  draw_steps.add(step, function);
}

void run_draw_steps(DrawStep first, DrawStep last) {
  const WholeDrawing whole;
  run_steps(first, last);
}

// A mode with its own picture draws through its handler, which has to end with `show_view_frame`
// itself.
void display_view() {
  if (!mode_has_own_picture()) return display_scene();
  if (!par.Drawing || !windows[kViewWindow].open) return;
  const CurrentWindow view(windows[kViewWindow].id);
  run_frame(kViewWindow, view_handlers().display);
}
void display_scene() {
  if (!par.Drawing || (program.graphics && !windows[kViewWindow].open)) return;
  run_frame(kViewWindow, [] {
    if (!program.graphics) return draw_steps.run_step(DrawStep::Scene);
    const CurrentWindow view(windows[kViewWindow].id);
    // Made after `view`, and so destroyed before it: GL's state is saved and put back while the
    // view's window is still the current one.
    const WholeDrawing whole;
    if (!whole_frame_hook()) run_steps(DrawStep::Prepare, DrawStep::Accumulation);
    show_view_frame();
  });
}
// A scene that an exception ends doesn't get here, so its flags stay up.
void show_view_frame() {
  par.dirty = par.locdirty = 0;
  draw_panel_overlay();
  draw_menu(kViewWindow);
  double_buffered ? glutSwapBuffers() : glFlush();
  ++frames_shown;
}
void draw_next_frame_soon() {
  static bool waiting = false;
  static long known = 0;  // frames, with the present one
  static double pause = 0.03;
  // However many callers ask, one timer runs at a time.
  if (std::exchange(waiting, true)) return;
  // Asked during the tenth frame, nine are shown and `drawing` adds one: known is 10, and only an
  // eleventh counts as coming from others.
  known = frames_shown + drawing;
  after_delay(pause, [] {
    // Lowered before the call below, which would otherwise return at once and end the chain.
    waiting = false;
    const bool others_came = frames_shown > known;
    // A timer holds a run up, since the panel is drawn after it.
    pause = others_came ? 0.25 : 0.03;
    others_came ? draw_next_frame_soon() : redisplay_view();
  });
}

void on_exit(void (*function)()) {
  exit_hooks.push_back(function);
}

// Each hook leaves the list before it runs, so it can't run twice if it leads back here. Hooks
// added meanwhile still get their turn.
void exit_program(int status) {
  program.running = false;
  while (!exit_hooks.empty()) {
    const auto hook = exit_hooks.back();
    exit_hooks.pop_back();
    run_guarded("the end of the program", hook);
  }
  remove_temporary_folder();
  // The files are closed whatever the status is, but a failure only replaces a status of 0.
  if (!close_output_files() && status == 0) {
    std::fputs("Some of the output could not be written.\n", stderr);
    status = 1;
  }
  // `_Exit` doesn't write out what the streams still hold.
  std::fflush(nullptr);
  // Without exit handlers: GLUT's would speak to a display that may be gone.
  std::_Exit(status);
}

}  // namespace vortikal
