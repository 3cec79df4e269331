#include <cmath>

#include <GL/freeglut.h>
#include <benchmark/benchmark.h>

#include "app/display.h"
#include "app/startup.h"
#include "app/view_window.h"
#include "app/windows.h"
#include "core/link.h"
#include "core/numbers.h"
#include "core/time.h"
#include "panel/edit_mode.h"
#include "panel/edit_settings.h"
#include "panel/main_panel.h"
#include "panel/select_picking.h"
#include "render/view/camera.h"

namespace vortikal {

namespace {

/// The view window with a torus knot of this many beads, which the mouse may edit; false where there is no display.
bool show_knot(int beads) {
  static const bool open = [] {
    start_program_core();
    return open_view_window();
  }();
  if (!open) return false;
  clear_link();
  std::vector<Vector3> points;
  for (int i = 0; i < beads; ++i) {
    const double t = 2 * kPi * i / beads, r = 8 + 2.5 * std::cos(51 * t);
    points.push_back({r * std::cos(20 * t), r * std::sin(20 * t), 2.5 * std::sin(51 * t)});
  }
  append_component(points, true);
  show_beads_and_cylinders();
  set_manipulate_callbacks(true);
  set_edit_action(kMoveAction);
  return true;
}

void show_frame() {
  display_view();
  glFinish();
}

/// What a user waits for while a bead follows the mouse: the move and the frame that shows it.
void DragBead(benchmark::State& state) {
  if (!show_knot(int(state.range(0)))) return state.SkipWithError("no display");
  const CurrentWindow view(windows[kViewWindow].id);
  const WindowHandlers& mouse = view_handlers();
  show_frame();
  const Vector3 bead = view_project(link.position[0]);
  const int x = int(bead.x), y = windows[kViewWindow].height - int(bead.y);
  mouse.mouse(GLUT_LEFT_BUTTON, GLUT_DOWN, x, y);
  int step = 0;
  double dragged = 0, standing = 0;
  for (auto _ : state) {
    ++step;
    const Stopwatch watch;
    mouse.motion(x + step % 20, y + step % 7);
    show_frame();
    state.SetIterationTime(watch.seconds());
    dragged += watch.seconds();
    const Stopwatch still;
    show_frame();
    standing += still.seconds();
  }
  mouse.mouse(GLUT_LEFT_BUTTON, GLUT_UP, x, y);
  state.counters["dragged/standing"] = dragged / standing;
}
BENCHMARK(DragBead)->Arg(300)->Arg(3000)->Arg(20000)->UseManualTime()->Unit(benchmark::kMillisecond);

/// The mouse passes over the link: every motion looks for the item under it.
void FindHoverItem(benchmark::State& state) {
  if (!show_knot(int(state.range(0)))) return state.SkipWithError("no display");
  int step = 0;
  for (auto _ : state) find_hover_item(++step % windows[kViewWindow].width, 300);
}
BENCHMARK(FindHoverItem)->Arg(3000)->Arg(100000)->Unit(benchmark::kMicrosecond);

/// Press and release: the link is copied and its safety looked at.
void ClickOnBead(benchmark::State& state) {
  if (!show_knot(int(state.range(0)))) return state.SkipWithError("no display");
  const CurrentWindow view(windows[kViewWindow].id);
  const Vector3 bead = view_project(link.position[0]);
  const int x = int(bead.x), y = windows[kViewWindow].height - int(bead.y);
  for (auto _ : state)
    for (int button_state : {GLUT_DOWN, GLUT_UP}) view_handlers().mouse(GLUT_LEFT_BUTTON, button_state, x, y);
}
BENCHMARK(ClickOnBead)->Arg(3000)->Arg(100000)->Unit(benchmark::kMillisecond);

}  // namespace

}  // namespace vortikal
