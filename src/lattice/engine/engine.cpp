/*
 * Turns the link into self-avoiding paths on the cubic lattice and keeps the records that moves
 * rely on. Loading runs from the beads through lattice_paths to put_knot_in_lattice, which builds
 * a second knot beside the engine and lets it take over once its sites have proved distinct,
 * inside the box and clear of obstacles. Three records must agree: the rings with each component's
 * first, last and count, the pool with each edge's place in it, and the byte for each site. Code
 * that shifts the starts clears the sites before and marks them afterwards.
 */
#include "lattice/engine/engine.h"

#include <algorithm>
#include <cmath>
#include <numeric>
#include <span>
#include <utility>

#include "construct/shaping/transform.h"
#include "core/link.h"
#include "core/numbers.h"
#include "core/output.h"
#include "core/strings.h"
#include "dynamics/measures/shape_measures.h"
#include "lattice/engine/edge_map.h"

namespace vortikal {

LatticeSize lattice_size;
EdgeLimits default_edge_limits;

MoveProbabilities::MoveProbabilities(double minus, double none, double plus)
    : minus2(minus),
      zero(none),
      plus2(plus),
      plus2_4(4 * plus),
      zero_plus2_3(none + 3 * plus),
      minus2_plus2_3(minus + 3 * plus),
      zero_2(2 * none),
      zero_2_plus2_2(2 * none + 2 * plus) {}
// The chances come out so that minus2 + 3 plus2 and 2 zero + 2 plus2 both make 1. With z = 1, d is
// 4 and each chance is 1/4; with z = 0 they are 1, 1/2 and 0.
MoveProbabilities MoveProbabilities::from_fugacity(double z) {
  const double d = 1 + 3 * z * z;
  return {1 / d, (1 + z * z) / (2 * d), z * z / d};
}

namespace {

constexpr int kLatticeCapacity = 108'000;  // edges

IntVector3 middle_site(const LatticeSize& size) {
  return {size.x / 2, size.y / 2, size.z / 2};
}
IntVector3 middle_of(const LatticeBox& box) {
  return ivec_from_vec(0.5 * vec_from_ivec(box.low + box.high));
}
/// Places the knot, whose edges start at centred sites, and marks its vertices.
void init_lattice(CubicLatticeKnot& engine, const IntVector3& centre) {
  // The centre lands on the middle site: for size 256 and centre 10 the offset is 118 along that
  // axis. Marking comes last, as it goes by the shifted starts, and it checks no bounds.
  engine.offset = middle_site(engine.size) - centre;
  engine.for_each_edge([&](int e) { engine.edges[e].start += engine.offset; });
  clk_mark_vertices(engine, 1);
}

bool fits_box(const Box& box) {
  const Vector3 extent = box.high - box.low;
  // With size 256 a knot may span 254; an extent of 254.4 still passes, 254.5 doesn't.
  const int most[] = {lattice_size.x - 2, lattice_size.y - 2, lattice_size.z - 2};
  for (int axis = 0; axis < 3; ++axis)
    if (!(extent[axis] < most[axis] + 0.5)) {  // there may be some jitter
      report_messagef("!too big (%.0f) in the %c-direction, maximum is %d!", extent[axis], "xyz"[axis], most[axis]);
      return false;
    }
  return true;
}
bool near_middle(const Box& box) {
  const int half[] = {lattice_size.x / 2 - 2, lattice_size.y / 2 - 2, lattice_size.z / 2 - 2};
  for (int axis = 0; axis < 3; ++axis)
    if (box.low[axis] < -half[axis] || box.high[axis] > half[axis]) return false;
  return true;
}

/// Both lie on one line of the lattice, or their sites are neighbours.
bool keeps_to_lattice(const Vector3& p, const Vector3& q) {
  constexpr double kBeside = 0.1;
  // True unless both coordinates lie within 0.1 of the same line. Only the axis along which the
  // cylinder runs may say so: (0, 0, 0) to (5, 0, 0) passes, to (5, 3, 0) fails.
  const auto off_line = [](double a, double b) {
    const double line = std::round(a);
    return std::fabs(a - line) > kBeside || std::fabs(b - line) > kBeside;
  };
  return off_line(p.x, q.x) + off_line(p.y, q.y) + off_line(p.z, q.z) <= 1 ||
         direction_of(ivec_from_vec(q) - ivec_from_vec(p)) != kNoDirection;
}

/// Two vertices at one site would break every later move, one outside the box the memory. A message about them, or "".
std::string unsound_vertices(const CubicLatticeKnot& engine, const IntVector3& offset) {
  std::vector<IntVector3> sites;
  engine.for_each_vertex([&](const IntVector3& p) { sites.push_back(p); });
  for (const IntVector3& p : sites)
    if (!engine.size.contains(p + offset)) return "!the knot doesn't fit into the lattice";
  // Sorting puts equal sites side by side, so one pass over neighbours finds a double one.
  std::ranges::sort(sites, {}, [](const IntVector3& p) { return std::array{p.x, p.y, p.z}; });
  const auto twice = std::ranges::adjacent_find(sites);
  if (twice == sites.end()) return "";
  return text_printf("!two beads share the lattice site (%d, %d, %d)", twice->x, twice->y, twice->z);
}

/// The user holds it; the ends of an open arc don't move anyway.
bool is_held(const CubicLatticeKnot& engine, int e) {
  return engine.frozen(e) && !engine.ends_an_arc(e);
}
/// Holds the edges that the older knot had at the places of these paths, and whole components in every form of theirs.
void freeze_as_before(CubicLatticeKnot& engine, const CubicLatticeKnot& old, const std::vector<LatticePath>& paths) {
  for (const LatticeComponent& c : engine.components)
    if (c.open)
      for (const int end : {c.first, c.last}) freezeEdge(engine, end);
  if (old.frozen_count == 0) return;
  std::vector<int> held(old.components.size()), now;
  for (const LatticeComponent& c : old.components) now.push_back(c.in_link());
  // Counts the held edges of each old component. The counts go down as edges are found again, and
  // what is left is reported as thawed.
  old.for_each_edge([&](int e) { held[old.edges[e].component] += is_held(old, e); });
  for (std::size_t k = 0; k < held.size(); ++k) {
    const LatticeComponent& c = old.components[k];
    const bool whole = held[k] > 0 && held[k] == c.nedges - 2 * c.open;
    if (whole) freeze_component(engine, now[k], true);
    // Zero ends the search for this component: it is frozen as a whole already, or the link no
    // longer has it and its edges aren't to be reported.
    if (whole || now[k] < 0) held[k] = 0;
  }
  const EdgeMap map(old);
  for (std::size_t k = 0; k < paths.size(); ++k)
    for (int i = 0, e = engine.components[k].first; i < engine.components[k].nedges; ++i, e = engine.next(e)) {
      const IntVector3 start = paths[k][i] + old.offset, end = paths[k][(i + 1) % paths[k].size()] + old.offset;
      for (const auto& [from, to] : {std::pair(start, end), std::pair(end, start)}) {
        const int was = map.starting_at(from);
        if (was < 0 || old.end_of(was) != to || !is_held(old, was)) continue;
        int& left = held[old.edges[was].component];
        if (left == 0 || now[old.edges[was].component] != int(k)) continue;
        freezeEdge(engine, e);
        --left;
      }
    }
  if (const int lost = std::accumulate(held.begin(), held.end(), 0))
    report_message(count_noun(lost, "frozen edge") + " thawed: the knot has none there any more");
}

}  // namespace

// Without the bound of four, a path of two sites would close, since its ends are neighbours.
bool closes(const LatticePath& path) {
  return path.size() >= 4 && direction_of(path.front() - path.back()) != kNoDirection;
}
Chains link_from(const Vector3& origin) {
  Chains chains;
  for (int k = 0; k < link.component_count; ++k) {
    const auto first = link.position.begin() + link.component[k].first;
    for (Vector3& p : chains.emplace_back(first, first + link.component[k].beads())) p -= origin;
  }
  return chains;
}
std::vector<LatticePath> lattice_paths(const Chains& places, int& misfit) {
  std::vector<LatticePath> paths;
  double length = 0;
  misfit = -1;
  for (int k = 0; k < std::ssize(places); ++k) {
    const std::vector<Vector3>& chain = places[k];
    LatticePath& path = paths.emplace_back();
    // Adds the sites from p up to but without q, so that a joint isn't entered twice: (0, 0, 0) to
    // (3, 0, 0) adds x = 0, 1 and 2. The length, summed over all components, is tested before a
    // far-off bead can fill the memory with sites.
    const auto go = [&](const Vector3& p, const Vector3& q) {
      length += vec_dist(p, q);
      if (std::max(length, vec_length(q)) > kLatticeCapacity || !keeps_to_lattice(p, q)) return false;
      embed_it(ivec_from_vec(p), ivec_from_vec(q), [&](const IntVector3& site) { path.push_back(site); });
      return true;
    };
    for (std::size_t i = 1; i < chain.size(); ++i)
      if (!go(chain[i - 1], chain[i])) {
        misfit = link.component[k].first + int(i) - 1;
        return paths;
      }
    // A closing cylinder along the lattice adds the last bead as its first site. Otherwise that
    // bead is added alone, without a misfit, and the sites decide later whether the path closes.
    if (!chain.empty() && (!link.component[k].closed || !go(chain.back(), chain.front())))
      path.push_back(ivec_from_vec(chain.back()));
  }
  return paths;
}

std::unique_ptr<CubicLatticeKnot> bfacf_input_start_configuration_from_arena() {
  if (link.bead_count < 4 || link.component_count < 1) {
    report_message("!can't do it for one reason or another");
    return nullptr;
  }
  const Box box = knot_bbox();
  if (!fits_box(box)) return nullptr;
  if (link.bead_count > kLatticeCapacity) {
    report_messagef("!too many edges (%d), the maximum is %d", link.bead_count, kLatticeCapacity);
    return nullptr;
  }
  if (!near_middle(box)) {
    output_text("centering knot before loading it into BFACF engine\n");
    centre_link();
  }
  static int engines = 0;
  auto engine = std::make_unique<CubicLatticeKnot>();
  engine->number = ++engines;
  engine->size = lattice_size;
  // put_knot_in_lattice takes the offset as the place to keep, so this puts the link's origin on
  // the middle site.
  engine->offset = middle_site(lattice_size);
  engine->edges.resize(kLatticeCapacity);
  engine->pool.resize(kLatticeCapacity);
  engine->occupancy.resize(lattice_size.sites());
  return put_link_in_lattice(*engine) ? std::move(engine) : nullptr;
}

void clk_mark_vertices(CubicLatticeKnot& engine, std::uint8_t value) {
  engine.for_each_vertex([&](const IntVector3& p) { engine.at(p) = value; });
}
// Starts and offset change by the same amount, so the centred coordinates stay as they were,
// unlike in bring_knot_to_origin.
bool recentre_knot_in_lattice(CubicLatticeKnot& engine) {
  const LatticeBox box = clk_get_extent(engine);
  const IntVector3 extent = box.extent();
  if (extent.x > engine.size.x - 2 || extent.y > engine.size.y - 2 || extent.z > engine.size.z - 2) return false;
  const IntVector3 centre = middle_of(box);
  if (engine.offset == middle_site(engine.size) - centre) return true;  // which a knot that fills the box asks often
  // Clearing needs the old starts; after the shift the sites left behind would stay taken.
  clk_mark_vertices(engine, 0);
  engine.for_each_edge([&](int e) { engine.edges[e].start -= engine.offset; });
  init_lattice(engine, centre);
  return true;
}

// Here the centred coordinates do change, by the amount returned. Zero comes back both when the
// middle was there already and when the knot is too large.
IntVector3 bring_knot_to_origin(CubicLatticeKnot& engine) {
  const LatticeBox box = clk_get_extent(engine);
  const IntVector3 extent = box.extent(), twice = box.low + box.high;
  // Negative sums are rounded down too: low -3 and high 0 give -2, and then the box from -1 to 2
  // gives 0.
  const IntVector3 middle{twice.x >> 1, twice.y >> 1, twice.z >> 1};  // once is enough: halves are always cut down
  if (middle == IntVector3{} || extent.x > engine.size.x - 2 || extent.y > engine.size.y - 2 ||
      extent.z > engine.size.z - 2)
    return {};
  clk_mark_vertices(engine, 0);
  engine.for_each_edge([&](int e) { engine.edges[e].start -= engine.offset + middle; });
  init_lattice(engine, {});
  return middle;
}

std::string put_knot_in_lattice(CubicLatticeKnot& engine, const std::vector<LatticePath>& paths,
                                const std::vector<LatticePath>& before) {
  std::vector<std::uint8_t> sites = std::move(engine.occupancy);  // too large for a copy
  CubicLatticeKnot now = engine;
  // The engine needs its sites back for the tests below and for each return with a message; `now`
  // gets them when nothing can fail any more.
  engine.occupancy = std::move(sites);
  // With the pool in plain order take_edge hands out 0, 1, 2 and so on. The code below relies on
  // it when it names c.last and e + 1 before those edges are taken.
  for (int i = 0; i < now.capacity(); ++i) now.pool[i] = now.edges[i].locpool = i;
  now.edges_in_use = now.frozen_count = 0;
  now.components.clear();
  for (std::size_t k = 0; k < paths.size(); ++k) {
    const LatticePath& path = paths[k];
    LatticeComponent c;
    c.limits = default_edge_limits;
    // A component keeps the settings it had under this number in the link; a new one copies those
    // of the engine's last component. The default limits serve an engine without components.
    const auto old = std::ranges::find(engine.components, int(k), &LatticeComponent::in_link);
    if (!engine.components.empty()) c = old != engine.components.end() ? *old : engine.components.back();
    c.shown_by = int(k);
    c.open = !closes(path);
    // Four sites make 4 edges in a ring but 3 in an open arc; a single bead comes to 0 and is
    // refused.
    c.nedges = int(path.size()) - c.open;
    if (c.nedges < 1) return "!a component of one bead can't be put on the lattice";
    if (now.edges_in_use + c.nedges > now.capacity())
      return text_printf("!too many edges, the maximum is %d", now.capacity());
    c.first = now.edges_in_use;
    c.last = c.first + c.nedges - 1;
    now.components.push_back(c);
    for (int i = 0; i < c.nedges; ++i) {
      const int e = take_edge(now, int(k));
      now.edges[e].start = path[std::size_t(i)];
      now.edges[e].direction = direction_of(path[std::size_t(i + 1) % path.size()] - path[std::size_t(i)]);
      link_edges(now, e, e == c.last ? c.first : e + 1);
    }
  }
  now.offset = {};
  const LatticeBox box = clk_get_extent(now);
  const auto fits = [&](const IntVector3& offset) {
    return now.size.contains(box.low + offset) && now.size.contains(box.high + offset);
  };
  // Moves may have carried the knot so far off that its old place lies outside the box by now.
  const IntVector3 centre =
      now.recentres && !fits(engine.offset) ? middle_of(box) : middle_site(now.size) - engine.offset;
  // Tested with the offset that init_lattice will set, while the engine is still untouched.
  if (const std::string failure = unsound_vertices(now, middle_site(now.size) - centre); !failure.empty())
    return failure;
  // The old knot gives up its sites first, else it would be an obstacle to its own new place. If
  // something else is in the way, they are marked again.
  clk_mark_vertices(engine, 0);
  bool blocked = false;
  now.for_each_vertex([&](const IntVector3& p) { blocked |= engine.taken(p + middle_site(now.size) - centre); });
  if (blocked) {
    clk_mark_vertices(engine, 1);
    return "!obstacles on the lattice are in the way";
  }
  now.occupancy = std::move(engine.occupancy);
  init_lattice(now, centre);
  // Edge i is looked up at step i of these paths, so an old path can stand in only when it has as
  // many sites as the new one. `before` must not have more components than `paths`.
  std::vector<LatticePath> places = paths;
  for (std::size_t k = 0; k < before.size(); ++k)
    if (before[k].size() == places[k].size()) places[k] = before[k];
  freeze_as_before(now, engine, places);
  engine = std::move(now);
  return "";
}

bool put_link_in_lattice(CubicLatticeKnot& engine) {
  int misfit = -1;
  // Takes bead 0's distance from its lattice site off every bead, so a link that is shifted as a
  // whole still fits. There must be a bead 0.
  const Chains chains = link_from(link.position[0] - vec_from_ivec(ivec_from_vec(link.position[0])));
  const std::vector<LatticePath> paths = lattice_paths(chains, misfit);
  if (misfit >= 0) {
    const int k = component_of_bead(misfit), i = misfit - link.component[k].first;
    const IntVector3 step = ivec_from_vec(chains[k][i + 1]) - ivec_from_vec(chains[k][i]);
    return report_failure(
        text_printf("!bad increment of (%d, %d, %d) seen at bead #%d\n", step.x, step.y, step.z, misfit + 1));
  }
  if (const std::string failure = put_knot_in_lattice(engine, paths); !failure.empty()) return report_failure(failure);
  for (int k = 0; k < link.component_count; ++k)
    if (link.component[k].closed == engine.components[k].open)
      report_messagef(link.component[k].closed ? "component #%d doesn't close on the lattice, so it is open there"
                                               : "the ends of component #%d are neighbours, so the lattice closes it",
                      k);
  return true;
}

// The first free place borders on the movable edges, so raising the count makes the edge a movable
// one. The caller must make sure that one is free and set its start and direction.
int take_edge(CubicLatticeKnot& engine, int component) {
  const int e = engine.pool[engine.edges_in_use++];
  engine.edges[e].component = component;
  return e;
}
void delete_Edge(CubicLatticeKnot& engine, int e) {
  // Thawed first, because the last edge in use fills the gap below, and in a frozen place it would
  // become frozen.
  freezeEdge(engine, e, false);
  LatticeEdge& edge = engine.edges[e];
  LatticeComponent& component = engine.components[edge.component];
  if (component.first == e) component.first = edge.next;
  if (component.last == e) component.last = edge.prev;
  --component.nedges;
  link_edges(engine, edge.prev, edge.next);
  // With 5 in use and e at place 2, the edge at place 4 moves to 2, and e becomes the first free
  // one at 4.
  const int other = engine.pool[--engine.edges_in_use];
  engine.pool[edge.locpool] = other;
  engine.edges[other].locpool = edge.locpool;
  engine.pool[engine.edges_in_use] = e;
  edge.locpool = engine.edges_in_use;
}
void link_edges(CubicLatticeKnot& engine, int e, int next) {
  engine.edges[e].next = next;
  engine.edges[next].prev = e;
}
// On failure the old direction stays. Behind the last edge of an open arc the ring leads back to
// the first, so there the answer says nothing about the free end.
bool aim_edge(CubicLatticeKnot& engine, int e) {
  LatticeEdge& edge = engine.edges[e];
  const Direction d = direction_of(engine.edges[edge.next].start - edge.start);
  if (d == kNoDirection) return false;
  edge.direction = d;
  return true;
}

// Thawing passes over the ends of an open arc too, so they stay frozen. A number out of range,
// such as -1, changes nothing.
bool freeze_component(CubicLatticeKnot& engine, int number, bool freeze) {
  if (number < 0 || number >= std::ssize(engine.components)) return false;
  const LatticeComponent& c = engine.components[number];
  for (int i = 0, e = c.first; i < c.nedges; ++i, e = engine.next(e))
    if (!engine.ends_an_arc(e)) freezeEdge(engine, e, freeze);  // the ends never move
  return true;
}
// Swaps the edge across the border at frozen_count. With 2 frozen and the pool 5 4 9 7, freezing 7
// gives 5 4 7 9 and a count of 3; thawing lowers the count first and swaps with the last frozen
// edge. The early return keeps an edge from being counted twice.
void freezeEdge(CubicLatticeKnot& engine, int e, bool freeze) {
  if (engine.frozen(e) == freeze) return;
  const int place = engine.edges[e].locpool;
  const int with = freeze ? engine.frozen_count++ : --engine.frozen_count;
  std::swap(engine.pool[place], engine.pool[with]);
  engine.edges[engine.pool[place]].locpool = place;
  engine.edges[e].locpool = with;
}
void clk_set_nedge_limit(CubicLatticeKnot& engine, const EdgeLimits& limits, int number) {
  for (int k = 0; k < std::ssize(engine.components); ++k)
    if (number < 0 || number == k) engine.components[k].limits = limits;
}

// Free edges keep starts from earlier use, so only the part of the pool in use is searched. The
// time grows with the knot; EdgeMap suits many lookups better.
int clk_get_edge(const CubicLatticeKnot& engine, const IntVector3& site) {
  const std::span in_use = std::span(engine.pool).first(std::size_t(engine.edges_in_use));
  const auto found = std::ranges::find(in_use, site + engine.offset, [&](int e) { return engine.edges[e].start; });
  return found == in_use.end() ? -1 : *found;
}
LatticeBox clk_get_extent(const CubicLatticeKnot& engine) {
  if (engine.components.empty()) return {};
  const IntVector3& first = engine.edges[engine.components[0].first].start;
  LatticeBox box{first, first};
  engine.for_each_vertex([&](const IntVector3& p) { box = box.with(p); });
  return {box.low - engine.offset, box.high - engine.offset};
}
LatticeBox LatticeBox::with(const IntVector3& p) const {
  return {{std::min(low.x, p.x), std::min(low.y, p.y), std::min(low.z, p.z)},
          {std::max(high.x, p.x), std::max(high.y, p.y), std::max(high.z, p.z)}};
}
// Two walkers leave e1 in opposite directions until one reaches e2: in a ring of 10, an edge 8
// ahead is 2 steps behind. At least one step is made, so e1 = e2 gives the full ring. In an open
// arc a walker waits at the end it reaches.
int clk_arc_distance(const CubicLatticeKnot& engine, int e1, int e2) {
  if (engine.edges[e1].component != engine.edges[e2].component) return kOtherComponent;
  const LatticeComponent& c = engine.component_of(e1);
  if (c.open && e1 == e2) return 0;
  int steps = 0;
  for (int forward = e1, backward = e1; steps == 0 || (forward != e2 && backward != e2); ++steps) {
    if (!c.open || forward != c.last) forward = engine.next(forward);
    if (!c.open || backward != c.first) backward = engine.prev(backward);
  }
  return steps;
}
// Counts the edges that differ in direction from the one before: 4 for a unit square. The first
// edge of an open arc is compared with itself, hence the extra one, and a straight arc has 1.
int bfacf_number_sticks(const CubicLatticeKnot& engine) {
  int sticks = 0;
  engine.for_each_edge([&](int e) { sticks += engine.edges[e].direction != engine.direction_before(e); });
  for (const LatticeComponent& c : engine.components) sticks += c.open;  // the first one begins at no turn
  return sticks;
}

}  // namespace vortikal
