#pragma once

#include <array>
#include <functional>
#include <vector>

#include "knotio/objects/knot.h"

namespace vortikal {

/// Chains whose points go or move one at a time, and only where no other strand lies in the triangles that their edges
/// sweep. So knots and links keep their type, whatever is done here. Only where thousands of long strands lie across
/// each other it would take minutes; then all go where they are to go, and the user is told.
class Strands {
 public:
  /// Points are numbered through all chains.
  explicit Strands(const std::vector<Filament>& chains);
  /// Takes out as many of these points as can go, and leaves the others in the list.
  void remove_all(std::vector<int>& points);
  /// Moves all points to these places, or as far as they can go. Gives those that haven't arrived. Where strands may
  /// touch, copies that lie on each other can go the same way.
  std::vector<int> move_all(const std::vector<Vector3>& places, bool may_touch = false);

 private:
  struct Box {
    Vector3 low{1e300, 1e300, 1e300}, high{-1e300, -1e300, -1e300};
  };
  using Triangle = std::array<Vector3, 3>;
  Box box_of_edge(int point) const;
  void join(int node);
  void update(int point);
  /// The first side belongs to a strand that leaves it, with `both_sides` the second too. `own` are the edges that may
  /// touch the triangle.
  bool is_free(const Triangle& triangle, const std::array<int, 4>& own, bool both_sides) const;
  bool gave_up() const;            ///< and tells the user
  double height(int point) const;  ///< above the line between its neighbours
  void make_tree();
  /// Points in a nearly straight strand go without a test, which keeps large links quick.
  void remove_flat(std::vector<int>& points);
  bool remove(int point);
  bool move(int point, const Vector3& to);

  std::vector<Vector3> place_;
  std::vector<int> prev_, next_;  ///< -1 beyond an open end
  std::vector<Box> tree_;         ///< leaf i holds the edge from point i, node k what is in 2 k and 2 k + 1
  int leaves_ = 1;
  double margin_;  ///< strands as near as this touch each other
  bool may_touch_ = false;
  mutable long visits_ = 0;  ///< to nodes of the tree
};

/// Puts those corners of a link back into an edited copy without which strands would pass through each other, and gives
/// their number. Every point of the copy must lie on the chain that it came from, in order.
int keep_needed_corners(const Knot& before, Knot& edited);
/// "2 beads kept, without which strands would pass through each other"; nothing for none.
void report_needed_beads(int count, const char* what);

/// Closed curves by a formula: the place at this part of the way around one of them.
using CurvePlace = std::function<Vector3(int curve, double part)>;
/// Tells the user when they have so few beads that strands pass through each other.
void tell_too_few_beads(int curves, int beads_each, const CurvePlace& place);
/// As many beads for each, or more where these are too few. Curves that run into themselves never get enough.
long enough_beads(int curves, long beads_each, const CurvePlace& place);
/// Whether each edge keeps to a box of its own on the way to these places, where only its neighbours may reach in. That
/// is soon found out, and true of most links with many beads.
bool edges_stay_apart(const std::vector<Filament>& chains, const std::vector<Vector3>& places);
/// Whether strands would pass through each other on the way to these places, as far as that is soon found out.
bool strands_pass(const std::vector<Filament>& chains, const std::vector<Vector3>& places);
/// Whether the whole link lies in one plane of the view, where all strands lie on each other already.
bool link_is_flat();
/// "strands have passed through each other: this may be another knot".
void report_passed_strands();
/// Says so when a change of the beads' places may have brought strands through each other.
void tell_passed_strands(const std::function<void()>& change);

}  // namespace vortikal
