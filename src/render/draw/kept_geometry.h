#pragma once

#include <bit>
#include <cstdint>
#include <deque>
#include <functional>

#include "core/vector.h"
#include "platform/gl_objects.h"

namespace vortikal {

/// A number for everything that a piece of geometry is made from. Two of them agree only when all of it does.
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

/// The geometry of one layer, component by component. The graphics card keeps what stays the same, so that a turn of
/// the view costs no geometry. What changes in every frame, as in a relaxation, is never recorded.
class KeptGeometry {
 public:
  /// Emits the geometry of a component through the hooks of `pfun`, or replays it while the fingerprint stays.
  void draw(int component, const Fingerprint& fingerprint, const std::function<void()>& emit);
  /// Forgets the components from this one on.
  void trim(int components);

 private:
  struct Piece {
    std::uint64_t fingerprint = 0;
    WindowDisplayList list;
  };
  std::deque<Piece> pieces_;
  int used_ = 0;  ///< pieces that hold something
};

}  // namespace vortikal
