#pragma once

#include <type_traits>
#include <utility>

namespace vortikal {

/// Gives a variable its present value back at the end of the block, however that ends.
template <class T>
class Kept {
 public:
  explicit Kept(T& variable) : variable_(variable), value_(variable) {}
  /// The variable has another value meanwhile.
  Kept(T& variable, std::type_identity_t<T> meanwhile)
      : variable_(variable), value_(std::exchange(variable, std::move(meanwhile))) {}
  ~Kept() { variable_ = std::move(value_); }
  Kept(const Kept&) = delete;
  Kept& operator=(const Kept&) = delete;

 private:
  T& variable_;
  T value_;
};

}  // namespace vortikal
