/*
 * Lists rational tangles by their number of crossings, each built from an ordered sum of that
 * number. A recursive walk visits the sums, and a callback turns each into a fraction and stores
 * four variants of it until enough are collected.
 */
#include "tangle/tangle_zoo.h"

#include <algorithm>

namespace vortikal {

namespace {

constexpr int kMostTangles = 102;

/// Calls `take` with the sums of n in their order, until it gives false. Only those with a first part from `least` on.
template <class Take>
bool each_sequence(std::vector<int>& parts, int n, int least, Take& take) {
  if (n == 0) return take(parts);
  for (int first = n; first >= least; --first) {
    parts.push_back(first);
    const bool goes_on = each_sequence(parts, n - first, 1, take);
    parts.pop_back();
    if (!goes_on) return false;
  }
  return true;
}

long tangles_with_crossings(int n) {
  // For n = 3 the sums 3 and 2 + 1 give four tangles each, 8 in all.
  return n < 2 ? 2 : 4L << (n - 2);
}

}  // namespace

std::vector<std::vector<int>> get_cross_seqs(int n) {
  std::vector<std::vector<int>> all;
  std::vector<int> parts;
  auto take = [&](const std::vector<int>& sequence) { return all.push_back(sequence), true; };
  each_sequence(parts, n, 1, take);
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
  long skip = offset;
  const auto full = [&] { return std::ssize(result) == count; };
  const auto store = [&](Fraction f) {
    if (skip > 0)
      --skip;
    else if (!full())
      result.push_back(f);
  };
  for (int n = 0; !full(); ++n) {
    // Offset 9 passes over groups of 2, 2 and 4, then drops 3/1, so the result starts with -3/1.
    if (skip >= tangles_with_crossings(n)) {
      skip -= tangles_with_crossings(n);
      continue;
    }
    if (n < 2) {
      store(n == 0 ? Fraction{0, 1} : Fraction{1, 1});
      store(n == 0 ? Fraction{1, 0} : Fraction{-1, 1});
      continue;
    }
    std::vector<int> parts;
    auto take = [&](const std::vector<int>& sequence) {
      if (skip >= 4) return skip -= 4, true;
      const auto [p, q] = fraction_of_sequence(sequence);
      for (const Fraction& f : {Fraction{p, q}, Fraction{-p, q}, Fraction{q, p}, Fraction{-q, p}}) store(f);
      return !full();
    };
    // Sums that begin with 1 would repeat a fraction: 1 + 1 gives 2/1, just as 2 does.
    each_sequence(parts, n, 2, take);
  }
  return result;
}

}  // namespace vortikal
