/*
 * Checks the commands that reorder, renumber, join, cut, resample and blend the components of the
 * global link. Most tests build a known link by typed lines, type the command, and compare
 * shape(), a short text of bead counts and open or closed states, with the wanted one. Settings
 * such as `new` and `jthresh` outlive a line, so a case that changes one has to set it again for
 * those that follow.
 */
#include <filesystem>

#include "construct/shaping/cutting.h"
#include "core/link.h"
#include "support/session.h"

namespace vortikal {
namespace {

/// Orders, joins and cuts components.
class Components : public Session {
 protected:
  /// Open chains along x, each in a line of its own: chain k has k + 2 beads and lies at y = k.
  static void make_chains(int n) {
    // With `new` at 1 a construction replaces the link and with 0 it adds to it. The old link is
    // therefore deleted first, the chains are added under 0, and 1 is put back for the test's own
    // lines.
    type("new = 1\ndelete all\nnew = 0");
    for (int k = 0; k < n; ++k)
      type("line from 0 " + std::to_string(k) + " 0 to " + std::to_string(k + 1) + " " + std::to_string(k) +
           " 0 beads " + std::to_string(k + 2));
    type("new = 1");
  }
  /// "2o 3c": beads and state of every component.
  static std::string shape() {
    // An empty link gives an empty text, which is what cases that remove everything expect.
    std::string text;
    for (int k = 0; k < link.component_count; ++k)
      text += (k ? " " : "") + std::to_string(link.component[k].beads()) + (link.component[k].closed ? "c" : "o");
    return text;
  }
};

TEST_F(Components, Swap) {
  struct Case {
    const char *line, *shape;
  };
  // Every case starts from "2o 3o 4o 5o", so the result shows the permutation: `swap up` brings
  // the last component to the front. The case scaled by 1e-12 makes sure that tiny differences in
  // length still decide the order. Bad arguments leave the order alone.
  for (const Case& c :
       {Case{"swap 0 2", "4o 3o 2o 5o"}, Case{"swap up", "5o 2o 3o 4o"}, Case{"swap down 2", "4o 5o 2o 3o"},
        Case{"swap reverse", "5o 4o 3o 2o"}, Case{"swap 0 3\nswap size", "2o 3o 4o 5o"},
        Case{"swap 0 3\nswap length", "2o 3o 4o 5o"}, Case{"scale 1e-12\nswap 0 3\nswap length", "2o 3o 4o 5o"},
        Case{"swap dir -y", "5o 4o 3o 2o"}, Case{"swap dir 0 1 0", "2o 3o 4o 5o"}, Case{"swap 0 9", "2o 3o 4o 5o"},
        Case{"swap dir 1 2", "2o 3o 4o 5o"}}) {
    make_chains(4);
    type(c.line);
    EXPECT_EQ(shape(), c.shape) << c.line;
  }
}

TEST_F(Components, Answers) {
  make_chains(4);
  for (const auto& [line, answer] :
       {std::pair<const char*, const char*>("swap dir +w", "*** unknown direction `w'\n"),
        {"swap dir +x", "dir 1.000000 0.000000 0.000000\n"},
        {"swap z", "*** unknown option `z'\n"},
        {"shift 1 9", "*** no component with that number\n"},
        {"duplicate 9", "*** duplicate: illegal value (9) for parameter\n"},
        {"reset",
         "rotation senses set to R R R\nrotation senses set to R R R\nrotation senses set to R R R\n"
         "4d rotation planes set to (0, 3), (1, 2), (2, 3).\n4d rotation planes set to (0, 3), (1, 2), (2, 3).\n"
         "4d rotation planes set to (0, 3), (1, 2), (2, 3).\nCurrent 4D --> 3D projection mode is perspective.\n"},
        {"join", "*** one or more bad values for bead numbers (0 and 0)\n"}})
    EXPECT_EQ(type(line), answer);
}

TEST_F(Components, BeadNumbers) {
  type("unknot 20 3");
  const Vector3 first = link.position[0], third = link.position[2], last = link.position[19];
  type("revbeads");
  EXPECT_EQ(link.position[0], last);
  // The second reversal, given component 0, restores the first order, so the shift by 5 moves bead
  // 0 to place 5. Next, -0.25 of 20 beads is a shift by -5, which takes it back again.
  type("revbeads 0\nshift 5");
  EXPECT_EQ(link.position[5], first);
  type("shift -0.25\nshift 2 0");
  EXPECT_EQ(link.position[2], first);
  EXPECT_EQ(link.position[4], third);
  // The circle begins at its largest x, so choosing that bead as the start brings the first one
  // back to place 0.
  type("shift maxx");
  EXPECT_EQ(link.position[0], first);
  EXPECT_EQ(type("shift min"), "*** bad parameter (min) with wrong length\n");
}

TEST_F(Components, TourGoesToTheNearestBead) {
  type("line from 0 0 0 to 299 0 0 beads 300");
  // Scrambles the beads but leaves bead 0 at x = 0: i * 7 % 299 lies in 0 to 298, so the partner's
  // index lies in 1 to 299. A tour that starts at bead 0 and takes the nearest free bead then
  // meets x = 0, 1, 2 and so on.
  for (int i = 1; i < 300; ++i) std::swap(link.position[i], link.position[1 + i * 7 % 299]);
  type("tsp");
  for (int i = 0; i < 300; ++i) ASSERT_EQ(std::lround(link.position[i].x), i);
  EXPECT_EQ(type("unknot 5 1\ntsp"), "need more beads\n");
  type("unknot 9 1");
  link.position[3].x = 1e200;  // its squared distances are infinite
  // No finite distance leads to this bead, yet it must not be lost or block the search. It ends up
  // last, at place 8 of 9.
  type("tsp");
  EXPECT_EQ(link.position[8].x, 1e200);
}

TEST_F(Components, Join) {
  struct Case {
    const char *line, *shape;
    double first_y, last_y;  ///< of the first component
  };
  // L and F with a number mean the last and first bead of that component, while bare numbers are
  // beads. So `join 1 3` is refused, as bead 3 is the middle one of chain 1, which holds beads 2
  // to 4. A threshold of 0.5 joins nothing because the chains lie 1 apart, and it is raised again
  // for the `join all` that follows.
  for (const Case& c : {Case{"join L0 F1", "5o 4o 5o", 0, 1}, Case{"join F0 F1", "5o 4o 5o", 0, 1},
                        Case{"join L0 F2", "6o 3o 5o", 0, 2}, Case{"join F0 L0", "2c 3o 4o 5o", 0, 0},
                        Case{"join first closest", "2c 3o 4o 5o", 0, 0}, Case{"join last first", "7o 4o 3o", 0, 3},
                        Case{"join 1 3", "2o 3o 4o 5o", 0, 0}, Case{"join 0 99", "2o 3o 4o 5o", 0, 0},
                        Case{"join L0 clossest", "2o 3o 4o 5o", 0, 0},
                        Case{"jthresh = 0.5\njoin all\njthresh = 2000000000", "2o 3o 4o 5o", 0, 0},
                        Case{"join all", "2c 7c 5c", 0, 1}}) {
    make_chains(4);
    type(c.line);
    EXPECT_EQ(shape(), c.shape) << c.line;
    // A closed component has no ends to compare, so the y values of such cases are not used.
    if (link.component[0].closed) continue;
    EXPECT_EQ(link.position[0].y, c.first_y) << c.line;
    EXPECT_EQ(link.position[link.component[0].last].y, c.last_y) << c.line;
  }
  EXPECT_EQ(type("join F9 1"), "*** bad value (9) for component number\n");
  make_chains(2);
  // The hidden chain takes in a visible one. If the flag of component 0 survived, the visible
  // beads would vanish too.
  type("hide 0\njoin L0 F1");
  EXPECT_FALSE(link.component[0].flags & kHiddenFlag) << "a strand that was seen";
}

TEST_F(Components, PotsJoinWhatMeets) {
  // A triangle of three arcs, and two arcs between the same pots.
  type(
      "line from 0 0 0 to 10 -0.4 0 beads 5\nnew = 0\nline from 5 9 0.3 to 10 0 0 beads 6\nline from 0 0 0 to 5 9 0 "
      "beads 7");
  // The arcs have 5, 6 and 7 beads, and their ends miss each other by up to 0.4, so the join has
  // to match ends that are only close. The mass is given to one bead to see that it travels with
  // that bead.
  type("name 0 side\nmcyl 0 1.6\nrmass on\nrmass 2 5\njoin grid");
  EXPECT_EQ(shape(), "18c");
  EXPECT_EQ(link.component[0].name, "side") << "that of the first part";
  EXPECT_EQ(link.component[0].radius, 1.6);
  EXPECT_EQ(std::ranges::count(link.rmass.begin(), link.rmass.end(), 5), 1) << "beads keep what is theirs";
  // The widest spacing within an arc is about 2.6, while a side of the triangle is about 10 long.
  // An arc attached the wrong way round would leave a step far above 3.
  for (int b = 0; b + 1 < 18; ++b) EXPECT_LT(vec_dist(link.position[b], link.position[b + 1]), 3);
  // Without the third arc two ends stand alone, so the join is refused instead of closing the gap.
  EXPECT_EQ(type("undo\ndelete 2\njoin grid"), "bad sizes! 1 1  0:0:0\n0: c0\n*** bad sizes!!\n");
  type("new = 1\nhelix 10 3\njoin test");
  EXPECT_EQ(shape(), "10c");
  // The pot commands write their trace to standard output, not into the answer of type(). Both
  // arcs run from a to b, so one of them has to be reversed to close the curve.
  testing::internal::CaptureStdout();
  type("pot init\nline 0 0 0\npot add a b\nline 9 0 0\npot add a b\npot copy\npot finish");
  const std::string trace = testing::internal::GetCapturedStdout();
  EXPECT_TRUE(trace.starts_with("potInit\npotAdd a b\ncreating pot a\ncreating pot b\npotAdd a b\n")) << trace;
  EXPECT_TRUE(trace.ends_with(" reversed\n2 pots before\ndeleting: a  b  \n0 pots after\n0 pots:\n\n")) << trace;
  EXPECT_TRUE(std::filesystem::exists("_tmp.vxc"));
  EXPECT_EQ(shape(), "14c");
}

// Beads lie 3.6 degrees apart, and 49 of them have x above 0.1. `cut x 0.1` therefore leaves 51,
// and the `span` form keeps both parts. Edges are about 0.63 long, which is why `cut longer 0.1`
// removes everything and `cut longer 1` nothing.
TEST_F(Components, Cut) {
  struct Case {
    const char *line, *shape;
  };
  // A circle of radius 10 with 100 beads.
  for (const Case& c :
       {Case{"cut pieces 4", "25o 25o 25o 25o"}, Case{"cut", "100c"}, Case{"cut 7", "100o"},
        Case{"cut pieces 4 nonsense", "100c"}, Case{"cut x 0.1", "51o"}, Case{"cut X 0.1", "53o"},
        Case{"cut in x 0.1 invert", "51o"}, Case{"cut span x 0.1", "49o 51o"}, Case{"cut zone -1 3", "98o"},
        Case{"cut longer 0.1", ""}, Case{"cut longer 1", "100c"}, Case{"cut sphere 9", "100c"},
        Case{"cut spout sphere 1", ""}, Case{"cut span sphere 5 10 0 0", "17o 83o"}, Case{"cut cylinder 5 10 0", "85o"},
        Case{"cut pie 0 90", "77o"}, Case{"cut span line 0.1 -20 0.1 20", "49o 51o"},
        Case{"cut plane 0.1 0 0 1 0 0", "51o"}}) {
    type("unknot 100 10\nreset");
    type(c.line);
    EXPECT_EQ(shape(), c.shape) << c.line;
  }
}

TEST_F(Components, CutAtABeadAndReap) {
  type("unknot 20 3");
  link.component[0].name = "ring";
  const Vector3 eighth = link.position[8];
  // Cutting a closed component only opens it: the strand now begins at the bead after the cut, so
  // bead 8 becomes bead 0.
  ASSERT_TRUE(cut_at_bead(7));
  EXPECT_EQ(shape(), "20o");
  EXPECT_EQ(link.position[0], eighth);
  // Bead 19 is the end of the open strand and has no edge after it to cut.
  EXPECT_FALSE(cut_at_bead(19));
  EXPECT_TRUE(cut_at_bead(4));
  EXPECT_EQ(shape(), "5o 15o");
  EXPECT_EQ(link.component[0].name, "ring");
  EXPECT_EQ(link.component[1].name, "");
  // This cut splits off bead 0 alone. A single bead is not kept as a component, so 5 beads become
  // 4.
  EXPECT_TRUE(cut_at_bead(0));
  EXPECT_EQ(shape(), "4o 15o");
  type("close 1\nreap closed");
  EXPECT_EQ(shape(), "4o");
  // A bare number acts like `short`: components with fewer beads go, and one with exactly that
  // many stays.
  for (const auto& [line, wanted] :
       {std::pair("reap 4", "4o 5o"), std::pair("reap short 3", "3o 4o 5o"), std::pair("reap long 3", "2o 3o"),
        std::pair("reap open", ""), std::pair("reap what", "2o 3o 4o 5o")}) {
    make_chains(4);
    type(line);
    EXPECT_EQ(shape(), wanted) << line;
  }
}

TEST_F(Components, ResampleAndDeform) {
  type("unknot 80 3\nnbeads +10\nnbeads -");
  // 80 beads, 10 more, then one less.
  EXPECT_EQ(shape(), "89c");
  type("nbeads mult 0.5\nnbeads 7:5:2:3\nnbeads 8:5:2:3");
  EXPECT_EQ(shape(), "48c");
  EXPECT_EQ(type("nbeads 1"), "*** bad value (1) for new number of beads\n");

  type("unknot 20 3\ndeform store\nunknot 20 5\ndeform interp 0 0.5");
  // Halfway between the stored radius 3 and the present radius 5.
  EXPECT_NEAR(vec_length(link.position[3]), 4, 1e-9);
  type("deform go");
  EXPECT_NEAR(vec_length(link.position[3]), 3, 1e-9);
  type("deform rgo 3");
  EXPECT_NEAR(vec_length(link.position[3]), 3, 1e-9);
  type("save circle.k\nunknot 30 7");
  type("deform to missing.k");
  EXPECT_EQ(shape(), "30c");
  type("deform by circle.k 0.25");
  // The file's circle has radius 3 and 20 beads, the present one radius 7 and 30 beads. A quarter
  // of the way gives 7 - 0.25 * 4 = 6, so differing bead counts are no obstacle.
  EXPECT_NEAR(vec_length(link.position[0]), 6, 1e-6);
}

TEST_F(Components, AShapeKeepsItsName) {
  // `deform go` exchanges the present and the stored shape along with their names, so a second one
  // brings (2, 5) back. A blend of two shapes is neither of them and gets no name.
  for (const auto& [lines, name] : {std::pair{"torus 2 3 40;deform store;torus 2 5 40;deform go", "torus knot (2, 3)"},
                                    {"torus 2 3 40;deform store;torus 2 5 40;deform go;deform go", "torus knot (2, 5)"},
                                    {"torus 2 3 40;deform store;torus 2 5 40;deform interp 0 .5", ""},
                                    {"torus 2 3 40;bswap l s;torus 2 5 40;bswap l s", "torus knot (2, 3)"},
                                    {"torus 2 3 40;acn bf 9;torus 2 5 40;bswap l s", ""},
                                    {"torus 2 3 40;acn bf 9;bswap l s", "torus knot (2, 3)"}}) {
    type(lines);
    EXPECT_EQ(link.name, name) << lines;
  }
}

}  // namespace
}  // namespace vortikal
