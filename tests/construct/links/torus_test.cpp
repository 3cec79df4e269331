/*
 * Types torus commands into a session and checks the global link they leave: its name, component
 * and bead counts, determinant and linking numbers. Refused lines must leave the link of the line
 * before, and one test reads the table that numbers the torus knots.
 */
#include "construct/links/torus.h"

#include "core/link.h"
#include "support/invariants.h"
#include "support/session.h"

namespace vortikal {
namespace {

using Torus = Session;

TEST_F(Torus, CommandBuildsKnotsAndLinks) {
  struct Case {
    const char *line, *name;
    int components, beads, determinant;
  };
  for (const Case& c :
       {Case{"torus 2 3", "torus knot (2, 3)", 1, 80, 3}, Case{"torus 2 -5 60", "torus knot (2, -5)", 1, 60, 5},
        Case{"torus 3 4 120", "torus knot (3, 4)", 1, 120, 3}, Case{"torus 3 5 0", "torus knot (3, 5)", 1, 33, 1},
        Case{"torus 4 5 -1", "torus knot (4, 5)", 1, 80, 5}, Case{"torus 2 41", "torus knot (2, 41)", 1, 176, 41},
        Case{"torus 14 3", "torus knot (14, 3)", 1, 160, 3},
        Case{"torus 2 4 80", "2-component torus link (2, 4)", 2, 80, 4},
        Case{"torus 4 6 10", "2-component torus link (4, 6)", 2, 10, -1},
        Case{"torus number 7 90", "3-component torus link (3, 3)", 3, 90, 4}}) {
    // A determinant of -1 marks the case whose strands meet: the warning is expected there and no
    // determinant is computed.
    const std::string few =
        c.determinant < 0 ? "*** 10 beads are too few for these curves: strands pass through each other\n" : "";
    EXPECT_EQ(type(c.line), "Constructing " + std::string(c.name) + "\n" + few);
    EXPECT_EQ(link.name, c.name);
    EXPECT_EQ(link.component_count, c.components) << c.line;
    EXPECT_EQ(link.bead_count, c.beads) << c.line;
    if (c.determinant >= 0) {
      EXPECT_EQ(link_determinant(), c.determinant) << c.line;
    }
  }
}

TEST_F(Torus, ComponentsOfALinkAreLinked) {
  type("torus 4 6 200");  // two trefoils
  // Each component is a (2, 3) curve, and two such parallel curves link 2 * 3 = 6 times.
  EXPECT_EQ(std::abs(linking_number(0, 1)), 6);
  const int sign = linking_number(0, 1) / 6;
  type("torus 4 -6 200");
  EXPECT_EQ(linking_number(0, 1), -6 * sign);
}

// For p <= q the order is that of q * (p - 1): (2, 7) gives 7, then (2, 8) and (3, 4) both give 8,
// with the smaller p first.
TEST_F(Torus, NumbersFollowTheCrossingNumber) {
  const std::pair<int, int> first[] = {{1, 1}, {2, 2}, {2, 3}, {2, 4}, {2, 5},  {2, 6}, {3, 3},
                                       {2, 7}, {2, 8}, {3, 4}, {2, 9}, {2, 10}, {3, 5}};
  for (int n = 1; n <= 13; ++n) EXPECT_EQ(numbered_torus_knot(n), first[n - 1]) << n;
}

TEST_F(Torus, RefusalsLeaveTheLink) {
  type("unknot 12 3");
  for (const char* line :
       {"torus 4 6 4", "torus 2 3 80 0 0", "torus 1 2 3 4 5 6 7 8", "torus function 9", "torus 3 2 2000000000"})
    EXPECT_EQ(type(line).substr(0, 3), "***") << line;
  EXPECT_EQ(link.bead_count, 12);
}

TEST_F(Torus, SquareWavesGiveFourCircles) {
  type("torus function 2\ntorus 2 3");
  for (int b = 0; b < link.bead_count; ++b) {
    // With z at 2.75 or -2.75 and a distance from the axis of 5.5 or 11, four circles are
    // possible.
    EXPECT_NEAR(std::fabs(link.position[b].z), 2.75, 1e-9);
    EXPECT_NEAR(std::fabs(std::hypot(link.position[b].x, link.position[b].y) - 8.25), 2.75, 1e-9);
  }
}

}  // namespace
}  // namespace vortikal
