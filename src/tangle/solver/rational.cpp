/*
 * Expands p/q by Euclid's algorithm and builds on the result. fraction_expand gives the partial
 * quotients, which rational_to_tcalc_string writes from last to first as a calculator program;
 * rational_nxings runs the same division but only adds the quotients up. Failures are told through
 * the rules or as ordinary messages and come back as an empty result or 0. The global tangle_sense
 * affects knot_is_mirrored alone here.
 */
#include "tangle/solver/rational.h"

#include <algorithm>
#include <cstdlib>
#include <utility>

#include "core/output.h"

namespace vortikal {

TangleSense tangle_sense = TangleSense::Math;

namespace {

void complain(const FractionRules& rules, const char* text) {
  rules.report ? rules.report(text) : report_messagef("!%s", text);
}

}  // namespace

// N(p/q) equals its own mirror image when q * q + 1 is divisible by p. So 5/2 gives false, as 4 +
// 1 = 5, while 3/1 gives true in the sense of biology.
bool knot_is_mirrored(long p, long q) {
  return tangle_sense == TangleSense::Biology && p != 0 && (q % p * (q % p) + 1) % p != 0;
}

std::vector<long> fraction_expand(long p, long q, const FractionRules& rules) {
  const bool negative = (p < 0) != (q < 0) && p != 0;
  long a = std::labs(p), b = std::labs(q);
  if (a == 0) return {0};
  std::vector<long> terms;
  if (b == 0) {
    terms = {0, -1, 1};
  } else {
    while (b != 0) {
      terms.push_back(a / b);
      if (std::ssize(terms) > rules.most_terms) {
        if (rules.report)
          rules.report("array length exceeded");
        else
          output_text("error\n");
        return {};
      }
      a = std::exchange(b, a % b);
    }
    // Splitting the last term keeps the value and makes the count odd: 7/3 gives 2, 3 and then 2,
    // 2, 1.
    if (terms.size() % 2 == 0) {  // the last one is at least 2 then
      --terms.back();
      terms.push_back(1);
    }
  }
  if (negative)
    for (long& term : terms) term = -term;
  return terms;
}

std::optional<std::string> rational_to_tcalc_string(long p, long q, const FractionRules& rules) {
  if (p == 0 && q == 0) {
    complain(rules, "rational_to_tcalc_string () called with arguments (0,0)");
    return {};
  }
  if (q == 0) return "i";
  std::vector<long> terms = fraction_expand(p, q, rules);
  if (terms.empty()) {
    complain(rules, "rational_to_tcalc_string (): bad value for length");
    return {};
  }
  const long below_zero = std::count_if(terms.begin(), terms.end(), [](long term) { return term < 0; });
  // A zero term has no sign, so a majority decides: -1/3 expands to 0, -2, -1 and becomes
  // "12*0*z".
  const bool mirrored = 2 * below_zero > std::ssize(terms);
  std::string text;
  for (auto term = terms.rbegin(); term != terms.rend(); ++term) {
    const long n = mirrored ? -*term : *term;
    if (n == 0 && rules.zero_as_underscore)
      text += '_';
    else
      text += n >= 0 && n <= 9 ? std::to_string(n) : "(" + std::to_string(n) + ")";
    if (term != terms.rbegin()) text += '*';
  }
  if (mirrored) text += 'z';
  return text;
}

int rational_nxings(long p, long q) {
  if (p == 0 && q == 0) {
    report_message("!Nxings (0, 0) called");
    return 0;
  }
  long a = std::labs(q), b = std::labs(p);
  if (a == 0 || b == 0 || (a == 1 && b == 1)) return 0;
  long sum = 0;
  // For 7/3 this adds 2 and 3 to get 5.
  for (; a != 0; b = std::exchange(a, b % a)) sum += b / a;
  return int(sum);
}

}  // namespace vortikal
