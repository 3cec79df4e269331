#include "construct/circle_packing.h"

#include <cmath>
#include <utility>

#include "core/numbers.h"

namespace vortikal {

namespace {

constexpr int kMostRounds = 20000;
constexpr double kAngleTolerance = 1e-4;

/// The angle at the first of three circles that touch each other.
double angle_at(double r, double s, double t) {
  return 2 * std::asin(std::sqrt(s / (r + s) * (t / (r + t))));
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

/// Every inner circle must be surrounded exactly once. Each step gives a circle the radius that would do it if its
/// neighbours were all alike.
void CirclePacking::fit_radii() {
  std::vector<double> target(count_, 2 * kPi);
  for (int node : outline_) target[node] = kPi * (1 - 2.0 / double(outline_.size()));
  std::vector<std::vector<std::pair<int, int>>> around(count_);
  for (const auto& [a, b, c] : triangles_) {
    around[a].push_back({b, c});
    around[b].push_back({c, a});
    around[c].push_back({a, b});
  }
  for (int round = 0; round < kMostRounds; ++round) {
    double error = 0;
    for (int node = 0; node < count_; ++node) {
      double& r = circles_[node].radius;
      double angle = 0;
      for (const auto& [b, c] : around[node]) angle += angle_at(r, circles_[b].radius, circles_[c].radius);
      error = std::fmax(error, std::fabs(angle - target[node]));
      const double k = 2.0 * double(around[node].size()), now = std::sin(angle / k), then = std::sin(target[node] / k);
      r *= now / (1 - now) * (1 - then) / then;
    }
    if (error < kAngleTolerance) break;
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
