/*
 * Lists the cylinders of the link and finds the two that are closest. closest_pair sorts their
 * boxes along one axis and hands the pairs that may still win to thickness_pair, which keeps the
 * best so far. The smaller that distance gets, the sooner the sweep can stop, so it starts from a
 * first guess.
 */
#include "dynamics/measures/cylinder_pairs.h"

#include <cmath>
#include <utility>

#include "core/geometry.h"
#include "core/numbers.h"
#include "core/output.h"
#include "core/program.h"

namespace vortikal {

namespace {

// The pointer leads into the vector of cylinders, which must stay unchanged while the boxes are in
// use.
struct Box {
  Vector3 low, high;
  const Cylinder* cylinder;
};

// Squared distance of two boxes, 0 when they overlap; gaps of 3, 4 and 0 give 25. The cylinders
// inside can't be closer than this.
double gap2(const Box& a, const Box& b) {
  double sum = 0;
  for (int axis = 0; axis < 3; ++axis) {
    const double gap = std::max({0.0, a.low[axis] - b.high[axis], b.low[axis] - a.high[axis]});
    sum += gap * gap;
  }
  return sum;
}

/// Whether b lies wholly beyond one end of a, measured along a.
bool lies_beyond(const Cylinder& a, const Cylinder& b) {
  const Vector3 along = vec_unit(a.end - a.start);
  const double length = vec_dist(a.end, a.start);
  // Cylinder a reaches from 0 to its length on this scale. With length 2, a b from 3 to 5 lies
  // beyond, but one from -1 to 1 doesn't.
  const double t1 = vec_dot(b.start - a.start, along), t2 = vec_dot(b.end - a.start, along);
  return clearly_less(length, std::min(t1, t2)) || (std::max(t1, t2) < 0 && !negligible(std::max(t1, t2), length));
}

void thickness_pair(CylinderPair& best, const PairFilter& filter, const Cylinder& x, const Cylinder& y) {
  const bool in_order = x.bead < y.bead;
  const Cylinder *a = in_order ? &x : &y, *b = in_order ? &y : &x;
  // The pair is dropped only if each lies beyond the other. If just b lies beyond a, the two
  // change places, so the higher bead may end up as a.
  if (filter.skip_beyond_ends && lies_beyond(*a, *b)) {
    if (lies_beyond(*b, *a)) return;
    std::swap(a, b);
  }
  CylinderPair pair{0, a->bead, b->bead, {}, {}};
  pair.distance = segment_distance(a->start, a->end, b->start, b->end, &pair.near_a, &pair.near_b);
  // Equal distances are settled by the sorted beads, so the result doesn't depend on the order of
  // the sweep: 3 and 9 win over 4 and 5.
  auto beads = [](const CylinderPair& p) { return std::minmax({p.a, p.b}); };
  if (clearly_less(pair.distance, best.distance) ||
      (!clearly_less(best.distance, pair.distance) && beads(pair) < beads(best)))
    best = pair;
}

}  // namespace

std::vector<Cylinder> all_cylinders() {
  std::vector<Cylinder> cylinders;
  cylinders.reserve(link.bead_count);
  for_each_cylinder([&](int i, int component) {
    const int next = link.next[i];
    if (next != i) cylinders.push_back({link.position[i], link.position[next], i, next, component});
  });
  return cylinders;
}

/// Sweeps along the longest axis of the link, so that a cylinder meets only those that may be closer than the best so
/// far.
CylinderPair closest_pair(const PairFilter& filter) {
  const std::vector<Cylinder> cylinders = all_cylinders();
  std::vector<Box> boxes;
  boxes.reserve(cylinders.size());
  Vector3 low{1e300, 1e300, 1e300}, high = -low;
  for (const Cylinder& c : cylinders) {
    // A NaN would break the ordering that std::sort relies on.
    if (!std::isfinite(vec_length2(c.start) + vec_length2(c.end))) continue;
    boxes.push_back({vec_min(c.start, c.end), vec_max(c.start, c.end), &c});
    low = vec_min(low, boxes.back().low);
    high = vec_max(high, boxes.back().high);
  }
  const Vector3 size = high - low;
  const int axis = size.x >= size.y && size.x >= size.z ? 0 : size.y >= size.z ? 1 : 2;

  auto wanted = [&](const Cylinder& a, const Cylinder& b) {
    if (share_a_bead(a, b)) return false;
    if (filter.between_components && a.component == b.component) return false;
    // Exactly one of the two must be of the component: for 1, components 1 and 2 qualify, but not
    // 1 and 1 or 2 and 3.
    return filter.only_with_component < 0 ||
           (a.component == filter.only_with_component) != (b.component == filter.only_with_component);
  };
  CylinderPair best;
  for (std::size_t i = 0; i + 2 < cylinders.size(); ++i)  // a good first guess for long chains
    if (wanted(cylinders[i], cylinders[i + 2])) thickness_pair(best, filter, cylinders[i], cylinders[i + 2]);
  std::sort(boxes.begin(), boxes.end(), [axis](const Box& a, const Box& b) { return a.low[axis] < b.low[axis]; });
  for (std::size_t i = 0; i < boxes.size(); ++i) {
    end_if_interrupted();
    // Boxes are sorted by their low side, so after the first one too far away all later ones are
    // too. Ties are let through, with a little slack for rounding, because the bead order has to
    // decide them.
    for (std::size_t j = i + 1; j < boxes.size() && boxes[j].low[axis] - boxes[i].high[axis] <= best.distance; ++j)
      if (gap2(boxes[i], boxes[j]) <= best.distance * best.distance * (1 + 1e-8) &&
          wanted(*boxes[i].cylinder, *boxes[j].cylinder))
        thickness_pair(best, filter, *boxes[i].cylinder, *boxes[j].cylinder);
  }
  if (best.a >= 0 && negligible(best.distance, size[axis])) best.distance = 0;  // they touch
  return best;
}

CylinderPair closest_pair_or_complain(PairFilter filter) {
  const CylinderPair pair = closest_pair(filter);
  if (pair.a >= 0) return pair;
  // A second search without the rule about ends tells whether that rule alone left nothing over.
  if (std::exchange(filter.skip_beyond_ends, false) && closest_pair(filter).a >= 0)
    report_message("!no cylinder lies beside another one");
  else if (filter.between_components)
    report_message("!no cylinders of different components");
  else
    report_message("!no cylinders that aren't neighbours");
  return pair;
}

}  // namespace vortikal
