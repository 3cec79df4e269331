/*
 * Turns or mirrors a random arc of a single polygon about the axis through the arc's two end
 * sites. An arc is drawn, its edges are collected, one of the symmetries is chosen, and the arc's
 * new path is walked once as a trial and a second time to store it. The arc's sites are emptied
 * for the trial and marked again on every way out after that.
 */
#include <cstdlib>

#include "core/numbers.h"
#include "lattice/engine/moves.h"

namespace vortikal {

namespace {

/// How the arc between two edges is turned or mirrored; the axis through their starts stays.
struct Symmetry {
  Direction axis;
  int quarter_turns;  ///< or 0
  Direction mirrored;

  // A mirror reverses only the directions along `mirrored`: for East, East and West change places
  // and the other four stay. In a turn, directions along the axis must return early, as their
  // cross product with it has no direction.
  Direction operator()(Direction d) const {
    if (quarter_turns == 0) return perpendicular(d, mirrored) ? d : opposite(d);
    if (!perpendicular(d, axis)) return d;
    for (int i = 0; i < quarter_turns; ++i) d = cross_direction(axis, d);
    return d;
  }
};

/// The way from one site to another along an axis, if they lie at least 4 apart on one.
Direction far_along_axis(const IntVector3& from, const IntVector3& to) {
  constexpr int kApart = 4;
  const IntVector3 d = to - from;
  if (d.x && !d.y && !d.z && std::abs(d.x) >= kApart) return d.x > 0 ? kEast : kWest;
  if (d.y && !d.x && !d.z && std::abs(d.y) >= kApart) return d.y > 0 ? kNorth : kSouth;
  if (d.z && !d.x && !d.y && std::abs(d.z) >= kApart) return d.z > 0 ? kUp : kDown;
  return kNoDirection;
}

struct Arc {
  int from = -1, to = -1;
  Direction axis = kNoDirection;
};
Arc choose_arc(const CubicLatticeKnot& engine) {
  constexpr int kDraws = 1000;
  const auto draw = [&] { return engine.pool[random_int_range(engine.frozen_count, engine.edges_in_use)]; };
  // Two equal draws have the distance 0 and are drawn again like any unsuitable pair; the bound
  // ends the search in a knot without a suitable one.
  for (int i = 0; i < kDraws; ++i) {
    const int from = draw(), to = draw();
    const Direction axis = far_along_axis(engine.edges[to].start, engine.edges[from].start);
    if (axis != kNoDirection) return {from, to, axis};
  }
  return {};
}

}  // namespace

bool perform_move_pivot(CubicLatticeKnot& engine) {
  if (engine.components.size() != 1 || engine.frozen_count == engine.edges_in_use) return false;
  const Arc arc = choose_arc(engine);
  if (arc.axis == kNoDirection) return false;
  std::vector<int> moving;
  for (int e = arc.from; e != arc.to; e = engine.next(e)) {
    if (engine.frozen(e)) return false;
    moving.push_back(e);
  }
  // 1 to 3 are turns, 4 to 7 mirrors. Opposite directions give the same mirror, so each of the two
  // mirrors has the chance 2/7 and each turn 1/7.
  const int choice = random_int_range(1, 8);
  const Symmetry symmetry =
      choice <= 3 ? Symmetry{arc.axis, choice, {}} : Symmetry{arc.axis, 0, kPerpendicular[arc.axis][choice - 4]};

  const auto mark = [&](std::uint8_t value) {
    for (const int e : moving) engine.at(engine.edges[e].start) = value;
    engine.at(engine.edges[arc.to].start) = value;
  };
  // Otherwise the arc would collide with its own old sites.
  mark(0);
  IntVector3 place = engine.edges[arc.from].start;
  bool free = true;
  for (std::size_t i = 0; i < moving.size() && free; ++i) {
    free = !engine.taken(place);
    place += kUnit[symmetry(engine.edges[moving[i]].direction)];
  }
  if (free) {
    place = engine.edges[arc.from].start;
    for (const int e : moving) {
      LatticeEdge& edge = engine.edges[e];
      edge.start = place;
      edge.direction = symmetry(edge.direction);
      place += kUnit[edge.direction];
    }
    engine.other_type = true;
  }
  mark(1);
  // Only successful pivots are counted, and the first, the eleventh and so on recentre the knot.
  if (free && engine.pivots++ % 10 == 0 && engine.recentres) recentre_knot_in_lattice(engine);
  return free;
}

}  // namespace vortikal
