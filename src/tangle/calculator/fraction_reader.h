#pragma once

#include <vector>

namespace vortikal {

/// Reads what stands between brackets in the tangle calculator: (12), (2/3) or (1,2,3).
class FractionReader {
 public:
  bool active() const { return active_; }
  void start() { *this = {}, active_ = true; }
  /// Takes a character, the closing bracket too, which pushes the tangle. False after a message; reading ends then.
  bool take(char c);

 private:
  bool take_character(char c);
  bool push_tangle();
  bool push_continued_fraction();
  long next_number();

  bool active_ = false;
  long number_ = 0;
  int sign_ = 1;
  bool divided_ = false;
  long numerator_ = 0;
  std::vector<long> terms_;
};

}  // namespace vortikal
