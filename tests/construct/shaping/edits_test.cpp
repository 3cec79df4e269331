/*
 * Checks commands that move, turn, scale, reflect or otherwise displace beads, along with the
 * refusals and undo. The main table rebuilds a small link of two open components for each case,
 * types the command and compares one bead with a place worked out by hand. Angle units and
 * rotation senses are settings that stay in force between lines, so cases that change them also
 * change them back.
 */
#include "core/link.h"
#include "support/session.h"

namespace vortikal {
namespace {

using Edits = Session;

/// Types lines and tells where a bead lies then.
testing::AssertionResult lies(int bead, const Vector3& wanted) {
  const Vector3& p = link.position[bead];
  // A number at or beyond bead_count fails even if an old position there happens to match.
  if (bead < link.bead_count && vec_dist(p, wanted) < 1e-6) return testing::AssertionSuccess();
  return testing::AssertionFailure() << "bead " << bead << " lies at " << p.x << ' ' << p.y << ' ' << p.z;
}

/// Two open components: beads 0 to 2 and 3 to 4.
constexpr const char* kTwoLines =
    "new = 1\ndelete all\naddbead 1 2 3\naddbead 2 2 3\naddbead 6 4 1\naddbead newcomp\naddbead 0 0 0\naddbead 0 8 0\n";

TEST_F(Edits, RigidMovesAndScaling) {
  struct Case {
    const char* line;
    int bead;
    Vector3 place;
  };
  // The three kinds of centre differ: the box gives (3, 4, 1.5), the mean of all five beads (1.8,
  // 3.2, 1.4) and the mean of the four end beads (1.75, 3.5, 1). `cplane 1` puts the lowest tube
  // surface at height 1, so with radius 0.9 bead 0 rises from 3 to 4.9. `flex 1` reflects bead 1
  // through the midpoint of its neighbours: (1 + 6 - 2, 2 + 4 - 2, 3 + 1 - 3) = (5, 4, 1).
  for (const Case& c : {
           Case{"centre", 0, {-2, -2, 1.5}},
           Case{"centre x", 0, {-2, 2, 3}},
           Case{"centre zy", 0, {1, -2, 1.5}},
           Case{"centre mass", 0, {1 - 1.8, 2 - 3.2, 3 - 1.4}},
           Case{"centre ends", 0, {1 - 1.75, 2 - 3.5, 2}},
           Case{"translate 1 2 3", 4, {1, 10, 3}},
           Case{"translate 1 2 3 0", 4, {0, 8, 0}},
           Case{"translate 1 2 3 last", 4, {1, 10, 3}},
           Case{"translate 1 2 3 7", 0, {1, 2, 3}},
           Case{"translate to 0 0 0", 4, {-1, 6, -3}},
           Case{"translate to 5 0 0 last", 4, {5, 8, 0}},
           Case{"translate to 5 0 0 last", 0, {1, 2, 3}},
           Case{"translate bcomp 1 5 0 0", 0, {6, 2, 3}},
           Case{"translate ecomp 0 0 0 0", 0, {-5, -2, 2}},
           Case{"translate bead 1 0 0 0", 0, {-1, 0, 0}},
           Case{"translate to plane 1", 0, {1, 2, 4}},
           Case{"translate to cplane 1", 0, {1, 2, 4.9}},
           Case{"translate maxy to 0", 0, {1, -6, 3}},
           Case{"translate radially 2", 4, {0, 10, 0}},
           Case{"translate .3 0 0\ntranslate to lattice", 0, {1, 2, 3}},
           Case{"about z 90", 0, {-2, 1, 3}},
           Case{"about x 90", 4, {0, 0, 8}},
           Case{"about y 90", 0, {3, 2, -1}},
           Case{"about zf 90 0", 1, {1, 3, 3}},
           Case{"about zb 180 0", 0, {6, 4, 3}},
           Case{"about zc 180 last", 4, {0, 0, 0}},
           Case{"about inunits 1t\nabout z 1/4\nabout z 0.25\nabout inunits 1d", 0, {-1, -2, 3}},
           Case{"rotsense z L\nabout z 90\nrotsense reset", 0, {2, -1, 3}},
           Case{"reflect xy", 0, {-1, -2, 3}},
           Case{"reflect gxG", 0, {5, 2, 3}},
           Case{"reflect z 0", 0, {1, 2, -3}},
           Case{"scale 2", 0, {2, 4, 6}},
           Case{"scale 2 3", 0, {2, 4, 6}},
           Case{"scale 1 2 3", 0, {1, 4, 9}},
           Case{"scale 1 2 3 1", 4, {0, 16, 0}},
           Case{"scale 1 2 3 1", 0, {1, 2, 3}},
           Case{"snap 5", 2, {5, 5, 0}},
           Case{"mbead 0 to 4 5 6", 0, {4, 5, 6}},
           Case{"mbead 0 4 5 6", 0, {5, 7, 9}},
           Case{"flex 1", 1, {5, 4, 1}},
           Case{"embed circle 2", 0, {2, 0, 0}},
           Case{"moebius", 4, {0, 4.5, 0}},
       }) {
    // A fresh link for each case keeps displacements from adding up.
    type(kTwoLines);
    type(c.line);
    EXPECT_TRUE(lies(c.bead, c.place)) << c.line;
  }
}

TEST_F(Edits, RefusalsLeaveTheLink) {
  type(kTwoLines);
  // Closing a component makes `centre ends` fail, though it works on the same beads when both
  // components are open.
  type("close 1");
  for (const char* line : {"centre ends",
                           "centre xx",
                           "centre what",
                           "translate what",
                           "translate bead 9 1 1 1",
                           "translate bcomp 2 1 1 1",
                           "about w 30",
                           "about z 1/0",
                           "about z 30 2",
                           "about inunits 5q",
                           "reflect",
                           "scale keep 0",
                           "scale 1 2 3 4 5",
                           "snap 0",
                           "flex 0",
                           "flex 9",
                           "mbead 9",
                           "jitter 9 1",
                           "embed square",
                           "addbead 1 2 3 4",
                           "addbead a b c"}) {
    EXPECT_EQ(type(line).substr(0, 3), "***") << line;
    // All lines run on one link, so a refusal that moved something would also spoil the checks
    // after it.
    EXPECT_TRUE(link.bead_count == 5 && lies(0, {1, 2, 3}) && lies(1, {2, 2, 3}) && lies(4, {0, 8, 0})) << line;
  }
}

TEST_F(Edits, AnglesOfInnerCallersAreDegrees) {
  type("torus 2 4 80");
  // Bead 60 is in the second half of the 80 beads. It must land in the same place even when the
  // user's angles are in turns and the z rotation runs the other way.
  const Vector3 bead = link.position[60];
  type("rotate inunits 1t\nabout inunits 1t\nrotsense z L\ntorus 2 4 80\nabout inunits 1d\nrotsense reset");
  EXPECT_TRUE(lies(60, bead));
}

TEST_F(Edits, ScaleKeepKeepsThePicture) {
  type("unknot 12 3");
  const double zoom = parameter("vscale");
  // Size and tube radius double, from 0.9 to 1.8, while the view scale is halved, so the drawn
  // picture stays the same.
  type("scale keep 2");
  EXPECT_DOUBLE_EQ(parameter("vscale"), zoom / 2);
  EXPECT_DOUBLE_EQ(parameter("cyl-rad"), 1.8);
  EXPECT_TRUE(lies(0, {6, 0, 0}));
}

TEST_F(Edits, JitterBendAndMoebius) {
  type("unknot 60 3\njitter 0.5");
  double most = 0;
  // The beads start at distance 3 from the origin, so a jitter of 0.5 can change that distance by
  // at most 0.5. The lower bound of 0.1 shows that something moved.
  for (int b = 0; b < 60; ++b) most = std::fmax(most, std::fabs(vec_length(link.position[b]) - 3));
  EXPECT_GT(most, 0.1);
  EXPECT_LE(most, 0.5);
  const Vector3 bead = link.position[7];
  EXPECT_EQ(type("bend 1.5"), "Utility sphere moved away from origin to 0,0,15\n");
  const Vector3 centre{0, 0, 15};
  // The bend keeps each bead's distance from the centre of the sphere, and the reciprocal factor,
  // 1 / 1.5, undoes it. `moebius` is its own inverse.
  EXPECT_NEAR(vec_dist(link.position[7], centre), vec_dist(bead, centre), 1e-9);
  type("bend 0.6666666666666666");
  EXPECT_TRUE(lies(7, bead));
  type("moebius\nmoebius");
  EXPECT_TRUE(lies(7, bead));
}

TEST_F(Edits, HausdorffDistance) {
  // Components 0 and 1 are circles of the same radius with 40 and 20 beads. Every second bead of
  // the finer one lies 9 degrees from the nearest coarser bead, and that chord is the distance.
  // Component 2 is the coarse circle raised by 4.
  type("unknot 40 3\nnew = 0\nunknot 20 3\nunknot 20 3\ntranslate 0 0 4 2\nnew = 1");
  const std::string answer = type("hausdorff");
  EXPECT_NE(answer.find("distance between component 0 and 1 is 0.470755\n"), std::string::npos)
      << answer;  // 6 sin(pi/40)
  EXPECT_NE(answer.find("distance between component 1 and 2 is 4.000000\n"), std::string::npos) << answer;
  EXPECT_EQ(type("keep 0\nhausdorff"), "must be a proper link\n");
}

TEST_F(Edits, UndoTakesAConstructionBack) {
  type("unknot 12 3");
  type("new = 0\nchain");
  EXPECT_EQ(link.component_count, 13);
  // One undo has to remove all 12 added components at once.
  type("undo");
  EXPECT_EQ(link.bead_count, 12);
}

}  // namespace
}  // namespace vortikal
