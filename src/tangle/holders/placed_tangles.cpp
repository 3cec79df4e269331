/*
 * Remembers which tangle each bead came with and derives the circles around the tangles from the
 * current positions on request. place_tangles stores a circle's size relative to its farthest
 * bead, so that circles_by_tangle can let it move and scale with the beads. The registered hooks
 * renumber, copy, extend or clear the table along with the link; an empty table means that there
 * are no tangles.
 */
#include "tangle/holders/placed_tangles.h"

#include <algorithm>
#include <any>
#include <map>
#include <utility>
#include <vector>

#include "command/reset.h"
#include "core/belongings.h"
#include "core/link.h"

namespace vortikal {

namespace {

struct TangleOfBead {
  int tangle = 0;    ///< from 1 on; 0: none
  double reach = 1;  ///< radius of the circle by the distance of the farthest bead from the middle
};
std::vector<TangleOfBead> tangles;  // by bead

std::map<int, PlacedTangleHolder> circles_by_tangle() {
  std::map<int, PlacedTangleHolder> circles;
  std::map<int, int> beads;
  // Two passes are needed, because distances can't be measured before the middle is known.
  for (std::size_t b = 0; b < tangles.size(); ++b)
    if (const int tangle = tangles[b].tangle) circles[tangle].centre += link.position[b], ++beads[tangle];
  for (auto& [tangle, circle] : circles) circle.centre = circle.centre / beads[tangle];
  for (std::size_t b = 0; b < tangles.size(); ++b)
    if (const auto& [tangle, reach] = tangles[b]; tangle) {
      PlacedTangleHolder& circle = circles[tangle];
      circle.radius = std::max(circle.radius, reach * vec_dist(link.position[b], circle.centre));
    }
  return circles;
}

/// Beads that come between others don't count: they may lie outside.
void tangles_follow(int, const NewBeadNumber& number) {
  const std::vector<TangleOfBead> old = std::exchange(tangles, {});
  if (old.empty()) return;
  // The new entries start with tangle 0, so beads that nothing is handed on to belong to no
  // tangle.
  tangles.resize(link.bead_count);
  for (std::size_t b = 0; b < old.size(); ++b)
    if (const int now = number.self_or_heir(int(b)); now >= 0) tangles[now] = old[b];
}
/// The tangles of a link that is added to this one get numbers of their own.
void add_tangles(const std::any& copy, int first_bead) {
  int others = 0;
  for (const TangleOfBead& bead : tangles) others = std::max(others, bead.tangle);
  // The table may still be empty, so it is filled up to first_bead to keep index and bead number
  // equal. If the highest tangle here is 3, an added tangle 1 becomes 4.
  tangles.resize(first_bead);
  for (TangleOfBead bead : std::any_cast<const std::vector<TangleOfBead>&>(copy)) {
    if (bead.tangle) bead.tangle += others;
    tangles.push_back(bead);
  }
}

}  // namespace

std::vector<PlacedTangleHolder> tangleHolderForDisplay() {
  std::vector<PlacedTangleHolder> list;
  for (const auto& [tangle, circle] : circles_by_tangle()) list.push_back(circle);
  return list;
}

void place_tangles(const std::vector<int>& tangle_of_bead, const std::vector<double>& radii) {
  tangles.assign(tangle_of_bead.size(), {});
  std::ranges::transform(tangle_of_bead, tangles.begin(), [](int tangle) { return TangleOfBead{tangle}; });
  // Every reach is still 1 here, so these radii are plain distances to the farthest bead. A wanted
  // radius of 3 with the farthest bead at 2 gives a reach of 1.5. The beads must already be in
  // place and must not coincide within a tangle.
  const std::map<int, PlacedTangleHolder> circles = circles_by_tangle();
  for (TangleOfBead& bead : tangles)
    if (bead.tangle) bead.reach = radii[bead.tangle - 1] / circles.at(bead.tangle).radius;
}

void register_placed_tangles() {
  register_belonging({.forget = [] { tangles.clear(); },
                      .follow = tangles_follow,
                      .copy = [] { return tangles.empty() ? std::any() : std::any(tangles); },
                      .add = add_tangles});
  add_reset_hook(ResetStep::Tangles, [] { tangles.clear(); });
}

}  // namespace vortikal
