/*
 * Checks that relaxation doesn't change the type of a knot or link. Each knot goes through each of
 * the runs from a fresh start, and its determinant and the answer of `safe -s` are compared before
 * and after. The tests below it deal with links that start too close or too coarse, and with
 * collisions switched off, where the knot is meant to change.
 */
#include "support/invariants.h"
#include "support/session.h"

namespace vortikal {

namespace {

/// Two runs that pull strands against each other, and some that shake them.
constexpr const char* kRuns[] = {
    "ago 1500",
    "elecforce = 0\nhooke = 300\nago 1500",
    "thermalforce = on\nthfstrength = 3\nago 1500",
    "force 1\nvelforce = on\nwall = on\nwalvalue = -3\ngravity = on\ngrastrength = 0.3\nago 1500",
    "force 1\nvelforce = on\nvelmag = 0.5\ntinc = 2000\nmax-dr = 0.5\nago 300",  // swings up
    "force 1\nvelforce = on\nvelmag = 0.5\ncharge = -20\nstusplit = 5\nago 300",
    "elecforce = 0\nhooke = 300\nclose = 0.00001\nago 300",
};

struct KnotCase {
  const char* name;
  const char* lines;
  // A changed determinant proves that strands have passed through each other. An equal one proves
  // less, as different knots can share it: the trefoil and 8_19 both have 3.
  long determinant;
};

class RelaxKnotType : public Session, public ::testing::WithParamInterface<KnotCase> {};

}  // namespace

TEST_P(RelaxKnotType, StaysTheSameInEveryRun) {
  for (const char* run : kRuns) {
    type("reset\ndelete all");
    type(GetParam().lines);
    // The start is checked with ASSERT, since a wrong or unsafe start would make the comparison
    // after the run worthless.
    ASSERT_EQ(link_determinant(), GetParam().determinant);
    ASSERT_EQ(type("safe -s"), "true\n");
    type(run);
    EXPECT_EQ(link_determinant(), GetParam().determinant) << run;
    EXPECT_EQ(type("safe -s"), "true\n") << run;
  }
}

INSTANTIATE_TEST_SUITE_P(
    Knots, RelaxKnotType,
    ::testing::Values(KnotCase{"Unknot", "torus 1 5 80", 1}, KnotCase{"Trefoil", "torus 2 3 60", 3},
                      KnotCase{"FiveOne", "torus 2 5 80", 5}, KnotCase{"EightNineteen", "torus 3 4 120", 3},
                      KnotCase{"HopfLink", "torus 2 2 60", 2}, KnotCase{"ThreeRings", "torus 3 3 120", 4}),
    [](const auto& info) { return std::string(info.param.name); });

class Relax : public Session {};

TEST_F(Relax, EdgesShorterThanCloseHoldNoBead) {
  EXPECT_EQ(type("torus 2 3 300\nscale 0.3\nsafe -s\nago 1000\nsafe -s"),
            "Constructing torus knot (2, 3)\nfalse\nthe strands will grow 9.6 times as long, and fold\n"
            "    `refine length 1.1' first gives a smooth link.\ntrue\n");
  EXPECT_EQ(link_determinant(), 3);
  // Where that is no help, the run says so.
  EXPECT_NE(type("scale 0.01\nago 100").find("strands are as near as `close' allows"), std::string::npos);
  // A square with each corner given twice, so that every second edge has length 0.
  write_file("doubled.txt", "0 0 0\n0 0 0\n9 0 0\n9 0 0\n9 9 0\n9 9 0\n0 9 0\n0 9 0\n");
  EXPECT_NE(type("load doubled.txt\nago 100").find("some lie on their neighbours"), std::string::npos);
  // Once the doubled beads are dropped, the same run has nothing to complain about.
  EXPECT_EQ(type("refine drop 0\nago 100"), "");
  EXPECT_NE(type("load ms/4.1\nago 300").find("More beads (`refine 3')"), std::string::npos);
  EXPECT_EQ(type("undo\nrefine 3\nago 300"), "");
}

TEST_F(Relax, StrandsPassWhenCollisionsAreAllowed) {
  type("torus 2 3 60\ncollision allow\nelecforce = 0\nhooke = 300\nago 1500");
  // The counterpart to the knot tests: without collision tests the strong springs pull the strands
  // through each other, and the determinant shows it.
  EXPECT_NE(link_determinant(), 3);
}

}  // namespace vortikal
