#include "dynamics/relax/collision.h"

#include <algorithm>
#include <atomic>
#include <cmath>
#include <limits>
#include <tuple>
#include <utility>

#include "core/geometry.h"
#include "core/link.h"
#include "core/parallel.h"
#include "core/program.h"
#include "dynamics/relax/forces.h"
#include "dynamics/relax/integrators.h"
#include "dynamics/relax/near_cylinders.h"
#include "dynamics/relax/relax.h"

namespace vortikal {

int collision_mode = kFastNoCollisions;
SelfAvoidTable self_avoid_table{1, 1, 1, 1, 1, 1};

namespace {

std::vector<int> stuck_cylinders;

/// Whether the segment between these points, which joins two beads of a component, keeps its distance from every
/// cylinder that touches neither bead.
bool is_clear(const Vector3& a, const Vector3& b, int bead, int neighbour, int component) {
  for (int k = 0; k < link.component_count; ++k) {
    const bool own = k == component;
    if (own && !self_avoid_table[k % 6]) continue;
    for (int i = link.component[k].first, last = last_cylinder(link.component[k]); i <= last; ++i) {
      const int next = link.next[i];
      if (too_close(a, b, link.position[i], link.position[next]) &&
          !(own && (i == bead || i == neighbour || next == bead || next == neighbour)))
        return false;
    }
  }
  return true;
}

/// Cylinders with less than `close` of the link between them are near each other whatever it does. They don't hold a
/// bead while the stretch from one to the other runs one way, both before the move and behind it: so it does on the
/// whole way between, and no strand passes through another there. Seldom asked, it stays out of the loop that asks.
[[gnu::noinline]] bool run_one_way(int cylinder, int other, int bead, const Vector3& to) {
  const Vector3& from = link.position[bead];
  Vector3 before = link.position[link.prev[bead]], behind = link.position[link.next[bead]];
  // An open end goes on as if one more bead followed.
  if (bead_is_open_end(bead) && link.next[bead] < bead)
    behind = 2 * from - before;
  else if (bead_is_open_end(bead))
    before = 2 * from - behind;
  const Vector3 way = behind - before;
  for (const Vector3& place : {from, to})
    if (!(vec_dot(place - before, way) > 0 && vec_dot(behind - place, way) > 0)) return false;
  const auto leads = [&](int start, int end) {
    double between = 0;
    int i = start;
    do {
      const Vector3 edge = link.position[link.next[i]] - link.position[i];
      if (!(vec_dot(edge, way) > 0)) return false;
      if (i == end) return true;
      if (i != start) between += vec_length(edge);
      i = link.next[i];
    } while (between < par.close && i != start);
    return false;
  };
  return leads(cylinder, other) || leads(other, cylinder);
}

/// For every cylinder the others that can come near it. The lists hold until some bead has left its place by more than
/// the reach, usually for many steps.
class NearLists {
 public:
  /// Makes sure that the lists hold while every bead moves by at most this much. After an interrupt they are of no use.
  void prepare(double largest_move) {
    const double moved = same_link() ? largest_distance_from_places() + largest_move : HUGE_VAL;
    const bool hold = moved < HUGE_VAL && moved <= reach_;
    if (!hold) make(largest_move);
    slack_ = 2 * (hold ? moved : largest_move);
  }
  /// Whether the cylinder that starts at this bead keeps its distance from the others when one of its ends moves.
  bool is_safe(int start, int end, const Vector3& to) const {
    const Vector3& other_end = link.position[end == start ? link.next[start] : start];
    const List& list = lists_[start];
    const double far = (close_ + slack_) * (1 + 1e-9);
    for (const NearCylinder* other = list.begin; other != list.end && other->distance < far; ++other)
      if (too_close(to, other_end, link.position[other->start], link.position[link.next[other->start]]) &&
          !run_one_way(start, other->start, end, to))
        return false;
    return list.complete || is_clear(to, other_end, start, link.next[start], component_of_bead(start));
  }

 private:
  struct List {
    const NearCylinder *begin, *end;
    bool complete;
  };
  static constexpr int kShare = 64, kMostNear = 1000;

  bool same_link() const {
    if (std::ssize(places_) != link.bead_count || close_ != par.close || self_avoid_ != self_avoid_table) return false;
    return std::equal(
        parts_.begin(), parts_.end(), link.component.begin(), link.component.begin() + link.component_count,
        [](const auto& part, const ComponentRecord& c) { return part == std::tuple(c.first, c.last, c.closed); });
  }
  double largest_distance_from_places() const {
    double most = 0;
    for (int i = 0; i < link.bead_count; ++i) most = std::max(most, vec_dist2(link.position[i], places_[i]));
    return std::sqrt(most);
  }
  void make(double largest_move) {
    const int n = link.bead_count;
    places_.clear();  // until all lists are made
    parts_.clear();
    for (int k = 0; k < link.component_count; ++k)
      parts_.emplace_back(link.component[k].first, link.component[k].last, link.component[k].closed);
    close_ = par.close;
    self_avoid_ = self_avoid_table;
    reach_ = std::max(8 * largest_move, 0.5 * std::fabs(close_));
    const CylinderGrid grid(std::max(close_, 0.0) + 2 * reach_);
    const int shares = (n + kShare - 1) / kShare;
    if (std::ssize(found_) < shares) found_.resize(shares);
    lists_.resize(n);
    auto fill_share = [&](int share) {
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
    };
    parallel_for(shares, fill_share, n > 500);
    places_.assign(link.position.begin(), link.position.begin() + n);
  }

  // What the lists were made for.
  std::vector<Vector3> places_;
  std::vector<std::tuple<int, int, bool>> parts_;
  double close_ = 0;
  SelfAvoidTable self_avoid_{};

  double reach_ = 0;
  double slack_ = 0;  ///< by how much two cylinders can have come nearer
  std::vector<List> lists_;
  std::vector<std::vector<NearCylinder>> found_;  ///< where the lists lie
};
NearLists near_lists;

/// Whether the collision test lets a bead move to a point within the reach of the lists. Notes the cylinder that
/// doesn't.
bool may_move(int bead, const Vector3& to, const ComponentRecord& c) {
  const int prev = link.prev[bead];
  if ((c.closed || bead != c.last || c.first == c.last) && !near_lists.is_safe(bead, bead, to)) {
    stuck_cylinders.push_back(bead);
    return false;
  }
  if ((c.closed || bead != c.first) && !near_lists.is_safe(prev, bead, to)) {
    stuck_cylinders.push_back(prev);
    return false;
  }
  return true;
}

}  // namespace

bool move_is_safe(const Vector3& candidate, int bead, int neighbour, int component) {
  return is_clear(candidate, link.position[neighbour], bead, neighbour, component);
}

bool is_safe() {
  if (!(par.close > 0)) return true;
  const CylinderGrid grid(par.close);
  std::atomic<bool> safe = true;
  constexpr int kShare = 64;
  parallel_for((link.bead_count + kShare - 1) / kShare,
               [&](int share) {
                 std::vector<NearCylinder> found;
                 for (int i = share * kShare; i < std::min((share + 1) * kShare, link.bead_count) && safe; ++i) {
                   const ComponentRecord& c = link.component[component_of_bead(i)];
                   if (!c.closed && i == c.last && c.first != c.last)
                     continue;  // the gap between the ends is no cylinder
                   if (!grid.find(i, 1, found)) safe = false;
                 }
               },
               link.bead_count > 500);
  return safe;
}

void move_beads() {
  stuck_cylinders.clear();
  const int n = link.bead_count;
  const bool clusters = link.cluster_count > 0;  // these beads have moved already
  if (collision_mode == kAllowCollisions) {
    for (int i = 0; i < n; ++i)
      if (!clusters || !link.cluster[i]) link.position[i] = candidate_position(i);
    return;
  }

  // Where a bead wants to go depends on nothing that changes on the way; only whether it may.
  static std::vector<Vector3> candidates;
  candidates.resize(n);
  double largest_move2 = 0;
  for (int i = 0; i < n; ++i) {
    candidates[i] = clusters && link.cluster[i] ? link.position[i] : candidate_position(i);
    largest_move2 = std::max(largest_move2, vec_dist2(candidates[i], link.position[i]));
  }
  // A move longer than `close` is tested on its way too, or it could jump over a strand.
  constexpr int kMostTests = 1000;
  const double farthest = par.close > 0 ? kMostTests * par.close : HUGE_VAL;
  double largest_move = std::sqrt(largest_move2);
  if (largest_move > farthest) {
    for (int i = 0; i < n; ++i)
      if (vec_dist(link.position[i], candidates[i]) > farthest)
        candidates[i] = vec_toward(link.position[i], candidates[i], farthest);
    largest_move = farthest;
  }
  const int tests = par.close > 0 ? std::max(int(std::ceil(largest_move / par.close)), 1) : 1;
  near_lists.prepare(largest_move);
  auto move = [&](int i, const ComponentRecord& c) {
    if (clusters && link.cluster[i]) return;
    const Vector3 from = link.position[i];
    bool may = true;
    for (int test = 1; test < tests && may; ++test)
      may = may_move(i, vec_lerp(from, candidates[i], double(test) / tests), c);
    if (may && may_move(i, candidates[i], c))
      link.position[i] = candidates[i];
    else
      ++relax_state.rejected_moves;
  };
  for (int k = 0; k < link.component_count; ++k) {
    const ComponentRecord& c = link.component[k];
    if (!c.closed) move(c.first, c);
    if (!c.closed && c.last > c.first) move(c.last, c);
    for (int i = c.first + !c.closed; i <= c.last - !c.closed; ++i) move(i, c);
  }
}

double slide_step() {
  return par.close > 0 ? std::min(par.max_dr, par.close) : par.max_dr;
}

void slide_beads(std::vector<Slide>& slides) {
  if (slides.empty()) return;
  const bool tested = collision_mode != kAllowCollisions && par.close > 0;
  double farthest = 0;
  for (const Slide& slide : slides) farthest = std::max(farthest, vec_dist(link.position[slide.bead], slide.target));
  constexpr int kMostSteps = 10'000;  // who has farther to go hasn't arrived
  const double step = slide_step();
  if (tested) near_lists.prepare(std::min(farthest, kMostSteps * std::max(step, 0.0)));
  for (Slide& slide : slides) {
    Vector3& place = link.position[slide.bead];
    const ComponentRecord& c = link.component[component_of_bead(slide.bead)];
    if (!tested) place = slide.target;
    for (int i = 0; i < kMostSteps && place != slide.target && step > 0 && !user_interrupt_requested(); ++i) {
      const Vector3 next = vec_dist(place, slide.target) > step ? vec_toward(place, slide.target, step) : slide.target;
      if (!may_move(slide.bead, next, c)) break;
      place = next;
    }
    slide.arrived = place == slide.target;
  }
}

void slide_component(int component, const Vector3& shift) {
  const ComponentRecord& c = link.component[component];
  Vector3 moved = shift;
  if (collision_mode != kAllowCollisions && par.close > 0 && link.component_count > 1) {
    constexpr double kMostSteps = 20;  // the more, the more cylinders come into question
    const double length = vec_length(shift), step = slide_step();
    if (!(length > 0 && step > 0)) return;
    const int steps = int(std::min(std::ceil(length / step), kMostSteps));
    const Vector3 by = std::min(length / steps, step) / length * shift;

    const CylinderGrid grid(par.close + steps * step);
    std::vector<std::pair<int, int>> pairs;  // of cylinders that may meet
    std::vector<NearCylinder> found;
    for (int i = c.first; i <= c.last; ++i) {
      if (!c.closed && i == c.last && c.first != c.last) continue;  // the gap between the ends is no cylinder
      found.clear();
      grid.find(i, std::numeric_limits<int>::max(), found);
      for (const NearCylinder& other : found)
        if (other.start < c.first || other.start > c.last) pairs.emplace_back(i, other.start);
    }
    const std::vector<Vector3>& at = link.position;
    const auto meet = [&](const std::pair<int, int>& pair, const Vector3& way) {
      const auto [own, other] = pair;
      return too_close(at[own] + way, at[link.next[own]] + way, at[other], at[link.next[other]]);
    };
    moved = kOrigin;
    for (int i = 1; i <= steps; ++i) {
      const Vector3 way = double(i) * by;
      if (std::ranges::any_of(pairs, [&](const auto& pair) { return meet(pair, way); })) break;
      moved = way;
    }
  }
  for (int i = c.first; i <= c.last; ++i) link.position[i] += moved;
}

void split_stuck_cylinders() {
  std::vector<int> new_beads(link.bead_count, 0);
  bool any = false;
  for (int i : stuck_cylinders) {
    // The halves are no neighbours of both cylinders beside them any more, and must keep their distance.
    const int next = link.next[i];
    const Vector3 &a = link.position[i], &b = link.position[next], middle = vec_midpoint(a, b);
    if (!too_close(middle, b, link.position[link.prev[i]], a) &&
        !too_close(a, middle, b, link.position[link.next[next]]))
      new_beads[i] = any = true;
  }
  stuck_cylinders.clear();
  if (!any) return;
  pending_iteration = par.iteration;  // the run goes on
  keep_anchors_once = true;
  if (split_cylinders(new_beads)) return;
  pending_iteration = 0;
  keep_anchors_once = false;
}

}  // namespace vortikal
