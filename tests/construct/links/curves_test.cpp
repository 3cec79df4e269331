/*
 * Types the commands that make curves and tests the beads against geometry: positions, distances,
 * linking numbers and determinants. The helper at() compares one bead of the link with a wanted
 * place and reports where it really lies. Several commands remember their settings, such as the
 * line's direction, the Lorenz point or the value of new, so lines typed earlier in a test decide
 * what a later one builds. Refused commands are recognised by an answer that starts with *** or by
 * a link that keeps its bead count.
 */
#include <numeric>

#include "core/link.h"
#include "dynamics/measures/shape_measures.h"
#include "support/invariants.h"
#include "support/session.h"

namespace vortikal {
namespace {

using Curves = Session;

testing::AssertionResult at(int bead, const Vector3& wanted) {
  const Vector3& p = link.position[bead];
  if (vec_dist(p, wanted) < 1e-6) return testing::AssertionSuccess();
  return testing::AssertionFailure() << "bead " << bead << " lies at " << p.x << ' ' << p.y << ' ' << p.z;
}

TEST_F(Curves, Lissajous) {
  struct Case {
    const char* line;
    int determinant;
  };
  for (const Case& c :
       {Case{"lissa 3 2 7 0.7 0.2 200", 7}, Case{"lissa 3 2 5 1.5 0.2 200", 9}, Case{"lissa 5 4 7 0.1 0.7", 25}}) {
    type(c.line);
    EXPECT_EQ(link_determinant(), c.determinant) << c.line;
  }
  for (const char* line : {"lissa 3 5 7", "lissa 2 3 4 .7 .2", "lissa 3 5 7 0 .2", "2lissa 3 2 5 4"})
    EXPECT_NE(type(line).find("runs into itself"), std::string::npos) << line;
  // A curve that runs into itself brings a warning but is still built; the refused lines below
  // leave its 80 beads.
  EXPECT_EQ(link.bead_count, 80);
  EXPECT_TRUE(at(0, {8.25, 8.25, 8.25}));
  for (const char* line : {"lissa 2 3", "lissa 3 2 5 0.7 0.2 9", "2lissa 3 2 5 4 0 0 0 2"})
    EXPECT_EQ(type(line).substr(0, 3), "***") << line;
  EXPECT_EQ(link.bead_count, 80);
}

TEST_F(Curves, CirclesInAnyPlane) {
  type("unknot 40 5 0 1 0");
  for (int b = 0; b < 40; ++b) {
    EXPECT_NEAR(vec_length(link.position[b]), 5, 1e-9);
    EXPECT_NEAR(link.position[b].y, 0, 1e-9);
  }
  const Vector3 second = link.position[1];
  type("unknot -40 5 0 1 0");
  // A negative number walks the circle the other way from the same start, so the old bead 1 comes
  // last.
  EXPECT_TRUE(at(39, second));
  // In a grid of 3 by 3, number 4 is the middle one and number 0 lies one step back in x and y.
  // The mean of evenly spread beads is the centre of their circle.
  for (const auto& [line, centre] :
       {std::pair("unknot 10 1 grid 3 4 0 0 1", kOrigin), std::pair("unknot 10 1 grid 3 0 0 0 1", Vector3{-1, -1, 0}),
        std::pair("unknot 10 1 5 6 7 random", Vector3{5, 6, 7})}) {
    type(line);
    const auto begin = link.position.begin();
    EXPECT_LT(vec_dist(std::accumulate(begin, begin + 10, kOrigin) / 10, centre), 1e-9) << line;
  }
}

TEST_F(Curves, HopfFibresAreLinkedOnce) {
  type("hopf 90 0");
  EXPECT_TRUE(at(0, {std::sqrt(2), 0, std::sqrt(2)}));
  type("N-torus = 40\nunknot 4 1 1 1 1\nhopf");
  ASSERT_EQ(link.component_count, 4);
  EXPECT_EQ(link.bead_count, 160);
  const int sign = linking_number(0, 1);
  EXPECT_EQ(std::abs(sign), 1);
  for (int a = 0; a < 4; ++a)
    for (int b = a + 1; b < 4; ++b) EXPECT_EQ(linking_number(a, b), sign) << a << ' ' << b;
  EXPECT_EQ(parameter("new"), 1);
  type("hopf 0 0");  // over the pole, through infinity
  for (int b = 0; b < 40; ++b) EXPECT_LT(vec_length(link.position[b]), 1e4);
}

TEST_F(Curves, ChainsLinkNeighbours) {
  for (const char* line : {"chain 4", "chain 4 9", "chain 7 12", "chain 8 9 2", "chain 6 9 0 45"}) {
    type(line);
    EXPECT_GT(min_nonadjacent_distance(), 0.05) << line;
    const int n = link.component_count;
    // The chain is closed, so the first and last rings are neighbours too, with b - a = n - 1.
    for (int a = 0; a < n; ++a)
      for (int b = a + 1; b < n; ++b)
        EXPECT_EQ(std::abs(linking_number(a, b)), b - a == 1 || b - a == n - 1 ? 1 : 0) << line << ' ' << a << ' ' << b;
  }
  EXPECT_EQ(type("chain 5 5"), "*** 25 beads are too few for these curves: strands pass through each other\n");
  EXPECT_TRUE(type("chain 6 20 3").starts_with("not all neighbours are linked"));
  EXPECT_EQ(type("chain 3"), "*** can't make a chain with 3 components\n");
  EXPECT_EQ(type("chain 6 3"), "*** can't make chains with 3 beads in each ring\n");
}

// Outside the test because the hook that counts here isn't taken out when the test ends.
int refreshes = 0;

TEST_F(Curves, AThousandRingsAreOneChange) {
  knot_changed_hooks.add(KnotChangedStep::Rows, [] { ++refreshes; });
  for (const char* line : {"chain 1000 4", "torus 500 500 2000", "N-torus = 4\nhopf"}) {
    refreshes = 0;
    type(line);
    EXPECT_EQ(refreshes, 1) << line;
  }
  // The torus has 2000 beads, and hopf makes a ring of each.
  EXPECT_EQ(link.component_count, 2000);
}

TEST_F(Curves, AFullLinkTakesMore) {
  type("unknot 12 3\nnew = 0");
  // Fills the link to its last free bead, so the 5 beads after it need more storage and the older
  // ones must keep their places.
  const int room = link.bead_capacity - 12;
  type("unknot " + std::to_string(room) + " 4\nunknot 5 6\nnew = 1");
  ASSERT_EQ(link.component_count, 3);
  EXPECT_TRUE(at(0, {3, 0, 0}) && at(12, {4, 0, 0}) && at(12 + room, {6, 0, 0}));
}

TEST_F(Curves, SpoolsWalkInUnitSteps) {
  for (const char* line : {"spool 500", "spool 500 12 4"}) {
    type(line);
    ASSERT_EQ(link.bead_count, 500) << line;
    // The text spool 500 is nine characters long, so line[9] is its closing zero; the longer line
    // has a space there and gives its own radii.
    const double inner = line[9] ? 4 : 1, outer = line[9] ? 12 : 10;
    for (int b = 0; b + 1 < 500; ++b) {
      EXPECT_NEAR(vec_dist(link.position[b], link.position[b + 1]), 1, 1e-9);
      EXPECT_GE(std::hypot(link.position[b].x, link.position[b].y), inner - 1e-9);
      EXPECT_LE(vec_length(link.position[b]), outer + 1e-9);
    }
  }
  type("spool 100 3 2.5\nspool 3");
  EXPECT_EQ(link.bead_count, 500);
  EXPECT_EQ(type("spool closed toggle"), "generating open spools\n");
  type("spool 20\nspool closed 1");
  EXPECT_FALSE(link.component[0].closed);
}

TEST_F(Curves, Lines) {
  type("line number 11\nline direction 1 0 0\nline 0 0 5");
  EXPECT_TRUE(link.bead_count == 11 && at(0, {0, 0, 5}) && at(10, {10, 0, 5}));
  // Trimming 1 off both ends leaves 8 of the length 10, so ten edges are 0.8 long and bead 1 lies
  // at 1.8.
  EXPECT_EQ(type("line from 0 0 0 to 10 0 0 edges 10 trim 1"), "beads from 11 to 11\n");
  EXPECT_TRUE(link.bead_count == 11 && at(0, {1, 0, 0}) && at(1, {1.8, 0, 0}) && at(10, {9, 0, 0}));
  for (const char* line : {"line from 0 0 0 to 1 0 0 trim 0.5", "line from 0 0 0 incr 1 0 0 to 5 0 0",
                           "line number many", "line from 0 0 to 3 4 5", "line 0 0 0 1 1 1 beads 3"})
    EXPECT_EQ(type(line).substr(0, 3), "***") << line;
  type("line from 0 0 0");
  EXPECT_EQ(link.bead_count, 11);
  type("reset\nline beads 3 5");
  bool seen[6] = {};
  for (int i = 0; i < 100; ++i) {
    type("line 1 2 3");
    // Stops the test on a wrong count, which could otherwise index past seen.
    ASSERT_TRUE(link.bead_count >= 3 && link.bead_count <= 5);
    seen[link.bead_count] = true;
  }
  EXPECT_TRUE(seen[3] && seen[4] && seen[5]);
}

TEST_F(Curves, HelicesAndArcs) {
  type("helix 40 2/5");
  EXPECT_EQ(link.name, "helix 2.000000/5.000000 1.800000 3.000000");
  EXPECT_TRUE(at(0, {2, 0, -2.7}) && at(39, {5, 0, 2.7}));
  // The three dots keep the radii and height of the helix before.
  type("helix 10 ...");
  EXPECT_TRUE(link.bead_count == 10 && at(9, {5, 0, 2.7}));
  for (const char* line : {"helix 3", "helix 40 2/x", "arc 2", "arc 1023", "arc in in in"})
    EXPECT_EQ(type(line).substr(0, 3), "***") << line;
  EXPECT_EQ(link.bead_count, 10);

  type("arc init latitude 0 longitude 0 out latitude 0 longitude 90 in 31");
  ASSERT_EQ(link.bead_count, 31);
  EXPECT_TRUE(at(0, {6, 0, 0}) && at(30, {0, 6, 0}));
  EXPECT_TRUE(at(15, {5.25, 5.25, 0}));  // (P0 + 3 P1 + 3 P2 + P3) / 8
}

TEST_F(Curves, LorenzOrbitsGoOn) {
  type("nlorenz initial 1 2 20\nnlorenz buffer 100\nnlorenz 30");
  const Vector3 last = link.position[29];
  type("nlorenz setback 1\nnlorenz 5");
  EXPECT_TRUE(at(0, last));
  type("new = 0\nnlorenz initial 1 2 20\nnlorenz 6\nnlorenz 6");
  // The two runs of 6 follow each other without overlap, so the second bead of the latter is bead
  // 7 of one run of 12.
  const Vector3 eighth = link.position[link.bead_count - 5];
  type("new = 1\nnlorenz initial 1 2 20\nnlorenz 12");
  EXPECT_TRUE(at(7, eighth));
  EXPECT_FALSE(link.component[0].closed);
  for (const char* line : {"nlorenz setback 100", "nlorenz iter 0 0.01", "nlorenz iter 10 0"})
    EXPECT_EQ(type(line).substr(0, 3), "***") << line;
  type("nlorenz iter 20 1\nnlorenz 100");  // would leave all numbers
  EXPECT_EQ(link.bead_count, 12);
  // This search finds no orbit that returns within 0.000001, so the 12 beads stay; the longer one
  // below, with 0.8, succeeds.
  type("nlorenz iter 20 0.001\nnlorenz search 1000 2 0.000001");
  EXPECT_EQ(link.bead_count, 12);
  type("nlorenz search 10000 79 0.8");
  ASSERT_EQ(link.bead_count, 79);
  EXPECT_LT(vec_dist(link.position[0], link.position[78]), 0.8);
}

}  // namespace
}  // namespace vortikal
