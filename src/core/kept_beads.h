#pragma once

#include <optional>

#include "core/belongings.h"
#include "core/vector.h"

namespace vortikal {

// Beads and components that somebody named by their numbers, such as the place of a label. They are values like any
// number, but stay the same ones through edits and `undo`. In another link the number counts anew.

/// What the two kinds have in common; either can be kept in one.
class KeptNumber {
 public:
  /// Now; -1 while the link hasn't got it.
  int number() const;
  /// As it was named.
  int given() const { return given_; }
  /// It was named in the link of this moment.
  bool of_present_link() const;
  /// They were named in the same way.
  bool operator==(const KeptNumber& other) const;

 protected:
  KeptNumber(int number, bool component);

 private:
  void name_if_there() const;

  int given_;
  bool component_;
  int link_;
  mutable int name_ = -1;  // -1 until it exists
  mutable int last_ = 0;   // where it was found
};
struct KeptBead : KeptNumber {
  KeptBead(int number = 0) : KeptNumber(number, false) {}
};
struct KeptComponent : KeptNumber {
  KeptComponent(int number = 0) : KeptNumber(number, true) {}
};

/// A point of the link: so far, from 0 to 1, along the way from a bead to the next one.
class KeptPoint {
 public:
  /// As `knot_point_at` counts.
  explicit KeptPoint(double point = 0);
  KeptPoint(int bead, double fraction);
  /// Nothing while the link hasn't got it.
  std::optional<Vector3> place() const;
  /// The bead before it; -1 while the link hasn't got it.
  int bead() const { return from_.number(); }
  double fraction() const { return fraction_; }
  bool operator==(const KeptPoint&) const = default;

 private:
  KeptBead from_, to_;
  double fraction_;
};

/// For `knot_changed`, since components may have been cut or joined.
void note_components();
/// What lets them follow.
Belonging kept_numbers();

}  // namespace vortikal
