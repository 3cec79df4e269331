#pragma once

#include <cstdint>
#include <vector>

#include "core/vector.h"

namespace vortikal {

/// Smooth noise between -1 and 1, which is 0 at all points with whole coordinates and repeats after `period` units in
/// each direction. The same at every run.
class GradientNoise {
 public:
  /// A power of two, up to 256.
  explicit GradientNoise(int period);
  double at(const Vector3& point) const;
  /// The direction, of length 1, in which the noise grows at a point with whole coordinates.
  const Vector3& gradient(int x, int y, int z) const;

 private:
  int mask_;
  std::vector<int> permutation_;
  std::vector<Vector3> gradients_;
};

/// Noise of the same kind along a line, and in the xy plane.
double gradient_noise_1d(const GradientNoise& noise, double x);
double gradient_noise_2d(const GradientNoise& noise, const Vector3& point);

/// The sum of n layers of noise. Each is finer than the one before by the factor beta, and weaker by alpha.
double noise_sum_1d(const GradientNoise& noise, double x, double alpha, double beta, int n);
double noise_sum_2d(const GradientNoise& noise, const Vector3& point, double alpha, double beta, int n);
double noise_sum_3d(const GradientNoise& noise, const Vector3& point, double alpha, double beta, int n);

inline constexpr int kNoiseEdge = 64;
/// A cube of RGBA texels, whose channels hold noise of the periods 4, 8, 16 and 32 with half the strength each. It
/// repeats without a seam.
const std::vector<std::uint8_t>& noise_texels();

}  // namespace vortikal
