#include "dynamics/relax/repulsion.h"

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <limits>

#include "core/link.h"
#include "core/parallel.h"
#include "dynamics/relax/forces.h"

#define INLINED __attribute__((always_inline)) inline

namespace vortikal {

namespace {

constexpr double kFloor = 0.01;
constexpr int kWidth = 8, kRows = 2, kBlock = kWidth * kRows;
/// Exponents 1 to this are products instead of powers.
constexpr int kMostWhole = 3;

/// One value for each of eight beads.
typedef double Lanes __attribute__((vector_size(8 * kWidth)));
typedef std::int64_t Bits __attribute__((vector_size(8 * kWidth)));

/// Sixteen beads whose forces are summed side by side.
struct Block {
  Lanes x[kRows], y[kRows], z[kRows];
  Lanes next[kRows], prev[kRows];
  Lanes force_x[kRows], force_y[kRows], force_z[kRows];
};

struct Law {
  double charge, exponent, most_distance2;
  int whole;  ///< the exponent when it is one of the small whole numbers, else 0
};

Law present_law(double most_distance2) {
  const double exponent = force_constants.repulsion_exponent;
  const bool whole = exponent == std::floor(exponent) && exponent >= 1 && exponent <= kMostWhole;
  return {force_constants.charge_k, exponent, most_distance2, whole ? int(exponent) : 0};
}

// Products and sums stay apart, so that every processor gives the same result to the last bit.
#pragma GCC push_options
#pragma GCC optimize("fp-contract=off")

/// out = q^-exponent for q of at least 0.01, to some 14 digits: 2^(-exponent log2 q) by two series.
INLINED void lanes_power(Lanes& out, const Lanes& q, double exponent) {
  constexpr std::int64_t kRootHalf = 0x3fe6a09e667f3bcd;  // the bits of sqrt(1/2)
  constexpr double kWholeMaker = 0x1.8p52;                // a number this large has no fraction
  const Bits whole_maker_bits = Bits{} + 0x4338000000000000;
  const Bits shift = ((Bits)q - kRootHalf) >> 52;
  const Lanes mantissa = (Lanes)((Bits)q - (shift << 52));
  const Lanes s = (mantissa - 1) / (mantissa + 1), s2 = s * s;
  Lanes series = Lanes{} + 1.0 / 21;
  for (int i = 19; i >= 1; i -= 2) series = series * s2 + 1.0 / i;
  constexpr double kLog2E = 1.4426950408889634074, kLn2 = 0.69314718055994530942;
  const Lanes log2 = (Lanes)(shift + whole_maker_bits) - kWholeMaker + 2 * kLog2E * s * series;
  Lanes power = -exponent * log2;
  power = power < -1020 ? Lanes{} - 1020 : power > 1020 ? Lanes{} + 1020 : power;
  const Lanes rounded = power + kWholeMaker, rest = (power - (rounded - kWholeMaker)) * kLn2;
  Lanes result = Lanes{} + 1;
  for (int i = 13; i >= 1; --i) result = result * rest * (1.0 / i) + 1;
  out = (Lanes)((Bits)result + (((Bits)rounded - whole_maker_bits) << 52));
}

template <int whole, bool only_near, bool skip_neighbours>
INLINED void push_range(Block& block, const Vector3* position, int from, int to, const Law& law) {
  Lanes force_x[kRows], force_y[kRows], force_z[kRows];
  for (int r = 0; r < kRows; ++r)
    force_x[r] = block.force_x[r], force_y[r] = block.force_y[r], force_z[r] = block.force_z[r];
  for (int j = from; j < to; ++j) {
    const Vector3 p = position[j];
#pragma GCC unroll 2
    for (int r = 0; r < kRows; ++r) {
      const Lanes dx = block.x[r] - p.x, dy = block.y[r] - p.y, dz = block.z[r] - p.z;
      const Lanes distance2 = dx * dx + dy * dy + dz * dz;
      const Lanes q = distance2 < kFloor ? Lanes{} + kFloor : distance2;
      Lanes charge = Lanes{} + law.charge;
      if constexpr (skip_neighbours) charge = block.next[r] == j || block.prev[r] == j ? Lanes{} : charge;
      if constexpr (only_near) charge = distance2 <= law.most_distance2 ? charge : Lanes{};
      Lanes factor;
      if constexpr (whole > 0) {
        Lanes power = q;
        for (int i = 1; i < whole; ++i) power *= q;
        factor = charge / power;
      } else {
        lanes_power(factor, q, law.exponent);
        factor *= charge;
      }
      force_x[r] += dx * factor, force_y[r] += dy * factor, force_z[r] += dz * factor;
    }
  }
  for (int r = 0; r < kRows; ++r)
    block.force_x[r] = force_x[r], block.force_y[r] = force_y[r], block.force_z[r] = force_z[r];
}

template <int whole>
INLINED void push_range(Block& block, const Vector3* position, int from, int to, const Law& law, bool neighbours) {
  if (std::isfinite(law.most_distance2)) return push_range<whole, true, true>(block, position, from, to, law);
  if (neighbours) return push_range<whole, false, true>(block, position, from, to, law);
  push_range<whole, false, false>(block, position, from, to, law);
}

/// Adds what the beads from `from` to `to` - 1 do to the block. Its own neighbours may be among them only when told so.
FOR_ALL_PROCESSORS
void push_block(Block& block, const Vector3* position, int from, int to, const Law& law, bool neighbours) {
  switch (law.whole) {
    case 1:
      return push_range<1>(block, position, from, to, law, neighbours);
    case 2:
      return push_range<2>(block, position, from, to, law, neighbours);
    case 3:
      return push_range<3>(block, position, from, to, law, neighbours);
    default:
      return push_range<0>(block, position, from, to, law, neighbours);
  }
}

#pragma GCC pop_options

/// The sums for one block, over all beads in their order.
void sum_block(int first, const Law& law) {
  const int n = link.bead_count, end = std::min(first + kBlock, n);
  Block block{};
  // Neighbours stand in the block or right beside it, but for those of the ends of a component.
  std::vector<int> elsewhere;
  for (int i = first; i < end; ++i) {
    const int row = (i - first) / kWidth, lane = (i - first) % kWidth;
    const Vector3 &x = link.position[i], &force = link.force[i];
    block.x[row][lane] = x.x, block.y[row][lane] = x.y, block.z[row][lane] = x.z;
    block.force_x[row][lane] = force.x, block.force_y[row][lane] = force.y, block.force_z[row][lane] = force.z;
    for (int neighbour : {link.next[i], link.prev[i]})
      if (neighbour < first - 1 || neighbour > end) elsewhere.push_back(neighbour);
    block.next[row][lane] = link.next[i], block.prev[row][lane] = link.prev[i];
  }
  std::sort(elsewhere.begin(), elsewhere.end());
  int done = 0;
  auto push = [&](int from, int to) {
    push_block(block, link.position.data(), done, from, law, false);
    push_block(block, link.position.data(), std::max(done, from), to, law, true);
    done = std::max(done, to);
  };
  auto other = elsewhere.begin();
  for (; other != elsewhere.end() && *other < first; ++other) push(*other, *other + 1);
  push(std::max(first - 1, 0), std::min(end + 1, n));
  for (; other != elsewhere.end(); ++other) push(*other, *other + 1);
  push(n, n);
  for (int i = first; i < end; ++i) {
    const int row = (i - first) / kWidth, lane = (i - first) % kWidth;
    link.force[i] = {block.force_x[row][lane], block.force_y[row][lane], block.force_z[row][lane]};
  }
}

void add_repulsion_within(double most_distance2) {
  const Law law = present_law(most_distance2);
  const int blocks = (link.bead_count + kBlock - 1) / kBlock;
  parallel_for(
      blocks, [&](int i) { sum_block(i * kBlock, law); }, link.bead_count > 500);
}

}  // namespace

double repulsion_factor(double distance2) {
  const Law law = present_law(0);
  const double q = std::max(distance2, kFloor);
  if (!law.whole) return law.charge * std::pow(q, -law.exponent);
  double power = q;
  for (int i = 1; i < law.whole; ++i) power *= q;
  return law.charge / power;
}
void apply_elecforce() {
  add_repulsion_within(std::numeric_limits<double>::infinity());
}
void apply_aelecforce() {
  add_repulsion_within(par.aelmag * par.aelmag);
}

}  // namespace vortikal
