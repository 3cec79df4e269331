#include <cmath>

#include <GL/gl.h>
#include <benchmark/benchmark.h>

#include "app/display.h"
#include "app/startup.h"
#include "app/view_window.h"
#include "app/windows.h"
#include "command/command.h"
#include "core/link.h"
#include "core/numbers.h"
#include "core/program.h"
#include "core/time.h"

namespace vortikal {

namespace {

/// The view window with a torus knot of this many beads; false where there is no display.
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
  execute_command("sradius = 0.2");
  return true;
}

double seconds_of_frame(void (*change)()) {
  change();
  const Stopwatch watch;
  const CurrentWindow view(windows[kViewWindow].id);
  display_view();
  glFinish();
  return watch.seconds();
}
void turn_view() {
  execute_command("rotate x 1");
}
void move_link() {
  link.position[0].x += 1e-3;
}

/// One frame when only the view has turned, and what it costs beside a frame in which the link has changed.
void TurnedView(benchmark::State& state) {
  if (!show_knot(int(state.range(0)))) return state.SkipWithError("no display");
  double rebuilt = 0, replayed = 0;
  for (int i = 0; i < 5; ++i) rebuilt += seconds_of_frame(move_link) / 5;
  for (int i = 0; i < 2; ++i) seconds_of_frame(turn_view);
  for (auto _ : state) {
    const double seconds = seconds_of_frame(turn_view);
    state.SetIterationTime(seconds);
    replayed += seconds;
  }
  state.counters["replayed/rebuilt"] = replayed / double(state.iterations()) / rebuilt;
}
BENCHMARK(TurnedView)->Arg(1000)->Arg(20000)->UseManualTime()->Unit(benchmark::kMillisecond);

}  // namespace

}  // namespace vortikal
