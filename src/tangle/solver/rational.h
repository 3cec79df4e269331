#pragma once

#include <optional>
#include <string>
#include <vector>

namespace vortikal {

// Rational tangles p/q as continued fractions a0 + 1/(a1 + 1/(a2 + ...)) and as programs of the tangle calculator.

/// The crossings of a tangle and of its fraction: in the sense of biology p/q is the mirror image of what it is in
/// mathematics.
enum class TangleSense { Math = 1, Biology = 2 };
extern TangleSense tangle_sense;
/// Whether N(p/q) is now the mirror image of the knot that the published tables have for it, and another one.
bool knot_is_mirrored(long p, long q);

/// What differs between the calculator and the solver.
struct FractionRules {
  int most_terms = 39;
  void (*report)(const char* text) = nullptr;  ///< null: an ordinary message, for too many terms just "error"
  bool zero_as_underscore = false;
};

/// An odd number of terms, all of one sign except for 1/0; empty after a message.
std::vector<long> fraction_expand(long p, long q, const FractionRules& rules = {});
/// "12*2*" for 7/3, "i" for 1/0; nothing after a message.
std::optional<std::string> rational_to_tcalc_string(long p, long q, const FractionRules& rules = {});
/// The crossing number of the rational tangle p/q: the sum of the partial quotients of |p|/|q|, but 0 for 1/1. The
/// fraction need not be reduced.
int rational_nxings(long p, long q);

}  // namespace vortikal
