/*
 * Counts crossings in diagrams where strands meet beads, or lie on one another, exactly.
 * Components with whole-number coordinates go into the link, and the crossing list, the plain
 * count along z and the `xing` command must then all give the number worked out by hand. A second
 * test turns ordinary knots by odd angles and only asks that rounding makes no code fail.
 */
#include "core/link.h"
#include "dynamics/measures/crossings.h"
#include "support/session.h"

namespace vortikal {

using Points = std::vector<Vector3>;

struct DiagramCase {
  const char* name;
  std::vector<Points> components;
  int crossings, writhe;
};
std::ostream& operator<<(std::ostream& out, const DiagramCase& c) {
  return out << c.name;
}

class DegenerateDiagrams : public Session, public ::testing::WithParamInterface<DiagramCase> {};

// Whole-number coordinates, where strands meet beads and each other exactly. The answers are those of the link turned a
// little, without the loops and overlaps that have no size.
TEST_P(DegenerateDiagrams, CountTrueCrossingsOnce) {
  for (const Points& points : GetParam().components) ASSERT_TRUE(append_component(points, true));
  const XingList list = xing_compute();
  EXPECT_EQ(list.count(), GetParam().crossings);
  EXPECT_EQ(list.writhe, GetParam().writhe);
  EXPECT_EQ(count_crossings(kAxisZ), GetParam().crossings);
  EXPECT_EQ(type("xing"), std::to_string(GetParam().crossings) + "\n");
  for (const XingRecord& xing : list.xings) {
    // An edge owns its first bead but not its last. A crossing exactly at a bead thus lies at 0 of
    // the next edge, not also at 1 of this one, and is counted once.
    EXPECT_LT(xing.t_under, 1);
    EXPECT_LT(xing.t_over, 1);
  }
}

class TurnedDiagrams : public Session {};

TEST_F(TurnedDiagrams, AreNotRefusedForTheirRounding) {
  for (const char* name : {"0.2.1", "0.3.1", "0.5.1", "4.1", "6.3.2"})
    for (const char* turn : {"about z 17", "about x 40; about z 31", "translate 1000 0 0; about z 5"})
      EXPECT_EQ(
          type(std::string("verbose = 0; load mscl/") + name + "; refine nbeads 100;" + turn + "; dowker").find("***"),
          std::string::npos)
          << name << ", " << turn;
}

// The square lies at height 0, and most second components start above it. In the first case the
// strand passes over the corner (0, 0), comes down inside the square and leaves below its side at
// (0, 1). That makes two crossings of sign -1, hence 2 and -2. Copies that lie on the square add
// none, as their overlap vanishes when the link is turned a little.
const Points kSquare{{0, 0, 0}, {2, 0, 0}, {2, 2, 0}, {0, 2, 0}};
INSTANTIATE_TEST_SUITE_P(
    All, DegenerateDiagrams,
    ::testing::Values(
        DiagramCase{"strand over a bead", {kSquare, {{-1, 0, 1}, {1, 0, 1}, {1, 1, -1}, {-1, 1, -1}}}, 2, -2},
        DiagramCase{"bead touches a strand", {kSquare, {{1, 0, 1}, {2, -1, 1}, {0, -1, 1}}}, 0, 0},
        DiagramCase{"bead over bead", {kSquare, {{0, 0, 1}, {1, 1, 1}, {-1, 1, 1}, {-1, -1, 1}}}, 2, 0},
        DiagramCase{"corner touches corner", {kSquare, {{0, 0, 1}, {-1, 0, 1}, {0, -1, 1}}}, 0, 0},
        DiagramCase{"beads on strands",
                    {{{6, 4, 2}, {3, 2, 0}, {0, 0, 0}, {1, 2, 1}, {2, 6, 3}, {0, 0, 2}, {1, 3, 2}, {0, 1, 1}}},
                    3,
                    1},
        DiagramCase{"copy on top", {kSquare, {{0, 0, 1}, {2, 0, 1}, {2, 2, 1}, {0, 2, 1}}}, 0, 0},
        DiagramCase{"reversed copy on top", {kSquare, {{0, 0, 1}, {0, 2, 1}, {2, 2, 1}, {2, 0, 1}}}, 0, 0}));

}  // namespace vortikal
