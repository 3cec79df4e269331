/*
 * Looks for the tangles that solve a pair of equations given as whole numbers. load_settings
 * clears what the last solve left and fills the global settings; solveunor3 checks the fractions
 * and runs the searches, which try factorings and hand each fitting one to SolveU. Ravelix_REDUX
 * then has the script of the wanted solution written, while one_crossing_change_apart only asks
 * whether any was recorded.
 */
#include "tangle/solver/solver.h"

#include <vector>

#include "tangle/solver/solutions.h"
#include "tangle/solver/solver_formulas.h"
#include "tangle/solver/solver_state.h"

namespace vortikal {

namespace {

using Ravelix::BinversemodA;

/// From 1 to |n|.
std::vector<Whole> divisors(Whole n) {
  // Each divisor up to the square root brings its partner, and adding the partners backwards keeps
  // the order: 12 gives 1, 2, 3 and then 4, 6, 12. A square root is listed once, and 0 has no
  // divisors here.
  const long size = whole_abs(n).value();
  std::vector<Whole> small, large;
  for (long d = 1; d * d <= size; ++d) {
    if (size % d) continue;
    small.push_back(d);
    if (d * d != size) large.push_back(size / d);
  }
  small.insert(small.end(), large.rbegin(), large.rend());
  return small;
}

void search_one_parameter(Whole A, Whole B, Whole Z, Whole V) {
  struct Family {
    Whole Z, V, s;
  };
  // Tries Z/V and its negated form with both signs s, splitting D = Z - s * A into T * P * m. A
  // must not be 0. For A = 3, B = 1, Z = 5 and s = 1, D is 2; T = 2, P = 1, m = 1 fits, as m - B *
  // P = 0, and the last argument is 0.
  for (const Family& family : {Family{Z, V, 1}, Family{-Z, -V, 1}, Family{Z, V, -1}, Family{-Z, -V, -1}}) {
    const Whole D = family.Z - family.s * A;
    if (D == 0) continue;
    for (const Whole T : divisors(D))
      for (const Whole P : divisors(D / T)) {
        const Whole m = D / (T * P);
        if (divisible(m - B * P, A)) SolveU(family.Z, family.V, A, family.s, B, T, P, (B * P - m) / A);
      }
  }
}

/// N(A/B) is the unlink.
void search_from_unlink(Whole Z, Whole V) {
  if (Z == 0) return;
  if (Z < 0) Z = -Z, V = -V;
  const Whole W = BinversemodA(V, Z);
  const auto family = [&](Whole value, Whole s) {
    const Whole c = value - s;
    // Only T * P * P = Z will do: for Z = 12 that is T = 12 with P = 1, or T = 3 with P = 2.
    for (const Whole T : divisors(Z))
      for (const Whole P : divisors(Z / T))
        if (T * P * P == Z && divisible(c, T * P)) SolveU(Z, value, 0, s, 1, T, P, c / (T * P));
  };
  family(V, 1);
  // If V is its own inverse, these two calls would only repeat the others.
  if (W != V) family(W, 1), family(V, -1);
  family(W, -1);
}

void Rat(Whole Z, Whole V, Whole A, Whole B) {
  const Whole X = BinversemodA(B, A), W = BinversemodA(V, Z);
  // Chosen so that X * B - A * Y = 1: A = 5 and B = 2 give X = 3 and Y = 1. B and X may change
  // places, which is tried unless they agree modulo A.
  const Whole Y = A == 0 ? 0 : (X * B - 1) / A;
  const auto both = [&](Whole Vs) {
    PrintRat(Z, V, Vs, A, B, B, X, Y);
    if (A != 0 && !divisible(B - X, A)) PrintRat(Z, V, Vs, A, B, X, B, Y);
  };
  both(V);
  if (Z != 0 && !divisible(V - W, Z)) both(W);
}

void solveunor3(Whole A, Whole B, Whole Z, Whole V) {
  // A result below -1 signals that there is no inverse, hence a common factor.
  if (BinversemodA(B, A) < -1)
    return Ravelix::error_exit2(fill_in("A (%d) and B (%d) must be relatively prime", {A, B}));
  if (BinversemodA(V, Z) < -1)
    return Ravelix::error_exit2(fill_in("V (%d) and Z (%d) must be relatively prime", {V, Z}));
  const SolverSettings& s = solver_settings;
  if (s.filter && BinversemodA(s.g2, s.f2) < -1)
    return Ravelix::error_exit2(fill_in("f2 (%d) and g2 (%d) must be relatively prime", {s.f2, s.g2}));
  Rat(Z, V, A, B);
  if (A != 0)
    search_one_parameter(A, B, Z, V);
  else
    search_from_unlink(Z, V);
}

bool load_settings(const std::vector<int>& arguments) {
  solver_error_text.clear();
  solver_script.clear();
  Ravelix::clearSolutions();
  solver_settings = {};
  if (arguments.size() < 11) {
    Ravelix::error_exit2("too few arguments");
    return false;
  }
  SolverSettings& s = solver_settings;
  Whole* const places[] = {&s.A, &s.B, &s.Z, &s.V, &s.f1, &s.g1, &s.f2, &s.g2, &s.N, &s.i, &s.j};
  for (std::size_t k = 0; k < 11; ++k) *places[k] = arguments[k];
  // The search relies on a denominator that isn't negative.
  if (s.g1 < 0) s.f1 = -s.f1, s.g1 = -s.g1;
  const int flags = arguments.size() > 11 ? arguments[11] : 0;
  s.zero_as_underscore = flags & Ravelix::kZeroAsUnderscore;
  s.crossing_change = flags & Ravelix::kCrossingChange;
  // Comes after the arguments are copied, because these flags replace the given fractions by 1/1
  // and 1/-1.
  if (flags & (Ravelix::kCrossingChange | Ravelix::kOneToMinusOne)) s.f1 = s.g1 = s.f2 = 1, s.g2 = -1, s.filter = true;
  s.filter = s.filter || (flags & Ravelix::kFilterSecond);
  s.verbose = flags & Ravelix::kVerbose;
  s.ignore = s.crossing_change || (flags & Ravelix::kIgnoreDuplicates);
  return true;
}

}  // namespace

namespace Ravelix {

bool Ravelix_REDUX(const std::vector<int>& arguments) {
  if (!load_settings(arguments)) return false;
  const SolverSettings& s = solver_settings;
  try {
    solveunor3(s.A, s.B, s.Z, s.V);
    if (!solver_error_text.empty()) return false;
    const int flags = arguments.size() > 11 ? arguments[11] : 0;
    recordCommand(fill_in("% A=%d B=%d Z=%d V=%d f1=%d g1=%d filter=%d f2=%d g2=%d N=%d i=%d j=%d flags=%d",
                          {s.A, s.B, s.Z, s.V, s.f1, s.g1, s.filter, s.f2, s.g2, s.N, s.i, s.j, flags}));
    recordCommand(fill_in("% ignore=%d filter_f2g2=%d, Ravelix-%c", {s.ignore, s.filter, s.mode_letter()}));
    output_solution(s.N);
  } catch (const std::overflow_error& error) {
    // Drops a script that was cut short, so that only the error remains.
    solver_script.clear();
    error_exit2(error.what());
  }
  return solver_error_text.empty();
}

// Uses the same shared state as a full solve, so an earlier script and its solutions are gone
// afterwards. A std::overflow_error passes on to the caller.
bool one_crossing_change_apart(int A, int B, int Z, int V) {
  if (!load_settings({A, B, Z, V, 1, 1, 1, -1, 0, 0, 0, kCrossingChange})) return false;
  solveunor3(A, B, Z, V);
  return solver_error_text.empty() && any_solutions();
}

}  // namespace Ravelix

}  // namespace vortikal
