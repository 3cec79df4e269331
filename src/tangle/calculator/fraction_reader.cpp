/*
 * Reads a bracket of the tangle calculator one character at a time and pushes the tangle it stands
 * for. Digits and a minus build up the current number, a separator stores it and decides between
 * fraction and continued fraction, and the closing bracket turns what was stored into a tangle. A
 * failure anywhere makes take() end the reading, and start() clears all that an earlier bracket
 * left.
 */
#include "tangle/calculator/fraction_reader.h"

#include <algorithm>
#include <cstdlib>
#include <utility>

#include "core/link.h"
#include "core/output.h"
#include "tangle/calculator/calculator.h"
#include "tangle/calculator/tangle.h"

namespace vortikal {

namespace {

constexpr std::size_t kMostTerms = 20;  ///< before the last one
constexpr long kLargest = 1'000'000'000;
/// What typed numbers stop growing at, which is refused as too large.
constexpr long kTooLarge = kLargest + 1;

bool push_rational(long p, long q) {
  if (std::labs(p) > kLargest || std::labs(q) > kLargest)
    return report_failure("!the numbers of the fraction are too large");
  return construct_rational_tangle(int(p), int(q));
}

}  // namespace

bool FractionReader::take(char c) {
  if (take_character(c)) return true;
  active_ = false;
  return false;
}

long FractionReader::next_number() {
  const long value = sign_ * number_;
  // Sign and digits are cleared together, so the next number starts afresh. A place without digits
  // counts as 0: "(,2)" has the terms 0 and 2.
  number_ = 0;
  sign_ = 1;
  return value;
}

bool FractionReader::take_character(char c) {
  if (c >= '0' && c <= '9') {
    number_ = std::min(10 * number_ + c - '0', kTooLarge);
  } else if (c == '-') {
    // Sets the sign rather than flipping it, so "--2" is -2 as well.
    sign_ = -1;
  } else if (c == '/') {
    if (!terms_.empty()) return report_failure("!can't have both `,' and `/' inside parentheses");
    numerator_ = next_number();
    divided_ = true;
  } else if (c == ',') {
    if (divided_) return report_failure("!can't have both `/' and `,' inside parentheses");
    if (terms_.size() >= kMostTerms)
      return report_failure(text_printf("!too many terms (%d) in continued fraction!", int(terms_.size())));
    terms_.push_back(next_number());
  } else if (c == ')') {
    active_ = false;
    return push_tangle();
  } else {
    return report_failure(text_printf("!bad symbol `%c' found inside parentheses.", c));
  }
  return true;
}

bool FractionReader::push_tangle() {
  const long last = next_number();
  // A negative denominator passes its sign to the numerator: 2/-3 is pushed as -2/3.
  if (divided_) return last < 0 ? push_rational(-numerator_, -last) : push_rational(numerator_, last);
  if (!terms_.empty()) {
    terms_.push_back(last);
    return push_continued_fraction();
  }
  // Eight beads for the first crossing and six for each further one: 3 needs 6 * 3 + 2 = 20.
  if (!room_for_tangle_beads(6 * std::labs(last) + 2)) return false;
  tangle_push_integer(int(last));
  return true;
}

bool FractionReader::push_continued_fraction() {
  if (par.Debug) {
    output_textf("%d: ", int(terms_.size()));
    for (long term : terms_) output_textf("%ld ", term);
  }
  // Works from the last term to the first. For (1,2,3), p/q goes from 3/1 to (2 * 3 + 1)/3 = 7/3
  // and then to (1 * 7 + 3)/7 = 10/7.
  long p = terms_.back(), q = 1;
  for (std::size_t k = terms_.size() - 1; k-- > 0;) {
    // Stops before an oversized p is multiplied again; push_rational then refuses it with its
    // message.
    if (std::labs(p) > kLargest) return push_rational(p, q);
    q = std::exchange(p, terms_[k] * p + q);
  }
  const bool pushed = q < 0 ? push_rational(-p, -q) : push_rational(p, q);
  if (par.Debug) output_textf("%ld/%ld\n", p, q);
  return pushed;
}

}  // namespace vortikal
