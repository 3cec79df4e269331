#pragma once

#include <utility>
#include <vector>

namespace vortikal {

using Fraction = std::pair<int, int>;  ///< p/q

/// The endless row of rational tangles by their crossings: 0/1, 1/0, 1/1, -1/1, 2/1 ... Gives `count` of them from
/// `offset` on; nothing unless count is 1 to 102 and offset not negative.
std::vector<Fraction> tzoo_generate(int count, int offset);
inline constexpr char kTangleZooError[] = "invalid arguments";

/// The ordered sums n = a1 + a2 + ..., those with a larger first part first.
std::vector<std::vector<int>> get_cross_seqs(int n);
/// The continued fraction of such a sum, whose last part is the whole one.
Fraction fraction_of_sequence(const std::vector<int>& parts);

}  // namespace vortikal
