#include "tangle/solver/tangle_zoo.h"

#include <bit>

namespace vortikal {

namespace {

constexpr int kMostTangles = 102;

/// The ordered sum of n in this place, from 0. The bits of the place, from bit n - 2 down, tell where a new part
/// begins.
std::vector<int> cross_seq(int n, unsigned long place) {
  std::vector<int> parts{1};
  for (int bit = n - 2; bit >= 0; --bit)
    if (place >> bit & 1)
      parts.push_back(1);
    else
      ++parts.back();
  return parts;
}

/// Each sum with a first part above 1 gives four tangles.
Fraction tangle_at(long index) {
  constexpr Fraction kSimplest[] = {{0, 1}, {1, 0}, {1, 1}, {-1, 1}};
  if (index < 4) return kSimplest[index];
  const unsigned long sum = (unsigned long)index / 4;
  const auto [p, q] = fraction_of_sequence(cross_seq(int(std::bit_width(sum)) + 1, sum - std::bit_floor(sum)));
  const Fraction tangles[] = {{p, q}, {-p, q}, {q, p}, {-q, p}};
  return tangles[index % 4];
}

}  // namespace

std::vector<std::vector<int>> get_cross_seqs(int n) {
  std::vector<std::vector<int>> all;
  for (unsigned long place = 0; n > 0 && place < 1ul << (n - 1); ++place) all.push_back(cross_seq(n, place));
  return all;
}

Fraction fraction_of_sequence(const std::vector<int>& parts) {
  Fraction f{parts[0], 1};
  for (std::size_t i = 1; i < parts.size(); ++i) f = {parts[i] * f.first + f.second, f.first};
  return f;
}

std::vector<Fraction> tzoo_generate(int count, int offset) {
  std::vector<Fraction> result;
  if (count < 1 || count > kMostTangles || offset < 0) return result;
  for (int i = 0; i < count; ++i) result.push_back(tangle_at(long(offset) + i));
  return result;
}

}  // namespace vortikal
