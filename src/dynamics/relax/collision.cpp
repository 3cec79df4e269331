#include "dynamics/relax/collision.h"

#include <algorithm>
#include <cmath>
#include <tuple>

#include "core/geometry.h"
#include "core/link.h"
#include "core/parallel.h"
#include "dynamics/relax/integrators.h"
#include "dynamics/relax/near_cylinders.h"
#include "dynamics/relax/relax.h"

namespace vortikal {

int collision_mode = kFastNoCollisions;
std::array<int, 6> self_avoid_table{1, 1, 1, 1, 1, 1};

namespace {

std::vector<int> stuck_cylinders;

bool moves_are_tested() {
  return collision_mode == kNoCollisions || collision_mode == kFastNoCollisions;
}

/// Whether two segments are nearer than `close`. Most pairs are told apart by their boxes.
inline bool too_close(const Vector3& a0, const Vector3& a1, const Vector3& b0, const Vector3& b1) {
  auto apart = [](double a0, double a1, double b0, double b1) {
    return std::min(a0, a1) - std::max(b0, b1) > par.close || std::min(b0, b1) - std::max(a0, a1) > par.close;
  };
  return !apart(a0.x, a1.x, b0.x, b1.x) && !apart(a0.y, a1.y, b0.y, b1.y) && !apart(a0.z, a1.z, b0.z, b1.z) &&
         segment_distance(a0, a1, b0, b1) < par.close;
}

/// For every cylinder the others that can come near it. The lists hold until some bead has left its place by more than the
/// reach, usually for many steps.
class NearLists {
 public:
  /// Makes sure that the lists hold while every bead moves by at most this much.
  void prepare(double largest_move) {
    const double moved = same_link() ? largest_distance_from_places() + largest_move : 1e300;
    if (!(moved <= reach_)) make(largest_move);
    slack_ = 2 * (moved <= reach_ ? moved : largest_move);
  }
  /// Whether cylinder c keeps its distance from the others when it lies between these points.
  bool is_safe(int c, const Vector3& a, const Vector3& b) const {
    const List& list = lists_[c];
    for (const NearCylinder* other = list.begin; other != list.end; ++other) {
      if (other->distance > (close_ + slack_) * (1 + 1e-9)) return true;
      if (too_close(a, b, link.position[other->start], link.position[link.next[other->start]])) return false;
    }
    return list.complete || move_is_safe(a, c, link.next[c], component_of_bead(c));
  }

 private:
  struct List {
    const NearCylinder *begin, *end;
    bool complete;
  };
  static constexpr int kShare = 64, kMostNear = 1000;

  bool same_link() const {
    if (std::ssize(places_) != link.bead_count || close_ != par.close || self_avoid_ != self_avoid_table) return false;
    return std::equal(parts_.begin(), parts_.end(), link.component.begin(),
                      link.component.begin() + link.component_count, [](const auto& part, const ComponentRecord& c) {
                        return part == std::tuple(c.first, c.last, c.closed);
                      });
  }
  double largest_distance_from_places() const {
    double most = 0;
    for (int i = 0; i < link.bead_count; ++i) most = std::max(most, vec_dist2(link.position[i], places_[i]));
    return std::sqrt(most);
  }
  void make(double largest_move) {
    const int n = link.bead_count;
    places_.assign(link.position.begin(), link.position.begin() + n);
    parts_.clear();
    for (int k = 0; k < link.component_count; ++k)
      parts_.emplace_back(link.component[k].first, link.component[k].last, link.component[k].closed);
    close_ = par.close;
    self_avoid_ = self_avoid_table;
    reach_ = std::max(4 * largest_move, 0.5 * std::fabs(close_));
    const CylinderGrid grid(std::max(close_, 0.0) + 2 * reach_);
    const int shares = (n + kShare - 1) / kShare;
    if (std::ssize(found_) < shares) found_.resize(shares);
    lists_.resize(n);
    parallel_for(shares, [&](int share) {
      const int first = share * kShare, end = std::min(first + kShare, n);
      std::vector<NearCylinder>& found = found_[share];
      std::array<std::size_t, kShare + 1> begin{};
      found.clear();
      for (int c = first; c < end; ++c) {
        lists_[c].complete = grid.find(c, kMostNear, found);
        begin[c - first + 1] = found.size();
      }
      for (int c = first; c < end; ++c) {
        lists_[c].begin = found.data() + begin[c - first];
        lists_[c].end = found.data() + begin[c - first + 1];
      }
    });
  }

  // What the lists were made for.
  std::vector<Vector3> places_;
  std::vector<std::tuple<int, int, bool>> parts_;
  double close_ = 0;
  std::array<int, 6> self_avoid_{};

  double reach_ = 0;
  double slack_ = 0;  ///< by how much two cylinders can have come nearer
  std::vector<List> lists_;
  std::vector<std::vector<NearCylinder>> found_;  ///< where the lists lie
};
NearLists near_lists;

}  // namespace
}  // namespace vortikal
