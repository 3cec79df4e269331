/*
 * Turns candidates from the solver's search into solution records with titles, equations and
 * calculator programs. SolveU and PrintRat expand f1/g1, let a filter choose the free parameters
 * if one is set, and then compute U and the second tangle from them. The parameters travel through
 * the global settings: a filter writes s_.i or s_.j and the code that builds the record reads
 * them, so the filter has to run first. An equation is checked numerically before its program is
 * stored; a failed check sets the error text and ends work on that record.
 */
#include "tangle/solver/solver_formulas.h"

#include <optional>
#include <string>
#include <utility>
#include <vector>

#include "tangle/solver/solutions.h"
#include "tangle/solver/solver_state.h"

namespace vortikal {

namespace {

SolverSettings& s_ = solver_settings;

using Ravelix::CheckAddition;
using Ravelix::tsolver_mistake;

/// The expansion of f1/g1 and the convergent e1/i1 before it: g1 e1 - f1 i1 = 1.
struct FirstTangle {
  std::vector<Whole> terms;
  Whole e1, i1;
};
std::optional<FirstTangle> first_tangle() {
  FirstTangle first{Ravelix::expand(s_.f1, s_.g1), 0, 0};
  // abxy reads the first term without a test, so an empty expansion has to stop here.
  if (first.terms.empty()) return {};
  const Convergents c = abxy(first.terms);
  first.e1 = c.a, first.i1 = c.b;
  // The rational families rely on this determinant: with it the numerator of U + f1/g1 comes out
  // as A up to sign. For 10/7 with the terms 1, 2, 3 the convergent is 3/2, and 7 * 3 - 10 * 2 =
  // 1.
  if (s_.g1 * first.e1 - s_.f1 * first.i1 == 1) return first;
  Ravelix::error_exit2("g1 * e1 - f1 * i1 != 1");
  return {};
}

/// Annotations of whole families are left out where only a crossing change is shown.
void annotate_family(void (*add)(SolutionRecord&, const std::string&), SolutionRecord& solution,
                     const std::string& text) {
  if (!s_.crossing_change) add(solution, text);
}

/// Chooses the free parameter so that the second tangle becomes f2/g2 or -f2/g2; false when it can't.
bool filter_one_parameter(Whole T, Whole s, Whole e1, Whole i1) {
  const Whole f1 = s_.f1, g1 = s_.g1, f2 = s_.f2, g2 = s_.g2;
  // For the second tangle rn/rd of SolveU, rn g1 - rd f1 is T and rd e1 - rn i1 is s - i T. So x
  // has to be T and y has to equal s up to a multiple of T, or both with the opposite sign for -f2
  // and -g2.
  const Whole x = f2 * g1 - g2 * f1, y = g2 * e1 - f2 * i1;
  if (!(x == T && divisible(y - s, T)) && !(x == -T && divisible(y + s, T))) return false;
  const auto mistake = [](const char* label) {
    tsolver_mistake(label);
    return false;
  };
  // With f1 = 0 the numerator e1 T doesn't depend on i, so i comes from the denominator. For f1/g1
  // = 0/1, e1 = 1, i1 = 0, T = 3, s = 1, f2 = 3 and g2 = -5, plus is 6 and i is 2; the denominator
  // is then 1 - 2 * 3 = -5.
  if (f1 == 0) {
    const Whole plus = g1 * s + i1 * T - g2, minus = g1 * s + i1 * T + g2;
    if (f2 == e1 * T && divisible(plus, g1 * T))
      s_.i = plus / (g1 * T);
    else if (f2 + e1 * T == 0 && divisible(minus, g1 * T))
      s_.i = minus / (g1 * T);
    else
      return mistake("f2g2 filter (A)");
    return true;
  }
  // Otherwise i comes from the numerator e - i f, and the denominator g() then has to agree.
  const Whole e = e1 * T + f1 * s, f = f1 * T;
  // Reads s_.i at the time of the call, so i has to be assigned before each test.
  const auto g = [&] { return i1 * T + (s - s_.i * T) * g1; };
  if (divisible(e - f2, f)) {
    s_.i = (e - f2) / f;
    if (g() == g2) return true;
    // The numerator fits but the denominator doesn't, so the pair with both signs turned is tried.
    if (!divisible(e + f2, f)) return mistake("f2g2 filter (B)");
    s_.i = (e + f2) / f;
    return g() == -g2 || mistake("f2g2 filter (B2)");
  }
  if (!divisible(e + f2, f)) return mistake("f2g2 filter (D)");
  s_.i = (e + f2) / f;
  return g() == -g2 || mistake("f2g2 filter (C)");
}

/// U = (p1/q1 + p2/q2) twisted by h and by the terms of f1/g1.
void CheckNonRationalSum(Whole p1, Whole q1, Whole p2, Whole q2, Whole Q, const FirstTangle& first, Whole A, Whole B,
                         Whole Z, Whole V, Whole s, Whole T) {
  const Whole f1 = s_.f1, g1 = s_.g1, i = s_.i;
  SolutionRecord& solution = Ravelix::new_tangle_solution(A, B, Z, V, 1, 'h', '?');
  if (!s_.crossing_change) Ravelix::add_title(solution, fill_in("t = %d, (p,q) = (%d, %d)", {T, q2, Q}));
  Ravelix::check_duplicate_solution(solution, p1, q1, p2, q2, T, s, i);
  if (s_.verbose) Ravelix::add_title(solution, "SolveU, non-rational");

  std::string twists;
  // The terms follow h from last to first with their signs turned: 1, 2, 3 become -3, -2, -1.
  for (auto term = first.terms.rbegin(); term != first.terms.rend(); ++term) twists += fill_in(", %d", {-*term});
  const std::string sum = fill_in("N((%d/%d + %d/%d)*(", {p1, q1, p2, q2});
  const std::string family = sum + "h" + twists, member = sum + fill_in("%d", {i}) + twists;

  /// Text and equation box of one of the two equations, in which f/g is added to get N(x/y).
  const auto equation_box = [&](Whole f, Whole g, Whole x, Whole y) -> std::optional<EquationBox> {
    const auto holds = [&](Whole b, Whole h, const std::vector<Whole>& terms, Whole c, Whole d) {
      if (Ravelix::CheckNonRationalSum(p1, q1, b, q2, h, terms, c, d, x, y) == 1) return true;
      tsolver_mistake("CheckNonRationalSum");
      return false;
    };
    const auto program = Ravelix::rational_to_tcalc_string;
    if (!holds(p2, i, first.terms, f, g)) return {};
    std::string tangle;
    // The shorter program stands for another equation, with g/-f in place of f/g, so that one is
    // checked as well.
    if (first.terms.size() == 1 && first.terms[0] == 1 && i == 1) {
      // Two twists cancel; the rest is the sum on its side.
      if (!holds(q2 + i * p2, 0, {0}, g, -f)) return {};
      tangle = program(-q1, p1) + program(q2, -(q2 + i * p2)) + "&";
    } else {
      tangle = program(p1, q1) + program(p2, q2) + "#" + program(i, 1);
      for (auto term = first.terms.rbegin(); term != first.terms.rend(); ++term) tangle += program(-*term, 1);
      tangle += "o";
    }
    return EquationBox{tangle + program(f, g) + "s", program(x, y)};
  };

  const std::string first_end = fill_in(") + %d/%d) = N(%d/%d)", {f1, g1, A, B});
  annotate_family(Ravelix::add_top_annotation, solution, family + first_end);
  Ravelix::add_top_annotation(solution, member + first_end);
  const std::optional<EquationBox> top = equation_box(f1, g1, A, B);
  // Without a valid first equation the record keeps its text, but the second equation is not
  // added.
  if (!top) return;
  Ravelix::set_top_tc_commands(solution, top->left, top->right);

  // The second tangle at h = 0. Each step of h takes T f1 and T g1 off it, so rn g1 - rd f1 stays
  // T.
  const Whole rn0 = s * f1 + first.e1 * T, rd0 = s * g1 + first.i1 * T;
  const Whole rn = rn0 - i * T * f1, rd = rd0 - i * T * g1;
  annotate_family(Ravelix::add_bot_annotation, solution,
                  family + fill_in(") + (%d - %dh)/(%d - %dh)) = N(%d/%d)", {rn0, T * f1, rd0, T * g1, Z, V}));
  Ravelix::add_bot_annotation(solution, member + fill_in(") + %d/%d) = N(%d/%d)", {rn, rd, Z, V}));
  const std::optional<EquationBox> bottom = equation_box(rn, rd, Z, V);
  if (bottom) Ravelix::set_bot_tc_commands(solution, bottom->left, bottom->right);
}

/// A rational U(h) with U(0) made of num/den.
void add_rational_family(Whole num, Whole den, const FirstTangle& first, Whole Z, Whole V, Whole A, Whole s, Whole B,
                         Whole T, Whole P, Whole Q) {
  const Whole f1 = s_.f1, g1 = s_.g1, i = s_.i, e1 = first.e1, i1 = first.i1;
  // den can be M, which may be negative. Turning both signs keeps the fraction and makes the
  // denominator positive.
  if (den < 0) num = -num, den = -den;
  SolutionRecord& solution = Ravelix::new_tangle_solution(A, B, Z, V, 1, 'h', '?');
  Ravelix::check_duplicate_solution2(solution, num, den, T, s);
  if (!s_.crossing_change) Ravelix::add_title(solution, fill_in("t = %d, (p,q) = (%d, %d)", {T, P, Q}));
  if (s_.verbose) Ravelix::add_title(solution, "SolveU, rational");

  // In un g1 + ud f1 the parts with i cancel and num is left, so the first equation holds for the
  // whole family. With f1/g1 = 0/1, e1 = 1, i1 = 0 and num/den = 5/2, U is 5/(2 + 5i).
  const Whole a = e1 * num - f1 * den, b = f1 * num, c = g1 * den - i1 * num, d = g1 * num;
  annotate_family(Ravelix::add_top_annotation, solution,
                  fill_in("N((%d - %dh)/(%d + %dh) + %d/%d) = N(%d/%d)", {a, b, c, d, f1, g1, A, B}));
  const Whole un = a - i * b, ud = c + i * d;
  Ravelix::add_top_annotation(solution, fill_in("N(%d/%d + %d/%d) = N(%d/%d)", {un, ud, f1, g1, A, B}));
  if (CheckAddition(un, ud, f1, g1, A, B) != 1) return tsolver_mistake("check addition");
  Ravelix::set_top_tc_commands(solution, Ravelix::sum_of_rationals_to_tcalc_string(un, ud, f1, g1),
                               Ravelix::rational_to_tcalc_string(A, B));

  const Whole rn0 = e1 * T + f1 * s, rd0 = i1 * T + g1 * s;
  const Whole rn = rn0 - i * T * f1, rd = rd0 - i * T * g1;
  annotate_family(Ravelix::add_bot_annotation, solution,
                  fill_in("N((%d - %dh)/(%d + %dh) + (%d - %dh)/(%d - %dh)) = N(%d/%d)",
                          {a, b, c, d, rn0, f1 * T, rd0, g1 * T, Z, V}));
  if (CheckAddition(un, ud, rn, rd, Z, V) != 1) return tsolver_mistake("check addition");
  Ravelix::add_bot_annotation(solution, fill_in("N(%d/%d + %d/%d) = N(%d/%d)", {un, ud, rn, rd, Z, V}));
  Ravelix::set_bot_tc_commands(solution, Ravelix::sum_of_rationals_to_tcalc_string(un, ud, rn, rd),
                               Ravelix::rational_to_tcalc_string(Z, V));
}

/// Chooses both free parameters so that the second tangle becomes f2/g2 or -f2/g2; false when it can't.
bool filter_two_parameters(Whole c1, Whole c2, Whole x0, Whole y0, Whole w, Whole AZ) {
  // This works out to -A Z, so it is 0 just when A or Z is 0.
  const Whole f1 = s_.f1, g1 = s_.g1, divisor = c2 * g1 - c1 * f1;
  if (divisor == 0) {
    tsolver_mistake("filter does not yet work when A = 0 or Z = 0");
    return false;
  }
  for (const int sign : {1, -1}) {
    const Whole f2 = sign * s_.f2, g2 = sign * s_.g2;
    // In rn g1 - rd f1 the parameter j cancels, which leaves an equation for i alone.
    const Whole top = f2 * g1 - g2 * f1 - x0 * g1 + y0 * f1;
    if (!divisible(top, divisor)) continue;
    const Whole i = top / divisor, rest = w - AZ * i;
    const Whole from_f = x0 - f2 + i * c2, from_g = y0 - g2 + i * c1;
    // j comes from the numerators, or from the denominators where rest * f1 is 0. If the step is 0
    // there too, j is set to 0 and the distance isn't tested; PrintRat compares the outcome with
    // f2/g2 afterwards.
    const bool by_f = rest * f1 != 0;
    const Whole step = by_f ? rest * f1 : rest * g1, distance = by_f ? from_f : from_g;
    if (step != 0 && !divisible(distance, step)) continue;
    s_.i = i;
    s_.j = step == 0 ? 0 : distance / step;
    return true;
  }
  return false;
}

}  // namespace

void SolveU(Whole Z, Whole V, Whole A, Whole s, Whole B, Whole T, Whole P, Whole Q) {
  const Whole M = P * B - A * Q;
  const Whole W = s * B + T * Q * M;
  // N(Z/W) equals N(Z/V) when W and V differ by a multiple of Z or their product is 1 more than
  // such a multiple. For Z = 5 and V = 2, W = 7 and W = 3 pass, while W = 4 is dropped.
  if (Z == 0 ? whole_abs(W) != 1 : !divisible(W * V - 1, Z) && !divisible(W - V, Z)) return;
  const Whole J = Ravelix::BinversemodA(-Q, P);
  if (J < -1) return;
  // J is the inverse of -Q modulo P, so this division leaves no remainder. P = 3 and Q = 1 give J
  // = 2 and D = 1.
  const Whole D = (1 + Q * J) / P;
  const std::optional<FirstTangle> first = first_tangle();
  if (!first) return;
  if (s_.filter && !filter_one_parameter(T, s, first->e1, first->i1)) return;

  const Whole K = D * A - J * B;
  // With P = 1 the sum K + J M reduces to A, so U(0) is made of A/M.
  if (P == 1) return add_rational_family(K + J * M, M, *first, Z, V, A, s, B, T, P, Q);
  // Here M * M is 1, the parts with J cancel and the numerator reduces to M A.
  if (whole_abs(M) == 1) return add_rational_family(J + M * P * K, P, *first, Z, V, A, s, B, T, P, Q);

  // Whole twists move from the summand with the smaller denominator to the other.
  Whole large = J, large_by = P, small = M < 0 ? -K : K, small_by = whole_abs(M);
  if (small_by > large_by) std::swap(large, small), std::swap(large_by, small_by);
  const Whole twists = small / small_by;
  small = small - twists * small_by;
  large = large + twists * large_by;
  // Division rounds towards zero, so small can still be negative; one more twist brings it between
  // 0 and small_by - 1. The sum -5/3 + 2/4 becomes -2/3 - 2/4 and then 1/3 - 6/4, with the same
  // value throughout.
  if (small < 0) small = small + small_by, large = large - large_by;
  CheckNonRationalSum(small, small_by, large, large_by, Q, *first, A, B, Z, V, s, T);
  if (s_.crossing_change) return;
  // With equal denominators and numerators that differ by a multiple of them, the summands are
  // alike up to whole twists, so the other order isn't shown.
  if (P == whole_abs(M) && divisible(large - small, large_by)) return;
  CheckNonRationalSum(large, large_by, small, small_by, Q, *first, A, B, Z, V, s, T);
}

void PrintRat(Whole Z, Whole V, Whole Vs, Whole A, Whole B, Whole b1, Whole b2, Whole Y) {
  const std::optional<FirstTangle> first = first_tangle();
  if (!first) return;
  const Whole f1 = s_.f1, g1 = s_.g1, f2 = s_.f2, g2 = s_.g2, e1 = first->e1, i1 = first->i1;
  const Whole w = b2 * Z - A * Vs, AZ = A * Z, c1 = Z * (g1 * b1 - A * i1), c2 = Z * (f1 * b1 - A * e1);
  const Whole u = b1 * Vs - Y * Z, x0 = e1 * w + f1 * u, y0 = g1 * u + i1 * w;
  if (s_.filter && !filter_two_parameters(c1, c2, x0, y0, w, AZ)) return;
  // Without the filter these are the values already in the settings. rest equals rn g1 - rd f1,
  // whatever j is.
  const Whole i = s_.i, j = s_.j, rest = w - AZ * i;
  const Whole rn = x0 + i * c2 - j * rest * f1, rd = y0 + i * c1 - j * rest * g1;
  const Whole a = e1 * A - f1 * b1, b = f1 * A, c = g1 * b1 - i1 * A, d = g1 * A;
  const Whole un = a - j * b, ud = c + j * d;
  if (s_.filter) {
    if (!(rn == f2 && rd == g2) && !(rn == -f2 && rd == -g2)) return tsolver_mistake("PrintRat");
    // The search with one parameter finds these too, save where it has nothing to divide.
    const Whole det2 = f2 * g1 - g2 * f1, y = g2 * e1 - f2 * i1;
    // The numerators of U + f1/g1 and U + f2/g2. SolveU needs Z - s A to be other than 0, so a
    // solution isn't dropped for a sign with after = sign * before.
    const Whole before = un * g1 + ud * f1, after = un * g2 + ud * f2;
    for (const int sign : {1, -1})
      if (det2 != 0 && divisible(y - sign, det2) && after != sign * before) return;
  }

  SolutionRecord& solution = Ravelix::new_tangle_solution(A, B, Z, V, 2, 'i', 'k');
  if (s_.verbose) Ravelix::add_title(solution, fill_in("PrintRat, VX_f1 = %d, VX_g1 = %d", {f1, g1}));
  annotate_family(Ravelix::add_top_annotation, solution,
                  fill_in("N((%d - %dk)/(%d + %dk) + %d/%d) = N(%d/%d)", {a, b, c, d, f1, g1, A, b1}) +
                      (b1 != B ? fill_in(" = N(%d/%d) ", {A, B}) : ""));
  // Checked against b1, the denominator U is built from, which may differ from B.
  if (CheckAddition(un, ud, f1, g1, A, b1) != 1) return tsolver_mistake("check addition");
  Ravelix::add_top_annotation(solution, fill_in("N(%d/%d + %d/%d) = N(%d/%d)", {un, ud, f1, g1, A, b1}));
  Ravelix::set_top_tc_commands(solution, Ravelix::sum_of_rationals_to_tcalc_string(un, ud, f1, g1),
                               Ravelix::rational_to_tcalc_string(A, b1));

  annotate_family(Ravelix::add_bot_annotation, solution,
                  fill_in("N((%d - %dk)/(%d + %dk) + (%d + %di - k(%d - %di))/(%d + %di - k(%d - %di))) = N(%d/%d)",
                          {a, b, c, d, x0, c2, f1 * w, f1 * AZ, y0, c1, g1 * w, g1 * AZ, Z, Vs}) +
                      (Vs != V ? fill_in(" = N(%d/%d)", {Z, V}) : ""));
  if (CheckAddition(un, ud, rn, rd, Z, Vs) != 1) return tsolver_mistake("check addition");
  Ravelix::add_bot_annotation(solution, fill_in("N(%d/%d + %d/%d) = N(%d/%d)", {un, ud, rn, rd, Z, Vs}));
  Ravelix::set_bot_tc_commands(solution, Ravelix::sum_of_rationals_to_tcalc_string(un, ud, rn, rd),
                               Ravelix::rational_to_tcalc_string(Z, Vs));
}

}  // namespace vortikal
