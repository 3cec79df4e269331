#pragma once

#include <cmath>
#include <cstdint>

namespace vortikal {

inline constexpr double kPi = 3.14159265358979323846;
inline constexpr double kDegree = kPi / 180;

int round_to_int(double x);             ///< halves away from zero; limited to the range of int
double fmod_floor(double x, double y);  ///< x - floor(x / y) y for y > 0: from 0 to below y, whatever x is
int int_gcd(int a, int b);
int bit_index(unsigned mask);  ///< 0 to 30 for one bit set, else 31
/// Whether a part of something may be nothing but rounding, and so is to count as 0.
inline bool negligible(double part, double whole) {
  return std::fabs(part) <= 1e-9 * std::fabs(whole);
}
/// Whether a is less than b by more than rounding. What lies on a border lies outside, however it came there.
inline bool clearly_less(double a, double b) {
  return b - a > 1e-9 * std::fabs(b);
}
inline double clamp01(double x) {
  return x < 0 ? 0 : x > 1 ? 1 : x;
}

// One generator for the whole program, so that a seed repeats a run.

void seed_random(std::uint64_t seed);
double random_uniform();                  ///< strictly between 0 and 1
int random_int_range(int low, int high);  ///< low to high - 1
double random_real_range(double low, double high);
double random_gaussian(double mean = 0, double sigma = 1);

}  // namespace vortikal
