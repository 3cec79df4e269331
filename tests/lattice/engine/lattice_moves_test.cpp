// What mathematics says about the moves: they keep the knot, reach the shortest lattice knots that are known, and give
// every polygon the weight that belongs to its length and energy.

#include <cmath>
#include <map>

#include "construct/links/dt_diagram.h"
#include "core/link.h"
#include "lattice/commands/settings.h"
#include "lattice/engine/checks.h"
#include "lattice/engine/lattice_energy.h"
#include "lattice/engine/moves.h"
#include "lattice/engine/news.h"
#include "lattice/engine/recombination.h"
#include "lattice/engine/strand_passage.h"
#include "support/invariants.h"
#include "support/session.h"

namespace vortikal {
namespace {

// Engine, settings and `link` belong to the whole program rather than to one test. Tests that
// change the lattice size, the energy parameters or the recombination rules therefore end by
// setting them once more.
class LatticeMoves : public Session {
 protected:
  // Runs `clk init` before the given lines, which have to leave a knot in `main_engine`; if they
  // don't, it throws, so that no test goes on with a null pointer.
  static CubicLatticeKnot& load(const std::string& lines) {
    type("clk init\nclk jitter 0\n" + lines);
    if (!main_engine) throw std::runtime_error("nothing loaded");
    return *main_engine;
  }
  // Copies the lattice knot into `link`, overwriting what was there, and computes from the copy.
  // Lattice edges run along the axes and can cover each other in a projection, hence the small
  // jitter first. The engine keeps its polygon, so a test may go on moving afterwards.
  static int determinant() {
    type("clk copy\njitter .05");
    return link_determinant();
  }
};

struct KnownKnot {
  const char* name;
  std::vector<int> code;  ///< of Dowker
  // `shortest` counts lattice edges. The determinant alone doesn't tell these knots apart: 4_1 and
  // 5_1 share 5, but need 30 and 34 edges.
  int determinant, shortest;
};
class ShortestKnots : public LatticeMoves, public ::testing::WithParamInterface<KnownKnot> {};

// One engine passes through the four methods in turn, so each starts from the polygon that the one
// before has left. The second part then looks for the shortest length.
TEST_P(ShortestKnots, AreFoundAndNoMoveChangesTheKnot) {
  clear_link();
  ASSERT_TRUE(append_component(knot_from_dt_code(GetParam().code), true));
  CubicLatticeKnot& engine = load("scale 3\nembed clk\nclk load");
  ASSERT_EQ(determinant(), GetParam().determinant);
  int shortest = engine.edges_in_use;
  for (const char* method : {"bfacf", "bfacfq", "kjc", "move0"}) {
    type(std::string("clk q 1.5\nclk z .2\nclk method ") + method);
    for (int i = 0; i < 300'000; ++i) lattice_step_of(lattice.method)(engine);
    EXPECT_EQ(clk_validate(engine), kConsistent) << method;
    EXPECT_EQ(determinant(), GetParam().determinant) << method;
  }
  // A lower fugacity makes long polygons rarer and pulls the length down. `shortest` still holds
  // the length at loading, because the runs above don't update it. The loop stops once the known
  // length is seen, and a polygon below it would fail the comparison that follows.
  type("clk z .17");
  for (int i = 0; i < 6'000'000 && shortest > GetParam().shortest; ++i) {
    perform_move(engine);
    shortest = std::min(shortest, engine.edges_in_use);
  }
  EXPECT_EQ(shortest, GetParam().shortest);
  EXPECT_EQ(determinant(), GetParam().determinant);
}
INSTANTIATE_TEST_SUITE_P(Lattice, ShortestKnots,
                         ::testing::Values(KnownKnot{"3_1", {4, 6, 2}, 3, 24}, KnownKnot{"4_1", {4, 6, 8, 2}, 5, 30},
                                           KnownKnot{"5_1", {6, 8, 10, 2, 4}, 5, 34},
                                           KnownKnot{"5_2", {4, 8, 10, 2, 6}, 7, 36}),
                         [](auto& info) { return std::string(info.param.name); });

/// Polygons on the cubic lattice by length, up to shifts (Sykes et al.).
constexpr std::pair<int, double> kPolygons[] = {{4, 3}, {6, 22}, {8, 207}, {10, 2412}, {12, 31754}, {14, 452640}};

// A polygon of n edges should turn up with weight n^q z^n, times the number of such polygons. The
// table counts polygons of every knot type, which does no harm here: up to 14 edges all are
// unknotted, since a trefoil needs 24.
TEST_F(LatticeMoves, LengthsOfTheUnknotFollowTheFugacity) {
  for (const double q : {0.0, 1.0, 3.0}) {
    CubicLatticeKnot& engine = load("clk news NESW\nclk nedges 0 12\nclk z .2");  // up to 14 edges
    lattice_q = q;
    type("clk method bfacfq");
    std::map<int, double> counts, expected;
    constexpr int kMoves = 2'000'000;
    for (int i = 0; i < kMoves; ++i) {
      // The plain move already carries the factor n of q = 1, so it is measured against the same
      // formula as the general one.
      q == 1 ? perform_move(engine) : perform_move_q(engine);
      // Counts the polygon after every step, also when the move was refused; leaving those steps
      // out would distort the frequencies.
      ++counts[engine.edges_in_use];
    }
    double sum = 0;
    // Assigns the weight and adds it to the sum at once. For q = 0 the squares weigh 3 * 0.2^4 =
    // 0.0048 out of about 0.00719, so some 67 percent of the steps should show 4 edges.
    for (const auto& [n, polygons] : kPolygons) sum += expected[n] = std::pow(n, q) * polygons * std::pow(0.2, n);
    for (const auto& [n, weight] : expected) EXPECT_NEAR(counts[n] / kMoves, weight / sum, 0.01) << n << " q " << q;
  }
}

// Samples polygons of at most six edges and compares how often each shape is seen with its
// Boltzmann weight.
TEST_F(LatticeMoves, EnergyFilteringFollowsBoltzmann) {
  struct Shape {
    int copies, length;
    double seen = 0, energy = 0;
  };
  for (const bool kjc : {false, true}) {  // which keeps the length
    CubicLatticeKnot& engine = load("clk news NNESSW\nclk nedges 0 4\nclk z .5\nclk energy on\nclk epar 1.5 .2 -.6");
    std::map<std::string, Shape> shapes;  // a double square, a folded one, a hexagon, a square
    // The 6 + 4 + 12 copies make up the 22 polygons of six edges in `kPolygons`, and the square
    // has its 3. With kjc the square is left out, as the start has six edges and keeps them.
    for (const auto& [news, copies] : {std::pair{"NNESSW", 6}, {"NEUSWD", 4}, {"ENWUSD", 12}, {"NESW", 3}})
      if (const int length = int(std::string(news).size()); !kjc || length == 6)
        shapes[newsstand(news, true)] = {copies, length};
    constexpr int kSamples = 60'000;
    for (int i = 0; i < kSamples; ++i) {
      // Eight moves between samples make neighbouring samples less alike.
      for (int k = 0; k < 8; ++k) kjc ? perform_move_kjc(engine) : perform_move(engine);
      const auto shape = shapes.find(clk_canonical_news_string(engine, true));
      // The canonical string is the same for all copies of a shape, so a polygon missing from the
      // table means that the moves went beyond the length limit.
      ASSERT_NE(shape, shapes.end()) << clk_news_string(engine);
      ++shape->second.seen;
      shape->second.energy = lattice_energy(engine);
    }
    double sum = 0;
    // The factor `length` is the n of the plain move, as in the test before. With kjc all lengths
    // are 6, so it cancels together with the power of z, and only copies and energy count.
    const auto weight = [](const Shape& s) {
      return s.copies * s.length * std::pow(0.5, s.length) * std::exp(-s.energy);
    };
    for (const auto& [news, shape] : shapes) sum += weight(shape);
    for (const auto& [news, shape] : shapes)
      EXPECT_NEAR(shape.seen / kSamples, weight(shape) / sum, 0.01) << news << " kjc " << kjc;
  }
  type("clk epar .01 .32 -.26");
}

// The moves update `projected_bonds` as they go. The copy has to be taken before `init_plattice`
// computes the bonds afresh, or there would be nothing to compare.
TEST_F(LatticeMoves, ProjectedMovesKeepBondsApart) {
  CubicLatticeKnot& engine = load("clk news NESW\nclk method bfacfx");
  for (int i = 0; i < 200'000; ++i) x_perform_move(engine);
  const std::vector<std::uint8_t> bonds = engine.projected_bonds;
  init_plattice(engine);
  EXPECT_EQ(bonds, engine.projected_bonds);
  // Two edges on one projected bond would leave fewer bonds marked 1 than there are edges.
  EXPECT_EQ(std::ranges::count(bonds, 1), engine.edges_in_use);
  EXPECT_EQ(clk_validate(engine), kConsistent);
}

TEST_F(LatticeMoves, PivotsTurnLongArcs) {
  CubicLatticeKnot& engine = load("torus 2 3\nscale 5\nembed clk\nclk load");
  const int length = engine.edges_in_use;
  int made = 0;
  for (int i = 0; i < 3000; ++i) made += perform_move_pivot(engine);
  EXPECT_GT(made, 100);
  EXPECT_EQ(engine.edges_in_use, length);
  EXPECT_EQ(clk_validate(engine), kConsistent);
  type("clk method pivot\nclk step 1000");
  const LatticeBox box = clk_get_extent(engine);
  // low + high is twice the centre of the box, so a length below 2 puts the centre less than 1
  // from the origin.
  EXPECT_LT(vec_length(vec_from_ivec(box.low + box.high)), 2) << "the knot has left the view";
  EXPECT_EQ(clk_validate(engine), kConsistent);
  load("clk news NESW");
  // A unit square has no pivot to make. The engine is fetched anew because `load` ran again.
  EXPECT_FALSE(perform_move_pivot(*main_engine));
}

TEST_F(LatticeMoves, WallsAndLimitsHold) {
  type("clk size 12");
  // At z = .3, above the critical value of about .2135 for the cubic lattice, polygons grow until
  // something stops them: here the walls of a lattice of size 12 and the length limit, which lets
  // them reach 202.
  CubicLatticeKnot& engine = load("clk news NESW\nclk z .3\nclk nedges 0 200");
  for (int i = 0; i < 500'000; ++i) perform_move(engine);
  EXPECT_EQ(clk_validate(engine), kConsistent);
  EXPECT_GT(engine.edges_in_use, 100);
  EXPECT_LE(engine.edges_in_use, 202);
  EXPECT_GT(engine.wall_hits[kUp], 0);
  const int length = engine.edges_in_use;
  for (int i = 0; i < 500'000; ++i) perform_move_kjc(engine);
  EXPECT_EQ(engine.edges_in_use, length);
  EXPECT_EQ(clk_validate(engine), kConsistent);
  // `undo' brings back a place that the moves have long left.
  EXPECT_EQ(put_knot_in_lattice(engine, {{{90, 0, 0}, {91, 0, 0}, {91, 1, 0}, {90, 1, 0}}}), "");
  EXPECT_EQ(clk_validate(engine), kConsistent);
  type("clk size 256");
}

TEST_F(LatticeMoves, FrozenEdgesStay) {
  CubicLatticeKnot& engine = load("lattice\nunknot 40\nscale 2\nembed clk\nclk load\nclk efreeze 0");
  // `link` still holds the embedded knot that was loaded, so its first bead names the site of the
  // frozen edge.
  const IntVector3 site = ivec_from_vec(link.position[0]);
  for (int i = 0; i < 200'000; ++i) perform_move(engine);
  EXPECT_GE(clk_get_edge(engine, site), 0);
  type("clk freeze 0");
  EXPECT_EQ(engine.frozen_count, engine.edges_in_use);
  // With every edge frozen there is nothing left to move, and the move has to say so.
  EXPECT_FALSE(perform_move(engine));
  type("clk thaw 0");
  EXPECT_EQ(engine.frozen_count, 0);
  type("clk copy\nclk sfreeze");
  EXPECT_GT(engine.frozen_count, 0);
  EXPECT_LT(engine.frozen_count, engine.edges_in_use);
}

TEST_F(LatticeMoves, OpenArcsKeepTheirEnds) {
  write_file("arc.txt", "0 0 0\n1 0 0\n2 0 0\n2 1 0\n2 2 0\n3 2 0\n");
  CubicLatticeKnot& engine = load("load arc.txt\nclk load");
  ASSERT_TRUE(engine.components[0].open);
  const IntVector3 low = engine.edges[engine.components[0].first].start,
                   high = engine.end_of(engine.components[0].last);
  const int length = engine.edges_in_use;
  EXPECT_EQ(length, 5);
  for (int i = 0; i < 200'000; ++i) perform_move(engine);
  EXPECT_EQ(clk_validate(engine), kConsistent);
  // Compares only the vector from one end to the other, so a shift of the whole arc would pass.
  EXPECT_EQ(high - low, engine.end_of(engine.components[0].last) - engine.edges[engine.components[0].first].start);
  type("clk copy");
  EXPECT_EQ(link.bead_count, engine.edges_in_use + 1);
  EXPECT_FALSE(link.component[0].closed);
}

TEST_F(LatticeMoves, StrandsPassAtClaspsAndParallelSites) {
  CubicLatticeKnot& engine = load("torus 2 3\nscale 5\nembed clk\nclk load\nclk z .205");
  int undone = 0, wound = 0;
  std::map<int, int> determinants;
  for (int i = 0; i < 3000; ++i) {
    for (int k = 0; k < 500; ++k) perform_move(engine);
    const int length = engine.edges_in_use;
    if (bfacf_strand_pass(engine)) {
      ++undone;
      // A pass at a clasp takes four edges away, one at parallel sites adds ten. The second is
      // tried only when the first finds nothing, so each round makes at most one.
      EXPECT_EQ(engine.edges_in_use, length - 4);
    } else if (clk_random_parsite_pass(engine)) {
      ++wound;
      EXPECT_EQ(engine.edges_in_use, length + 10);
    } else {
      continue;
    }
    ASSERT_EQ(clk_validate(engine), kConsistent);
    ++determinants[determinant()];
  }
  EXPECT_GT(undone, 0);
  EXPECT_GT(wound, 0);
  EXPECT_GT(determinants.size(), 1u);  // the knot changes now and then
}

TEST_F(LatticeMoves, RecombinationSplitsJoinsAndInverts) {
  CubicLatticeKnot& engine = load("torus 2 3\nscale 4\nembed clk\nclk load\nclk z .2");
  std::map<int, int> components;
  for (int i = 0; i < 600; ++i) {
    // Two rounds in three use direct sites, the third inverted ones. The rule is set before the
    // scan, which looks for sites under it.
    recombination_rules.direct = i % 3 != 0;
    for (int k = 0; k < 300; ++k) perform_move(engine);
    const std::vector<EdgePair> sites = recombo_scan_sites(engine);
    if (sites.empty()) continue;
    const int length = engine.edges_in_use, before = int(engine.components.size());
    const Recombined result = perform_recombination(engine, sites[0].first, sites[0].second);
    ASSERT_EQ(result.failure, "");
    ASSERT_EQ(clk_validate(engine), kConsistent);
    EXPECT_EQ(engine.edges_in_use, length);
    const int change = std::abs(int(engine.components.size()) - before);
    // A direct recombination splits a component or joins two, so their number changes by exactly
    // one. An inverted one must leave it alone, and so must one that wasn't done, which doesn't
    // count as a failure.
    EXPECT_EQ(change, result.done && recombination_rules.direct);
    ++components[int(engine.components.size())];
  }
  EXPECT_GT(components[1], 0);
  EXPECT_GT(components[2], 0);
  recombination_rules = {};
}

}  // namespace
}  // namespace vortikal
