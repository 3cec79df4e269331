#pragma once

#include <compare>
#include <stdexcept>

namespace vortikal {

/// A whole number of 64 bits. A result that doesn't fit throws, so formulas need no care for large input.
class Whole {
 public:
  constexpr Whole(long value = 0) : value_(value) {}
  constexpr long value() const { return value_; }
  auto operator<=>(const Whole&) const = default;

  friend Whole operator+(Whole a, Whole b) { return checked(__builtin_add_overflow(a.value_, b.value_, &a.value_), a); }
  friend Whole operator-(Whole a, Whole b) { return checked(__builtin_sub_overflow(a.value_, b.value_, &a.value_), a); }
  friend Whole operator*(Whole a, Whole b) { return checked(__builtin_mul_overflow(a.value_, b.value_, &a.value_), a); }
  friend Whole operator-(Whole a) { return Whole(0) - a; }
  /// Towards zero; b isn't 0.
  friend Whole operator/(Whole a, Whole b) { return b == -1 ? -a : Whole(a.value_ / b.value_); }
  friend Whole operator%(Whole a, Whole b) { return b == -1 ? Whole(0) : Whole(a.value_ % b.value_); }

 private:
  static Whole checked(bool overflow, Whole result) {
    if (overflow) throw std::overflow_error("the numbers are too large");
    return result;
  }
  long value_;
};

inline Whole whole_abs(Whole a) {
  return a < 0 ? -a : a;
}
/// Only 0 is divisible by 0.
inline bool divisible(Whole a, Whole by) {
  return by == 0 ? a == 0 : a % by == 0;
}

}  // namespace vortikal
