// Figures and models of long links. A figure of 5,000 beads takes seconds at most.

#include <string>

#include <benchmark/benchmark.h>

#include "app/startup.h"
#include "command/command.h"
#include "core/files.h"
#include "core/output.h"

namespace vortikal {

namespace {

/// Times a command that writes a file, for a torus link with so many beads.
void write_file(benchmark::State& state, const char* before, const std::string& command) {
  static const bool started = (start_program_core(), true);
  benchmark::DoNotOptimize(started);
  const OutputCapture quiet;
  execute_command("delete all ; reset ; torus 5 12 " + std::to_string(state.range(0)));
  execute_command(before);
  const std::string line = command + " " + make_temp_name();
  for (auto _ : state) execute_command(line);
  remove_temporary_folder();
}

#define EXPORT(name, before, command) \
  BENCHMARK_CAPTURE(write_file, name, before, command)->Arg(500)->Arg(5000)->Unit(benchmark::kMillisecond)

EXPORT(strings, "psmode = 40", "psout");
EXPORT(patches, "psmode = 1", "psout");
EXPORT(shaded, "psmode = 0", "psout");
EXPORT(beads, "mode cb", "psout");
EXPORT(model, "nop", "export");

}  // namespace

}  // namespace vortikal
