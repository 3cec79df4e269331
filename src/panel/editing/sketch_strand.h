#pragma once

#include <vector>

#include "core/vector.h"

namespace vortikal {

/// The strand that the user is drawing, seen along the z axis. Wherever it crosses something it runs above or below it,
/// as the user wants, so that the drawing determines the knot.
struct SketchStrand {
  std::vector<Vector3> beads;
  std::vector<char> fixed;  ///< the height of the bead keeps a crossing apart

  void clear() { *this = {}; }
  /// Takes over a strand as it is.
  void adopt(std::vector<Vector3> points);
  void drop_last();
  /// Runs on to a point. The first `others` components of the link are crossed at this distance.
  void run_to(const Vector3& point, bool above, double distance, int others);
  /// Runs back to the first bead.
  void close(bool above, double distance, int others);

 private:
  struct Passage {
    double first = 1, last = 0;  ///< along the edge, 0 to 1
    double height = 0;
    bool found = false;
  };
  Passage find_passage(const Vector3& from, const Vector3& to, int first_own, int last_own, bool above, double distance,
                       int others);
  bool hold(int bead, double height, bool above);
  void insert(std::size_t place, const Vector3& bead);
  void level(bool closed);
};

}  // namespace vortikal
