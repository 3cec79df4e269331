/*
 * Fills, inverts and grows the occupied sites of the lattice, and counts which moves a knot has.
 * The filling functions write to the same occupancy that the moves test, so filled sites act as
 * obstacles. Boxes and spheres come in the knot's coordinates and are shifted by engine.offset,
 * while loops over the array use lattice coordinates. The counting functions change nothing and go
 * round the edges, looking at the directions beside each and at the sites a move would need.
 */
#include "lattice/engine/sites.h"

#include <algorithm>
#include <cmath>

#include "command/arguments.h"

namespace vortikal {

namespace {

constexpr std::uint8_t kGrown = 2;

/// Where e's next corner would flip to, when there is one.
std::optional<IntVector3> flip_site(const CubicLatticeKnot& engine, int e) {
  // In an open component the last edge is followed by the first only in the links, so there is no
  // corner between them.
  const LatticeEdge &edge = engine.edges[e], &next = engine.edges[edge.next];
  const LatticeComponent& c = engine.components[edge.component];
  if (!perpendicular(edge.direction, next.direction) || (c.open && e == c.last)) return {};
  return edge.start + kUnit[next.direction];
}

bool corner_flips(const CubicLatticeKnot& engine, int e) {
  const auto site = flip_site(engine, e);
  return site && !engine.taken(*site) && !engine.frozen(e) && !engine.frozen(engine.next(e));
}

int count_plus2_moves(const CubicLatticeKnot& engine, int e) {
  const LatticeEdge& edge = engine.edges[e];
  const Direction previous = engine.edges[edge.prev].direction, next = engine.edges[edge.next].direction;
  const IntVector3 end = engine.end_of(e);
  // Of the four sideways directions, those that a neighbouring edge already occupies drop out, as
  // in perform_plus2_move_alt; walls and limits aren't considered.
  return int(std::ranges::count_if(kPerpendicular[edge.direction], [&](Direction d) {
    return d != next && d != opposite(previous) && !engine.taken(edge.start + kUnit[d]) &&
           !engine.taken(end + kUnit[d]);
  }));
}

}  // namespace

void clk_fill_box(CubicLatticeKnot& engine, std::uint8_t value, const LatticeBox& box) {
  // The different bounds for low and high make a box wholly outside come out empty: at size 10, 12
  // to 15 becomes 10 to 9, and -5 to -2 becomes 0 to -1.
  const auto clip = [](int& low, int& high, int offset, int size) {
    low = int(std::clamp(long(low) + offset, 0L, long(size)));
    high = int(std::clamp(long(high) + offset, -1L, long(size) - 1));
  };
  IntVector3 low = box.low, high = box.high;
  clip(low.x, high.x, engine.offset.x, engine.size.x);
  clip(low.y, high.y, engine.offset.y, engine.size.y);
  clip(low.z, high.z, engine.offset.z, engine.size.z);
  // The loops skip an empty range of y or z by themselves, but fill_n needs a row that exists.
  if (low.x > high.x) return;
  for (int z = low.z; z <= high.z; ++z)
    for (int y = low.y; y <= high.y; ++y) std::fill_n(&engine.at({low.x, y, z}), high.x - low.x + 1, value);
}

void bfacf_set_lattice_sphere(CubicLatticeKnot& engine, std::uint8_t value, double r, const Vector3& centre) {
  const Vector3 c = centre + vec_from_ivec(engine.offset);
  // The bounds leave the outermost layer of the lattice untouched. They only narrow the search;
  // the distance decides, and a site exactly r away stays out.
  const auto first = [r](double middle) { return int(std::clamp(std::floor(middle - r), 1.0, 1e9)); };
  const auto last = [r](double middle, int size) { return int(std::clamp(std::ceil(middle + r), -1.0, size - 2.0)); };
  for (int z = first(c.z); z <= last(c.z, engine.size.z); ++z)
    for (int y = first(c.y); y <= last(c.y, engine.size.y); ++y)
      for (int x = first(c.x); x <= last(c.x, engine.size.x); ++x)
        if (vec_dist2({double(x), double(y), double(z)}, c) < r * r) engine.at({x, y, z}) = value;
}

void invert_lattice(CubicLatticeKnot& engine) {
  // Any value other than 1 counts as empty and becomes 1.
  for (std::uint8_t& site : engine.occupancy) site = site != 1;
}

void dilate_lattice(CubicLatticeKnot& engine) {
  // The offsets of the neighbours along x, y and z. Leaving out the outermost layer keeps them
  // inside the array, and marking new sites with kGrown instead of 1 stops them from growing
  // further in the same pass.
  const std::ptrdiff_t steps[] = {1, engine.size.x, std::ptrdiff_t(engine.size.x) * engine.size.y};
  for (int z = 1; z <= engine.size.z - 2; ++z)
    for (int y = 1; y <= engine.size.y - 2; ++y) {
      std::uint8_t* site = &engine.at({1, y, z});
      for (int x = 1; x <= engine.size.x - 2; ++x, ++site)
        if (*site == 1)
          for (const std::ptrdiff_t step : steps)
            for (std::uint8_t* neighbour : {site - step, site + step})
              if (*neighbour == 0) *neighbour = kGrown;
    }
  std::ranges::replace(engine.occupancy, kGrown, std::uint8_t(1));
}

void fill_clear_0moves(CubicLatticeKnot& engine, std::uint8_t value) {
  engine.for_each_edge([&](int e) {
    if (const auto site = flip_site(engine, e)) engine.at(*site) = value;
  });
}

std::optional<int> curb_lattice(CubicLatticeKnot& engine, std::string_view word, int margin, CurbPlanes& planes) {
  if (word.size() != 2 || (word[0] != '-' && word[0] != '+')) return {};
  const auto named = read_axis(word[1], kAxisCapitals);
  if (!named) return {};
  const int axis = named->index;
  const bool high = word[0] == '+', beside = named->direction[axis] > 0;  // a small letter
  const auto coordinate = [axis](auto& p) -> auto& {
    return axis == 0 ? p.x : axis == 1 ? p.y : p.z;
  };
  const LatticeBox extent = clk_get_extent(engine);
  // A small letter puts the plane one step outside the knot, a capital through its outermost
  // vertices.
  const int place = high ? coordinate(extent.high) + beside : coordinate(extent.low) - beside;
  if (std::abs(place) < margin) return 0;
  const LatticeSize& size = engine.size;  // a knot that has wandered is no longer centred in it
  LatticeBox plane{IntVector3{2, 2, 2} - engine.offset, IntVector3{size.x - 2, size.y - 2, size.z - 2} - engine.offset};
  coordinate(plane.low) = coordinate(plane.high) = place;
  clk_fill_box(engine, 1, plane);
  // The low planes have the numbers 0 to 2, the high ones 3 to 5. If the largest y is 7, "+y"
  // fills the plane y = 8, number 4, and returns 5 the first time; while the place stays the same
  // it returns 0.
  const int number = axis + 3 * high;
  if (!beside || planes[number] == place) return 0;
  planes[number] = place;
  return number + 1;
}

long bfacf_info_filled(const CubicLatticeKnot& engine) {
  return std::ranges::count(engine.occupancy, 1);
}
// Looks only at the sites of the knot's own vertices, whereas bfacf_info_filled goes through the
// whole lattice.
int count_lattice_value(const CubicLatticeKnot& engine, std::uint8_t value) {
  int count = 0;
  engine.for_each_vertex([&](const IntVector3& p) { count += engine.occupancy[engine.index(p)] == value; });
  return count;
}

// Corners held by frozen edges or filled sites don't flip, so a knot can be tight through its
// surroundings alone.
bool clk_is_tight(const CubicLatticeKnot& engine) {
  bool tight = true;
  engine.for_each_edge([&](int e) { tight = tight && !corner_flips(engine, e); });
  return tight;
}

std::array<int, 4> clk_get_statistics(const CubicLatticeKnot& engine) {
  std::array<int, 4> counts{};
  engine.for_each_edge([&](int e) {
    const Direction d = engine.edges[e].direction, previous = engine.direction_before(e),
                    next = engine.direction_behind(e);
    const int corners = (d != previous) + (d != next);
    // The places are 0 for straight, 1 for a U, 2 for one corner and 3 for two corners without a
    // U. A unit square gives 0, 4, 0, 0.
    ++counts[corners == 2 && previous == opposite(next) ? 1 : corners == 0 ? 0 : corners + 1];
  });
  return counts;
}

PossibleMoves bfacf_number_moves(const CubicLatticeKnot& engine) {
  // Each of a square's 4 edges has 3 directions that don't lead onto the opposite edge, which
  // makes 12, whatever the sites around it hold.
  if (engine.edges_in_use == 4 && engine.frozen_count == 0) return {0, 0, 12};
  PossibleMoves moves;
  engine.for_each_edge([&](int e) {
    if (engine.frozen(e)) return;
    moves.plus2 += count_plus2_moves(engine, e);
    // A corner is counted at the edge before it, so once.
    moves.corner += corner_flips(engine, e);
    const int p = engine.prev(e), n = engine.next(e);
    const bool u = engine.edges[p].direction == opposite(engine.edges[n].direction);
    moves.minus2 += u && !engine.frozen(p) && !engine.frozen(n) && engine.component_of(e).nedges > 4;
  });
  return moves;
}

}  // namespace vortikal
