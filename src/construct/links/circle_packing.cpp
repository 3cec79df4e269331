#include "construct/links/circle_packing.h"

#include <algorithm>
#include <cmath>
#include <numeric>
#include <utility>

#include "core/numbers.h"

namespace vortikal {

namespace {

constexpr int kMostRounds = 200;
constexpr double kAngleTolerance = 1e-9;

/// The angle at the first of three circles that touch each other.
double angle_at(double r, double s, double t) {
  return 2 * std::asin(std::sqrt(s / (r + s) * (t / (r + t))));
}

struct Spring {
  int a, b;
  double stiffness;
};

/// How far the nodes of a net of springs give way to loads whose sum is 0; roughly, by conjugate gradients.
std::vector<double> give_way(const std::vector<Spring>& springs, std::vector<double> load) {
  constexpr double kShareLeft = 1e-4;
  const std::size_t n = load.size();
  const double rounding = std::accumulate(load.begin(), load.end(), 0.0) / double(n);
  for (double& one : load) one -= rounding;
  std::vector<double> stiffness(n), shift(n), direction(n), answer(n);
  for (const Spring& s : springs) stiffness[s.a] += s.stiffness, stiffness[s.b] += s.stiffness;
  double first = 0, before = 1;
  for (std::size_t round = 0; round < n; ++round) {
    double left = 0;
    for (std::size_t i = 0; i < n; ++i) left += load[i] * load[i] / stiffness[i];
    if (round == 0) first = left;
    if (left <= kShareLeft * first) break;
    for (std::size_t i = 0; i < n; ++i) direction[i] = load[i] / stiffness[i] + left / before * direction[i];
    before = left;
    answer.assign(n, 0);
    for (const Spring& s : springs) {
      const double pull = s.stiffness * (direction[s.a] - direction[s.b]);
      answer[s.a] += pull, answer[s.b] -= pull;
    }
    const double step = left / std::inner_product(direction.begin(), direction.end(), answer.begin(), 0.0);
    for (std::size_t i = 0; i < n; ++i) shift[i] += step * direction[i], load[i] -= step * answer[i];
  }
  return shift;
}

}  // namespace

void CirclePacking::add_face(const std::vector<int>& border, bool outer) {
  const int n = int(border.size()), ring = count_;
  count_ += n;
  for (int i = 0; i < n; ++i) {
    const int j = (i + 1) % n;
    triangles_.push_back({border[i], border[j], ring + i});
    triangles_.push_back({border[j], ring + j, ring + i});
    if (outer)
      outline_.push_back(ring + i);
    else
      triangles_.push_back({ring + i, ring + j, count_});
  }
  if (!outer) ++count_;
}

std::vector<Circle> CirclePacking::solve() {
  circles_.assign(count_, {});
  fit_radii();
  place();
  circles_.resize(wanted_);
  return circles_;
}

/// Every inner circle must be surrounded exactly once. Newton's method finds the logarithms of the radii: the angles
/// answer to them as forces do to the nodes of a net of springs.
void CirclePacking::fit_radii() {
  for (int round = 0; round < kMostRounds; ++round) {
    std::vector<double> excess(count_, -2 * kPi);
    for (int node : outline_) excess[node] = -kPi * (1 - 2.0 / double(outline_.size()));
    std::vector<Spring> springs;
    for (auto [a, b, c] : triangles_)
      for (int turn = 0; turn < 3; ++turn, c = std::exchange(a, std::exchange(b, c))) {
        const double r = circles_[a].radius, s = circles_[b].radius, t = circles_[c].radius;
        excess[a] += angle_at(r, s, t);
        springs.push_back({a, b, std::sqrt(r / (r + s) * (s / (r + s)) * (t / (r + s + t)))});
      }
    if (std::ranges::all_of(excess, [](double angle) { return std::fabs(angle) < kAngleTolerance; })) return;
    const std::vector<double> growth = give_way(springs, std::move(excess));
    double steepest = 1;  // the method holds only while neighbours grow much alike
    for (const Spring& s : springs) steepest = std::max(steepest, std::fabs(growth[s.a] - growth[s.b]));
    for (int node = 0; node < count_; ++node) circles_[node].radius *= std::exp(growth[node] / steepest);
  }
}

/// Triangle by triangle, each beside one that is already there.
void CirclePacking::place() {
  std::vector<std::vector<int>> triangles_of(count_);
  for (int i = 0; i < std::ssize(triangles_); ++i)
    for (int node : {triangles_[i].a, triangles_[i].b, triangles_[i].c}) triangles_of[node].push_back(i);
  std::vector<bool> placed(count_);
  const int first = triangles_[0].a, second = triangles_[0].b;
  circles_[first].centre = kOrigin;
  circles_[second].centre = {circles_[first].radius + circles_[second].radius, 0, 0};
  placed[first] = placed[second] = true;
  std::vector<int> waiting{first, second};
  for (std::size_t at = 0; at < waiting.size(); ++at)
    // Several rounds: a triangle at this node may wait for another one beside it.
    for (bool more = true; more;) {
      more = false;
      for (int i : triangles_of[waiting[at]]) {
        auto [a, b, c] = triangles_[i];
        for (int turn = 0; turn < 3 && placed[c]; ++turn) c = std::exchange(a, std::exchange(b, c));
        if (placed[c] || !placed[a] || !placed[b]) continue;
        const double r = circles_[a].radius, s = circles_[b].radius, t = circles_[c].radius;
        const Vector3 along = vec_unit(circles_[b].centre - circles_[a].centre);
        circles_[c].centre = circles_[a].centre + (r + t) * vec2_rotate(along, angle_at(r, s, t));
        placed[c] = more = true;
        waiting.push_back(c);
      }
    }
}

}  // namespace vortikal
