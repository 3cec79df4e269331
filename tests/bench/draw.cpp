#include <cmath>
#include <ctime>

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

/// The time that this thread works on a frame; others may use the machine too.
double seconds_of_frame() {
  const auto worked = [] {
    timespec t;
    ::clock_gettime(CLOCK_THREAD_CPUTIME_ID, &t);
    return double(t.tv_sec) + 1e-9 * double(t.tv_nsec);
  };
  const double start = worked();
  const CurrentWindow view(windows[kViewWindow].id);
  display_view();
  glFinish();
  return worked() - start;
}

/// A frame when only the view has turned, and what it costs beside one in which the link has changed.
void TurnedView(benchmark::State& state) {
  if (!show_knot(int(state.range(0)))) return state.SkipWithError("no display");
  seconds_of_frame();
  double rebuilt = 0, replayed = 0;
  for (auto _ : state) {
    link.position[0].x += 1e-3;
    rebuilt += seconds_of_frame();
    execute_command("rotate x 1");
    const double seconds = seconds_of_frame();
    replayed += seconds;
    state.SetIterationTime(seconds);
  }
  state.counters["replayed/rebuilt"] = replayed / rebuilt;
}
BENCHMARK(TurnedView)->Arg(1000)->Arg(20000)->UseManualTime()->Unit(benchmark::kMillisecond);

}  // namespace

}  // namespace vortikal
