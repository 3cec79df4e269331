#include "app/shell/display.h"

#include <cstdlib>
#include <vector>

#include <GL/freeglut.h>

#include "app/shell/menus.h"
#include "app/shell/windows.h"
#include "core/files.h"
#include "core/output.h"
#include "core/parameters.h"
#include "core/program.h"

namespace vortikal {

Slot<bool()> whole_frame_hook;
bool double_buffered = true;
HookList<int, int, int> reshape_hooks;

namespace {
HookList<DrawStep> draw_steps;
std::vector<void (*)()> exit_hooks;
}  // namespace

void on_draw(DrawStep step, void (*function)()) {
  draw_steps.add(step, function);
}

void run_draw_steps(DrawStep first, DrawStep last) {
  for (int step = int(first); step <= int(last); ++step) draw_steps.run_step(DrawStep(step));
}

void display_view() {
  if (!par.Drawing) return;
  if (!program.graphics) return draw_steps.run_step(DrawStep::Scene);
  if (!windows[kViewWindow].open) return;
  const CurrentWindow view(windows[kViewWindow].id);
  if (!whole_frame_hook()) draw_steps.run();
  show_view_frame();
}
void show_view_frame() {
  par.dirty = par.locdirty = 0;
  draw_panel_overlay();
  draw_menu(kViewWindow);
  double_buffered ? glutSwapBuffers() : glFlush();
}

void on_exit(void (*function)()) {
  exit_hooks.push_back(function);
}

void exit_program(int status) {
  program.running = false;
  while (!exit_hooks.empty()) {
    const auto hook = exit_hooks.back();
    exit_hooks.pop_back();
    hook();
  }
  remove_temporary_folder();
  if (!close_output_files() && status == 0) {
    std::fputs("Some of the output could not be written.\n", stderr);
    status = 1;
  }
  std::fflush(nullptr);
  // Without exit handlers: GLUT's would speak to a display that may be gone.
  std::_Exit(status);
}

}  // namespace vortikal
