/*
 * Holds the solver's shared settings and error text, and the continued fraction arithmetic beneath
 * its formulas. expand turns a fraction into terms and abxy turns terms back into a fraction and
 * the convergent before it. The two checks reduce a sum of tangles to one fraction and compare its
 * closure with the expected knot or link. Errors found here are kept as text, where a later one
 * replaces an earlier one.
 */
#include "tangle/solver/solver_state.h"

#include <algorithm>
#include <utility>

#include "tangle/solver/rational.h"

namespace vortikal {

SolverSettings solver_settings;
std::string solver_error_text;

namespace {

// Built anew for each call, so a changed setting counts from the next conversion on.
FractionRules solver_rules() {
  return {.most_terms = 29,
          .report = [](const char* text) { Ravelix::error_exit2(text); },
          .zero_as_underscore = solver_settings.zero_as_underscore};
}

}  // namespace

Convergents abxy(const std::vector<Whole>& terms) {
  // Terms 1, 2, 3 pass through 1/1 and 3/2 to 10/7, and 3 * 7 - 2 * 10 = 1. An even number of
  // terms would give -1.
  Whole p = terms[0], q = 1, older_p = 1, older_q = 0;
  for (std::size_t k = 1; k < terms.size(); ++k) {
    const Whole next_p = older_p + p * terms[k], next_q = older_q + q * terms[k];
    older_p = std::exchange(p, next_p);
    older_q = std::exchange(q, next_q);
  }
  return {older_p, older_q, q, p};
}

std::string fill_in(std::string_view pattern, std::initializer_list<Whole> numbers) {
  std::string text;
  auto number = numbers.begin();
  for (std::size_t i = 0; i < pattern.size(); ++i) {
    const char kind = pattern[i] == '%' && i + 1 < pattern.size() ? pattern[i + 1] : '\0';
    if (kind != 'd' && kind != 'c') {
      text += pattern[i];
      continue;
    }
    const long value = (number++)->value();
    ++i;
    text += kind == 'c' ? std::string(1, char(value)) : std::to_string(value);
  }
  return text;
}

namespace Ravelix {

Whole BinversemodA(Whole b, Whole m) {
  if (m == 0) return b == 1 || b == -1 ? b : -9;
  const Whole n = whole_abs(m);
  // Each remainder equals its factor t times b, modulo n. For b = 3 and m = 7 the remainders 7, 3,
  // 1, 0 go with 0, 1, -2, 7; t0 ends as -2, which becomes 5.
  Whole r0 = n, r1 = (b % n + n) % n, t0 = 0, t1 = 1;
  while (r1 != 0) {
    const Whole q = r0 / r1;
    r0 = std::exchange(r1, r0 - q * r1);
    t0 = std::exchange(t1, t0 - q * t1);
  }
  if (r0 != 1) return -9;
  const Whole x = (t0 % n + n) % n;
  return x == 0 ? n : x;
}

int CheckAddition(Whole a, Whole b, Whole c, Whole d, Whole p, Whole q) {
  const Whole x = BinversemodA(b, a);
  if (x < -1) {
    tsolver_mistake(" pd-qj != -1");
    return 0;
  }
  const Whole y = a == 0 ? 0 : (x * b - 1) / a;
  // The sum closes to N(numerator/s). 1/2 + 1/3 has x = y = 1 and gives 5/4, so 5/-1 matches, as 4
  // and -1 differ by 5, but 5/2 doesn't.
  const Whole numerator = c * b + d * a, s = x * d + y * c;
  if (p == 0 && numerator == 0 && whole_abs(q) == 1 && whole_abs(s) == 1) return 1;
  const Whole P = whole_abs(p), Q = p < 0 ? -q : q, S = numerator < 0 ? -s : s;
  if (P != whole_abs(numerator)) return -8;
  return divisible(Q - S, P) || divisible(S * Q - 1, P) ? 1 : -8;
}

int CheckNonRationalSum(Whole p1, Whole q1, Whole p2, Whole q2, Whole h, const std::vector<Whole>& terms, Whole f,
                        Whole g, Whole Zt, Whole Vt) {
  std::vector<Whole> sequence = expand(f, g);
  if (sequence.empty()) return -9;
  std::reverse(sequence.begin(), sequence.end());
  sequence.back() = sequence.back() - terms[0];
  for (std::size_t k = 1; k < terms.size(); ++k) sequence.push_back(-terms[k]);
  sequence.push_back(h);
  // With this closing 0, abxy gives the numerator up to h as a and the one before h as y. When a
  // is 1 or -1, a * y is a whole number of twists that can join p2/q2.
  sequence.push_back(0);
  const Convergents c = abxy(sequence);
  if (whole_abs(c.a) != 1) return -9;
  return CheckAddition(p1, q1, p2 + c.a * q2 * c.y, q2, Zt, Vt);
}

void error_exit2(const std::string& message, std::source_location place) {
  const std::string_view file = place.file_name();
  solver_error_text = message + " (line " + std::to_string(place.line()) + " file ";
  solver_error_text.append(file.substr(file.find_last_of('/') + 1)).append(")");
}
void tsolver_mistake(const std::string& label, std::source_location place) {
  // Hands the place on, so that the text names the caller and not this line.
  error_exit2("Ravelix mistake: " + label + "\n", place);
}

std::vector<Whole> expand(Whole p, Whole q) {
  const std::vector<long> terms = fraction_expand(p.value(), q.value(), solver_rules());
  return {terms.begin(), terms.end()};
}
std::string rational_to_tcalc_string(Whole p, Whole q) {
  return vortikal::rational_to_tcalc_string(p.value(), q.value(), solver_rules()).value_or("");
}
std::string sum_of_rationals_to_tcalc_string(Whole p1, Whole q1, Whole p2, Whole q2) {
  return rational_to_tcalc_string(p1, q1) + rational_to_tcalc_string(p2, q2) + "s";
}

}  // namespace Ravelix

}  // namespace vortikal
