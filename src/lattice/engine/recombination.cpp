/*
 * Finds pairs of edges on opposite sides of a unit square and reconnects the knot across the other
 * two sides. recombo_scan_sites lists the pairs that the shared recombination_rules admit, and
 * perform_recombination carries one out. Antiparallel edges exchange their successors, which
 * splits one ring or joins two; parallel ones go to invert, which reverses the part between them.
 * Every edge keeps its start, so the occupied sites stay the same and only links, directions and
 * components need care.
 */
#include "lattice/engine/recombination.h"

#include <utility>

#include "core/output.h"
#include "lattice/engine/checks.h"

namespace vortikal {

RecombinationRules recombination_rules;

namespace {

/// A single edge lies between them.
bool one_between(const CubicLatticeKnot& engine, int e, int g) {
  // Exchanging successors across such a pair would cut off a ring of just two edges, so both the
  // scan and the move leave it out.
  return engine.next(e) == engine.prev(g) || engine.prev(e) == engine.next(g);
}
bool distance_allowed(const CubicLatticeKnot& engine, int e, int g) {
  const RecombinationRules& rules = recombination_rules;
  // The default rules admit any distance, which spares working it out for every pair. Otherwise
  // both bounds are included: 3 and 8 admit 3 to 8.
  if (rules.least <= 0 && rules.most == 0) return true;
  const int distance = clk_arc_distance(engine, e, g);
  return distance >= rules.least && (rules.most == 0 || distance <= rules.most);
}

/// Gives the edges of every ring their component, and counts them.
void number_components(CubicLatticeKnot& engine) {
  // Relies on the links and on each `first` being right already; nedges and the edges' component
  // numbers follow from them.
  for (int k = 0; k < std::ssize(engine.components); ++k) {
    LatticeComponent& c = engine.components[k];
    c.nedges = 0;
    int e = c.first;
    do engine.edges[e].component = k, ++c.nedges;
    while ((e = engine.next(e)) != c.first);
  }
}

/// Turns the part between two parallel edges round.
Recombined invert(CubicLatticeKnot& engine, int e1, int e2) {
  if (engine.edges[e1].component != engine.edges[e2].component) return {};
  if (direction_of(engine.edges[e2].start - engine.edges[e1].start) == kNoDirection)
    return {false, "impossible situation perform_recombination_inverted () A"};
  if (engine.next(e1) == e2 || engine.prev(e1) == e2)
    return {false, "impossible situation perform_recombination_inverted () B"};
  // For a ring e1, x, y, e2, behind, the part is e2, y, x, and the new order e1, e2, y, x, behind.
  // e1 and x then form the two new sides of the square.
  const int behind = engine.next(e2);
  std::vector<int> part;
  for (int e = e2; e != e1; e = engine.prev(e)) part.push_back(e);
  int last = e1;
  for (const int e : part) link_edges(engine, std::exchange(last, e), e);
  link_edges(engine, last, behind);
  // An edge keeps its start and turns round, so it takes the place of the next one of the part.
  const bool first_is_frozen = engine.frozen(part[0]);
  // Going upwards reads each neighbour's state before it is overwritten; that of the first must be
  // saved beforehand. If only the middle one of three is frozen, afterwards only the first is.
  for (std::size_t i = 0; i < part.size(); ++i)
    freezeEdge(engine, part[i], i + 1 < part.size() ? engine.frozen(part[i + 1]) : first_is_frozen);
  bool aimed = aim_edge(engine, e1);
  for (const int e : part) aimed = aimed && aim_edge(engine, e);
  if (!aimed) return {false, "invalid increment detected"};
  LatticeComponent& c = engine.components[engine.edges[e1].component];
  c.last = engine.prev(c.first);
  if (const int code = clk_validate(engine))
    return {false, text_printf("fails at end of perform_recombination_inverted() with code %d", code)};
  return {true};
}

}  // namespace

std::vector<EdgePair> recombo_scan_sites(const CubicLatticeKnot& engine) {
  const bool direct = recombination_rules.direct;
  const bool only_joining = recombination_rules.limiting && engine.components.size() > 1;
  const EdgeMap map(engine);
  std::vector<EdgePair> sites;
  engine.for_each_edge([&](int e) {
    const LatticeEdge& edge = engine.edges[e];
    if (engine.component_of(e).open) return;
    const Direction wanted = direct ? opposite(edge.direction) : edge.direction;
    for (const Direction p : kPerpendicular[edge.direction]) {
      const int h = map.starting_at(edge.start + kUnit[p]);
      if (h < 0 || engine.component_of(h).open) continue;
      // An antiparallel partner ends at the site beside e's start, so it is the edge before the
      // one starting there; a parallel partner starts there itself.
      const int g = direct ? engine.prev(h) : h;
      const LatticeEdge& other = engine.edges[g];
      // Each pair turns up from both of its edges, and g < e keeps one of the two.
      if (g < e && other.direction == wanted && !(direct && only_joining && other.component == edge.component) &&
          !one_between(engine, e, g) && distance_allowed(engine, e, g))
        sites.push_back({e, g});
    }
  });
  return sites;
}

Recombined perform_recombination(CubicLatticeKnot& engine, int e1, int e2) {
  if (one_between(engine, e1, e2)) return {};
  const Direction d1 = engine.edges[e1].direction, d2 = engine.edges[e2].direction;
  if (d1 == d2) return invert(engine, e1, e2);
  if (d1 != opposite(d2)) return {false, "edges are not anti-parallel as expected!"};
  if (direction_of(engine.edges[e2].start - engine.end_of(e1)) == kNoDirection)
    return {false, "invalid increment found!"};
  const int k1 = engine.edges[e1].component, k2 = engine.edges[e2].component;
  const bool split = k1 == k2;
  if (split && (engine.components[k1].nedges < 5 || (recombination_rules.limiting && engine.components.size() > 1)))
    return {};
  const int next1 = engine.next(e1), next2 = engine.next(e2);
  // With e1 East from (0, 0) and e2 West from (1, 1), e1 now runs North to (0, 1) and e2 South to
  // (1, 0), each followed by the other's old successor.
  link_edges(engine, e1, next2);
  link_edges(engine, e2, next1);
  aim_edge(engine, e1);
  aim_edge(engine, e2);
  const auto take_ring = [&](LatticeComponent& c, int first) { c.first = first, c.last = engine.prev(first); };
  take_ring(engine.components[k1], e1);
  if (split) {
    // The new ring starts as a copy and so inherits the settings of the old one, but not what it
    // is shown by or its look.
    engine.components.push_back(engine.components[k1]);
    take_ring(engine.components.back(), e2);
    engine.components.back().shown_by = -1;
    ComponentRecord& look = engine.components.back().look;
    look.first = 0, look.last = -1;
    look.red = look.green = look.blue = 0;
    look.name.clear();
  } else {
    // The joined ring keeps the look of the component with the lower number, whichever edge was
    // named first.
    if (k2 < k1) {
      engine.components[k1].look = engine.components[k2].look;
      engine.components[k1].shown_by = engine.components[k2].shown_by;
    }
    engine.components.erase(engine.components.begin() + k2);
  }
  // Adding or erasing a component shifts numbers and lengths, so all edges are numbered afresh.
  number_components(engine);
  return {true};
}

}  // namespace vortikal
