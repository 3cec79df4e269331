/*
 * Computes repeatable smooth noise from pseudo-random directions at the points of a whole-numbered
 * grid. A value blends what the directions at the surrounding corners give, in one, two or three
 * dimensions. The sums stack such layers at growing fineness, after moving each point near the
 * origin so that cell numbers fit an int. The same noise also fills a cube of texels, computed
 * once and then shared by its callers.
 */
#include "render/effects/noise.h"

#include <cmath>
#include <numeric>
#include <random>

namespace vortikal {

namespace {
// Rises from 0 to 1 with slope 0 at both ends, so that neighbouring cells join without a crease.
// For example, 0.25 gives 0.0625 * 2.5 = 0.15625.
double smooth(double r) {
  return r * r * (3 - 2 * r);
}

/// The same place a whole number of periods away, whatever the period, where no coordinate is too large for an int.
double near_origin(double x) {
  // Every permitted period is a power of two up to 256 and so divides this one. 1000.25 becomes
  // 232.25, and -3.5 becomes 252.5.
  constexpr double kLongestPeriod = 256;
  return x - kLongestPeriod * std::floor(x / kLongestPeriod);
}
Vector3 near_origin(const Vector3& p) {
  return {near_origin(p.x), near_origin(p.y), near_origin(p.z)};
}

// With alpha and beta both 2 and n = 3 this is noise(p) + noise(2p) / 2 + noise(4p) / 4. Only the
// argument of the noise is moved near the origin, while `point` itself keeps growing. An n of 0
// gives 0.
template <class Point, class Noise>
double noise_sum(Point point, double alpha, double beta, int n, Noise noise) {
  double sum = 0, scale = 1;
  for (int i = 0; i < n; ++i, scale *= alpha, point *= beta) sum += noise(near_origin(point)) / scale;
  return sum;
}

}  // namespace

// The mask replaces a remainder: with period 8 it is 7, and cell -1 becomes 7. This works only for
// powers of two.
GradientNoise::GradientNoise(int period) : mask_(period - 1), permutation_(period), gradients_(period) {
  std::minstd_rand random(30757);
  // Scaled by hand, since the standard fixes the numbers of the engine but not those of its
  // distributions.
  const auto uniform = [&] { return 2.0 * double(random() - random.min()) / double(random.max() - random.min()) - 1; };
  // Points outside the unit ball are drawn again, or directions towards the corners of the cube
  // would be more frequent. Very short ones go too, as they are poor to normalise.
  for (Vector3& gradient : gradients_) do {
      gradient = {uniform(), uniform(), uniform()};
    } while (vec_length2(gradient) > 1 || vec_length2(gradient) < 0.01);
  for (Vector3& gradient : gradients_) gradient = vec_unit(gradient);
  std::iota(permutation_.begin(), permutation_.end(), 0);
  for (int i = period - 1; i > 0; --i) std::swap(permutation_[i], permutation_[random() % unsigned(period)]);
}

// Each coordinate in turn is added to the hash and sent through the permutation, so the order of
// x, y and z matters. The mask keeps every index inside the tables. The reference is valid as long
// as the noise object.
const Vector3& GradientNoise::gradient(int x, int y, int z) const {
  int hash = 0;
  for (int i : {x, y, z}) hash = permutation_[(hash + i) & mask_];
  return gradients_[hash];
}

// Blends eight corners: four edges along x, then two pairs along y, then one along z. On a grid
// point only that corner has weight, and its offset is zero, hence the 0 there.
double GradientNoise::at(const Vector3& point) const {
  const Vector3 corner{std::floor(point.x), std::floor(point.y), std::floor(point.z)}, r = point - corner;
  const int cell[] = {int(corner.x), int(corner.y), int(corner.z)};
  // What the gradient at a corner of the cell gives here.
  const auto part = [&](int x, int y, int z) {
    return vec_dot(gradient(cell[0] + x, cell[1] + y, cell[2] + z), r - Vector3{double(x), double(y), double(z)});
  };
  const double x = smooth(r.x), y = smooth(r.y), z = smooth(r.z);
  const auto edge = [&](int j, int k) { return std::lerp(part(0, j, k), part(1, j, k), x); };
  return std::lerp(std::lerp(edge(0, 0), edge(1, 0), y), std::lerp(edge(0, 1), edge(1, 1), y), z);
}

double gradient_noise_1d(const GradientNoise& noise, double x) {
  const double corner = std::floor(x), r = x - corner;
  // The coordinates of evenly spread directions are evenly spread between -1 and 1.
  const auto part = [&](int i) { return noise.gradient(int(corner) + i, 0, 0).x * (r - i); };
  return std::lerp(part(0), part(1), smooth(r));
}
double gradient_noise_2d(const GradientNoise& noise, const Vector3& point) {
  const double corner_x = std::floor(point.x), x = point.x - corner_x;
  const double corner_y = std::floor(point.y), y = point.y - corner_y;
  // The gradient has length 1 in space, so its part in the plane is shorter and is brought back to
  // length 1.
  const auto part = [&](int i, int j) {
    const Vector3& g = noise.gradient(int(corner_x) + i, int(corner_y) + j, 0);
    return (g.x * (x - i) + g.y * (y - j)) / std::hypot(g.x, g.y);
  };
  const auto edge = [&](int j) { return std::lerp(part(0, j), part(1, j), smooth(x)); };
  return std::lerp(edge(0), edge(1), smooth(y));
}

double noise_sum_1d(const GradientNoise& noise, double x, double alpha, double beta, int n) {
  return noise_sum(x, alpha, beta, n, [&](double at) { return gradient_noise_1d(noise, at); });
}
double noise_sum_2d(const GradientNoise& noise, const Vector3& point, double alpha, double beta, int n) {
  return noise_sum(point, alpha, beta, n, [&](const Vector3& at) { return gradient_noise_2d(noise, at); });
}
double noise_sum_3d(const GradientNoise& noise, const Vector3& point, double alpha, double beta, int n) {
  return noise_sum(point, alpha, beta, n, [&](const Vector3& at) { return noise.at(at); });
}

const std::vector<std::uint8_t>& noise_texels() {
  static const std::vector<std::uint8_t> texels = [] {
    std::vector<std::uint8_t> all(std::size_t(4) * kNoiseEdge * kNoiseEdge * kNoiseEdge);
    for (int octave = 0; octave < 4; ++octave) {
      const int period = 4 << octave;
      const GradientNoise noise(period);
      // The 64 steps along an edge cover exactly one period, which is why opposite faces fit
      // together.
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
