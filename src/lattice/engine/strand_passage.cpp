/*
 * Finds places where two strands can pass through each other, and rebuilds the edges there. A
 * clasp is two dips hooked into each other; flattening both swaps their middles and takes four
 * edges out. A parallel site is two straight stretches two steps apart; one of them gets looped
 * round the other with ten new edges. Both passes look up partners in a map made beforehand, so
 * they stop at the first success, when that map no longer fits the edges.
 */
#include "lattice/engine/strand_passage.h"

#include "core/numbers.h"
#include "core/output.h"
#include "lattice/engine/checks.h"

namespace vortikal {

namespace {

constexpr int kShortestToPass = 24;

/// The direction in which a dip opens whose bottom runs from the edge before e to e; kNoDirection when there is none.
Direction dip_at(const CubicLatticeKnot& engine, int e) {
  const int p = engine.prev(e), pp = engine.prev(p), n = engine.next(e);
  const Direction d = engine.edges[e].direction, up = engine.edges[n].direction;
  // With a bottom that runs east in a dip that opens upwards, pp, p, e and n go down, east, east,
  // up.
  if (engine.edges[p].direction != d || !perpendicular(d, up) || engine.edges[pp].direction != opposite(up))
    return kNoDirection;
  return engine.ends_an_arc(e) || engine.ends_an_arc(p) ? kNoDirection : up;
}

/// Pulls a dip flat, which takes its two walls out.
void flatten_dip(CubicLatticeKnot& engine, int e) {
  const int p = engine.prev(e), pp = engine.prev(p), n = engine.next(e);
  // Only the two bottom corners are freed. The middles of the two dips change places, so both
  // middle sites stay taken, which is right only once the partner is flattened too.
  engine.at(engine.edges[p].start) = 0;
  engine.at(engine.edges[n].start) = 0;
  engine.edges[p].start = engine.edges[pp].start;
  engine.edges[e].start = engine.end_of(p);
  delete_Edge(engine, pp);
  delete_Edge(engine, n);
}
bool dip_can_move(const CubicLatticeKnot& engine, int e) {
  const int p = engine.prev(e);
  return !engine.frozen(e) && !engine.frozen(p) && !engine.frozen(engine.prev(p)) && !engine.frozen(engine.next(e));
}

/// Some edge of the component, then all others along the ring, until the callback is true.
template <class Callback>
bool from_random_edge(const CubicLatticeKnot& engine, int component, Callback callback) {
  const LatticeComponent& c = engine.components[component];
  int e = c.first;
  for (int i = random_int_range(0, c.nedges); i > 0; --i) e = engine.next(e);
  // The length is read before the loop. A callback that changes edges has to return true, as e may
  // be gone afterwards.
  for (int i = 0, n = c.nedges; i < n; ++i, e = engine.next(e))
    if (callback(e)) return true;
  return false;
}

/// Winds the strand of e round its partner.
bool bfacf_parsite_pass(CubicLatticeKnot& engine, const EdgeMap& map, int e) {
  // The loop has nine starts and the partner's detour three; each reuses one edge, so 8 + 2 are
  // new.
  constexpr int kNewEdges = 10;
  const int f = is_parsite(engine, map, e);
  if (f < 0 || engine.edges_in_use + kNewEdges > engine.capacity()) return false;
  const int p = engine.prev(e), q = engine.prev(f), after_e = engine.next(e), after_f = engine.next(f);
  for (const int moved : {p, e, q, f})
    if (engine.frozen(moved)) return false;
  output_text(edge_info(engine, "ep", e));

  const IntVector3 at = engine.edges[p].start, d = kUnit[engine.edges[e].direction], up = kUnit[kUp];
  const IntVector3 k2 = engine.edges[f].start - engine.edges[e].start, k{k2.x / 2, k2.y / 2, 0};
  /// Leads the strand from one edge over new starts to another. The first of them is that of an edge it has.
  const auto reroute = [&](int from, int own, std::initializer_list<IntVector3> starts, int to) {
    const int component = engine.edges[own].component;
    int last = from;
    for (const IntVector3& start : starts) {
      const int edge = last == from ? own : take_edge(engine, component);
      engine.components[component].nedges += edge != own;
      engine.edges[edge].start = start;
      engine.at(start) = 1;
      link_edges(engine, last, edge);
      aim_edge(engine, last);
      last = edge;
    }
    link_edges(engine, last, to);
    aim_edge(engine, last);
    LatticeComponent& c = engine.components[component];
    // New edges come behind the one that is kept, so the final one takes over as the component's
    // last.
    if (c.last == own) c.last = last;
  };
  // Up, across above the partner, down through the start that f gives up, back underneath and up
  // to e's old start.
  reroute(p, e,
          {at + up, at + up + d, at + up + d + k, at + up + d + k2, at + d + k2, at - up + d + k2, at - up + d + k,
           at - up + d, at + d},
          after_e);
  // The partner moves one step towards e and so runs through the middle of the loop, at + d + k.
  reroute(q, f, {at + k, at + k + d, at + k + d + d}, after_f);
  return true;
}

}  // namespace

int is_tight_clasp(const CubicLatticeKnot& engine, const EdgeMap& map, int e) {
  const Direction up = dip_at(engine, e);
  if (up == kNoDirection) return -1;
  const IntVector3 start = engine.edges[e].start, above = start + kUnit[up];
  const IntVector3 side = kUnit[cross_direction(engine.edges[e].direction, up)];
  // A partner's bottom and the lower ends of its walls must hold these five sites, so a free one
  // settles the matter without the map.
  for (const IntVector3& site : {above, start + side, start - side, above + side, above - side})
    if (!engine.taken(site)) return -1;
  const int f = map.starting_at(above);
  return f >= 0 && dip_at(engine, f) == opposite(up) ? f : -1;
}

int is_parsite(const CubicLatticeKnot& engine, const EdgeMap& map, int e) {
  const Direction d = engine.edges[e].direction;
  if (d == kUp || d == kDown || engine.edges[engine.prev(e)].direction != d || engine.ends_an_arc(e)) return -1;
  const IntVector3 at = engine.edges[e].start, centred = at - engine.offset;
  // The partner is sought only on the side away from the middle: for e running north at centred x
  // = 3 it is a strand at x = 5.
  const Direction side =
      d == kNorth || d == kSouth ? (centred.x >= 1 ? kEast : kWest) : (centred.y >= 1 ? kNorth : kSouth);
  const IntVector3 k = kUnit[side], along = kUnit[d], up = kUnit[kUp], p = at - along, t = at + k + k;
  // First the three sites between the strands, then those above and below. They include all ten
  // that a pass newly fills.
  for (const IntVector3& site :
       {p + k, p + k + along, p + k + along + along, p + up, p + up + along, p + up + along + k, p + up + along + k + k,
        t - up, t - up - k, t - up - k - k, t - up - k - k + along})
    if (engine.taken(site)) return -1;
  const int f = map.starting_at(t);
  const bool parallel = f >= 0 && engine.edges[f].direction == d && engine.edges[engine.prev(f)].direction == d;
  return parallel && !engine.ends_an_arc(f) ? f : -1;
}

std::vector<EdgePair> find_tight_clasps(const CubicLatticeKnot& engine) {
  const EdgeMap map(engine);
  std::vector<EdgePair> clasps;
  engine.for_each_edge([&](int e) {
    const int f = is_tight_clasp(engine, map, e);
    // A clasp is found from both of its middles; the comparison keeps one of the two finds.
    if (f >= 0 && f < e) clasps.push_back({e, f});
  });
  return clasps;
}
std::vector<EdgePair> find_parsites(const CubicLatticeKnot& engine) {
  const EdgeMap map(engine);
  std::vector<EdgePair> sites;
  engine.for_each_edge([&](int e) {
    if (const int f = is_parsite(engine, map, e); f >= 0) sites.push_back({e, f});
  });
  return sites;
}

bool bfacf_strand_pass(CubicLatticeKnot& engine) {
  if (engine.edges_in_use < kShortestToPass) return false;
  const EdgeMap map(engine);
  for (int k = 0; k < std::ssize(engine.components); ++k) {
    const bool passed = from_random_edge(engine, k, [&](int e) {
      const int f = is_tight_clasp(engine, map, e);
      // Both dips are tested before either is flattened, since one flat dip alone would leave two
      // strands on the same site.
      if (f < 0 || !dip_can_move(engine, e) || !dip_can_move(engine, f)) return false;
      flatten_dip(engine, e);
      flatten_dip(engine, f);
      return true;
    });
    if (passed) return true;
  }
  return false;
}

bool clk_random_parsite_pass(CubicLatticeKnot& engine) {
  if (engine.edges_in_use < kShortestToPass || engine.components.size() > 1) return false;
  const EdgeMap map(engine);
  return from_random_edge(engine, 0, [&](int e) { return bfacf_parsite_pass(engine, map, e); });
}

}  // namespace vortikal
