#include "core/numbers.h"

#include <bit>
#include <climits>
#include <cmath>
#include <optional>
#include <random>

namespace vortikal {

int round_to_int(double x) {
  if (std::isnan(x)) return 0;
  return x >= INT_MAX ? INT_MAX : x <= INT_MIN ? INT_MIN : int(std::round(x));
}
double fmod_floor(double x, double y) {
  double rest = std::fmod(x, y);  // exact, however large x / y is
  if (rest < 0) rest += y;
  return rest > 0 && rest < y ? rest : 0;
}

int int_gcd(int a, int b) {
  while (b != 0) {
    const int rest = b == -1 ? 0 : a % b;
    a = b;
    b = rest;
  }
  return a;
}
int bit_index(unsigned mask) {
  return std::has_single_bit(mask) ? std::countr_zero(mask) : 31;
}

namespace {
/// A shorter one would come round within a long run; only its upper bits are used, since the lower ones repeat sooner.
std::linear_congruential_engine<std::uint64_t, 6364136223846793005, 1442695040888963407, 0> generator;
std::optional<double> spare_gaussian;
}  // namespace

void seed_random(std::uint64_t seed) {
  generator.seed(seed);
  spare_gaussian.reset();
}

double random_uniform() {
  return (double(generator() >> 12) + 0.5) * 0x1p-52;  // exact, so that neither end is reached
}
int random_int_range(int low, int high) {
  return int((long long)low + (long long)((double(high) - double(low)) * random_uniform()));
}
double random_real_range(double low, double high) {
  return low + (high - low) * random_uniform();
}

double random_gaussian(double mean, double sigma) {
  if (spare_gaussian) {
    const double spare = *spare_gaussian;
    spare_gaussian.reset();
    return mean + sigma * spare;
  }
  double x, y, r2;
  do {
    x = random_real_range(-1, 1);
    y = random_real_range(-1, 1);
    r2 = x * x + y * y;
  } while (r2 >= 1 || r2 == 0);
  const double factor = std::sqrt(-2 * std::log(r2) / r2);
  spare_gaussian = y * factor;
  return mean + sigma * x * factor;
}

}  // namespace vortikal
