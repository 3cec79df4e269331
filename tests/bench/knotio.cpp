// Files and copies of a link of one million beads. The times of the files stand beside those of the same bytes without
// any format.

#include <cmath>
#include <filesystem>

#include <benchmark/benchmark.h>
#include <malloc.h>

#include "app/startup.h"
#include "core/files.h"
#include "core/link.h"
#include "core/output.h"
#include "knotio/files/read_knot.h"
#include "knotio/files/write_knot.h"
#include "knotio/objects/snapshots.h"

namespace vortikal {
namespace {

constexpr int kBeads = 1'000'000;

/// The link, and a folder to write in.
struct Million {
  Million() {
    // The program core is started before anything else is used. The working folder then becomes
    // the temporary one, so bare names such as million.k and plain lead there.
    start_program_core();
    std::filesystem::current_path(temporary_folder());
    // This quiet ends with the constructor, while the verbose setting below lasts for the
    // benchmarks.
    const SilentScope silence;
    std::vector<Vector3> points(kBeads);
    for (int i = 0; i < kBeads; ++i) points[i] = {std::sin(i * 1e-5), std::cos(i * 3e-5), std::sin(i * 7e-5)};
    append_component(points, true);
    par.verbose = 0;
  }
  ~Million() { remove_temporary_folder(); }
};
void start() {
  // Built at the first call and destroyed at program exit, so the benchmarks share one link and
  // the folder goes last.
  static const Million million;
}

void save_file(benchmark::State& state, const char* format) {
  start();
  for (auto _ : state) save_knot_file("million.k", format);
  state.SetBytesProcessed(long(state.iterations()) * long(std::filesystem::file_size("million.k")));
}
void load_file(benchmark::State& state, const char* format) {
  start();
  // This save stands outside the loop and isn't timed; it only makes the file in the wanted
  // format.
  save_knot_file("million.k", format);
  for (auto _ : state) {
    load_knot_file("million.k");
    // The clearing lies inside the timed loop, so its cost counts as part of loading.
    snapshot_clear_all();
  }
  state.SetBytesProcessed(long(state.iterations()) * long(std::filesystem::file_size("million.k")));
}
BENCHMARK_CAPTURE(save_file, floats, "locf")->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(save_file, doubles, "locd")->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(save_file, text, "txt")->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(load_file, floats, "locf")->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(load_file, doubles, "locd")->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(load_file, text, "txt")->Unit(benchmark::kMillisecond);

void write_plain_bytes(benchmark::State& state) {
  start();
  const std::string bytes(kBeads * 24, 'x');
  for (auto _ : state) write_whole_file("plain", bytes);
  state.SetBytesProcessed(long(state.iterations()) * long(bytes.size()));
}
void read_plain_bytes(benchmark::State& state) {
  start();
  write_whole_file("plain", std::string(kBeads * 24, 'x'));
  for (auto _ : state) benchmark::DoNotOptimize(read_whole_file("plain"));
  // The product starts from a long, so 100 rounds of 24,000,000 bytes don't overflow an int.
  state.SetBytesProcessed(long(state.iterations()) * kBeads * 24);
}
BENCHMARK(write_plain_bytes)->Unit(benchmark::kMillisecond);
BENCHMARK(read_plain_bytes)->Unit(benchmark::kMillisecond);

void snapshot(benchmark::State& state) {
  start();
  // Large blocks may be mapped outside the heap, and then they count in hblkhd and not in
  // uordblks, hence the sum. The link already exists here, so the difference shows the snapshot
  // alone.
  const std::size_t before = mallinfo2().uordblks + mallinfo2().hblkhd;
  snapshot_store("x");
  state.counters["bytes_per_bead"] = double(mallinfo2().uordblks + mallinfo2().hblkhd - before) / kBeads;
  for (auto _ : state) snapshot_store("x");
  // Later benchmarks shouldn't carry the memory of this one.
  snapshot_clear_all();
}
BENCHMARK(snapshot)->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace vortikal
