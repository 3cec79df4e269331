/*
 * Tests whether the engine's linked edges, edge pool and occupancy marks agree, and prints them
 * for diagnosis. The structural test only reads and stops at the first fault, while the site test
 * clears the knot's marks for a while and puts them back, so nothing else may use the occupancy
 * meanwhile. The text output shows single edges or writes the whole knot as a table.
 */
#include "lattice/engine/checks.h"

#include "core/files.h"
#include "core/output.h"
#include "lattice/engine/strand_passage.h"

namespace vortikal {

LatticeFault clk_validate(const CubicLatticeKnot& engine) {
  // Pool and edges must point at each other, so no edge can stand in the pool twice.
  for (int i = 0; i < engine.edges_in_use; ++i)
    if (engine.edges[engine.pool[i]].locpool != i) return kWrongPoolPlace;
  long edges = 0;
  for (int k = 0; k < std::ssize(engine.components); ++k) {
    const LatticeComponent& c = engine.components[k];
    // A closed path on the cubic lattice needs at least 4 edges; an open one may be shorter.
    if (c.nedges < 4 && !c.open) return kTooShort;
    int e = c.first;
    for (int i = 0; i < c.nedges; ++i, e = engine.next(e)) {
      const LatticeEdge& edge = engine.edges[e];
      if (engine.next(edge.prev) != e) return kPreviousDoesNotLink;
      if (engine.prev(edge.next) != e) return kNextDoesNotLink;
      if (edge.component != k) return kWrongComponent;
      if (!engine.size.contains(edge.start) || !engine.taken(edge.start)) return kSiteNotMarked;
      // The last edge of an open component is linked to its first as in a ring, but needn't end
      // where that one starts.
      if (!(c.open && e == c.last) && engine.end_of(e) != engine.edges[edge.next].start) return kNotConnected;
    }
    if (e != c.first || engine.next(c.last) != c.first) return kRingDoesNotClose;
    edges += c.nedges;
  }
  // Each walk may be sound while the pool still holds edges that no component reaches; the sum
  // shows that.
  return edges == engine.edges_in_use ? kConsistent : kWrongCount;
}

bool clk_check_lattice(CubicLatticeKnot& engine) {
  constexpr long kMostListed = 10;
  long occupied = 0, empty = 0, others = 0;
  for (std::size_t k = 0; k < engine.components.size(); ++k) output_text("checking lattice ... ");
  engine.for_each_edge([&](int e) {
    const IntVector3& p = engine.edges[e].start;
    engine.at(p) == 1 ? ++occupied : ++empty;
    if (engine.at(p) != 1 && empty <= kMostListed)
      output_textf("\n\nlattice location %d %d %d for edge with ID %d is not OCCUPIED!\n", p.x, p.y, p.z, e);
  });
  // With the knot's own marks gone, whatever is still nonzero belongs to something else, obstacles
  // included.
  clk_mark_vertices(engine, 0);
  output_textf("\n\nfound %ld OCCUPIED, %ld EMPTY\n\n", occupied, empty);
  output_text("\n\nchecking entire lattice to see if it's EMPTY\n");
  std::size_t i = 0;
  for (int z = 0; z < engine.size.z; ++z)
    for (int y = 0; y < engine.size.y; ++y)
      for (int x = 0; x < engine.size.x; ++x)
        if (engine.occupancy[i++] && ++others <= kMostListed)
          output_textf("\n\nlattice location %d %d %d is not EMPTY as it should be!\n\n", x, y, z);
  if (others > kMostListed) output_textf("%ld locations are not EMPTY\n", others);
  // Must come before the return, or a failed check would leave the knot without its marks.
  clk_mark_vertices(engine, 1);
  if (empty || others) return false;
  output_text("lattice checks out!\n");
  return true;
}

std::string edge_info(const CubicLatticeKnot& engine, const char* label, int e) {
  constexpr int kMiddle = 128;
  const LatticeEdge& edge = engine.edges[e];
  const IntVector3 &p = edge.start, &step = kUnit[edge.direction];
  std::string line = text_printf("%s, ID %d, loc %d %d %d, dir %d %d %d : %s, prev %d, next %d, ", label, e,
                                 p.x - kMiddle, p.y - kMiddle, p.z - kMiddle, step.x, step.y, step.z,
                                 kDirectionNames[edge.direction], edge.prev, edge.next);
  // An N isn't always a fault: the last edge of an open strand usually gives YYNY, as its end
  // doesn't meet the first edge.
  for (const bool sound : {engine.prev(edge.next) == e, engine.next(edge.prev) == e,
                           engine.end_of(e) == engine.edges[edge.next].start, engine.end_of(edge.prev) == p})
    line += sound ? 'Y' : 'N';
  return line + '\n';
}

// False when the file can't be opened or committed. Places are written relative to the engine's
// offset, unlike the fixed 128 of `edge_info`.
bool clk_verbose_knot_path_info(const CubicLatticeKnot& engine, const std::string& path) {
  OutputFile file(path);
  if (!file) return false;
  const EdgeMap map(engine);
  file.write("ID, component, xstart, ystart, zstart, direction, locpool, prev, next, tclasp, parsite\n");
  engine.for_each_edge([&](int e) {
    const LatticeEdge& edge = engine.edges[e];
    const IntVector3 p = edge.start - engine.offset;
    file.printf("%d, %d, %d, %d, %d, %s, %d, %d, %d, %d, %d\n", e, edge.component, p.x, p.y, p.z,
                kDirectionNames[edge.direction], edge.locpool, edge.prev, edge.next, is_tight_clasp(engine, map, e),
                is_parsite(engine, map, e));
  });
  return file.commit();
}

}  // namespace vortikal
