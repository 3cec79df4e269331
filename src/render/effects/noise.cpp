#include "render/effects/noise.h"

#include <cmath>
#include <numeric>
#include <random>

namespace vortikal {

namespace {
double smooth(double r) {
  return r * r * (3 - 2 * r);
}
}  // namespace

GradientNoise::GradientNoise(int period) : mask_(period - 1), permutation_(period), gradients_(period) {
  std::minstd_rand random(30757);
  const auto uniform = [&] { return 2.0 * double(random() - random.min()) / double(random.max() - random.min()) - 1; };
  for (Vector3& gradient : gradients_) do {
      gradient = {uniform(), uniform(), uniform()};
    } while (vec_length2(gradient) > 1 || vec_length2(gradient) < 0.01);
  for (Vector3& gradient : gradients_) gradient = vec_unit(gradient);
  std::iota(permutation_.begin(), permutation_.end(), 0);
  for (int i = period - 1; i > 0; --i) std::swap(permutation_[i], permutation_[random() % unsigned(period)]);
}

double GradientNoise::at(const Vector3& point) const {
  const Vector3 corner{std::floor(point.x), std::floor(point.y), std::floor(point.z)}, r = point - corner;
  const int cell[] = {int(corner.x), int(corner.y), int(corner.z)};
  // What the gradient at a corner of the cell gives here.
  const auto part = [&](int x, int y, int z) {
    int hash = 0;
    for (int i : {cell[0] + x, cell[1] + y, cell[2] + z}) hash = permutation_[(hash + i) & mask_];
    return vec_dot(gradients_[hash], r - Vector3{double(x), double(y), double(z)});
  };
  const double x = smooth(r.x), y = smooth(r.y), z = smooth(r.z);
  const auto edge = [&](int j, int k) { return std::lerp(part(0, j, k), part(1, j, k), x); };
  return std::lerp(std::lerp(edge(0, 0), edge(1, 0), y), std::lerp(edge(0, 1), edge(1, 1), y), z);
}

const std::vector<std::uint8_t>& noise_texels() {
  static const std::vector<std::uint8_t> texels = [] {
    std::vector<std::uint8_t> all(std::size_t(4) * kNoiseEdge * kNoiseEdge * kNoiseEdge);
    for (int octave = 0; octave < 4; ++octave) {
      const int period = 4 << octave;
      const GradientNoise noise(period);
      const double step = double(period) / kNoiseEdge, strength = 64.0 / (1 << octave);
      std::size_t at = std::size_t(octave);
      for (int i = 0; i < kNoiseEdge; ++i)
        for (int j = 0; j < kNoiseEdge; ++j)
          for (int k = 0; k < kNoiseEdge; ++k, at += 4)
            all[at] = std::uint8_t((noise.at(step * Vector3{double(i), double(j), double(k)}) + 1) * strength);
    }
    return all;
  }();
  return texels;
}

}  // namespace vortikal
