#include <GL/freeglut.h>
#include <benchmark/benchmark.h>

#include "bench/view_bench.h"
#include "panel/editing/edit_mode.h"
#include "panel/editing/edit_settings.h"
#include "panel/editing/select_picking.h"
#include "panel/pages/main_panel.h"
#include "render/camera/camera.h"

namespace vortikal {

namespace {

struct Mouse {
  int x = 0, y = 0;
  void press() const { view_handlers().mouse(GLUT_LEFT_BUTTON, GLUT_DOWN, x, y); }
  void release() const { view_handlers().mouse(GLUT_LEFT_BUTTON, GLUT_UP, x, y); }
};
/// The mouse edits the knot and points at its first bead.
Mouse edit_knot() {
  show_beads_and_cylinders();
  set_manipulate_callbacks(true);
  set_edit_action(kMoveAction);
  const Vector3 bead = view_project(link.position[0]);
  return {int(bead.x), windows[kViewWindow].height - int(bead.y)};
}

/// What a user waits for while a bead follows the mouse: the frame that shows the move, also beside a frame in which
/// nothing has moved.
void DragBead(benchmark::State& state) {
  if (!show_knot(int(state.range(0)))) return state.SkipWithError("no display");
  const CurrentWindow view(windows[kViewWindow].id);
  const Mouse mouse = edit_knot();
  seconds_of_frame();
  mouse.press();
  int step = 0;
  double dragged = 0, standing = 0;
  for (auto _ : state) {
    ++step;
    view_handlers().motion(mouse.x + step % 20, mouse.y + step % 7);
    const double seconds = seconds_of_frame();
    state.SetIterationTime(seconds);
    dragged += seconds;
    standing += seconds_of_frame();
  }
  mouse.release();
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
  const Mouse mouse = edit_knot();
  for (auto _ : state) mouse.press(), mouse.release();
}
BENCHMARK(ClickOnBead)->Arg(3000)->Arg(100000)->Unit(benchmark::kMillisecond);

}  // namespace

}  // namespace vortikal
