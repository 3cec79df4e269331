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

 private:
  int mask_;
  std::vector<int> permutation_;
  std::vector<Vector3> gradients_;
};

inline constexpr int kNoiseEdge = 64;
/// A cube of RGBA texels, whose channels hold noise of the periods 4, 8, 16 and 32 with half the strength each. It
/// repeats without a seam.
const std::vector<std::uint8_t>& noise_texels();

}  // namespace vortikal
