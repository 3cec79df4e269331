// Command lines that build or change many components or beads. The time for each of them should stay the same while
// their number grows.

#include <string>

#include <benchmark/benchmark.h>

#include "app/startup.h"
#include "command/command.h"
#include "core/output.h"
#include "core/strings.h"

namespace vortikal {

namespace {

/// Times a line with the number in the place of N, after another one that prepares the link.
void run_line(benchmark::State& state, const char* before, const char* line) {
  static const bool started = (start_program_core(), true);
  benchmark::DoNotOptimize(started);
  const std::string n = std::to_string(state.range(0));
  for (auto _ : state) {
    const OutputCapture quiet;
    const SilentScope no_traces;
    state.PauseTiming();
    execute_command(string_replace_all(before, "N", n));
    state.ResumeTiming();
    execute_command(string_replace_all(line, "N", n));
  }
  state.counters["each"] = benchmark::Counter(
      double(state.range(0)), benchmark::Counter::kIsIterationInvariantRate | benchmark::Counter::kInvert);
}

#define LINE(name, before, line)                  \
  BENCHMARK_CAPTURE(run_line, name, before, line) \
      ->RangeMultiplier(10)                       \
      ->Range(1000, 100'000)                      \
      ->Unit(benchmark::kMillisecond)

LINE(rings_of_a_chain, "delete all", "chain N 9");
LINE(hopf_fibres, "N_torus = 12 ; unknot N", "hopf");
LINE(beads_of_a_torus_knot, "delete all", "torus 2 3 N");
LINE(pieces_cut, "unknot N 10 ; unknot N 10", "cut longer 0");
LINE(components_swapped, "chain N 9", "swap random");
LINE(components_reaped, "chain N 9", "reap 10");
LINE(nearest_beads, "spool N 40 1", "tsp");
LINE(pieces_joined, "chain N 9 ; open all", "join test");

}  // namespace

}  // namespace vortikal
