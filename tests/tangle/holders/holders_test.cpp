/*
 * Follows tangle holders, sets of four free ends of strands, from their making to their use as
 * operators. Holders are named by hand, taken from a cube or found where crossings were cut;
 * `tholder install` turns the link around them into an operator, and a `tangle` line then fills
 * each holder with a tangle. The proof is mostly that the knot comes out as expected, by name or
 * determinant. Holders, templates and the list of cut points are global and outlive a single line,
 * so the fixture clears them around each test.
 */
#include "tangle/holders/holders.h"

#include "construct/shaping/cutting.h"
#include "core/link.h"
#include "support/invariants.h"
#include "support/session.h"
#include "tangle/calculator/templates.h"
#include "tangle/holders/placed_tangles.h"

namespace vortikal {
namespace {

class Holders : public Session {
 protected:
  Holders() {
    // The point list is what `tholder auto` looks at. Emptied here, it can't offer the cuts of an
    // earlier test.
    type("tholder init");
    tholder_set_point_list({});
  }
  ~Holders() override {
    type("tholder init\ntangle clear");
    // Installed operators stay in this global table, and the names used here, such as `q`, come up
    // again in other tests.
    tangle_templates.clear();
  }
  static void expect_vector(const Vector3& a, const Vector3& b) { EXPECT_LT(vec_dist(a, b), 1e-9); }
};

TEST_F(Holders, HaveAFrameAndAHand) {
  type("tholder cube 3 4 1");
  ASSERT_EQ(tangle_holders.size(), 6u);
  for (const TangleHolder& holder : tangle_holders) {
    const auto [radius, centre, u, v, w] = *holder_frame(holder, link.position);
    // The holders of this cube stand 4 away from the origin, so centre / 4 has length one and w is
    // the direction straight outwards. The cross product below checks that u, v and w are
    // right-handed.
    EXPECT_NEAR(vec_length(centre), 4, 1e-9);
    expect_vector(w, centre / 4);
    expect_vector(vec_cross(u, v), w);
  }
  const TangleHolder before = tangle_holders[2];
  // The two shifts add up to -1 + 5 = 4, once around the four ends, so the beads are in their old
  // order again.
  type("tholder shift 2 -1\ntholder shift 2 5");
  EXPECT_EQ(tangle_holders[2].bead, before.bead);
  const int first = tangle_holders[4].bead[0];
  // With six holders, going back by 2 is going on by 4, so the holder at 4 becomes number 0. The
  // further cycle by 2 completes the round of six, and holder 2 is the old one when its hand is
  // changed.
  EXPECT_EQ(type("tholder cycle -2"), "cycle by 4\n");
  EXPECT_EQ(tangle_holders[0].bead[0], first);
  type("tholder cycle 2\ntholder hand 2");
  EXPECT_TRUE(tangle_holders[2].left_handed);
  EXPECT_EQ(type("tholder check"), "tangle holders check out\n");
  type("tholder embed 5");
  EXPECT_EQ(type("tholder check").substr(0, 28), "*** tangle holders 0 and 1 o");
}

TEST_F(Holders, FollowTheLink) {
  type("tholder cube 4");
  const std::string info = type("tholder info");
  type("save cube.k\ndelete all");
  EXPECT_TRUE(tangle_holders.empty());
  type("load cube.k");
  EXPECT_EQ(type("tholder info"), info);
  type("load combine cube.k");
  ASSERT_EQ(tangle_holders.size(), 12u);
  // The holders of the second copy come after the first six, and their bead numbers are raised by
  // 48 to point at its own strands.
  EXPECT_EQ(tangle_holders[6].bead[0], tangle_holders[0].bead[0] + 48);
  type("dbmin = 2\ndelete downto 24");
  EXPECT_EQ(type("tholder normalize"), "") << "all beads are still free ends";
  // Twelve holders are there already and each file brings six: 12 + 18 * 6 = 120.
  for (int i = 0; i < 18; ++i) type("load combine cube.k");
  EXPECT_EQ(tangle_holders.size(), 120u) << "a file brings room for its holders";
}

TEST_F(Holders, ComeBackByUndo) {
  type("tholder cube\nscale 3");
  const std::string info = type("tholder info");
  for (const char* change :
       {"tholder init", "tholder delete 2", "tholder hand 1", "tholder cycle", "tholder reverse"}) {
    type(change);
    // First makes sure that the change shows in the answer; otherwise the comparison after the
    // undo would prove nothing.
    EXPECT_NE(type("tholder info"), info) << change;
    type("undo");
    EXPECT_EQ(type("tholder info"), info) << change;
  }
}

TEST_F(Holders, AreRefusedWithoutFourFreeEnds) {
  struct Case {
    const char *line, *answer;
  };
  type("tholder cube");
  // Six holders with four ends each make twelve strands, numbered 0 to 11, so `f12` is the first
  // number out of range. The count after each line shows that a refusal neither adds nor removes a
  // holder.
  for (const Case& c :
       {Case{"tholder 1 2 3 3", "*** all four beads must be distinct (1, 2, 3, 3)\n"},
        Case{"tholder 1 2 3 99", "bad bead number (bead [3] = 99)\n"},
        Case{"tholder 7 2 1 4", "*** a tangle holder has no size: name its ends in their order around it\n"},
        Case{"tholder 1 2 3", "*** wrong number of arguments (only 3 given, need at least 4)\n"},
        Case{"tholder f0 l0 f12 l1", "*** invalid component number of 12\n"},
        Case{"tholder f0 l0 x1 l1", "*** first character of `x1' must be a `f' or an `l'\n"},
        Case{"tholder delete 6", "*** no tangle holder with index of 6\n"},
        Case{"tholder install r", "`r' is a reserved tangle command\n"},
        Case{"tholder install X", "`X' is a reserved tangle command\n"},
        Case{"tholder install f", "command `f' expects 8 tangle holders, current link has 6\n"}}) {
    EXPECT_EQ(type(c.line), c.answer) << c.line;
    EXPECT_EQ(tangle_holders.size(), 6u);
  }
}

TEST_F(Holders, TellWhenTheirEndsAreNotInOrder) {
  // Squeezed almost flat before the cut, so the four ends lie nearly in one plane and have a plain
  // order around the holder.
  type("load 3.1;scale 1 1 0.001;cut xings 3 0");
  for (const char* ends : {"f0 l0 l1 f1", "l1 f1 f0 l0", "f0 l0 f1 l1", "f0 f1 l0 l1", "f0 l1 l0 f1"}) {
    const std::string answer = type("tholder init;tholder " + std::string(ends) + ";tholder install q");
    type("tangle 1q");
    // Compares two yes-or-no values: the warning has to come exactly when a 1 in the holder fails
    // to give back determinant 3, the trefoil's. A missing warning fails as well as a needless
    // one.
    EXPECT_EQ(answer.find("gets a twist") != answer.npos, link_determinant() != 3) << ends;
    type("undo");
  }
}

TEST_F(Holders, MakeAnOperatorOfTheLink) {
  // Six tangles for six holders. The three components are those that the calculator's own `c`
  // makes of `111111`.
  type("tholder cube\ntholder install q\ntangle 111111q");
  EXPECT_EQ(link.component_count, 3);
  EXPECT_TRUE(all_components_closed());
  EXPECT_EQ(tangleHolderForDisplay().size(), 6u);
  const PlacedTangleHolder circle = tangleHolderForDisplay()[0];
  type("refine 3;scale 2");
  // The displayed holders aren't fixed when the tangles are placed. They have to follow later
  // changes of the link, here to twice the radius and twice the distance.
  EXPECT_NEAR(tangleHolderForDisplay()[0].radius, 2 * circle.radius, 1e-9);
  expect_vector(tangleHolderForDisplay()[0].centre, 2 * circle.centre);
  EXPECT_EQ(type("tangle 1q"), "*** wrong number of tangles (1) for `q' command (expecting 6)\n");
}

TEST_F(Holders, TakeASingleBeadAlong) {
  type("tholder cube");
  append_component({kOrigin}, false);
  type("tholder install q\ntangle 111111q");
  // The three components of the cube and the lone bead, which lies in no holder and has to be
  // carried over.
  ASSERT_EQ(link.component_count, 4);
  for (int k = 0; k < 4; ++k) EXPECT_GT(link.component[k].beads(), 0) << k;
}

TEST_F(Holders, AtTheCrossingsOfAKnotGiveItBack) {
  // The last two have crossings close together and strands that cross at acute angles.
  for (const char* knot : {"4.1", "8.19", "10.106", "10.121"}) {
    type("load " + std::string(knot) + ";template auto");
    // One `1` for each holder, since the operator refuses another number of tangles.
    const std::string ones(tangle_holders.size(), '1');
    type("about x 70;about y 30;tholder install q;tangle " + ones + "q");  // the frames turn with the link
    EXPECT_EQ(type("id"), std::string(knot) + "\n");
  }
  // The first line makes its holders before the reflection and the second after it. Either way a
  // `1` has to take the hand of the mirrored knot.
  for (const char* mirrored : {"load 3.1;template auto;reflect x;tholder install q;tangle 111q",
                               "load 3.1;cut xings 3 0;reflect x;tholder auto;tholder install q;tangle 1q"}) {
    type(mirrored);
    EXPECT_EQ(type("id"), "3.1 mirrored\n") << mirrored;
  }
}

TEST_F(Holders, TakeAnyTangleWithoutChangingTheKnot) {
  // The second `tholder auto` finds the same cut again and must not put another holder there.
  type("load 3.1;cut xings 3 0;tholder auto;tholder auto");
  ASSERT_EQ(tangle_holders.size(), 1u) << "one crossing was cut";
  type("tholder install q;tangle 1zq");  // its strands lie far above each other
  EXPECT_EQ(link_determinant(), 1);
  type("load ms/4.1;template auto;tholder install q;tangle 1111q");  // long cylinders
  EXPECT_EQ(type("id"), "4.1\n");
  type("load 3.1;template auto;tholder install 3;tangle clear");
  for (const char* line : {"conway 2 3", "tangle (8/3)"}) {  // neither means the operator 3
    type(line);
    // `2 3` gives 2*3+1 = 7 and `(8/3)` has the numerator 8. The first letter of the line tells
    // which of the two is due.
    EXPECT_EQ(link_determinant(), line[0] == 'c' ? 7 : 8) << line;
  }
  type("load 3.1;template auto;tholder install q;tangle 72(2,0,4,4)q");  // the last one is wide, its ends lie within
  EXPECT_EQ(link_determinant(), 61);                                     // the numerator of 7 + 2 + 25/4
  type("tangle _.;tholder 3 0 7 4;tholder install q;tangle 5rq");        // it is high, between straight strands
  EXPECT_EQ(link_determinant(), 1);
  type("tangle (3).;tholder 19 0 10 9");
  EXPECT_TRUE(type("tholder install q").starts_with("strands run through tangle holder 0"));
}

TEST_F(Holders, OfBasicPolyhedraGiveThePublishedKnots) {
  struct Case {
    const char* symbol;
    int determinant;
  };
  for (const Case& c : {Case{".2.20", 35}, Case{".2.2", 37}, Case{"2:2:20", 55}, Case{"8*", 45}, Case{"8*2:.-20", 39},
                        Case{"9*20", 115}, Case{"9*1.20", 105}, Case{"10*", 121}, Case{"30:20:20", 63}}) {
    type(std::string("conway ") + c.symbol);
    EXPECT_EQ(link_determinant(), c.determinant) << c.symbol;
  }
  // One of the three basic polyhedra with 11 vertices is a knot, one with 10 vertices has four components.
  type("conway 11*");
  EXPECT_EQ(link.component_count, 1);
  type("conway 10***");
  EXPECT_EQ(link.component_count, 4);
  // The cube's operator now has the name that the next symbol needs for its own polyhedron.
  type("tholder cube;tholder install b");
  EXPECT_TRUE(type("conway .2.20").find("`b' is your own template") != std::string::npos) << "another knot";
}

TEST_F(Holders, StandWhereCrossingsWereCut) {
  type("load 4.1;cut xings 2;tholder auto");
  const std::string info = type("tholder info");
  // The list of cut points has to be turned and scaled with the link, or `tholder auto` would
  // search where no ends are. The answers agree because the same beads are found.
  type("tholder init;load 4.1;cut xings 2;about z 90;scale 3;tholder auto");
  EXPECT_EQ(type("tholder info"), info);
  // Loading a knot drops the list, and undoing a cut takes away the points that it left.
  for (const char* left : {"load 5.1", "load 4.1\ncut xings 2\nundo"}) {
    type(left);
    EXPECT_EQ(type("tholder auto"), "*** no point list set\n") << left;
  }
  // An undo takes back a whole typed line, here both the load and the cut of 3.1. What returns is
  // the cut 4.1 with its own list of points.
  type("load 4.1;cut xings 2\nload 3.1;cut xings 1\nundo\ntholder auto");
  EXPECT_EQ(type("tholder info"), info);
  type("conway 3\ncut xings 0.5\nverbose = 3");
  EXPECT_NE(type("tholder auto").find("\ntholder "), std::string::npos);
  EXPECT_EQ(tangle_holders.size(), 3u);
  type("load 6.3.2;cut xings 1.5;tholder auto");
  EXPECT_EQ(tangle_holders.size(), 3u) << "one strand of the other crossings stayed whole";
  type("load 8.5;about x 50;cut xings 1.5 2;tholder auto");
  EXPECT_EQ(tangle_holders.size(), 0u) << "a third strand was cut, too";
  type("load 10.53;cut xings 3 0;tholder auto");
  EXPECT_EQ(tangle_holders.size(), 0u) << "the same strands lost another crossing";
  type("load 4.1;cut xings 3 0 xings 3 1;tholder auto");
  EXPECT_EQ(tangle_holders.size(), 2u);
}

}  // namespace
}  // namespace vortikal
