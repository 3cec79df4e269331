#pragma once

#include <vector>

#include "core/vector.h"

namespace vortikal {

/// Whether two segments are nearer than `close`.
bool too_close(const Vector3& a0, const Vector3& a1, const Vector3& b0, const Vector3& b1);

struct NearCylinder {
  int start;        ///< bead where the cylinder starts
  double distance;  ///< at the time of the search
};

/// The cylinders of the link sorted by place, to find those near each other without looking at every pair. Holds the
/// link as it was when the grid was made.
class CylinderGrid {
 public:
  /// For questions about distances below this one.
  explicit CylinderGrid(double reach);
  /// The cylinders nearer than the reach to the segment from a bead to the next one that the collision test compares it
  /// with, nearest first. False when it stopped, since there were as many as `most`.
  bool find(int bead, int most, std::vector<NearCylinder>& found) const;

 private:
  /// Long cylinders are cut into pieces, so that the middle of a piece tells well where it is.
  struct Piece {
    Vector3 middle;
    double half_length;
    int start;
  };
  int pieces_of(int bead) const;
  Piece piece(int bead, int i, int pieces) const;
  int cell(double x) const;
  unsigned bucket(int x, int y, int z) const;

  double reach_, piece_length_, cell_size_;
  std::vector<int> component_;     ///< of every bead
  std::vector<int> bucket_begin_;  ///< where the pieces of a bucket begin; a bucket holds one or more cells
  std::vector<Piece> pieces_;
};

}  // namespace vortikal
