/*
 * Checks gradient noise by its properties: it repeats after the period given to the constructor,
 * vanishes at whole-number points, stays below 1 and changes little over a small step. The sums
 * over several scales are checked against terms worked out by hand, and the texel table by its
 * range and mean.
 */
#include "render/effects/noise.h"

#include <algorithm>
#include <cmath>

#include <gtest/gtest.h>

namespace vortikal {
namespace {

TEST(Noise, IsSmoothAndRepeats) {
  const GradientNoise noise(4);
  double largest = 0, step = 0;
  for (double t = -3; t < 3; t += 0.01) {
    const Vector3 p{t, 2 * t + 0.3, 0.7 - t};
    // Each shift is a whole multiple of the period 4, with either sign.
    EXPECT_NEAR(noise.at(p), noise.at(p + Vector3{4, -8, 4}), 1e-9);
    largest = std::max(largest, std::fabs(noise.at(p)));
    step = std::max(step, std::fabs(noise.at(p) - noise.at(p + Vector3{0.001, 0, 0})));
  }
  EXPECT_GT(largest, 0.3);
  EXPECT_LT(largest, 1);
  EXPECT_LT(step, 0.01);
  EXPECT_EQ(noise.at({1, 2, -3}), 0);
  EXPECT_EQ(noise.at({0.3, 0.1, 0.2}), GradientNoise(4).at({0.3, 0.1, 0.2}));
}

TEST(Noise, LinesPlanesAndSumsHaveTheirOwn) {
  const GradientNoise noise(8);
  // The lambda gives the one-dimensional form the signature of the others; having no captures, it
  // converts to a plain function pointer.
  double (*const forms[])(const GradientNoise&, const Vector3&) = {
      [](const GradientNoise& n, const Vector3& p) { return gradient_noise_1d(n, p.x); }, gradient_noise_2d};
  for (const auto form : forms) {
    double largest = 0, step = 0;
    for (double t = -9; t < 9; t += 0.01) {
      const Vector3 p{t, 0.3 - 2 * t, 0};
      EXPECT_NEAR(form(noise, p), form(noise, p + Vector3{8, -16, 0}), 1e-9);
      largest = std::max(largest, std::fabs(form(noise, p)));
      step = std::max(step, std::fabs(form(noise, p) - form(noise, p + Vector3{0.001, 0.001, 0})));
    }
    EXPECT_GT(largest, 0.2);
    EXPECT_LT(largest, 1);
    EXPECT_LT(step, 0.01);
    EXPECT_EQ(form(noise, {5, -2, 0}), 0);
  }

  const Vector3 p{0.3, 1.6, 2.2};
  EXPECT_EQ(noise_sum_1d(noise, p.x, 2, 3, 0), 0);
  // Each further term multiplies the position by 3 and divides the strength by 2.
  EXPECT_EQ(noise_sum_1d(noise, p.x, 2, 3, 2), gradient_noise_1d(noise, p.x) + gradient_noise_1d(noise, 3 * p.x) / 2);
  EXPECT_EQ(noise_sum_2d(noise, p, 2, 3, 2), gradient_noise_2d(noise, p) + gradient_noise_2d(noise, 3 * p) / 2);
  EXPECT_EQ(noise_sum_3d(noise, p, 2, 3, 2), noise.at(p) + noise.at(3 * p) / 2);
  // A double has 53 bits of precision, so from term 80 on, 2^80 * p has no fraction and the noise
  // there is 0.
  EXPECT_EQ(noise_sum_3d(noise, p, 2, 2, 90), noise_sum_3d(noise, p, 2, 2, 80));  // far out all points are whole
}

TEST(Noise, TexelsHaveHalfTheStrengthInEachChannel) {
  const auto& texels = noise_texels();
  ASSERT_EQ(texels.size(), std::size_t(4 * 64 * 64 * 64));
  for (int channel = 0; channel < 4; ++channel) {
    // The middles are 64, 32, 16 and 8. In the last channel no texel may exceed 16 and the mean
    // must lie within 0.8 of 7.5.
    const int middle = 64 >> channel;
    double sum = 0;
    for (std::size_t i = std::size_t(channel); i < texels.size(); i += 4) {
      sum += texels[i];
      ASSERT_LE(texels[i], 2 * middle);
    }
    EXPECT_NEAR(sum / (texels.size() / 4.0), middle - 0.5, 0.1 * middle);
  }
}

}  // namespace
}  // namespace vortikal
