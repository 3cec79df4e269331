// Makes the table of fugacities, src/lattice/engine/z_values.inc, with the program's own lattice moves. Built by hand
// against an optimised build of the library, and run in the main folder with the knots of the installation in
// home/knots:
//
//   make-z-values ROUNDS [NAME ...] > src/lattice/engine/z_values.inc
//
// A round is a million moves. Polygons of n + 2 edges are to those of n as the mean number of moves up from n is to the
// mean number of moves down from n + 2. Both means are known well after few samples, so the walk only has to visit all
// lengths. Beyond the last one the ratio follows the theory of long polygons.

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <map>
#include <string>
#include <vector>

#include "app/startup.h"
#include "command/command.h"
#include "core/link.h"
#include "core/numbers.h"
#include "core/output.h"
#include "lattice/commands/settings.h"
#include "lattice/engine/lattice_energy.h"
#include "lattice/engine/moves.h"
#include "lattice/engine/recombination.h"
#include "lattice/engine/sites.h"

namespace vortikal {

namespace {

constexpr int kLengths[] = {56,  60,  65,  70,  75,  80,  85,  90,  95,  100, 105, 110, 115, 120, 124, 125,
                            130, 135, 140, 145, 150, 155, 160, 165, 170, 175, 180, 185, 190, 195, 200, 300};
constexpr double kUnknown = 0;
constexpr double kGrowth = 4.684044;  // of polygons with each edge
constexpr int kLongestSeen = 320, kLongest = 40'000;

/// Runs of many years used these, so they stay. The mean lengths lie some 3 per cent lower.
const std::map<std::pair<std::string, int>, double> kKept = {
    {{"3_1", 56}, 0.19657},  {{"4_1", 56}, 0.18324},  {{"3_1", 100}, 0.20800},
    {{"4_1", 100}, 0.20449}, {{"5_1", 100}, 0.20190}, {{"9_1", 100}, 0.18172},
    {{"3_1", 300}, 0.21258}, {{"4_1", 300}, 0.21219}, {{"5_1", 300}, 0.21178}};

/// A knot of the tables, or the sum of two of them.
struct Knot {
  std::string name, file;
  std::string second = {};
  bool mirrored = false;  ///< the second one

  int factors() const { return second.empty() ? 1 : 2; }
};
std::vector<Knot> all_knots() {
  std::vector<Knot> knots;
  const std::pair<int, int> counts[] = {{3, 1}, {4, 1}, {5, 2}, {6, 3}, {7, 7}, {8, 21}, {9, 49}};
  for (const auto& [crossings, count] : counts)
    for (int i = 1; i <= count; ++i) {
      const std::string number = std::to_string(crossings), place = std::to_string(i);
      knots.push_back({number + "_" + place, number + "." + place});
    }
  for (const Knot& sum : {Knot{"6c_1", "3.1", "3.1"}, Knot{"6c_2", "3.1", "3.1", true}, Knot{"7c_1", "4.1", "3.1"},
                          Knot{"8c_1", "5.1", "3.1"}, Knot{"8c_2", "5.1", "3.1", true}, Knot{"8c_3", "5.2", "3.1"},
                          Knot{"8c_4", "5.2", "3.1", true}, Knot{"8c_5", "4.1", "4.1"}})
    knots.push_back(sum);
  return knots;
}

void type(const std::string& lines) {
  const OutputCapture quiet;
  for (std::size_t at = 0; at < lines.size();) {
    const std::size_t end = std::min(lines.find('\n', at), lines.size());
    execute_command(lines.substr(at, end - at));
    at = end + 1;
  }
}

/// Leaves a short form of the knot in the engine and in the link.
void load_short(const std::string& file, bool mirrored) {
  type("load home/knots/mscl/" + file + (mirrored ? "\nreflect x" : "") + "\nclk load");
  type("clk copy");
}

/// Puts the second knot onto the first and joins them where they touch.
void load_sum(const Knot& knot) {
  load_short(knot.second, knot.mirrored);
  std::vector<Vector3> upper(link.position.begin(), link.position.begin() + link.bead_count);
  load_short(knot.file, false);
  const std::vector<Vector3> lower(link.position.begin(), link.position.begin() + link.bead_count);
  /// A level edge at the very bottom or top.
  const auto outermost = [](const std::vector<Vector3>& p, int sign) {
    std::size_t best = 0;
    const auto height = [&](std::size_t i) { return sign * (p[i].z + p[(i + 1) % p.size()].z); };
    for (std::size_t i = 1; i < p.size(); ++i)
      if (height(i) > height(best)) best = i;
    return best;
  };
  const std::size_t top = outermost(lower, 1), bottom = outermost(upper, -1);
  const auto step = [](const std::vector<Vector3>& p, std::size_t i) { return p[(i + 1) % p.size()] - p[i]; };
  while (vec_dot(step(lower, top), step(upper, bottom)) > -0.5)
    for (Vector3& p : upper) p = {-p.y, p.x, p.z};
  const Vector3 shift = lower[top] + step(lower, top) + kAxisZ - upper[bottom];
  for (Vector3& p : upper) p += shift;
  clear_link();
  append_component(lower, true);
  append_component(upper, true);
  type("clk load");
  recombination_rules = {true, true};
  const std::vector<EdgePair> sites = recombo_scan_sites(*main_engine);
  perform_recombination(*main_engine, sites.at(0).first, sites.at(0).second);
}

struct Means {
  double up = 0, down = 0, samples = 0;
};

/// ln of the ratio of the numbers of polygons with n + 2 and with n edges, by n; the first one is the shortest length.
std::map<int, double> growth_by_length(const Knot& knot, int rounds) {
  knot.second.empty() ? load_short(knot.file, false) : load_sum(knot);
  CubicLatticeKnot& engine = *main_engine;
  int shortest = engine.edges_in_use;
  for (int i = 0; i < 4'000'000; ++i) perform_move(engine);
  clk_set_nedge_limit(engine, {0, kLongestSeen - 2}, -1);

  const double exponent = -2.763 + knot.factors();
  std::vector<Means> means(kLongestSeen + 3);
  engine.q_probabilities.resize(std::max(engine.edges_in_use, kLongestSeen) + 10);
  const auto ratio = [&](int n) {
    const Means &from = means[n], &to = means[n + 2];
    if (from.samples < 20 || to.samples < 20 || to.down == 0)
      return kGrowth * kGrowth * std::pow(1 + 2.0 / n, exponent + 20.0 * shortest / n);
    return from.up / from.samples / (to.down / to.samples);
  };
  std::vector<double> up(engine.q_probabilities.size() + 2, 0.1);
  for (int round = 0; round < rounds; ++round) {
    // Such chances that every length is visited as often.
    for (int n = 4; n < std::ssize(up) - 2; n += 2) up[n] = n <= kLongestSeen - 2 ? n / ((n + 2.0) * ratio(n)) : 1e-3;
    double most = 1;  // of the chances at the bottom of a U
    const auto chances = [&](int n) {
      const double plus = up[n] / (1 + 3 * up[n]), minus = 1 / (1 + 3 * up[n - 2]);
      most = std::max(most, minus + 3 * plus);
      return std::pair(minus / most, plus / most);
    };
    for (int n = 6; n < std::ssize(engine.q_probabilities); n += 2) chances(n);
    for (int n = 6; n < std::ssize(engine.q_probabilities); n += 2) {
      const auto [minus, plus] = chances(n);
      engine.q_probabilities[n] = {minus, (plus + minus) / 2, plus};
    }
    for (int i = 0; i < 1'000'000; ++i) {
      perform_move_q(engine);
      const int n = engine.edges_in_use;
      shortest = std::min(shortest, n);
      if (i % 64 || n > kLongestSeen) continue;
      const PossibleMoves moves = bfacf_number_moves(engine);
      means[n].up += moves.plus2, means[n].down += moves.minus2, ++means[n].samples;
    }
  }
  while (shortest < kLongestSeen && means[shortest].samples < 20) shortest += 2;
  std::map<int, double> growth;
  double correction = 0, weights = 0;  // c of the law: growth^2 (1 + 2 / n)^exponent (1 + c / n^1.5)
  for (int n = shortest; n <= kLongestSeen - 4; n += 2) {
    growth[n] = std::log(ratio(n));
    if (n < kLongestSeen / 2) continue;
    const double rest = growth[n] - 2 * std::log(kGrowth) - exponent * std::log(1 + 2.0 / n);
    correction += rest * std::pow(n, -1.5), weights += std::pow(n, -3.0);
  }
  correction /= weights;
  for (int n = kLongestSeen / 2 + (shortest - kLongestSeen / 2) % 2; n < kLongest; n += 2)
    growth[n] = 2 * std::log(kGrowth) + exponent * std::log(1 + 2.0 / n) + correction * std::pow(n, -1.5);
  return growth;
}

double mean_length(const std::map<int, double>& growth, double z) {
  double sum = 0, total = 0, log_weight = 0;
  for (const auto& [n, ln_ratio] : growth) {
    const double weight = n * std::exp(log_weight);  // the moves visit a polygon in proportion to its length
    sum += weight, total += weight * n;
    log_weight += ln_ratio + 2 * std::log(z);
  }
  return total / sum;
}
double fugacity(const std::map<int, double>& growth, double length) {
  double low = 0.05, high = 1 / kGrowth;
  for (int i = 0; i < 50; ++i) {
    const double z = (low + high) / 2;
    (mean_length(growth, z) < length ? low : high) = z;
  }
  return low;
}

}  // namespace

void make_z_values(int count, char** arguments) {
  const int rounds = count > 1 ? std::atoi(arguments[1]) : 10;
  start_program_core();
  type("clk init\nclk jitter 0\nclk equilateral on");
  for (const Knot& knot : all_knots()) {
    const auto wanted = [&](char* name) { return knot.name == name; };
    if (count > 2 && std::none_of(arguments + 2, arguments + count, wanted)) continue;
    seed_random(1);
    const std::map<int, double> growth = growth_by_length(knot, rounds);
    std::printf("{\"%s\", {", knot.name.c_str());
    for (const int length : kLengths) {
      const bool all = length == 100 || length == 150;
      const bool known =
          length == 300 ? knot.name == "3_1" || knot.name == "4_1" || knot.name == "5_1" : all || knot.name[0] != '9';
      const auto kept = kKept.find({knot.name, length});
      const double z = kept != kKept.end() ? kept->second : known ? fugacity(growth, length) : kUnknown;
      std::printf("%.5g%s", z, length == 300 ? "}},\n" : ", ");
    }
    std::fflush(stdout);
    std::fprintf(stderr, "%s from %d edges\n", knot.name.c_str(), growth.begin()->first);
  }
}

}  // namespace vortikal

int main(int count, char** arguments) {
  vortikal::make_z_values(count, arguments);
}
