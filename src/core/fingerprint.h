#pragma once

#include <bit>
#include <cstdint>

#include "core/vector.h"

namespace vortikal {

/// One number for all that something is made from: two of them agree only when all of it does.
class Fingerprint {
 public:
  void add(std::uint64_t bits) {
    hash_ = (hash_ ^ bits) * 0x9E3779B97F4A7C15u;
    hash_ ^= hash_ >> 32;
  }
  void add(double x) { add(std::bit_cast<std::uint64_t>(x)); }
  void add(int i) { add(std::uint64_t(i)); }
  void add(const Vector3& v) { add(v.x), add(v.y), add(v.z); }
  std::uint64_t value() const { return hash_; }

 private:
  std::uint64_t hash_ = 1;
};

/// Two links have the same one only when their beads lie at the same places in the same components.
std::uint64_t link_fingerprint();

}  // namespace vortikal
