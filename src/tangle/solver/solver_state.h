#pragma once

#include <initializer_list>
#include <source_location>
#include <string>
#include <string_view>
#include <vector>

#include "tangle/solver/whole.h"

namespace vortikal {

// The tangle solver finds tangles U with N(U + f1/g1) = N(A/B) and N(U + R) = N(Z/V). N(p/q) is the knot or link that
// closing the rational tangle p/q gives.

struct SolverSettings {
  Whole A, B, Z, V;
  Whole f1, g1, f2, g2;
  Whole N;                       ///< the solution to show, from 0
  Whole i, j;                    ///< the free parameters
  bool filter = false;           ///< only solutions with R = f2/g2 or -f2/g2
  bool ignore = false;           ///< duplicates have no number
  bool crossing_change = false;  ///< shows just the two equations
  bool verbose = false;
  bool zero_as_underscore = false;
  char mode_letter() const { return crossing_change ? 'X' : 'R'; }
};
extern SolverSettings solver_settings;
/// The last error of a solve; empty when there was none.
extern std::string solver_error_text;

struct Convergents {
  Whole a, b, x, y;  ///< y/x is the fraction, a/b the convergent before it
};
/// For an odd number of terms; a x - b y = 1.
Convergents abxy(const std::vector<Whole>& terms);

/// Replaces every "%d" by the next number and "%c" by the next letter, which comes as a number too.
std::string fill_in(std::string_view pattern, std::initializer_list<Whole> numbers);

namespace Ravelix {

/// From 1 to |m|; below -1 when b and m have a common divisor.
Whole BinversemodA(Whole b, Whole m);
/// 1 when N(a/b + c/d) is N(p/q), -8 when not, 0 after an error.
int CheckAddition(Whole a, Whole b, Whole c, Whole d, Whole p, Whole q);
/// The same for the sum of f/g and p1/q1 + p2/q2 twisted by h and by the terms of another tangle.
int CheckNonRationalSum(Whole p1, Whole q1, Whole p2, Whole q2, Whole h, const std::vector<Whole>& terms, Whole f,
                        Whole g, Whole Zt, Whole Vt);

void error_exit2(const std::string& message, std::source_location place = std::source_location::current());
void tsolver_mistake(const std::string& label, std::source_location place = std::source_location::current());

std::vector<Whole> expand(Whole p, Whole q);
/// Programs of the tangle calculator; empty after an error.
std::string rational_to_tcalc_string(Whole p, Whole q);
std::string sum_of_rationals_to_tcalc_string(Whole p1, Whole q1, Whole p2, Whole q2);

}  // namespace Ravelix

}  // namespace vortikal
