#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "command/meta.h"
#include "core/kept_beads.h"
#include "core/link.h"
#include "lattice/engine/directions.h"

namespace vortikal {

/// Sizes of the box in which lattice knots live.
struct LatticeSize {
  int x = 256, y = 256, z = 256;
  std::size_t sites() const { return std::size_t(x) * y * z; }
  bool cubic() const { return x == y && y == z; }
  bool contains(const IntVector3& p) const { return p.x >= 0 && p.y >= 0 && p.z >= 0 && p.x < x && p.y < y && p.z < z; }
};

/// One unit edge. Edges are named by their number, which never changes.
struct LatticeEdge {
  int prev = 0, next = 0;  ///< the ring, of open arcs too
  IntVector3 start;        ///< site in the box
  int locpool = 0;         ///< place in the pool
  int component = 0;
  Direction direction = kNorth;
};

/// The chances of a move that changes the length by -2, 0 and +2, and the sums that the moves compare with.
struct MoveProbabilities {
  MoveProbabilities() = default;
  MoveProbabilities(double minus2, double zero, double plus2);
  /// With z as the weight of a bond.
  static MoveProbabilities from_fugacity(double z);

  double minus2 = 0, zero = 0, plus2 = 0;
  double plus2_4 = 0, zero_plus2_3 = 0, minus2_plus2_3 = 0, zero_2 = 0, zero_2_plus2_2 = 0;
};

struct EdgeLimits {
  int lower = 0, upper = 2'000'000'000;
};

/// A closed polygon or an open arc.
struct LatticeComponent {
  int first = 0, last = 0;  ///< edges; last is the one before first
  int nedges = 0;
  bool open = false;
  EdgeLimits limits;
  double z = 0;
  MoveProbabilities probabilities;
  KeptComponent shown_by = -1;  ///< the link's component
  ComponentRecord look;         ///< that component as it was last
  /// The number of that component; -1 while the link hasn't got it.
  int in_link() const { return shown_by.of_present_link() ? shown_by.number() : -1; }
};

/// Points for the beads of each component.
using Chains = std::vector<std::vector<Vector3>>;

/// Self-avoiding polygons on the cubic lattice, ready for Monte Carlo moves. The pool holds the numbers of all edges:
/// first the frozen ones, then the movable ones, then those that are free. A byte for each site tells whether it is
/// taken, by the knot or by an obstacle.
///
/// "Centred" coordinates are those of the link: a site of the box minus `offset`.
struct CubicLatticeKnot {
  int number = 0;  ///< another one for each that is loaded
  LatticeSize size;
  IntVector3 offset;
  std::vector<LatticeEdge> edges;
  std::vector<int> pool;
  int edges_in_use = 0, frozen_count = 0;
  bool recentres = true;  ///< a knot that reaches the wall moves back to the middle
  bool energy_filtering = false;
  bool other_type = false;  ///< a move may have made another knot since it was shown
  std::vector<std::uint8_t> occupancy;
  std::vector<std::uint8_t> projected_bonds;  ///< empty unless moves respect the projection; see init_plattice
  std::vector<LatticeComponent> components;
  std::array<long, 6> wall_hits{};      ///< by direction
  std::array<std::int64_t, 3> moves{};  ///< done: -2, 0, +2
  std::int64_t pivots = 0;
  std::int64_t iterations = 0;                     ///< attempts
  std::vector<MoveProbabilities> q_probabilities;  ///< by length
  std::shared_ptr<const Chains> shown;             ///< the beads of the link when the two were last the same
  std::string name, file;                          ///< of that link
  MetaList meta;

  int capacity() const { return int(pool.size()); }
  std::size_t index(const IntVector3& p) const {
    return std::size_t(p.x) + std::size_t(size.x) * (std::size_t(p.y) + std::size_t(size.y) * std::size_t(p.z));
  }
  std::uint8_t& at(const IntVector3& p) { return occupancy[index(p)]; }
  /// What lies outside the box counts as taken.
  bool taken(const IntVector3& p) const { return !size.contains(p) || occupancy[index(p)] == 1; }
  IntVector3 end_of(int e) const { return edges[e].start + kUnit[edges[e].direction]; }
  int next(int e) const { return edges[e].next; }
  int prev(int e) const { return edges[e].prev; }
  /// No move changes it: it is held, or it ends an open arc.
  bool frozen(int e) const { return edges[e].locpool < frozen_count; }
  const LatticeComponent& component_of(int e) const { return components[edges[e].component]; }
  bool ends_an_arc(int e) const {
    const LatticeComponent& c = component_of(e);
    return c.open && (e == c.first || e == c.last);
  }
  /// Of the edge before or behind e; at the end of an open arc e's own.
  Direction direction_before(int e) const {
    const LatticeComponent& c = component_of(e);
    return edges[c.open && e == c.first ? e : prev(e)].direction;
  }
  Direction direction_behind(int e) const {
    const LatticeComponent& c = component_of(e);
    return edges[c.open && e == c.last ? e : next(e)].direction;
  }

  /// Calls back with every edge, by components and along the ring.
  template <class Callback>
  void for_each_edge(Callback callback) const {
    for (const LatticeComponent& c : components)
      for (int i = 0, e = c.first; i < c.nedges; ++i, e = edges[e].next) callback(e);
  }
  /// The start of every edge, and the free ends of open arcs.
  template <class Callback>
  void for_each_vertex(Callback callback) const {
    for (const LatticeComponent& c : components) {
      for (int i = 0, e = c.first; i < c.nedges; ++i, e = edges[e].next) callback(edges[e].start);
      if (c.open) callback(end_of(c.last));
    }
  }
};

/// What new engines get.
extern LatticeSize lattice_size;
extern EdgeLimits default_edge_limits;

/// The components of a knot as centred sites, each one step from the one before.
using LatticePath = std::vector<IntVector3>;
bool closes(const LatticePath& path);
/// The beads of the link as they are seen from there.
Chains link_from(const Vector3& origin);
/// Leads through places for the beads of the link, which may be anywhere on the lines of the lattice: corners alone
/// will do. At a cylinder that leaves the lines it ends, with its bead in `misfit`, which else is -1.
std::vector<LatticePath> lattice_paths(const Chains& places, int& misfit);
/// Gives the engine the knot of the link, whose components lie along these paths. Obstacles stay where they are, and
/// what was frozen stays so, also where the knot was turned: then `before` are the paths of its old place. When the new
/// ones don't fit the lattice, nothing changes, and the answer is a message about it; else "".
std::string put_knot_in_lattice(CubicLatticeKnot& engine, const std::vector<LatticePath>& paths,
                                const std::vector<LatticePath>& before = {});
/// The same for the link as it lies; false after a message.
bool put_link_in_lattice(CubicLatticeKnot& engine);
/// The link as an engine; none after a message.
std::unique_ptr<CubicLatticeKnot> bfacf_input_start_configuration_from_arena();

/// Gives the value to the sites of the knot.
void clk_mark_vertices(CubicLatticeKnot& engine, std::uint8_t value);
/// Moves the middle of the knot to the middle of the box; false when the knot is too large for that.
bool recentre_knot_in_lattice(CubicLatticeKnot& engine);

/// The same, and the middle of the box becomes its centred site 0; how far its middle was from there.
IntVector3 bring_knot_to_origin(CubicLatticeKnot& engine);

// For moves.

/// Takes a free edge for a component; the caller links it into the ring and counts it there.
int take_edge(CubicLatticeKnot& engine, int component);
/// Takes an edge out of its ring and frees it. The sites stay as they are.
void delete_Edge(CubicLatticeKnot& engine, int e);
void link_edges(CubicLatticeKnot& engine, int e, int next);
/// The direction of e from its start and that of the next edge; false when these aren't neighbours.
bool aim_edge(CubicLatticeKnot& engine, int e);

// Frozen edges don't move.

bool freeze_component(CubicLatticeKnot& engine, int number, bool freeze);
void freezeEdge(CubicLatticeKnot& engine, int e, bool freeze = true);
/// Of one component, or of all with -1.
void clk_set_nedge_limit(CubicLatticeKnot& engine, const EdgeLimits& limits, int number);

// Questions. Sites are centred.

int clk_get_edge(const CubicLatticeKnot& engine, const IntVector3& site);  ///< -1: none starts there
struct LatticeBox {
  IntVector3 low, high;
  IntVector3 extent() const { return high - low; }
  LatticeBox with(const IntVector3& p) const;
};
LatticeBox clk_get_extent(const CubicLatticeKnot& engine);
inline constexpr int kOtherComponent = 1'000'000'000;
/// Steps from e1 to e2 along the shorter way, the whole ring for e1 = e2; kOtherComponent between components. An open
/// arc has one way only.
int clk_arc_distance(const CubicLatticeKnot& engine, int e1, int e2);
/// Places where the knot turns.
int bfacf_number_sticks(const CubicLatticeKnot& engine);

}  // namespace vortikal
