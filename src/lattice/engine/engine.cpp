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
  engine.offset = middle_site(engine.size) - centre;
  engine.for_each_edge([&](int e) { engine.edges[e].start += engine.offset; });
  clk_mark_vertices(engine, 1);
}

bool fits_box(const Box& box) {
  const Vector3 extent = box.high - box.low;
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
  std::ranges::sort(sites, {}, [](const IntVector3& p) { return std::array{p.x, p.y, p.z}; });
  const auto twice = std::ranges::adjacent_find(sites);
  if (twice == sites.end()) return "";
  return text_printf("!two beads share the lattice site (%d, %d, %d)", twice->x, twice->y, twice->z);
}

/// The user holds it; the ends of an open arc don't move anyway.
bool is_held(const CubicLatticeKnot& engine, int e) {
  return engine.frozen(e) && !engine.ends_an_arc(e);
}
/// Holds the edges that the older knot had at the same places, and whole components in every form of theirs.
void freeze_as_before(CubicLatticeKnot& engine, const CubicLatticeKnot& old) {
  for (const LatticeComponent& c : engine.components)
    if (c.open)
      for (const int end : {c.first, c.last}) freezeEdge(engine, end);
  if (old.frozen_count == 0) return;
  std::vector<int> held(old.components.size());
  old.for_each_edge([&](int e) { held[old.edges[e].component] += is_held(old, e); });
  std::vector<int> missing = held;
  const EdgeMap map(old);
  engine.for_each_edge([&](int e) {
    const IntVector3 start = engine.edges[e].start - engine.offset + old.offset,
                     end = start + kUnit[engine.edges[e].direction];
    for (const auto& [from, to] : {std::pair(start, end), std::pair(end, start)}) {
      const int was = map.starting_at(from);
      if (was < 0 || old.end_of(was) != to || !is_held(old, was)) continue;
      freezeEdge(engine, e);
      --missing[old.edges[was].component];
    }
  });
  if (held.size() == engine.components.size())
    for (int k = 0; k < std::ssize(held); ++k)
      if (const LatticeComponent& c = old.components[k]; held[k] > 0 && held[k] == c.nedges - 2 * c.open) {
        freeze_component(engine, k, true);
        missing[k] = 0;
      }
  if (const int lost = std::accumulate(missing.begin(), missing.end(), 0))
    report_message(count_noun(lost, "frozen edge") + " thawed: the knot has none there any more");
}

}  // namespace

bool closes(const LatticePath& path) {
  return path.size() >= 4 && direction_of(path.front() - path.back()) != kNoDirection;
}
std::vector<LatticePath> paths_of_link(const Vector3& origin, int& misfit) {
  std::vector<LatticePath> paths;
  double length = 0;
  misfit = -1;
  for (int k = 0; k < link.component_count; ++k) {
    const ComponentRecord& c = link.component[k];
    LatticePath& path = paths.emplace_back();
    const auto go = [&](int bead, int next) {
      const Vector3 p = link.position[bead] - origin, q = link.position[next] - origin;
      length += vec_dist(p, q);
      if (std::max(length, vec_length(q)) > kLatticeCapacity || !keeps_to_lattice(p, q)) return false;
      embed_it(ivec_from_vec(p), ivec_from_vec(q), [&](const IntVector3& site) { path.push_back(site); });
      return true;
    };
    for (misfit = c.first; misfit < c.last; ++misfit)
      if (!go(misfit, misfit + 1)) return paths;
    if (c.beads() > 0 && (!c.closed || !go(c.last, c.first)))
      path.push_back(ivec_from_vec(link.position[c.last] - origin));
  }
  misfit = -1;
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
  int misfit = -1;
  const Vector3 origin = link.position[0] - vec_from_ivec(ivec_from_vec(link.position[0]));
  const std::vector<LatticePath> paths = paths_of_link(origin, misfit);
  if (misfit >= 0) {
    const IntVector3 step =
        ivec_from_vec(link.position[misfit + 1] - origin) - ivec_from_vec(link.position[misfit] - origin);
    report_messagef("!bad increment of (%d, %d, %d) seen at bead #%d\n", step.x, step.y, step.z, misfit + 1);
    return nullptr;
  }
  auto engine = std::make_unique<CubicLatticeKnot>();
  engine->size = lattice_size;
  engine->offset = middle_site(lattice_size);
  engine->edges.resize(kLatticeCapacity);
  engine->pool.resize(kLatticeCapacity);
  engine->occupancy.resize(lattice_size.sites());
  if (const std::string failure = put_knot_in_lattice(*engine, paths); !failure.empty()) {
    report_message(failure);
    return nullptr;
  }
  for (int k = 0; k < link.component_count; ++k)
    if (link.component[k].closed == engine->components[k].open)
      report_messagef(link.component[k].closed ? "component #%d doesn't close on the lattice, so it is open there"
                                               : "the ends of component #%d are neighbours, so the lattice closes it",
                      k);
  return engine;
}

void clk_mark_vertices(CubicLatticeKnot& engine, std::uint8_t value) {
  engine.for_each_vertex([&](const IntVector3& p) { engine.at(p) = value; });
}
bool recentre_knot_in_lattice(CubicLatticeKnot& engine) {
  const LatticeBox box = clk_get_extent(engine);
  const IntVector3 extent = box.extent();
  if (extent.x > engine.size.x - 2 || extent.y > engine.size.y - 2 || extent.z > engine.size.z - 2) return false;
  const IntVector3 centre = middle_of(box);
  if (engine.offset == middle_site(engine.size) - centre) return true;  // which a knot that fills the box asks often
  clk_mark_vertices(engine, 0);
  engine.for_each_edge([&](int e) { engine.edges[e].start -= engine.offset; });
  init_lattice(engine, centre);
  return true;
}

IntVector3 bring_knot_to_origin(CubicLatticeKnot& engine) {
  const LatticeBox box = clk_get_extent(engine);
  const IntVector3 extent = box.extent(), twice = box.low + box.high;
  const IntVector3 middle{twice.x >> 1, twice.y >> 1, twice.z >> 1};  // once is enough: halves are always cut down
  if (middle == IntVector3{} || extent.x > engine.size.x - 2 || extent.y > engine.size.y - 2 ||
      extent.z > engine.size.z - 2)
    return {};
  clk_mark_vertices(engine, 0);
  engine.for_each_edge([&](int e) { engine.edges[e].start -= engine.offset + middle; });
  init_lattice(engine, {});
  return middle;
}

std::string put_knot_in_lattice(CubicLatticeKnot& engine, const std::vector<LatticePath>& paths) {
  std::vector<std::uint8_t> sites = std::move(engine.occupancy);  // too large for a copy
  CubicLatticeKnot now = engine;
  engine.occupancy = std::move(sites);
  for (int i = 0; i < now.capacity(); ++i) now.pool[i] = now.edges[i].locpool = i;
  now.edges_in_use = now.frozen_count = 0;
  now.components.clear();
  for (std::size_t k = 0; k < paths.size(); ++k) {
    const LatticePath& path = paths[k];
    LatticeComponent c;
    c.limits = default_edge_limits;
    if (!engine.components.empty()) c = engine.components[std::min(k, engine.components.size() - 1)];
    c.open = !closes(path);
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
  if (const std::string failure = unsound_vertices(now, middle_site(now.size) - centre); !failure.empty())
    return failure;
  clk_mark_vertices(engine, 0);
  now.occupancy = std::move(engine.occupancy);
  init_lattice(now, centre);
  freeze_as_before(now, engine);
  engine = std::move(now);
  return "";
}

int take_edge(CubicLatticeKnot& engine, int component) {
  const int e = engine.pool[engine.edges_in_use++];
  engine.edges[e].component = component;
  return e;
}
void delete_Edge(CubicLatticeKnot& engine, int e) {
  freezeEdge(engine, e, false);
  LatticeEdge& edge = engine.edges[e];
  LatticeComponent& component = engine.components[edge.component];
  if (component.first == e) component.first = edge.next;
  if (component.last == e) component.last = edge.prev;
  --component.nedges;
  link_edges(engine, edge.prev, edge.next);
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
bool aim_edge(CubicLatticeKnot& engine, int e) {
  LatticeEdge& edge = engine.edges[e];
  const Direction d = direction_of(engine.edges[edge.next].start - edge.start);
  if (d == kNoDirection) return false;
  edge.direction = d;
  return true;
}

bool freeze_component(CubicLatticeKnot& engine, int number, bool freeze) {
  if (number < 0 || number >= std::ssize(engine.components)) return false;
  const LatticeComponent& c = engine.components[number];
  for (int i = 0, e = c.first; i < c.nedges; ++i, e = engine.next(e))
    if (!engine.ends_an_arc(e)) freezeEdge(engine, e, freeze);  // the ends never move
  return true;
}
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
int bfacf_number_sticks(const CubicLatticeKnot& engine) {
  int sticks = 0;
  engine.for_each_edge([&](int e) { sticks += engine.edges[e].direction != engine.direction_before(e); });
  for (const LatticeComponent& c : engine.components) sticks += c.open;  // the first one begins at no turn
  return sticks;
}

}  // namespace vortikal
