/*
 * Checks commands that reshape a link by formula, fit or align it, change its crossings, or build
 * new curves from it or from random numbers. Lines are typed into a session and the results read
 * from the global link, either bead by bead against worked places or through quantities a change
 * of shape must keep, such as determinants, linking numbers and edge lengths. One long test runs
 * nearly all registered commands twice to see that rounding errors decide nothing. Many settings
 * persist between lines, so the order of lines within a test matters.
 */
#include <cmath>
#include <set>

#include "command/command.h"
#include "command/trust.h"
#include "construct/shaping/warps.h"
#include "core/link.h"
#include "core/numbers.h"
#include "dynamics/measures/shape_measures.h"
#include "support/invariants.h"
#include "support/session.h"

namespace vortikal {
namespace {

using Shaping = Session;

/// Open chain 0 to 2.
constexpr const char* kChain = "new = 1\ndelete all\naddbead 1 0 0\naddbead 0 2 1\naddbead -1 1 2\n";
/// Three beads of a closed component and the corners of the box -3 to 3, -1 to 1, -1 to 1.
constexpr const char* kFlat = "new = 1\ndelete all\naddbead -3 -1 -1\naddbead 3 1 1\naddbead 3 -1 1\nclose 0\n";

TEST_F(Shaping, MovesBeadsByTheFormula) {
  struct Case {
    const char *link, *line;
    int bead;
    Vector3 place;
  };
  const double root = std::sqrt(0.5);
  // `skew` scales the other two coordinates by a factor that grows from 1 at the low end of the
  // axis range to the given value at the high end. For `skew y 2`, bead 2 at y = 1 in the range 0
  // to 2 gets 1.5. `stretch z 0 1 2` doubles the piece from 0 to 1 and shifts what lies above, so
  // z = 2 becomes 3. `fitto y` scales the whole link, `fitto npy` only y.
  for (const Case& c : {
           Case{kChain, "swirl x 90", 0, {1, 0, 0}},
           Case{kChain, "swirl 90", 1, {0, 2, -1}},
           Case{kChain, "swirl 1 45", 1, {-1, 2, 0}},
           Case{kChain, "swirl ends 90", 1, {-1, 2, 0}},
           Case{kChain, "skew z 3", 1, {0, 4, 1}},
           Case{kChain, "skew 3", 2, {-3, 3, 2}},
           Case{kChain, "skew y 2", 2, {-1.5, 1, 3}},
           Case{kChain, "stretch x 0 1 2", 0, {2, 0, 0}},
           Case{kChain, "stretch z 0 1 2", 2, {-1, 1, 3}},
           Case{kChain, "stretch 0 1 0 2", 2, {-3 + 1, 1, 2}},
           Case{kChain, "trform radcyl 0 2", 1, {0, 4, 1}},
           Case{kChain, "trform radcyl 3", 2, {-3 * root, 3 * root, 2}},
           Case{kChain, "trform toroidal 5", 0, {0, 0, 5 * std::sin(1) / (1 - std::cos(1))}},
           Case{kChain, "trform thetastretch 2", 1, {-2, 0, 1}},
           Case{kFlat, "trform legendre 6", 2, {3, -1, 2}},
           Case{kChain, "warp ann2ann 1 2 3", 0, {3, 0, 0}},
           Case{kChain, "warp ann2ann 1 2 3", 1, {0, 4, 1}},
           Case{kChain, "warp rec2ann 0 0 2 4 7", 1, {-6, 0, 1}},
           Case{kFlat, "fitto", 1, {1.5, 0.5, 0.5}},
           Case{kFlat, "fitto y 5", 1, {15, 5, 5}},
           Case{kFlat, "fitto npy 5", 1, {3, 5, 1}},
           Case{kFlat, "fitto sphere 11", 1, {9.949874371066199, 3.3166247903554, 3.3166247903554}},
           Case{kFlat, "fitto avlength 2", 2,
                vec_mul({3, -1, 1}, Vector3{1, 1, 1} * (6 / (2 + std::sqrt(40) + std::sqrt(44))))},
       }) {
    type(c.link);
    type(c.line);
    const Vector3& p = link.position[c.bead];
    EXPECT_NEAR(vec_dist(p, c.place), 0, 1e-6) << c.line << ": " << p.x << ' ' << p.y << ' ' << p.z;
    // The bead count must also be right after the undo, since each command has to leave a state
    // that can be taken back.
    type("undo");
    EXPECT_EQ(link.bead_count, 3) << c.line;
  }
}

/// They end the program, wait, take long, or go on from what was done before.
const std::set<std::string> kNoShapes = {"exit",   "quit", "nap",    "go",    "ago",  "until", "Fun",  "snaff",
                                         "mangle", "mang", "refine", "split", "undo", "redo",  "worm", "tangle"};

/// Whatever a command makes of a flat, round link, it makes of one that was turned and moved there and back.
TEST_F(Shaping, RoundingDecidesNothing) {
  // Has to live until the end of the test, because the loops below run almost every command there
  // is.
  const SecureScope nothing_is_started(1);
  // Options that the generated arguments below do not reach. The flat circle is full of ties, with
  // equal radii and equal z, so a command that picks an extreme bead or an axis is easily swayed
  // by rounding.
  std::vector<std::string> lines = {"trform legendre",
                                    "trform thetastretch 0.5",
                                    "warp sannulus 0.5",
                                    "warp rec2ann",
                                    "swirl ends 45",
                                    "fitto npz 2",
                                    "fitto mindist 1",
                                    "cut inside plane 0 0 1",
                                    "warp boundary; warp along",
                                    "shift minz",
                                    "align axes"};
  // Each remaining command gives six lines, one bare and five with arguments, whether or not the
  // command accepts them.
  for (const std::string& name : command_names())
    if (!kNoShapes.contains(name))
      for (const char* arguments : {"", " 2", " x 3", " y 3", " z 3", " radius 3"}) lines.push_back(name + arguments);

  // Both runs must begin from the same state, so settings are reset and a ribbon of two strands is
  // installed for the `warp` lines before the circle is built. The result is a copy, since the
  // next run overwrites the global link.
  const auto beads_after = [](const std::string& turn, const std::string& line) {
    type("reset\nunknot 40; double; warp install\nunknot 40\n" + turn);
    // Seeding comes after the setup and right before the line, so commands that use random numbers
    // draw the same ones in both runs.
    seed_random(1);
    type(line);
    return std::vector(link.position.begin(), link.position.begin() + link.bead_count);
  };
  for (const std::string& line : lines) {
    const std::vector<Vector3> untouched = beads_after("", line);
    const std::vector<Vector3> turned =
        beads_after("about x 37; about y 71; about y -71; about x -37; translate 9 7 3; translate -9 -7 -3", line);
    // The loop below indexes both vectors by one counter, so differing sizes have to end the test
    // here.
    ASSERT_EQ(turned.size(), untouched.size()) << line;
    // Scales the tolerance with the result, as some commands enlarge the link greatly. It is read
    // from the turned link, which is still the global one.
    const double size = knot_distance_range_from_origin().largest;
    for (std::size_t i = 0; i < turned.size(); ++i)
      ASSERT_LE(vec_dist(turned[i], untouched[i]), 1e-5 * size) << line << ", bead " << i;
  }
}

TEST_F(Shaping, StarsAndFacesOfTheIcosahedron) {
  const double golden = (1 + std::sqrt(5)) / 2;
  type("unknot 5 1\ntrform stellate");
  // Each of the 5 edges gains a tip. The old corners keep even numbers and distance 1, and the
  // tips of the star lie at the square of the golden ratio, about 2.618.
  ASSERT_EQ(link.bead_count, 10);
  for (int b = 0; b < 10; ++b) EXPECT_NEAR(vec_length(link.position[b]), b % 2 ? golden * golden : 1, 1e-9);
  // The middle of a face lies at this distance for edges of length 1.
  const double inradius = golden * golden / (2 * std::sqrt(3)), edge = 1 / std::sin(2 * std::acos(-1) / 5);
  for (int face = 0; face < 20; ++face) {
    type("delete all\naddbead 0 0 0\ntrform icosahedron " + std::to_string(face) + " 3");
    EXPECT_NEAR(vec_length(link.position[0]), 3 * edge * inradius, 1e-9) << face;
  }
}

TEST_F(Shaping, BadLinesTellWhy) {
  struct Case {
    const char *link, *line, *answer;
  };
  // Degenerate links matter here as much as bad words: beads on the x axis have no extent in y to
  // swirl about, and a flat circle has no range in z to skew along. `align bead 8` is one past the
  // last of 8 beads.
  for (const Case& c : {
           Case{"delete all", "swirl ends", "*** nothing to swirl\n"},
           Case{"unknot 8 3", "swirl q", "*** unknown axis `q'\n"},
           Case{"delete all\naddbead 1 0 0\naddbead 2 0 0\naddbead 3 0 0", "swirl ends",
                "*** extent is y-direction is zero, can't swirl\n"},
           Case{"unknot 8 3", "skew z", "*** range is zero, ignoring\n"},
           Case{"unknot 8 3", "stretch x 1 2", "*** Usage: stretch [x|y|z] v1 v2 factor\n"},
           Case{"unknot 8 3", "trform icosahedron 20", "*** bad value `20' for parameter\n"},
           Case{"unknot 8 3", "trform x", "*** unknown option `x'\n"},
           Case{kChain, "trform legendre", "doesn't work for open components\n"},
           Case{"unknot 8 3", "warp rec 1 2", "*** bad use of this command\n"},
           Case{"unknot 8 3", "warp install", "*** Can't use that thing as warping link.\n"},
           Case{"unknot 8 3", "fitto natsize 0.5 2 1", "*** Bad value of `1' for number of steps\n"},
           Case{"unknot 8 3", "fitto length -1", "*** needs a positive argument, not -1.000000\n"},
           Case{"unknot 8 3", "align triangle 1 1 2", "*** bad values for parameters\n"},
           Case{"unknot 8 3", "align bead 8", "*** bad value (8) for bead number (align xing)\n"},
           Case{"delete all", "mangle", "*** nothing to mangle\n"},
           Case{"delete all", "alternate", "*** nothing to make alternating!\n"},
           Case{"unknot 8 3", "diagram ab", "DT code `ab' is too short\n"},
           Case{"unknot 8 3", "diagram b2a", "*** bad value of `2' in DT code\n"},
           Case{"unknot 8 3", "diagram refine 1", "*** Absurd value for refinement, ignoring request...\n"},
           Case{"braid -closed a^2", "diagram .", "*** only works for proper knots\n"},
       }) {
    type(c.link);
    // Set only after the link is built and put back to 1 after the check, so that the answer
    // compared holds the refusal alone.
    type("verbose = 0");
    EXPECT_EQ(type(c.line), c.answer) << c.line;
    type("verbose = 1");
  }
}

TEST_F(Shaping, AlignsWhatIsChosen) {
  type("torus 2 3 60\nscale 1 1 0.3\nabout x 40\nabout y 30\nalign axes");
  const Box flat = knot_bbox();
  // The link was flattened to 0.3 of its height before it was tilted, so a small extent in z means
  // that its thinnest direction was found again.
  EXPECT_LT(flat.high.z - flat.low.z, 3);
  // The three chosen beads go into the plane z = 0, with the first of them on the x axis.
  type("about x 20\nalign triangle 3 20 50");
  EXPECT_NEAR(link.position[3].y, 0, 1e-9);
  for (int bead : {3, 20, 50}) EXPECT_NEAR(link.position[bead].z, 0, 1e-9);
  // Angles are in turns while this runs, so the alignment must not depend on the user's unit.
  type("about x 20\nrotate inunits 1t\nalign bead 7");
  EXPECT_NEAR(link.position[7].x, 0, 1e-9);
  EXPECT_GT(link.position[7].y, 0);
  type("rotate inunits 1d\nalign xing 1");
  const Vector3 before = link.position[9];
  // Bead 9 stays where it is and the edge from it to bead 10 is turned into the direction (0, 1,
  // 0).
  type("align stick 9 0 1 0");
  EXPECT_NEAR(vec_dist(link.position[9], before), 0, 1e-9);
  EXPECT_NEAR(vec_dist(vec_unit(link.position[10] - before), kAxisY), 0, 1e-9);
  type("align axes save\ntranslate 1 2 3\nabout z 50\nalign tosaved");
  EXPECT_EQ(link_determinant(), 3);  // it was only turned
}

TEST_F(Shaping, FindsTheNaturalSize) {
  type("torus 2 3 60\nscale 3");
  const double before = knot_total_length();
  const std::string answer = type("fitto natsize 0.1 1 5");
  EXPECT_EQ(answer.find("Looking for natural size"), 0u);
  // The trefoil was enlarged first, so the factor has to be below 1, whatever its other digits
  // are.
  EXPECT_NE(answer.find("\nScaling link by 0."), answer.npos) << answer;
  EXPECT_LT(knot_total_length(), before);
  // The search must leave drawing switched on when it ends.
  EXPECT_EQ(parameter("Drawing"), 1);
  // One undo takes back the whole search, not just its last step.
  type("undo");
  EXPECT_NEAR(knot_total_length(), before, 1e-9);
  // Edges shorter than `close` hold no bead while it looks.
  EXPECT_NE(type("torus 2 3 400\nfitto natsize").find("\nScaling link by 2.000000"), std::string::npos);
  // It also finds the way to a size that lies beyond its scales.
  EXPECT_NE(type("load 6.3.2\nfitto 100\nfitto natsize").find("\nScaling link by 0.500000"), std::string::npos);
}

TEST_F(Shaping, ConformalMapBringsTheSquareToTheDisk) {
  // Samples the right, upper and left sides of the square, corners included. They must land on the
  // unit circle to within 2e-3, while the symmetry below holds to 1e-12.
  for (double t : {-1.0, -0.6, 0.0, 0.3, 1.0})
    for (std::complex<double> side : {std::complex(1.0, t), std::complex(t, 1.0), std::complex(-1.0, t)})
      EXPECT_NEAR(std::abs(conformal_square_to_disk(side)), 1, 2e-3) << side;
  const std::complex<double> p(0.3, 0.2);
  EXPECT_NEAR(std::abs(conformal_square_to_disk(p) + conformal_square_to_disk(-p)), 0, 1e-12);
  // A conformal map has one complex derivative, so a small step along the real axis and one along
  // the imaginary axis must give the same quotient.
  const auto derivative = [&](std::complex<double> step) {
    return (conformal_square_to_disk(p + step) - conformal_square_to_disk(p)) / step;
  };
  EXPECT_NEAR(std::abs(derivative(1e-5) - derivative({0, 1e-5})), 0, 1e-4);
}

TEST_F(Shaping, WarpsAlongARibbon) {
  // The ribbon is the band between circles of radius 9 and 11, and `new = 0` keeps both in the
  // link for `warp install`, which refuses a single circle. The trefoil is then built small enough
  // to follow the band.
  type("new = 1\nunknot 40 9\nnew = 0\nunknot 40 11\nwarp install\nnew = 1\ntorus 2 3 60\nscale 0.1\ntranslate 0 0 0");
  type("warp along");
  const Range radius = knot_axis_distance_range();
  // The knot has to follow the ribbon at a distance from the axis. One left at the origin would
  // come much closer than 5.
  EXPECT_GT(radius.smallest, 5);
  EXPECT_EQ(link_determinant(), 3);
}

TEST_F(Shaping, MangledLinksKeepTheirEdges) {
  type("unknot 30 5");
  const EdgeStats before = component_edge_stats(0);
  type("mangle 200");
  const EdgeStats after = component_edge_stats(0);
  // The moves keep total length and edge ratio, so the edges themselves survive 200 random moves.
  EXPECT_NEAR(after.total, before.total, 1e-6);
  EXPECT_NEAR(after.ratio, before.ratio, 1e-6);
  type("unknot 30 5");
  // The limits add up and stay in force, so the second answer names both spheres. The circle of
  // radius 5 already lies between 1 and 5.5, and every accepted move must keep it there.
  EXPECT_EQ(type("mangle inside 5.5\nmangle outside 1"),
            "mangling inside a sphere of radius 5.500000 \n"
            "mangling inside a sphere of radius 5.500000 and outside a sphere of radius 1.000000 \n");
  type("mangle 500 30");
  const Range range = knot_distance_range_from_origin();
  EXPECT_LE(range.largest, 5.5);
  EXPECT_GE(range.smallest, 1);
  // Lifts the limits one by one. The trefoil below is built and mangled without them.
  EXPECT_EQ(type("mangle inside\nmangle outside 0"),
            "mangling outside a sphere of radius 1.000000 \nmangling freely\n");
  // A trefoil stays one when every move is tested.
  type("torus 2 3 40");
  EXPECT_NE(type("mangle 300 5 0 0 1").find(" of 300 succeeded.\n"), std::string::npos);
  EXPECT_EQ(link_determinant(), 3);
}

TEST_F(Shaping, AlternatesTheCrossings) {
  // The given pattern repeats over and under in pairs, which breaks the alternation and changes
  // the determinant. The bare command alternates every crossing and brings back 5, the value for
  // the (2, 5) torus knot.
  type("torus 2 5 80\nalternate oouuoo");
  const int other = link_determinant();
  type("alternate");
  EXPECT_EQ(link_determinant(), 5);
  EXPECT_NE(other, 5);
  // Also where cylinders have several crossings, or the components begin differently.
  for (const char* line : {"load ms/4.1", "load ms/10.49", "load 6.3.2"}) {
    type(line);
    const int determinant = link_determinant();
    type("alternate");
    // These are alternating to begin with, so making them so again may change at most which strand
    // is on top throughout, and that leaves the determinant as it was.
    EXPECT_EQ(link_determinant(), determinant) << line;
  }
}

TEST_F(Shaping, DrawsKnotsOfDowkerCodes) {
  // The order counts: the last entry has no code of its own and works on the trefoil that the
  // entry before it left.
  for (const char* line : {"diagram 4 6 2", "diagram bca", "dowker -alpha 1\ndiagram ."}) {
    type(line);
    EXPECT_EQ(link_determinant(), 3) << line;
  }
  EXPECT_EQ(type("diagram refine 4\ndiagram relax 0\ndiagram align 1"),
            "refine level set to 4\nrelaxing off\naligning on\n");
  // Taken from the trefoil, which was drawn before the refinement was set to 4. The knot of four
  // crossings is drawn with the new setting and needs more beads.
  const int beads = link.bead_count;
  type("diagram cdab");
  EXPECT_EQ(link_determinant(), 5);
  EXPECT_GT(link.bead_count, beads);
  type("diagram refine 2\ndiagram align 0");
}

TEST_F(Shaping, CurvesOnTheTubeAreSatellites) {
  type("torus 2 3 100\ncable");
  ASSERT_EQ(link.component_count, 1);
  EXPECT_EQ(link.bead_count, 200);
  // The cable runs twice along the trefoil, so the trefoil's own Alexander polynomial enters at
  // (-1) squared = 1, where it is 1, and adds nothing to the determinant.
  EXPECT_EQ(link_determinant() % 2, 1);  // of the torus knot (2, n) in the tube, which is n
  EXPECT_GT(link_determinant(), 1);
  type("torus 2 3 100\ncompanion 0.5");
  EXPECT_EQ(link.component_count, 1);
  EXPECT_EQ((link_determinant() + 1) % 4 * ((link_determinant() - 1) % 4), 0);  // Whitehead doubles have 4n + 1 or - 1
  // The radius given to `companion` holds for that command alone and must not overwrite the
  // parameter.
  EXPECT_EQ(parameter("sradius"), 0.9);
  type("unknot 4\ndouble");
  EXPECT_EQ(link.bead_count, 8) << "two squares";
  type("unknot 40 5\ncompanion");
  EXPECT_EQ(link_determinant(), 1);
  type("torus 2 2 40\ndouble");
  // Both strands of each of the two components count, which makes four. A single undo returns to
  // two.
  EXPECT_EQ(link.component_count, 4);
  EXPECT_EQ(std::abs(linking_number(0, 2)), 1);
  type("undo");
  EXPECT_EQ(link.component_count, 2);
  type("load mscl/10.35\ndelete downto 0\ndouble .05");  // the strand runs in steps
  EXPECT_EQ(linking_number(0, 1), -1);
  // An open strand has no closed tube around it, yet doubling still gives two strands.
  type("torus 2 3 100\nopen 0\ndouble");
  EXPECT_EQ(link.component_count, 2);
  // An empty answer means that none of the three commands complains about an open strand, not even
  // about one that is perfectly straight.
  for (const char* open_strand : {"helix 100 5 2 4", "line 0 0 0 10 0 0"})
    for (const char* line : {"double .3", "cable .3", "companion .3"})
      EXPECT_EQ(type(std::string(open_strand) + "\n" + line), "") << open_strand << ": " << line;
  EXPECT_EQ(type("delete all\ncable"), "nothing loaded\n");
}

TEST_F(Shaping, WhatIsntThereToChangeAKnotKeepsIt) {
  // Stick knots have few, long edges, so even a small displacement can push one strand through
  // another. A command may do less than it was asked to, but the determinant has to stay.
  for (const char* stick_knot : {"ms/4.1", "ms/5.1", "ms/7.4"})
    for (const char* line : {"double .05\nkeep 0", "refine equilateral", "refine nbeads 12", "refine merge 60",
                             "refine length 4", "nbeads 12", "scale 2\nembed clk", "swirl z 10", "skew z 3",
                             "stretch x 0 1 9", "warp sannulus .3", "bend 1.5", "moebius"}) {
      type("load " + std::string(stick_knot));
      const int determinant = link_determinant();
      type(line);
      EXPECT_EQ(link_determinant(), determinant) << stick_knot << ": " << line;
    }
  // These changes go ahead, so the user has to be told that the knot type may have changed.
  for (const char* line : {"load ms/5.1\nrefine corners", "load ms/7.4\nwarp sannulus 2"})
    EXPECT_NE(type(line).find("may be another knot"), std::string::npos) << line;
  // In each case the tube at the present radius meets itself, in the last one because `sradius` is
  // set to 5. The refusal must add no second strand, and an explicit radius of .01 takes
  // precedence over the parameter.
  for (const char* line : {"load mscl/4.1", "load ms/10.22", "torus 2 3 1000\nsradius = 5"}) {
    type(line);
    EXPECT_EQ(type("double"), "*** the tube runs into itself: choose a smaller radius\n") << line;
    EXPECT_EQ(link.component_count, 1);
    EXPECT_EQ(type("double .01"), "") << line;
  }
}

TEST_F(Shaping, RandomLinks) {
  struct Case {
    const char *line, *answer;
    int beads;
  };
  type("verbose = 0");
  // The cases follow each other without clearing, so a refused line shows the bead count of the
  // line before: 50 after the bad `uniform`, 2000 after the bad braids. `random chain 0` falls
  // back to 80 beads, and `hedgehog 7` makes 6.
  for (const Case& c : {
           Case{"random uniform 50 5", "", 50},
           Case{"random euniform 50 5", "", 50},
           Case{"random euniform 50 0 1 2 3 4 4", "", 50},
           Case{"random uniform 50 1 2 3", "*** inappropriate use of this function, enter the command `help random'\n",
                50},
           Case{"random chain 2", "*** too few beads\n", 50},
           Case{"random chain 0", "", 80},
           Case{"random gaussian 10 3 0 5000", "", 10},
           Case{"random gaussian 2000", "", 2000},
           Case{"random braid 30 10", "*** too many strings (30)\n", 2000},
           Case{"random braid 1 10", "", 2000},
           Case{"hedgehog 5", "alarming number (5) of vertices requested\n", 2000},
           Case{"hedgehog 7 2", "", 6},
       }) {
    EXPECT_EQ(type(c.line), c.answer) << c.line;
    EXPECT_EQ(link.bead_count, c.beads) << c.line;
  }
  // Still the hedgehog of the last case, whose second argument asks for edges of length 2, all
  // equal.
  const EdgeStats edges = component_edge_stats(0);
  EXPECT_NEAR(edges.mean, 2, 1e-9);
  EXPECT_NEAR(edges.ratio, 1, 1e-9);
  // Two numbers after the count are the bounds of each coordinate, and a single one for `euniform`
  // is the radius of a ball about the origin.
  type("random uniform 50 1 2");
  EXPECT_GE(knot_bbox().low.x, 1);
  EXPECT_LE(knot_bbox().high.z, 2);
  type("random euniform 50 5");
  EXPECT_LE(knot_distance_range_from_origin().largest, 5);
  type("random braid 5 120");
  EXPECT_EQ(link.component_count, 5);
  type("verbose = 1");
}

}  // namespace
}  // namespace vortikal
