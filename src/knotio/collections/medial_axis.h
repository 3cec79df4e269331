#pragma once

#include "knotio/objects/knot.h"

namespace vortikal {

/// The point nearest to the filament's edges lies so far away; 1e19 for an empty one.
double distance_from_filament(const Filament& filament, const Vector3& p);

/// A line inside a closed plane curve that keeps as far as it can from the curve and from itself. It grows at both ends
/// in steps of 0.2.
class MedialAxis {
 public:
  void reset();
  /// False when there is no place to go. With `straight` also when it would have to turn sharply or to leave the
  /// middle.
  bool step(const Filament& border, bool at_end, bool straight);
  /// Leaves the first point of the border behind.
  void start(const Filament& border);
  /// Grows both ends as far as they go.
  void trace(const Filament& border);

  Filament line;
  bool messages = false;  ///< each step is told
};

}  // namespace vortikal
