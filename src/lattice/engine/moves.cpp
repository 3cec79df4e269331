/*
 * Changes lattice polygons by random local moves: a push makes two edges more, a corner flip keeps
 * the length, and taking out a U makes two edges fewer. A step draws a movable edge, reads the
 * directions beside it and lets one random number choose the move. Free sites, and where they
 * apply frozen edges, limits and energy, are tested before the shape changes. Links, starts,
 * occupancy and counters must change together, because the next move reads them. The kProjected
 * forms also keep projected_bonds up to date.
 */
#include "lattice/engine/moves.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "core/kept.h"
#include "core/numbers.h"
#include "core/output.h"
#include "lattice/engine/lattice_energy.h"

namespace vortikal {

namespace {

/// The place of an edge's shadow in `projected_bonds`: bonds along x, along y, then vertical columns.
std::size_t bond(const CubicLatticeKnot& engine, const IntVector3& start, Direction d) {
  // A bond belongs to its western or southern end, so both directions of a step share one place.
  // With size.x = 10, East from (2, 3) and West from (3, 3) both give 32.
  const std::size_t plane = std::size_t(engine.size.x) * engine.size.y;
  const std::size_t place = std::size_t(start.x) + std::size_t(engine.size.x) * start.y;
  switch (d) {
    case kEast:
      return place;
    case kWest:
      return place - 1;
    case kNorth:
      return plane + place;
    case kSouth:
      return plane + place - engine.size.x;
    default:
      return 2 * plane + place;
  }
}
bool plattice_occupied(const CubicLatticeKnot& engine, const IntVector3& start, Direction d) {
  return engine.projected_bonds[bond(engine, start, d)];
}
// Works from the edge's present start and direction, so a bond must be cleared before its edge
// changes and marked after it.
void set_plattice(CubicLatticeKnot& engine, int e, bool used) {
  engine.projected_bonds[bond(engine, engine.edges[e].start, engine.edges[e].direction)] = used;
}

// The Metropolis rule: a rise of the energy by 1 passes with the chance exp(-1), about 0.37.
bool energy_allows(double before, double after) {
  return after <= before || random_uniform() <= std::exp(before - after);
}

/// Whether a move to this site leaves room for the next ones in its direction.
bool inside_wall(const LatticeSize& size, const IntVector3& p, Direction d) {
  // A step along d changes no other coordinate, and both ends of a pushed edge share this one, so
  // testing one end is enough.
  switch (d) {
    case kNorth:
      return p.y <= size.y - 2;
    case kEast:
      return p.x <= size.x - 2;
    case kWest:
      return p.x >= 2;
    case kSouth:
      return p.y >= 2;
    case kUp:
      return p.z <= size.z - 2;
    default:
      return p.z >= 2;
  }
}

// The moves, also in the form that keeps the projection free of double bonds. The tests run while the bonds of the
// moving edges are still marked.

/// Pushes the edge e one step aside, which takes two edges more. The caller knows that there is room.
template <bool kProjected>
void push_aside(CubicLatticeKnot& engine, int e, Direction d) {
  LatticeEdge& edge = engine.edges[e];
  LatticeComponent& component = engine.components[edge.component];
  const int n = edge.next;
  const IntVector3 start = edge.start, p1 = start + kUnit[d], p2 = engine.edges[n].start + kUnit[d];
  if constexpr (kProjected) set_plattice(engine, e, false);
  const int a = take_edge(engine, edge.component), b = take_edge(engine, edge.component);
  // The ring becomes prev, a, e, b, n: a leads out, e runs parallel to its old place, b leads
  // back. The old ends stay occupied as the starts of a and n, so only p1 and p2 are new.
  link_edges(engine, edge.prev, a);
  link_edges(engine, a, e);
  link_edges(engine, e, b);
  link_edges(engine, b, n);
  engine.edges[a].direction = d;
  engine.edges[b].direction = opposite(d);
  engine.edges[a].start = start;
  edge.start = p1;
  engine.edges[b].start = p2;
  engine.at(p1) = engine.at(p2) = 1;
  component.nedges += 2;
  if (component.first == e) component.first = a;
  if (component.last == e) component.last = b;
  if constexpr (kProjected)
    for (const int moved : {a, e, b}) set_plattice(engine, moved, true);
  ++engine.moves[2];
}

/// The same where it is allowed.
template <bool kProjected>
bool perform_plus2_move(CubicLatticeKnot& engine, int e, Direction d) {
  LatticeEdge& edge = engine.edges[e];
  LatticeComponent& component = engine.components[edge.component];
  // push_aside takes two edges without asking, so there must be room for them here. The upper
  // limit is compared with the length before the move.
  if (engine.edges_in_use > engine.capacity() - 3 || component.nedges > component.limits.upper) return false;
  const IntVector3 v = kUnit[d];
  if (!inside_wall(engine.size, edge.start + v, d)) {
    ++engine.wall_hits[d];
    // Recentring shifts the whole knot. The shadows are therefore marked afresh, the wall is
    // tested again, and the starts are copied only below this block.
    if (!engine.recentres || !recentre_knot_in_lattice(engine)) return false;
    if constexpr (kProjected) init_plattice(engine);
    if (!inside_wall(engine.size, edge.start + v, d)) return false;
  }
  const int n = edge.next;
  const IntVector3 start = edge.start, end = engine.edges[n].start, p1 = start + v, p2 = end + v;
  if (engine.at(p1) == 1 || engine.at(p2) == 1) return false;
  if constexpr (kProjected)
    if (plattice_occupied(engine, start, d) || plattice_occupied(engine, p1, edge.direction) ||
        plattice_occupied(engine, p2, opposite(d)))
      return false;
  if (engine.energy_filtering) {
    // The new ring runs p, start, p1, p2, end, nn. Start and end are no longer neighbours, so
    // their pair now counts. The ranges count no pair twice; that of start and p2 lies in none of
    // them and is added by itself.
    const int nn = engine.next(n), nnn = engine.next(nn), p = edge.prev, pp = engine.prev(p);
    const double before = site_energy(engine, start, nn, pp) + site_energy(engine, end, nnn, p);
    const double after = pair_energy(start, p2) + site_energy(engine, start, n, pp) + site_energy(engine, p1, n, p) +
                         site_energy(engine, p2, nn, p) + site_energy(engine, end, nnn, p);
    if (!energy_allows(before, after)) return false;
  }
  push_aside<kProjected>(engine, e, d);
  return true;
}

/// In one of the directions that neither neighbour of e takes.
template <bool kProjected>
bool perform_plus2_move_alt(CubicLatticeKnot& engine, int e) {
  const LatticeEdge& edge = engine.edges[e];
  const Direction next = engine.edges[edge.next].direction, previous = engine.edges[edge.prev].direction;
  Direction d;
  // The direction of next would put p2 on the ring's own next site, and the opposite of previous
  // would put p1 on the one before. At least two of the four directions remain, so the loop can
  // end.
  do d = kPerpendicular[edge.direction][random_int_range(0, 4)];
  while (d == next || d == opposite(previous));
  return perform_plus2_move<kProjected>(engine, e, d);
}

/// Flips the corner between e and the next edge, which must be perpendicular.
template <bool kProjected>
bool perform_0_move(CubicLatticeKnot& engine, int e) {
  // With e East from (0, 0, 0) and the next edge North from (1, 0, 0), q is (0, 1, 0): e turns
  // North and the next edge runs East from q.
  LatticeEdge& edge = engine.edges[e];
  LatticeEdge& next = engine.edges[edge.next];
  if (engine.frozen(e) || engine.frozen(edge.next)) return false;
  const IntVector3 q = edge.start + kUnit[next.direction];
  std::uint8_t& site = engine.at(q);
  if (site == 1) return false;
  if constexpr (kProjected)
    if (plattice_occupied(engine, edge.start, next.direction) || plattice_occupied(engine, q, edge.direction))
      return false;
  if (engine.energy_filtering) {
    // The old and the new corner have the same two neighbours on the ring, so one range, which
    // leaves both out, serves for both sites.
    const int from = engine.next(next.next), to = edge.prev;
    if (!energy_allows(site_energy(engine, next.start, from, to), site_energy(engine, q, from, to))) return false;
  }
  if constexpr (kProjected)
    for (const int moved : {e, edge.next}) set_plattice(engine, moved, false);
  std::swap(edge.direction, next.direction);
  engine.at(next.start) = 0;
  next.start = q;
  site = 1;
  if constexpr (kProjected)
    for (const int moved : {e, edge.next}) set_plattice(engine, moved, true);
  ++engine.moves[1];
  return true;
}

/// Takes the U out that e forms with its neighbours.
template <bool kProjected>
bool perform_minus2_move(CubicLatticeKnot& engine, int e) {
  LatticeEdge& edge = engine.edges[e];
  const LatticeComponent& component = engine.components[edge.component];
  const int p = edge.prev, n = edge.next;
  // A square has to stay: without its U only two edges lying on each other would be left.
  if (component.nedges < 5 || component.nedges < component.limits.lower) return false;
  if (engine.frozen(p) || engine.frozen(n)) return false;
  const IntVector3 start = engine.edges[p].start;
  if (engine.energy_filtering) {
    const int nn = engine.next(n), nnn = engine.next(nn), nnnn = engine.next(nnn);
    const int pp = engine.prev(p), ppp = engine.prev(pp);
    const IntVector3 &s = edge.start, &t = engine.edges[n].start, &end = engine.edges[nn].start;
    // The ring runs pp, start, s, t, end, nnn, and s and t vanish. The pairs of start with t and
    // end are counted at start, that of s with end at s, so the later ranges leave them out.
    const double before = site_energy(engine, start, n, ppp) + site_energy(engine, s, nn, pp) +
                          site_energy(engine, t, nnn, pp) + site_energy(engine, end, nnnn, pp);
    const double after = site_energy(engine, start, nnn, ppp) + site_energy(engine, end, nnnn, pp);
    if (!energy_allows(before, after)) return false;
  }
  if constexpr (kProjected) {
    if (plattice_occupied(engine, start, edge.direction)) return false;
    for (const int moved : {p, e, n}) set_plattice(engine, moved, false);
  }
  engine.at(edge.start) = 0;
  engine.at(engine.edges[n].start) = 0;
  delete_Edge(engine, p);
  delete_Edge(engine, n);
  edge.start = start;
  if constexpr (kProjected) set_plattice(engine, e, true);
  ++engine.moves[0];
  return true;
}

/// At one end of e or the other, by chance.
bool flip_corner_beside(CubicLatticeKnot& engine, int e) {
  const LatticeEdge& edge = engine.edges[e];
  const bool corner_before = edge.direction != engine.edges[edge.prev].direction;
  const bool corner_behind = edge.direction != engine.edges[edge.next].direction;
  if (!corner_before && !corner_behind) return false;
  // The end is drawn whether it has a corner or not, so each corner gets the chance 1/2 whatever
  // the other end looks like.
  if (random_uniform() < 0.5) return corner_before && perform_0_move<false>(engine, edge.prev);
  return corner_behind && perform_0_move<false>(engine, e);
}

/// A random movable edge; -1: there is none.
int choose_edge(const CubicLatticeKnot& engine) {
  // Frozen edges fill the first frozen_count places of the pool. With 3 frozen edges of 10, the
  // places 3 to 9 are drawn from.
  if (engine.frozen_count == engine.edges_in_use) return -1;
  return engine.pool[random_int_range(engine.frozen_count, engine.edges_in_use)];
}

/// Displaces e in each of the four ways with the chance that belongs to the change of length.
template <bool kProjected>
bool bfacf_step(CubicLatticeKnot& engine, int e, const MoveProbabilities& chance) {
  const LatticeEdge& edge = engine.edges[e];
  const Direction d = edge.direction, previous = engine.edges[edge.prev].direction,
                  next = engine.edges[edge.next].direction;
  // One number serves the whole step: the interval it falls in names the move, and beyond the last
  // bound nothing is attempted.
  const double u = random_uniform();
  if (d == previous && d == next)
    return u < chance.plus2_4 && perform_plus2_move<kProjected>(engine, e, kPerpendicular[d][random_int_range(0, 4)]);
  if (next != d && previous == opposite(next)) {  // a U
    if (u < chance.minus2) return perform_minus2_move<kProjected>(engine, e);
    return u < chance.minus2_plus2_3 && perform_plus2_move_alt<kProjected>(engine, e);
  }
  if (d == previous || d == next) {
    // The only corner lies behind e when the previous edge runs straight into e, else before it,
    // where it belongs to edge.prev.
    if (u < chance.zero) return perform_0_move<kProjected>(engine, d == previous ? e : edge.prev);
    return u < chance.zero_plus2_3 && perform_plus2_move_alt<kProjected>(engine, e);
  }
  if (u < chance.zero_2) return perform_0_move<kProjected>(engine, u < chance.zero ? edge.prev : e);
  return u < chance.zero_2_plus2_2 && perform_plus2_move_alt<kProjected>(engine, e);
}

}  // namespace

bool perform_move(CubicLatticeKnot& engine) {
  const int e = choose_edge(engine);
  return e >= 0 && bfacf_step<false>(engine, e, engine.component_of(e).probabilities);
}

bool x_perform_move(CubicLatticeKnot& engine) {
  const int e = choose_edge(engine);
  return e >= 0 && bfacf_step<true>(engine, e, engine.component_of(e).probabilities);
}

bool perform_move_q(CubicLatticeKnot& engine) {
  // The table is indexed by the length of a component, which is at most edges_in_use, so this
  // keeps the index inside it.
  if (engine.edges_in_use >= std::ssize(engine.q_probabilities)) return false;
  const int e = choose_edge(engine);
  if (e < 0) return false;
  return bfacf_step<false>(engine, e, engine.q_probabilities[engine.component_of(e).nedges]);
}

bool perform_move_kjc(CubicLatticeKnot& engine) {
  const int e = choose_edge(engine);
  if (e < 0) return false;
  const LatticeEdge& edge = engine.edges[e];
  const Direction d = edge.direction, previous = engine.edges[edge.prev].direction,
                  next = engine.edges[edge.next].direction;
  if (next != d && previous == opposite(next)) {
    // The U turns about the line through its ends. The length stays, so its limits have no say, and a knot at the wall
    // moves to the middle while it is whole.
    const Direction to = kPerpendicular[d][random_int_range(0, 4)];
    if (engine.recentres && !inside_wall(engine.size, engine.edges[edge.prev].start + kUnit[to], to))
      recentre_knot_in_lattice(engine);
    // The length between the two halves exists only for a moment, so the limits mustn't judge it.
    // With recentres false the second half refuses at the wall instead of shifting a knot that
    // lacks its U.
    const Kept limits(engine.components[edge.component].limits, EdgeLimits{});
    const Kept stays(engine.recentres, false);
    if (!perform_minus2_move<false>(engine, e)) return false;
    // Now e lies on the line through the U's ends. Pushing it towards previous restores the old U,
    // whose two sites have just been freed, so push_aside needs no tests.
    if (!perform_plus2_move<false>(engine, e, to)) push_aside<false>(engine, e, previous);  // back
    return true;
  }
  return flip_corner_beside(engine, e);
}

bool perform_move_move0_only(CubicLatticeKnot& engine) {
  const int e = choose_edge(engine);
  return e >= 0 && flip_corner_beside(engine, e);
}

void init_probabilities_q(CubicLatticeKnot& engine, bool verbose, double z, double q) {
  if (verbose) output_textf("*** initializing q_prob with S = %d, z = %f, q = %f\n", kMostQLengths, z, q);
  engine.q_probabilities.assign(kMostQLengths, {});
  double most = 1;
  // down at n equals up at n - 2, so growing from n - 2 and shrinking from n have chances in the
  // ratio of the two weights. For q = 2 and n = 4, up is 1.5 z^2 and down 2 z^2. Starting at 4
  // keeps n - 2 above zero.
  for (int n = 4; n < kMostQLengths; ++n) {
    // The ratio of the weights of two lengths; the powers themselves could overflow.
    const double up = z * z * std::pow((n + 2.0) / n, q - 1), down = z * z * std::pow(n / (n - 2.0), q - 1);
    // For q = 1 and z = 0.2, plus is 0.036 and minus 0.893, so that minus + 3 plus, all the ways
    // to move a U, make 1.
    const double plus = up / (1 + 3 * up), minus = 1 / (1 + 3 * down);
    const MoveProbabilities chance(minus, (plus + minus) / 2, plus);
    engine.q_probabilities[n] = chance;
    most = std::max({most, chance.minus2_plus2_3, chance.zero_plus2_3, chance.plus2_4});
  }
  // For q < 1 the ways to move an edge would have more than all chances, and the last ones too few of them.
  if (clearly_less(1, most))
    for (MoveProbabilities& chance : engine.q_probabilities)
      chance = {chance.minus2 / most, chance.zero / most, chance.plus2 / most};
}

// Must run before the first x_perform_move, and again after starts change by other means such as
// recentring, because the moves update only the bonds they touch.
void init_plattice(CubicLatticeKnot& engine) {
  engine.projected_bonds.assign(3 * std::size_t(engine.size.x) * engine.size.y, 0);
  engine.for_each_edge([&](int e) { set_plattice(engine, e, true); });
}

LatticeStep lattice_step_of(int method) {
  constexpr LatticeStep kSteps[] = {perform_move,   perform_move_kjc,  perform_move_move0_only, perform_move_q,
                                    x_perform_move, perform_move_pivot};  // in the order of the methods
  // The method must be exactly one flag: kBfacfQ = 8 has the bit number 3 and gives
  // perform_move_q.
  return kSteps[bit_index(unsigned(method))];
}

}  // namespace vortikal
