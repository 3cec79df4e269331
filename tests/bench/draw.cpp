#include <benchmark/benchmark.h>

#include "bench/view_bench.h"
#include "command/command.h"

namespace vortikal {

namespace {

/// A frame when only the view has turned, and what it costs beside one in which the link has changed.
void TurnedView(benchmark::State& state) {
  if (!show_knot(int(state.range(0)))) return state.SkipWithError("no display");
  execute_command("sradius = 0.2");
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
