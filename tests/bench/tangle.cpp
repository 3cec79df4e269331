#include <string>

#include <benchmark/benchmark.h>

#include "app/startup.h"
#include "core/output.h"
#include "tangle/calculator/calculator.h"
#include "tangle/solver/solver.h"

namespace vortikal {
namespace {

/// A row of this many crossings, closed and copied into the link.
void TangleRow(benchmark::State& state) {
  static const bool started = (start_program_core(), true);
  benchmark::DoNotOptimize(started);
  const SilentScope silent;
  const std::string expression = "(" + std::to_string(state.range(0)) + ")";
  for (auto _ : state) tangle_evaluate(expression);
  state.SetItemsProcessed(state.iterations() * state.range(0));
}
BENCHMARK(TangleRow)->Arg(100)->Arg(10000)->Unit(benchmark::kMicrosecond);

/// Whether one crossing change leads from one knot with 13 crossings to another.
void TangleSolver(benchmark::State& state) {
  for (auto _ : state) benchmark::DoNotOptimize(Ravelix::one_crossing_change_apart(377, 144, 233, 89));
}
BENCHMARK(TangleSolver)->Unit(benchmark::kMicrosecond);

}  // namespace
}  // namespace vortikal
