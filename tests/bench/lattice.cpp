// The lattice moves, and what a batch of them costs with the link that shows it.

#include <benchmark/benchmark.h>

#include "app/startup.h"
#include "command/command.h"
#include "core/output.h"
#include "lattice/commands/settings.h"
#include "lattice/engine/sites.h"

namespace vortikal {

namespace {

/// A trefoil of about so many edges.
CubicLatticeKnot& trefoil(int edges) {
  static const bool started = (start_program_core(), true);
  (void)started;
  const OutputCapture quiet;
  for (const char* line : {"clk init", "clk jitter 0", "torus 2 3", "scale 4", "embed clk", "clk load", "clk z .21"})
    execute_command(line);
  execute_commandf("clk nedges %d %d;clk runtolength %d", edges - 20, edges + 20, edges);
  return *main_engine;
}

void lattice_moves(benchmark::State& state, LatticeStep step) {
  CubicLatticeKnot& engine = trefoil(int(state.range(0)));
  for (auto _ : state) benchmark::DoNotOptimize(step(engine));
  state.SetItemsProcessed(state.iterations());
}
BENCHMARK_CAPTURE(lattice_moves, bfacf, perform_move)->Arg(100)->Arg(1000)->Arg(10000);
BENCHMARK_CAPTURE(lattice_moves, corner flips, perform_move_move0_only)->Arg(100)->Arg(10000);
BENCHMARK_CAPTURE(lattice_moves, pivots, perform_move_pivot)->Arg(1000);

void lattice_batch(benchmark::State& state) {
  trefoil(int(state.range(0)));
  for (auto _ : state) execute_command("clk step 1000");
}
BENCHMARK(lattice_batch)->Arg(100)->Arg(1000);

}  // namespace

}  // namespace vortikal
