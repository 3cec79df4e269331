// The crossing search against the plain way, which tests every pair of cylinders: the counter `times_faster` tells how
// much faster the search is on the same link. Then the measures that rest on it.

#include "dynamics/measures/crossings.h"

#include <chrono>
#include <cmath>

#include <benchmark/benchmark.h>

#include "core/link.h"
#include "core/numbers.h"
#include "dynamics/measures/crossing_measures.h"
#include "dynamics/measures/crossing_search.h"
#include "dynamics/measures/energy.h"
#include "dynamics/measures/shape_measures.h"

namespace vortikal {

namespace {

// Divisible by 300, so that the coil of 300 components has 50 beads in each and as many in all as
// the single one.
constexpr int kBeads = 15000;

// The curve runs p times round the axis and q times round a tube of radius 40, whose middle is 100
// from the axis. With a common divisor of p and q the points would trace the same loop more than
// once.
void torus_knot(int p, int q) {
  std::vector<Vector3> points(kBeads);
  for (int i = 0; i < kBeads; ++i) {
    const double t = 2 * kPi * i / kBeads, r = 100 + 40 * std::cos(q * t);
    points[i] = {r * std::cos(p * t), r * std::sin(p * t), 40 * std::sin(q * t)};
  }
  clear_link();
  append_component(points, true);
}

/// A closed walk of unit steps that bends little by little, as long polymers do.
void random_coil(int components) {
  // A fixed seed gives the same coil in each run, so times can be compared.
  seed_random(1);
  clear_link();
  for (int k = 0; k < components; ++k) {
    std::vector<Vector3> points(kBeads / components);
    Vector3 at = 20 * vec_random_unit(), direction = vec_random_unit();
    for (Vector3& p : points) {
      p = at;
      // The new direction is assigned first and then added as the step.
      at += direction = vec_unit(direction + 0.5 * vec_random_unit());
    }
    // What the walk misses to close is spread over its points in growing shares: of 50 points the
    // first stays and the last moves by 49/50 of the gap.
    const Vector3 gap = at - points[0];
    for (std::size_t i = 0; i < points.size(); ++i) points[i] -= double(i) / double(points.size()) * gap;
    append_component(points, true);
  }
}

int count_all_pairs(const std::vector<Vector3>& points) {
  int count = 0;
  for_each_cylinder_pair([&](int a, int, int b, int) { count += cylinders_meet(points, a, b) != Meeting::None; });
  return count;
}

double seconds_of(auto work) {
  const auto start = std::chrono::steady_clock::now();
  work();
  return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
}

void search(benchmark::State& state) {
  // Only the first bead_count entries belong to the link.
  const std::vector<Vector3> points(link.position.begin(), link.position.begin() + link.bead_count);
  int expected = 0;
  // The slow way runs once, outside the timed loop, and gives both the time to beat and the count
  // to match.
  const double all_pairs = seconds_of([&] { expected = count_all_pairs(points); });
  CrossingSearch crossing_search;
  int found = 0;
  double searching = 0;
  for (auto _ : state) searching += seconds_of([&] { found = int(crossing_search.find(points).size()); });
  if (found != expected) state.SkipWithError("the search finds other crossings than the test of all pairs");
  state.counters["crossings"] = found;
  // Compares with the mean of one search: 2 s for all pairs and 100 searches in 1 s give 200.
  state.counters["times_faster"] = all_pairs / (searching / double(state.iterations()));
}

void search_torus_knot(benchmark::State& state) {
  torus_knot(3, 25);
  search(state);
}
void search_coil(benchmark::State& state) {
  random_coil(int(state.range(0)));
  search(state);
}
void views_of_coil(benchmark::State& state) {
  random_coil(1);
  // DoNotOptimize keeps the compiler from dropping a result that nobody uses.
  for (auto _ : state) benchmark::DoNotOptimize(acn_brute_force(500));
}
void exact_acn(benchmark::State& state) {
  torus_knot(3, 25);
  for (auto _ : state) benchmark::DoNotOptimize(acn_exact());
}
void energy(benchmark::State& state) {
  torus_knot(3, 25);
  for (auto _ : state) benchmark::DoNotOptimize(energy_md());
}
void thickness(benchmark::State& state) {
  random_coil(1);
  for (auto _ : state) benchmark::DoNotOptimize(min_nonadjacent_distance());
}

BENCHMARK(search_torus_knot)->Unit(benchmark::kMillisecond);
BENCHMARK(search_coil)->Arg(1)->Arg(300)->Unit(benchmark::kMillisecond);
// By default the library goes by the CPU time of the calling thread, which leaves out work done on
// others; real time counts the whole wait.
BENCHMARK(views_of_coil)->Unit(benchmark::kMillisecond)->UseRealTime();
BENCHMARK(exact_acn)->Unit(benchmark::kMillisecond)->UseRealTime();
BENCHMARK(energy)->Unit(benchmark::kMillisecond)->UseRealTime();
BENCHMARK(thickness)->Unit(benchmark::kMillisecond)->UseRealTime();

}  // namespace

}  // namespace vortikal
