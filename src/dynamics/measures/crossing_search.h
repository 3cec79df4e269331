#pragma once

#include <vector>

#include "core/vector.h"

namespace vortikal {

// Which cylinders of the link cross each other in a plane picture. The points are those of all beads: x and y in the
// picture, z the depth, larger for what is nearer to the viewer.
//
// Signs decide it, not rounded distances, and they are exact: the picture is seen from a direction that is tilted by an
// infinitesimal angle. So no bead lies on another strand, a strand that passes over a bead crosses just one of the two
// cylinders there, and the crossings always are those of a diagram that the link really has.

/// Puts a picture of the link on a fine grid. Beads that lie over each other but for rounding then do so exactly, which
/// the search can deal with, and others are apart by much more than the errors of its sums. Gives back the grid's
/// steps, of which the picture is less than 2^34 wide, high and deep.
Vector3 snap_to_grid(std::vector<Vector3>& points);

enum class Meeting { None, Cross, CrossWhenTilted };
/// Of two cylinders that share no bead.
Meeting cylinders_meet(const std::vector<Vector3>& points, int a, int b);

struct CrossingPair {
  int a, b;     ///< start beads, a < b
  bool tilted;  ///< a bead lies exactly on the other strand's line, so that only the tilt made it a crossing
};

/// Finds all crossing pairs with a grid over the boxes of the projected cylinders. It keeps its buffers, so use one for
/// many pictures.
class CrossingSearch {
 public:
  /// Ordered by a and then b. The result holds until the next search.
  const std::vector<CrossingPair>& find(const std::vector<Vector3>& points, bool between_components = false);

 private:
  struct Box {
    double left, right, bottom, top;
    int cylinder, end, component;
  };
  struct Grid {
    double left = 0, bottom = 0, scale = 0;
    int columns = 1, rows = 1;
    int column(double x) const { return place((x - left) * scale, columns); }
    int row(double y) const { return place((y - bottom) * scale, rows); }
    static int place(double at, int count) { return at > 0 ? at < count ? int(at) : count - 1 : 0; }
  };
  void collect_boxes(const std::vector<Vector3>& points);
  void choose_grid();
  void fill_cells();

  std::vector<Box> boxes_;
  std::vector<int> cell_start_, entries_;  ///< boxes of cell i: entries_[cell_start_[i]] up to cell_start_[i + 1]
  Grid grid_;
  std::vector<CrossingPair> found_;
};

}  // namespace vortikal
