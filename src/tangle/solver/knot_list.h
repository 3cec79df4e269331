#pragma once

#include <optional>
#include <string>
#include <vector>

namespace vortikal {

/// A place in the list of knots that reaction paths are made of. Both numbers are 0 in an empty one; the denominator
/// is -3 for a knot that isn't two-bridge, whose numerator is its determinant.
struct KnotSlot {
  int p = 0, q = 0;
  int crossings = 0;
  int number = 0;  ///< in the published table; 0 for none
  bool mirrored = false;

  bool valid() const { return p != 0 && q != 0 && q != -3; }
};
inline constexpr int kKnotSlots = 1504;
/// The two-bridge knots up to 13 crossings, each followed by its mirror image or so, in `kKnotSlots` slots.
const std::vector<KnotSlot>& RationalKnotList();
/// The slot of N(p/q), whose own fraction may be another one; -1 for none.
int check_for_rational(int p, int q);

/// "3/2  3.1*", bracketed "3/2 (3.1*)", or "S(61,47)" for a knot without a name. Nothing unless a slot has just this
/// fraction.
std::optional<std::string> knot_name(int p, int q, bool bracketed = false);
/// The command line that makes the knot, from its file when there is one and files are wanted.
std::string knot_load_command(int p, int q, bool files);

}  // namespace vortikal
