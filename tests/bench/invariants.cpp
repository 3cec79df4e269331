// What is computed from a diagram, and the way back from its code.

#include <algorithm>
#include <vector>

#include <benchmark/benchmark.h>

#include "app/startup.h"
#include "command/command.h"
#include "construct/links/dt_diagram.h"
#include "core/link.h"
#include "core/numbers.h"
#include "core/output.h"
#include "core/time.h"
#include "dynamics/measures/crossings.h"

namespace vortikal {

namespace {

/// A closed Gaussian walk of 100 to 300 edges that has few enough crossings for the commands.
void random_polygon() {
  do {
    std::vector<Vector3> points(random_int_range(100, 301));
    Vector3 at;
    for (Vector3& p : points) {
      p = at;
      at += Vector3{random_gaussian(), random_gaussian(), random_gaussian()};
    }
    for (std::size_t i = 0; i < points.size(); ++i) points[i] -= double(i) / double(points.size()) * at;
    clear_link();
    append_component(points, true);
  } while (!xing_check_link());
}

/// Of 60 polygons all should be `answered`, and at least 57 `within_a_second`.
void random_polygons(benchmark::State& state, const char* line) {
  static const bool started = (start_program_core(), true);
  benchmark::DoNotOptimize(started);
  seed_random(1);
  double answered = 0, prompt = 0, slowest = 0;
  for (auto _ : state) {
    const OutputCapture quiet;
    state.PauseTiming();
    random_polygon();
    state.ResumeTiming();
    const ErrorWatch errors;
    const Stopwatch watch;
    execute_command(line);
    answered += !errors.failed();
    prompt += !errors.failed() && watch.seconds() < 1;
    slowest = std::max(slowest, watch.seconds());
  }
  state.counters["answered"] = answered;
  state.counters["within_a_second"] = prompt;
  state.counters["slowest"] = slowest;
}
BENCHMARK_CAPTURE(random_polygons, homfly, "homfly")->Iterations(60)->UseRealTime()->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(random_polygons, id, "id")->Iterations(60)->UseRealTime()->Unit(benchmark::kMillisecond);

/// The Dowker code of the alternating knot with the diagram of a torus knot. The two numbers have no common divisor.
std::vector<int> woven_code(int strings, int rounds) {
  const int crossings = (strings - 1) * rounds;
  std::vector<int> odd(crossings), even(crossings), code(crossings);
  for (int letter = 0, place = 0, label = 1; label <= 2 * crossings; letter = (letter + 1) % crossings) {
    const int left = letter % (strings - 1);
    if (place != left && place != left + 1) continue;
    place = 2 * left + 1 - place;
    (label % 2 ? odd : even)[letter] = label;
    ++label;
  }
  for (int c = 0; c < crossings; ++c) code[odd[c] / 2] = even[c];
  return code;
}

/// Twice the crossings should cost at most three times the time. Two strings make huge faces, eight make many rings.
void diagram_of_code(benchmark::State& state) {
  const int strings = int(state.range(1));
  const std::vector<int> code = woven_code(strings, int(state.range(0)) / (strings - 1) | 1);
  for (auto _ : state)
    if (knot_from_dt_code(code).empty()) state.SkipWithError("the code is refused");
  state.counters["crossings"] = double(code.size());
}
BENCHMARK(diagram_of_code)->ArgsProduct({{150, 300, 600, 1200}, {2, 8}})->Unit(benchmark::kMillisecond);

}  // namespace

}  // namespace vortikal
