#pragma once

#include <array>
#include <set>
#include <utility>
#include <vector>

#include "core/vector.h"

namespace vortikal {

/// Finds the order in which the pieces of a picture are painted over each other. Where two pieces overlap, the nearer
/// one comes later; all others keep the order of their keys. The points are x and y in the picture and z towards the
/// viewer.
class DepthOrder {
 public:
  /// A piece; larger keys are nearer. Its surface follows. Without one it just keeps its place among the keys.
  void add(double key);
  void add_triangle(const Vector3& a, const Vector3& b, const Vector3& c);
  void add_quad(const Vector3& a, const Vector3& b, const Vector3& c, const Vector3& d);
  /// A band along a line; nothing for one that is seen end on.
  void add_band(const Vector3& a, const Vector3& b, double half_width);
  /// What is known of two pieces, by number, counts more than their surfaces where they overlap.
  void set_nearer(int nearer, int farther) { known_.insert({nearer, farther}); }
  /// Of pieces without surfaces the caller tells which ones overlap.
  void add_overlap(int farther, int nearer) {
    const Overlap overlap{farther, nearer};
    if (overlaps_.empty() || overlaps_.back() != overlap) overlaps_.push_back(overlap);
  }

  /// The pieces by number, farthest first. Of no use when the user has interrupted it.
  std::vector<int> order();
  /// Pieces that lie in a ring of overlaps, each over the next, so that no order is right. Cutting them helps.
  const std::vector<int>& tangled() const { return tangled_; }

 private:
  using Triangle = std::array<Vector3, 3>;
  struct Piece {
    double key;
    std::size_t first, end;  // triangles
    double left, right, bottom, top;
  };
  struct Overlap {
    int behind, before;
    bool operator==(const Overlap&) const = default;
  };
  double volume_between(const Piece& a, const Piece& b) const;
  void find_overlaps();

  std::vector<Piece> pieces_;
  std::vector<Triangle> triangles_;
  std::vector<int> tangled_;
  std::set<std::pair<int, int>> known_;  // the nearer one first
  std::vector<Overlap> overlaps_;
};

}  // namespace vortikal
