#include "lattice/engine/z_values.h"

#include <algorithm>
#include <array>
#include <iterator>

namespace vortikal {

namespace {

constexpr int kLengths[] = {56,  60,  65,  70,  75,  80,  85,  90,  95,  100, 105, 110, 115, 120, 124, 125,
                            130, 135, 140, 145, 150, 155, 160, 165, 170, 175, 180, 185, 190, 195, 200, 300};

/// By length; 0 where nothing is known. Composite knots: 6c_1 and 6c_2 are the granny and the square knot, 7c_1 is
/// 3_1 # 4_1, 8c_1 and 8c_2 are 3_1 # 5_1, 8c_3 and 8c_4 are 3_1 # 5_2, each with the trefoil as it is and mirrored,
/// and 8c_5 is 4_1 # 4_1.
struct KnotRow {
  std::string_view name;
  std::array<double, std::size(kLengths)> z;
};
constexpr KnotRow kRows[] = {
#include "lattice/engine/z_values.inc"
};

const KnotRow* find_row(std::string_view knot) {
  if (knot.ends_with('s')) knot.remove_suffix(1);
  const auto* row = std::ranges::find(kRows, knot, &KnotRow::name);
  return row == std::end(kRows) ? nullptr : row;
}

}  // namespace

std::optional<double> findz(int length, std::string_view knot) {
  const KnotRow* row = find_row(knot);
  const auto* place = std::ranges::find(kLengths, length);
  if (!row || place == std::end(kLengths)) return {};
  const double z = row->z[std::size_t(place - kLengths)];
  return z > 0 ? std::optional(z) : std::nullopt;
}

std::string get_known_lengths(std::string_view knot) {
  std::string lengths;
  for (const int length : kLengths)
    if (findz(length, knot)) lengths += std::to_string(length) + " ";
  return lengths;
}

}  // namespace vortikal
