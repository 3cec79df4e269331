// What a user types, and what the lattice commands answer.

#include <filesystem>

#include "core/link.h"
#include "core/numbers.h"
#include "core/output.h"
#include "dynamics/measures/shape_measures.h"
#include "lattice/commands/settings.h"
#include "lattice/engine/news.h"
#include "lattice/engine/sites.h"
#include "support/session.h"

namespace vortikal {
namespace {

// Session supplies type(), which runs command lines and returns what they print. Tests that type
// `clk init' themselves turn the jitter off again where they compare exact places, because that
// command brings it back.
class ClkCommand : public Session {
 protected:
  ClkCommand() { type("verbose = 0\nclk size 256\nclk jitter 0"); }
  // The base class is destroyed after this body, so type() still works here. Verbose comes back
  // last, once the lattice settings have been reset.
  ~ClkCommand() override { type("clk init\nverbose = 1"); }
};

TEST_F(ClkCommand, Answers) {
  // The lines are typed in one go, and the answer is the beginning of all that they print
  // together. It may stop early where the rest doesn't matter, as with `*** bad increment'.
  struct Case {
    const char *lines, *answer;
  };
  // Each edge of the square NESW can be pushed out in 3 directions, so `clk moves' counts 4 * 3 =
  // 12. The distance of a site from itself is the whole way round, 4. The corners (5, 5, 3) and
  // (3, 3, 5) span 3 * 3 * 3 = 27 sites, and the 4 of the knot make that 31.
  for (const Case& c : {
           // A move changes the length by 0 or 2, so a closed knot keeps an even length and a
           // strand of 5 edges an odd one. Hence 7 is an absurd length to ask for, and the open
           // strand refuses 60.
           Case{"clk foo", "*** clk: unknown option `foo'\n"},
           {"clk sfree", "*** clk: unknown option `sfree'\n"},
           {"clk com a b", "*** clk: unknown option `com'\n"},
           {"clk moves", "*** nuthin' loaded in BFACF engine\n"},
           {"clk box 5", "*** nuthin' loaded in BFACF engine\n"},
           {"clk news NESW\nclk box 200", "*** the box must be smaller than the lattice, see `clk size'\n"},
           {"clk s 20", "lattice size: 20 20 20 (8 kilobytes)\n"},
           {"clk size 9", "*** size of lattice too small in one direction\n"},
           {"clk size 1000 1000 1001", "*** lattice too large!\n"},
           {"clk news NES", "*** knot doesn't close up\n"},
           {"clk news NS", "*** too short of a NEWS string\n"},
           {"clk news NEXW", "*** not a NEWS string\n"},
           {"clk news NESW\nclk length window 9\nclk length average",
            "Length window of size 9 allocated\n*** no lengths of this knot yet\n"},
           {"clk news NESW\nclk prob 0 0 0\nclk length window 9\nclk step\nclk length average",
            "Length window of size 9 allocated\n4.000000\n"},
           {"clk news NESW\nclk moves\nclk entropy\nclk nsticks\nclk stos", "0 0 12 12\n12\n4\n1.000000\n"},
           {"clk news NNEESSWW\nclk news canon", "DDEEUUWW\n"},
           {"clk news NESW\nclk dist -1 -1 0 -1 0 0\nclk dist 0 0 0 0 0 0\nclk dist 1 2 3 4 5",
            "1\n4\n*** requires six "
            "coordinate values\n"},
           {"line from 0 0 0 to 6 0 0 beads 7\nclk load\nclk nsticks\nclk distance 0 0 0 5 0 0\nclk moves",
            "beads from 7 to 7\n1\n5\n0 0 16 16\n"},
           {"line from 0 0 0 to 5 0 0 edges 5\nclk centre on\nclk load\nclk distance 2 0 0 -2 0 0\nclk efreeze 9 0 0",
            "beads from 6 to 6\nauto-centering is on\n4\n*** no edge found starting at (9, 0, 0)\n"},
           {"line from 0 0 0 to 2 0 0 beads 3\naddbead 2 1 0\naddbead 2 2 0\nclk load\nclk news canon",
            "beads from 3 to 3\nDDEE\n"},
           {"clk news NESW\nclk news NSNS\nclk nsticks",
            "*** two beads share the lattice site (0, -1, 0)\n*** couldn't load from arena\n4\n"},
           {"clk news NESW\nclk ereport", "A = 0.010000, kappa = 0.320000, nu = -0.260000, E = 0.005273\n"},
           {"clk news NESW\nclk prob 0 0 0\nclk length w 1\nclk step 9\nclk length show\nclk length w 0",
            "Length window of size 1 allocated\n4 \n*** Inappropriate length of 0 for window size\n"},
           {"clk news NESW\nclk runtolength 7\nclk runtol 40\nclk length w 1\nclk step 0\nclk length a",
            "*** absurd value of 7 for requested length\nLength window of size 1 allocated\n"},
           {"clk news NESW\nclk nedges 0 20\nclk runto 60",
            "limiting all components to 0 <= nedges <= 20\n*** the knot can't get the length 60, see `clk nedges'\n"},
           {"line from 0 0 0 to 5 0 0 beads 6\nclk load\nclk runtolength 60",
            "beads from 6 to 6\n*** with this open strand the length stays odd\n"},
           {"clk method m\nclk method xBFACF\nclk meth x",
            "simulation method set to move 0 only\nsimulation method set to BFACFx\n*** method is still buggy!\n*** "
            "unknown option `x', choose from: BFACF  BFACFq  xBFACF  KJC  move0\n"},
           {"clk news NNESSW\nabout z 40\nclk nsticks\nclk distance 0 0 0 1 0 0",
            "the link has left the lattice, so clk goes on from the knot that was there\n4\n*** the link has left "
            "the "
            "lattice, see `clk copy'\n"},
           {"clk news NESW\nscale 300\ntorus 2 3\nclk nsticks", "4\n"},
           {"clk epar a 0.5", "*** incorrect usage of command\nA = 0.010000, kappa = 0.320000, nu = -0.260000\n"},
           {"clk news NESW\nclk efreeze -1", "*** hilarious choice of `-1' for bead number, ignoring\n"},
           {"clk news NESW\nclk freeze 1", "*** the knot on the lattice has no component #1\n"},
           {"clk news NESW\nclk fill 5 5 3 3 3 5\nclk info", "number of filled lattice sites is 31, "},
           {"clk zlen 100", "*** no last knot loaded\n"},
           {"clk recombo stats range 10 5\nclk recombo stats range -1 5\nclk recombo distance 3",
            "recording recombo sites at distances from 5 to 10\n*** one or both of the values `-1' or `5' are "
            "absurd\n3 <= arc length distance\n"},
           {"lattice path 0 0 0 2 -1 1\nlattice pat 1", "0 0 0\n1 0 0\n2 0 0\n2 -1 0\n2 -1 1\n"},
           {"lattice path 1 2 3", "Usage:\n  lattice path XSTART YSTART ZSTART XEND YEND ZEND\n"},
           {"unknot 8 3\nclk load", "*** bad increment"},
           {"clk news NESW\nunknot 8 3\nclk combine", "*** bad increment"},
           {"load mscl/3.1\ndelete bead 0\nclk load",
            "component #0 doesn't close on the lattice, so it is open there\n"},
           {"delete all\nclk load", "*** can't do it for one reason or another\n*** couldn't load from arena\n"},
       }) {
    // The init drops the knot of the case before, on which answers like `no last knot loaded'
    // depend. Without jitter the coordinates are exact, and a distance of 0 keeps the 3 set by one
    // case out of the next.
    type("clk init\nclk jitter 0\nclk recombo distance 0");
    // The message is built only on failure. It types the lines once more, so the answer it shows
    // comes from a second run on top of the first.
    EXPECT_TRUE(type(c.lines).starts_with(c.answer)) << c.lines << "\n" << type(c.lines);
  }
  // One case sets the range to 5 to 10, which tests run later in the same process must not start
  // from.
  type("clk recombo distance 0\nclk recombo stats range 0 108");
}

TEST_F(ClkCommand, CanonicalNewsIsOneForAllCopies) {
  const std::string trefoil = "SWWWNNEESUSSWDDNNUUUEEDD";
  const std::string canonical = newsstand(trefoil, false);
  std::string mirrored = trefoil, turned = trefoil, backwards(trefoil.rbegin(), trefoil.rend());
  // Exchanging up and down is a reflection: the 24 steps still close up, but the trefoil gets its
  // other hand.
  for (char& c : mirrored) c = c == 'U' ? 'D' : c == 'D' ? 'U' : c;
  for (char& c : turned) c = "UESDNW"[std::string_view("NESDUW").find(c)];  // about the y axis of the letters
  // Walked backwards, a path meets its edges in reverse order and each in the opposite direction,
  // so reversing the string isn't enough. NESW reversed is WSEN, and with the letters exchanged it
  // is ENWS, the same square the other way round.
  for (char& c : backwards) c = "SWENDU"[std::string_view("NEWSUD").find(c)];
  EXPECT_EQ(newsstand(backwards, false), canonical);
  // The string describes a ring, so cutting it after 7 letters and swapping the parts changes only
  // the bead where it begins.
  EXPECT_EQ(newsstand(trefoil.substr(7) + trefoil.substr(0, 7), false), canonical);
  EXPECT_NE(newsstand(mirrored, false), canonical);  // it is chiral
  // With true, both hands share one string, so the result no longer tells a shape from its mirror
  // image.
  EXPECT_EQ(newsstand(mirrored, true), newsstand(trefoil, true));
  EXPECT_EQ(newsstand("n e s w", false), "");
  EXPECT_EQ(newsstand("NEUSWD", false), "DENUWS");
}

TEST_F(ClkCommand, AnyLinkSnapsToTheLattice) {
  // This torus link has two components. Embedding gives them new beads, yet the number of
  // components and the colour of #1 have to survive it.
  type("torus 2 4\nscale 4\ncolour 1 red\nembed clk");
  ASSERT_EQ(link.component_count, 2);
  EXPECT_EQ(link.component[1].red, 1);
  for_each_cylinder([](int b, int) { EXPECT_NEAR(vec_dist(link.position[b], link.position[link.next[b]]), 1, 1e-9); });
  type("clk load");
  ASSERT_TRUE(main_engine);
  EXPECT_EQ(main_engine->components.size(), 2u);
  write_file("open.txt", "0 0 0\n2.2 0 0\n2 3 1\n");
  type("load open.txt");
  // It is opened before it is embedded, for a ring would also need lattice steps from its last
  // bead back to the first.
  open_close_component(0, false);
  type("embed clk");
  // The points snap to (0, 0, 0), (2, 0, 0) and (2, 3, 1). That takes 2 steps and then 3 + 1, so 6
  // edges and, on an open strand, 7 beads.
  EXPECT_EQ(link.bead_count, 7);
  EXPECT_FALSE(link.component[0].closed);
  for (const char* refined : {"", "refine 2\n"}) {
    // At half a step in all three directions a bead is equally near to 8 sites, and the small
    // jitter decides between them differently for each bead. The trefoil must still come out with
    // its 24 beads, even when refining has doubled them before.
    type("load mscl/3.1\ntranslate .5 .5 .5\n" + std::string(refined) + "jitter .001\nembed clk");  // between the sites
    EXPECT_EQ(link.bead_count, 24);
  }
}

TEST_F(ClkCommand, TheButtonsTakeAnyLinkAndShortenIt) {
  for (const char* made : {"conway 8*", "torus 2 5 1000", "torus 2 3 10000", "tangle 3"}) {
    type(made);
    // The determinant doesn't change when a knot is deformed, so the same answer before and after
    // the button's script shows that snapping let no strand pass through another in a way that it
    // can detect.
    const std::string determinant = type("jitter .001\ndet");
    EXPECT_EQ(type("<bfacf/take-link.vxc").find("***"), std::string::npos) << made;
    EXPECT_EQ(type("det"), determinant) << made;
  }
  // This goes on with the knot left by the last round, `tangle 3'. It is grown to 500 first so
  // that the script has something to shorten; 24 is the least length of a trefoil on the cubic
  // lattice.
  type("clk centre off\nclk z c\nclk runtolength 500\n<bfacf/shortest.vxc");
  EXPECT_EQ(link.bead_count, 24);
  EXPECT_LT(vec_length(component_centroid(0)), 1);  // in the middle of the view, however far it has drifted
}

TEST_F(ClkCommand, AnOpenArcIsWrittenStepByStep) {
  // The last point (2, 2, 0) is no lattice neighbour of the first one, so the load can't close the
  // component and leaves it open.
  write_file("open.txt", "0 0 0\n1 0 0\n2 0 0\n2 1 0\n2 2 0\n");
  // The file is closed after writing and only then opened for reading, which shows its first state
  // at once.
  type("load open.txt\nclk load\nsequence write arc\nclk write\nsequence close\nsequence open arc\nsequence close");
  EXPECT_EQ(link.bead_count, 4);
  EXPECT_FALSE(link.component[0].closed);
}

TEST_F(ClkCommand, KnotsWithCommonSitesAreRefused) {
  // The fifth point repeats the first, so a single component meets itself at (0, 0, 0).
  write_file("cross.txt", "0 0 0\n1 0 0\n1 1 0\n0 1 0\n0 0 0\n0 0 1\n0 1 1\n0 2 1\n");
  EXPECT_EQ(type("load cross.txt\nclk load"),
            "*** two beads share the lattice site (0, 0, 0)\n*** couldn't load from arena\n");
  // The knot that is simulated stays until the new one lies beside it.
  EXPECT_NE(type("clk news NESW\nclk combine").find("share the lattice site"), std::string::npos);
  // Neither refusal may touch the engine: the square of 4 edges is still there, not an empty
  // lattice or half of a new knot.
  EXPECT_EQ(type("clk nsticks"), "4\n");
  // Moved by 3, the copy no longer shares a site with the square in the engine, so both fit and 4
  // + 4 sticks are counted.
  EXPECT_EQ(type("clk copy\ntranslate 3 0 0\nclk combine\nclk nsticks"), "8\n");
  type("clk centre on\nclk news NESW\ntranslate 3 0 0\nclk combine");  // it lies between the sites
  EXPECT_EQ(type("clk nsticks"), "8\n");
  // Only the first square is frozen. The combined one has to arrive unfrozen and inside the box,
  // and the box has to stay, which the next two checks count.
  type("clk news NESW\nclk freeze 0\nclk box 5\ntranslate 3 0 0\nclk combine");
  EXPECT_EQ(main_engine->frozen_count, 4);
  // A box of 5 reaches from -5 to 5, so its outside measures 11 and its inside 9: 1331 - 729 = 602
  // sites of wall, and 8 for the two squares.
  EXPECT_EQ(bfacf_info_filled(*main_engine), 11 * 11 * 11 - 9 * 9 * 9 + 8);
}

TEST_F(ClkCommand, ObstaclesBlockSites) {
  type("clk size 20\nclk news NESW");
  const auto filled = [] { return bfacf_info_filled(*main_engine); };
  EXPECT_EQ(filled(), 4);
  type("clk fill 1");
  // The cube from -1 to 1 has 27 sites. The square's 4 are among them and aren't counted twice.
  EXPECT_EQ(filled(), 27);
  type("clk clear 1\nclk fill");
  // Clearing takes out the obstacles but never the sites of the knot itself.
  EXPECT_EQ(filled(), 4);
  type("clk box 3");
  // The wall is the shell between a cube of 7 and one of 5, 343 - 125 = 218 sites, which leaves -2
  // to 2 for the knot.
  EXPECT_EQ(filled(), 343 - 125 + 4);
  // Moving, turning or mirroring the link takes the walls along, so the extent stays within the
  // same bounds after each line. The rounds build on one another, as nothing is reset between
  // them.
  for (const char* line : {"", "translate 20 0 0;about z 90", "reflect x"}) {  // the knot stays in its box
    type(line);
    type("clk step 20000");
    const LatticeBox extent = clk_get_extent(*main_engine);
    EXPECT_GE(extent.low.x, -2) << line;
    EXPECT_LE(extent.high.z, 2) << line;
  }
  // Two inversions cancel out, so the box is as it was for the lines that follow.
  type("clk invert\nclk invert");
  EXPECT_EQ(type("clk fill 0moves\n if tight echo yes"), "yes\n");
  type("clk clear 100\nclk fill 5 5 5 6 6 6\nclk dilate");
  // Dilating adds the sites next to filled ones. The block of 8 gets 6 faces * 4 = 24 more, which
  // makes 32; a square of 4 gets 8 round it, 4 above and 4 below, which makes 20.
  EXPECT_EQ(filled(), 32 + 20);  // the block and the knot
  // Two numbers are neither the single size nor the six coordinates of a block.
  EXPECT_EQ(type("clk fill 1 2").substr(0, 6), "Usage:");
  EXPECT_EQ(type("clk curb init\nclk curb\nclk curb -q 1"), "curbs at: \n*** unknown option `-q'\n");
}

TEST_F(ClkCommand, ObstaclesStandWhereTheCentredKnotIsSeen) {
  // The knot is loaded round x = 20 but seen round the origin. The box has to be laid where it is
  // seen, and the extent has to count from there too, or the bounds of -2 and 2 would fail.
  type("clk size 60\nclk news NESW\ntranslate 20 0 0\nclk load\nclk centre on\nclk copy\nclk box 3\nclk step 20000");
  const LatticeBox extent = clk_get_extent(*main_engine);
  EXPECT_GE(extent.low.x, -2);
  EXPECT_LE(extent.high.x, 2);
  // Nor do the sites that are shown round it drift away.
  type("clk init\nclk news NESW\ntranslate 20 0 0\nclk load\nclk centre on\nspecial +bfacf\nclk step 10");
  EXPECT_LT(clk_get_extent(*main_engine).high.x, 10);
}

TEST_F(ClkCommand, AutoCentringHoldsForEveryCommandThatShowsTheKnot) {
  for (const char* line : {"clk copy", "clk step 10", "clk recombo", "eqclass locexp"}) {
    // Every round starts anew with a 3 by 1 rectangle far from the origin, so a command that shows
    // the knot without centring it would leave the middle near x = 20.
    type("clk init\nclk jitter 0\nclk news NNNESSSW\ntranslate 20 0 0\nclk load\nclk centre on");
    type(line);
    const Box box = knot_bbox();
    EXPECT_LT(vec_length(vec_midpoint(box.low, box.high)), 1e-6) << line;
  }
  type("clk init\nclk news NNNESSSW\ntranslate 20 0 0\nclk load\nclk centre on\nclk copy");
  // On the rectangle one long side runs north and the other south. Their middle edges start at (0,
  // 0, 0) and (1, 1, 0), so the sites are named near the view and not near x = 20.
  EXPECT_EQ(type("clk recombo list"), "edge (1, 1, 0) --> (0, 0, 0) in direct repeat\n");
}

TEST_F(ClkCommand, AComponentThatWasMovedAloneMovesInTheBox) {
  for (const char* line : {"translate 0 4 0 0", "translate 0 9 0 0", "refine 2\ntranslate 0 9 0 0"}) {
    type("clk init\nload mscl/4.1\nload combine mscl/3.1\ntranslate 10 0 0 1\nclk load\nclk box -5 -5 -5 16 16 5");
    type(line);
    const Vector3 middle = vec_midpoint(knot_bbox().low, knot_bbox().high);
    // With all three probabilities at 0 the step moves nothing, but it does show the engine's knot
    // again. If the engine had missed the move of component #0, the old place would come back or a
    // complaint would be printed.
    EXPECT_EQ(type("clk prob 0 0 0\nclk step 1"), "") << line;
    EXPECT_LT(vec_dist(vec_midpoint(knot_bbox().low, knot_bbox().high), middle), 0.01) << line;
  }
}

TEST_F(ClkCommand, NoJitterOfItsOwnTakesTheLinkOffTheLattice) {
  for (const char* line :
       {"clk step 20", "clk jitter 0\nclk step 20", "translate 9 3 2\nclk step 20", "clk step\nundo"}) {
    // A jitter of .7 is more than half a lattice step, so rounding a bead to the nearest site may
    // give the wrong one. The steps still have to recognise the link as their own.
    type("clk jitter .7\nclk load 3.1\nclk step 20");
    EXPECT_EQ(type(std::string(line) + "\nclk step 20").find("left the lattice"), std::string::npos) << line;
  }
}

TEST_F(ClkCommand, RecombinedComponentsLeaveTheOthersTheirNames) {
  // The first two squares face each other across x = 1 and x = 2, while the third is at x = 9, out
  // of reach. Recombination can therefore join only #0 and #1, and the third moves up from #2 to
  // #1 with its name.
  write_file("rings.txt", "0 0 0\n1 0 0\n1 1 0\n0 1 0\n\n2 0 0\n3 0 0\n3 1 0\n2 1 0\n\n9 0 0\n10 0 0\n10 1 0\n9 1 0\n");
  type("load rings.txt\nname 2 far\nclk load\nclk recombo");
  EXPECT_EQ(type("name"), "knot is not named\n1: far\n");
  EXPECT_EQ(type("undo\nname"), "knot is not named\n2: far\n");
  type("load mscl/4.1\nclk load\nclk runtolength 80\nclk recombo");
  EXPECT_EQ(link.name, "") << "it isn't 4.1 any longer";
  type("load 3.1\nclk step 1");
  EXPECT_EQ(link.name, "") << "also when it is shown again";
}

TEST_F(ClkCommand, AKnotStaysInItsSlabAtTheSideOfTheLattice) {
  // The seed is fixed so that the 100000 random moves are the same in each run.
  seed_random(1);
  type(
      "clk size 20\nclk news NESW\ntranslate 0 0 4\nclk load\nclk fitslab\nclk z .4\nclk nedges 0 100\nclk step "
      "100000");
  // The two walls lie against the plane z = 4 on either side, so low and high must both still be 4
  // however much the knot has spread in x and y.
  const LatticeBox extent = clk_get_extent(*main_engine);
  EXPECT_EQ(extent.low.z, 4);
  EXPECT_EQ(extent.high.z, 4);
}

TEST_F(ClkCommand, WallsStandAgainstTheKnot) {
  // The square measures 2 by 2 by 1. A box one site wider on every side has 4 * 4 * 3 = 48 sites,
  // less the 4 of the knot. The image of 4 by 4 pixels fills the layers from -2 to 2, which gives
  // 4 * 4 * 5, again less 4.
  const struct {
    const char* line;
    int sites;
  } cases[] = {{"clk smbox", 4 * 4 * 3 - 4},
               {"clk fill tube", 4 * 4 * 3 - 4},
               {"clk image bright 2", 4 * 4 * 5 - 4},
               {"clk sphere 3 0 0 0", 102},  // the neighbours of the 93 sites inside
               {"clk squish 5", 2 * 11 * 11},
               {"clk fitslab", 2 * 20 * 20},
               {"clk wall", 3 * 20 * 20},
               {"clk curb +z", 17 * 17},
               {"translate 4 0 0\nclk load\nclk recentre\nclk curb +z", 17 * 17}};
  // 16 pixels of 3 bytes make the 48 bytes, all at the highest value, so that each pixel counts as
  // bright.
  write_file("bright.ppm", "P6\n4 4\n255\n" + std::string(48, '\xff'));
  for (const auto& [line, sites] : cases) {
    // Setting up size, knot and curbs anew removes the walls of the case before, so the counts
    // don't add up.
    type("clk size 20\nclk news NESW\nclk curb init\nclk fcoffset 2 0 0");  // which is for boxes of the user's
    type(line);
    EXPECT_EQ(bfacf_info_filled(*main_engine), sites + 4) << line;
  }
}

TEST_F(ClkCommand, HookedRingsComeApart) {
  clear_link();
  // This ring has its lower edge at z = 0 and reaches up to 4; the next has its upper edge at z =
  // 1 and reaches down to -3. They are hooked at the neighbouring sites (0, 0, 0) and (0, 0, 1).
  append_component({{-1, 0, 0}, {0, 0, 0}, {1, 0, 0}, {1, 0, 4}, {-1, 0, 4}}, true);
  append_component({{0, -1, 1}, {0, 0, 1}, {0, 1, 1}, {0, 1, -3}, {0, -1, -3}}, true);
  const auto apart = [] {
    // The copy shows the engine's rings afresh on each call. The jitter takes them out of the
    // coordinate planes, so that the crossings can be counted from any view.
    return type("clk copy\njitter .05\nlnknum 0 1").starts_with("linking number of #0 with #1 is 0\n");
  };
  // Setting par0 to 0 first makes the 7 below proof that the command ran when the clasp was found.
  // Marking changes no strand, so the rings are still linked after it.
  type("embed clk\nclk load\npar0 = 0\nclk tclasp whenfound \"par0 = 7\"\nclk tclasp mark");
  EXPECT_EQ(parameter("par0"), 7);
  EXPECT_FALSE(apart());
  type("clk tclasp strpass\nclk tclasp whenfound \"\"");
  // Each ring is 12 long. When the strands change places, the lower edge of one goes up to z = 1
  // and the upper edge of the other down to z = 0, so each loses 2 and 24 - 4 = 20 remain.
  EXPECT_EQ(main_engine->edges_in_use, 20);
  EXPECT_TRUE(apart());
}

TEST_F(ClkCommand, StepsLeaveTheLinkWhatItHas) {
  // The properties are set once, before the loop, and each round goes on from the last. The steps
  // and copies write new beads and must hand names, hiding, radius and colour back to the right
  // component, also after another link was shown in between.
  type("load mscl/6.3.2\nname knot Foo\nname 0 Anna\nhide 2\nmcyl 1 .4\ncolour 1 white\nclk load");
  for (const char* lines :
       {"", "clk step 1", "swap 0 1\nclk step 5000\nswap 0 1", "load 4.1\nclk copy", "torus 2 3\nundo"}) {
    type(lines);
    const auto& component = link.component;
    EXPECT_EQ(component[0].name, "Anna") << lines;
    EXPECT_TRUE(component[2].hidden() && !component[0].hidden()) << lines;
    EXPECT_EQ(component[1].radius, 0.4) << lines;
    EXPECT_EQ(component[1].red + component[1].green + component[1].blue, 3) << lines;
    EXPECT_EQ(par.hincr, 120) << lines;  // hues of three components
    EXPECT_EQ(std::ssize(main_engine->components), link.component_count);
  }
}

TEST_F(ClkCommand, StepsGoOnFromTheMirroredOrReversedLink) {
  for (const char* line :
       {"", "reflect y", "scale 1 1 -1", "revbeads 0", "undo", "reflect x\nundo\nload -redo", "refine 2\nreflect z"}) {
    // Only the first round, with the empty line, loads and freezes; the others change what the
    // round before has left.
    type(std::string(*line ? "" : "clk load 2.2.1\nclk freeze 0") + line);
    // A reflection changes the sign of the linking number, and so does reversing one component. It
    // is taken after the change, so the steps fail here if they go on from the older form.
    const std::string linking = type("lnknum 0 1");
    type("clk step 100");
    EXPECT_EQ(type("lnknum 0 1"), linking) << line;
    EXPECT_EQ(main_engine->frozen_count, 8) << line;
  }
  type("clk jitter 0\nclk load 3.1");
  const std::string knot = type("homfly");
  // With a jitter of 9 the beads say little about their sites, so the mirroring has to reach the
  // engine by another way than reading positions.
  type("clk jitter 9\nclk step\nreflect x\nclk jitter 0\nclk step");
  EXPECT_NE(type("homfly"), knot) << "no jitter hides the mirror";
}

TEST_F(ClkCommand, StepsGoOnWithTheKnotsThatAreSeen) {
  for (const char* lines : {
           "swap 0 1",
           "ago 5;swap 0 1",
           "reflect r\nclk nsticks\nundo",
           "reflect r;revbeads 0;swap 0 1",
           "clk step 500\nundo\nabout x 33",
           "clk combine mscl/4.1\nname 0 bob;about y 90",
           "about z 90\nclk combine mscl/4.1",
           "load nofile\ndelete bead 0\ndelete bead 70",
           "delete 1\nclk step 100\nundo\ndelete downto 30\nclk nsticks\nclk step\nundo",
       }) {
    type("clk init\nclk jitter 0\nload mscl/3.1\ntranslate 14 0 0\nload combine mscl/5.2\nclk load\nclk freeze 0");
    type(lines);
    // The answer joins the names with the polynomial of component #0 alone; the undo brings the
    // other components back before the steps go on.
    const auto seen = [] { return type("name\nkeep 0;homfly\nundo"); };
    const std::string before = seen();
    type("clk step 300");
    EXPECT_EQ(seen(), before) << lines;
    // The trefoil's 24 edges were frozen as #0. They stay frozen when it gets another number or
    // when the other component is changed or deleted.
    EXPECT_EQ(main_engine->frozen_count, 24) << lines;
  }
}

TEST_F(ClkCommand, WhatWasUndoneOrMirroredStaysSoBehindAnotherLink) {
  type("clk load 2.2.1");
  const std::string linking = type("lnknum 0 1");
  type("clk step 5000\nundo\nload 4.1\nclk copy");
  // Both rings of 2.2.1 have 8 edges here. More than 16 would mean that the copy took the longer
  // form from before the undo.
  EXPECT_EQ(main_engine->edges_in_use, 16);
  type("clk step 5000\nundo\nabout z 33\nclk copy");
  EXPECT_EQ(main_engine->edges_in_use, 16);
  type("reflect x\nload 4.1\nclk copy");
  EXPECT_NE(type("lnknum 0 1"), linking);
  type("load mscl/4.1\ntranslate .5 .5 .5\nclk load\nundo\nclk copy");  // half-way between the sites
  EXPECT_EQ(main_engine->edges_in_use, 30);
  type("clk centre on\nclk load 3.1\nclk z .2\nclk step 1000000\nclk box 20\nclk news NESW\nundo\nclk copy");
  const Box box = knot_bbox();
  EXPECT_LT(vec_length(vec_midpoint(box.low, box.high)), 1) << "it has jumped out of the view";
}

TEST_F(ClkCommand, SitesAreThoseOfTheBeadsWhereverTheLinkIs) {
  const auto frozen = [&](const std::string& lines) {
    type("clk init\nclk jitter 0\n" + lines);
    std::vector<IntVector3> sites;
    main_engine->for_each_edge([&](int e) {
      // Taking off the offset and the lowest corner gives the place within the knot, so sites can
      // be compared wherever the knot was loaded or centred.
      if (main_engine->frozen(e))
        sites.push_back(main_engine->edges[e].start - main_engine->offset - clk_get_extent(*main_engine).low);
    });
    return sites;
  };
  const std::vector<IntVector3> wanted = frozen("clk load 3.1\nclk efreeze 14");
  ASSERT_EQ(wanted.size(), 1u);
  // The shift by 4 gives bead 14 the number 18, so both lines must freeze the same edge.
  for (const char* lines : {"clk centre on\nclk load 3.1\nclk efreeze 14", "clk load 3.1\nshift 4\nclk efreeze 18"})
    EXPECT_EQ(frozen(lines), wanted) << lines;
  EXPECT_EQ(frozen("clk centre on\nclk load 3.1\nclk sfreeze").size(), 8u);
  for (const char* lines : {"clk load 3.1", "clk load 3.1\ncentre", "clk centre on\nclk load 3.1\nclk step 20000"}) {
    type(std::string("clk init\n") + lines);  // with jitter
    const Vector3 a = link.position[0], b = link.position[5];
    const std::string distance =
        text_printf("clk distance %.3f %.3f %.3f %.3f %.3f %.3f", a.x, a.y, a.z, b.x, b.y, b.z);
    // The coordinates are those of jittered beads and are looked up as sites. Refining puts more
    // beads on the way but adds no lattice steps, so the distance stays 5.
    for (const char* refined : {"", "refine 2\n"}) EXPECT_EQ(type(refined + distance), "5\n") << refined;
  }
  EXPECT_EQ(frozen("clk equilateral off\nclk news EEEENNNNWWWWSSSS\nclk sfreeze").size(), 4u) << "a whole side";
}

TEST_F(ClkCommand, CornersAloneAreLoadedAndCombinedToo) {
  type("clk equilateral off\nclk load 3.1\nclk ldslab 3");
  ASSERT_TRUE(main_engine);
  // The link holds only the corners, but the engine needs each unit step, so straight runs are
  // filled up to the 24 edges.
  EXPECT_EQ(main_engine->edges_in_use, 24);
  for (const char* lines : {"clk equilateral on\nclk load", "clk equilateral off\nclk copy\nclk size 100\nclk load",
                            "clk equilateral off\nclk copy\ntranslate 20 0 0\nclk combine"})
    EXPECT_EQ(type(lines).find("***"), std::string::npos) << lines;
  EXPECT_EQ(main_engine->edges_in_use, 48);
  // A factor of 1.3 puts corners between the sites, and 1e10 puts them far outside the lattice.
  for (const char* misfit : {"scale 1.3", "scale 1e10"}) {
    type(std::string("clk load 3.1\n") + misfit + "\nclk load");
    EXPECT_EQ(link.bead_count, 13) << "refused, and left as it was";
  }
  type("load mscl/3.1\nclk load\nload mscl/4.1\ntranslate 20 0 0\nclk combine");
  EXPECT_EQ(main_engine->components.size(), 2u);
  EXPECT_EQ(type("name"), "knot is not named\n") << "the name of one part";
  type("undo\nundo\ntranslate 0 9 0\nclk combine");
  EXPECT_EQ(main_engine->components.size(), 2u) << "the undo has taken the second one out again";
}

TEST_F(ClkCommand, RecombinationCutsARingInTwo) {
  type("clk news NNNNESSSSW\nclk recombo distance 5\nclk recombo");
  EXPECT_EQ(link.component_count, 1);  // its sides are at most 4 steps apart
  // The two arcs between the cut edges are 4 and 6 long, and the shorter one has to reach the
  // distance set. So 5 refuses what 3 allows, and the ring of 10 falls into rings of 4 and 6 with
  // no bead lost.
  type("clk recombo distance 3\nmcyl 0 1.6\nclk recombo");
  EXPECT_EQ(link.component_count, 2);
  // The radius was given to #0 before the cut, and the new component takes it over.
  EXPECT_EQ(link.component[1].radius, 1.6);
  EXPECT_EQ(link.bead_count, 10);
  for (const char* undone : {"", "clk news NESW\n"}) {
    type(std::string(undone) + "undo\nclk prob 0 0 0\nclk step");  // goes on from the knot that is there again
    EXPECT_EQ(link.component_count, 1);
    EXPECT_EQ(link.bead_count, 10);
  }
}

TEST_F(ClkCommand, MovesLeaveAFrozenComponentAlone) {
  type("clk news NNNNNNESSSSSSW\nclk step 500\nclk freeze 0\nundo");  // to a form that it had before
  // Only the first bead_count positions belong to the link, so only these are copied.
  const auto beads = [] { return std::vector(link.position.begin(), link.position.begin() + link.bead_count); };
  for (const char* line : {"", "clk recombo", "clk recombo direct off\nclk recombo"}) {
    type(line);
    const std::vector<Vector3> before = beads();
    type("clk step 1000");
    EXPECT_TRUE(beads() == before) << line;
  }
  EXPECT_EQ(link.component_count, 2) << "recombination asks for no frozen edges";
  type("clk recombo direct on");
}

TEST_F(ClkCommand, OrientingByAnInvertedSiteTurnsTheKnotOnly) {
  EXPECT_EQ(type("clk load 3.1\nclk recombo direct off\nclk recombo orient\nclk load").find("***"), std::string::npos);
  // The base pairs are made before the turn, so that they have to turn along. If they stayed
  // behind, making them anew would give another answer for pair 0.
  type("clk load 3.1\ndna standard\nclk recombo orient");
  const std::string base_pair = type("dna set 0");
  EXPECT_EQ(type("dna standard\ndna set 0"), base_pair) << "they turn with it";
  type("clk recombo direct on");
}

TEST_F(ClkCommand, CornersAloneBeginWithTheLastOne) {
  type("clk centre off\nclk jitter 0\nclk news NNESSW\nclk copy");
  const Vector3 last_corner = link.position[5];
  type("clk equilateral off\nclk copy");
  // The ring of 6 beads has 2 in the middle of its long sides, which are left out.
  EXPECT_EQ(link.bead_count, 4);
  EXPECT_NEAR(vec_dist(link.position[0], last_corner), 0, 0.01);
  type("clk step 1000\nundo\nclk prob 0 0 0\nclk step");
  EXPECT_NEAR(vec_dist(link.position[0], last_corner), 0, 0.01) << "what is at a bead moves on with each undo";
  EXPECT_EQ(type("clk tclasp"), "");
}

TEST_F(ClkCommand, ChecksReportObstaclesAndKeepTheKnot) {
  type("clk size 20\nclk news NESW");
  EXPECT_NE(type("clk check").find("lattice checks out!\nlattice checks out\n"), std::string::npos);
  type("clk fill 3 3 3 3 3 3");
  EXPECT_NE(type("clk check").find("oh oh\n"), std::string::npos);
  // A check only reports: the obstacle at (3, 3, 3) and the 4 sites of the square are still
  // counted.
  EXPECT_EQ(bfacf_info_filled(*main_engine), 5);
  type("clk vxinfo table");
  EXPECT_TRUE(
      read_file("table").starts_with("ID, component, xstart, ystart, zstart, direction, locpool, prev, next, "
                                     "tclasp, parsite\n0, 0, "));
}

TEST_F(ClkCommand, SequencesHoldEveryState) {
  type("clk news NESW\nsequence write two.clk\nclk write\nclk news NNESSW\nclk write\nsequence close");
  // The length 8 is given because the text holds zero bytes, at which a plain literal would end.
  EXPECT_EQ(read_file("two.clk").substr(0, 8), std::string("CUBE\0\0\0\x12", 8));
  type("sequence open two.clk");
  EXPECT_EQ(link.bead_count, 4);
  type("sequence next");
  EXPECT_EQ(link.bead_count, 6);
  type("sequence close");
}

TEST_F(ClkCommand, SearchSavesTheShortestKnotAndRunsCommands) {
  // The target of 26 lies above the shortest length of 24, so the knot meets it on its way down.
  type("torus 2 3\nscale 4\nembed clk\nclk load\nclk z .15\npar0 = 0\nclk target run \"par0 = 7\"\nclk ntarget 26");
  const std::string said = type("clk search 1 \"echo best\"\n#400 clk step 10000");
  EXPECT_NE(said.find("best 24 1\n"), std::string::npos);
  EXPECT_EQ(parameter("par0"), 7);
  type("load |min");
  EXPECT_EQ(link.bead_count, 24);
  EXPECT_NE(type("clk load 5.1\nclk search 1\nclk step").find("(minimum possible is 34,"), std::string::npos);
  type("clk load 3.1\nunknot 8\nclk search 1\nclk step\nload |min");  // not the circle that was made meanwhile
  EXPECT_EQ(link.bead_count, 24);
  EXPECT_EQ(type("clk zlen 100"),
            "trying to find a z-value for 3_1 at length 100... found it!\nsetting z to 0.208000000000\n");
  EXPECT_TRUE(type("clk zlen 101")
                  .ends_with("lengths: 56 60 65 70 75 80 85 90 95 100 105 110 115 120 124 125 130 135 140 "
                             "145 150 155 160 165 170 175 180 185 190 195 200 300 \n"));
  for (const char* lines : {"load 9.1*\nembed clk\nclk load", "save 9.1.txt\nclk load 5.1\nclk load ./9.1.txt"}) {
    // Both ways must lead to 9_1: from the embedded link, and from the name of a file loaded after
    // 5.1.
    type(lines);
    EXPECT_NE(type("clk zlen 100").find("for 9_1 at length 100... found it!"), std::string::npos) << lines;
  }
}

TEST_F(ClkCommand, RecordsOfRecombinationSites) {
  type("clk news NNNEESSSWW\nclk recombo stats range 0 12\nclk recombo stats open sites\nclk recombo stats");
  // The range can't change while the file is open, so the records in it all cover the same
  // distances.
  EXPECT_EQ(type("clk recombo stats range 1 2"),
            "*** operation not permitted whilst data recording!\nrecording recombo sites at distances from 0 to 12\n");
  type("clk recombo stats write\nclk recombo stats write here\nclk recombo stats close");
  const std::string text = read_file("sites");
  EXPECT_NE(text.find("\nthing 1, 0, "), std::string::npos);
  EXPECT_NE(text.find("\nhere, 0, 0, 0, 0, "), std::string::npos);
  type("clk recombo stats range 0 108");
}

/// There are 75 of them, up to turns of the lattice.
TEST_F(ClkCommand, EqClassesHoldAllShortestTrefoils) {
  type("clk news SWWWNNEESUSSWDDNNUUUEEDD\neqclass init\neqclass settings 1500 40 0\neqclass locexp");
  EXPECT_NE(type("eqclass locate").find("is in eq class #0\n"), std::string::npos);
  // The undo has to reach the engine, or the form after 500 steps would be looked up instead.
  EXPECT_NE(type("clk step 500\nundo\neqclass locate").find("is in eq class #0\n"), std::string::npos);
  // Each round lets the knot grow and forget its shape, shortens it to 24 at a smaller z and
  // explores from there. It ends at 75 or after 200 rounds, so a class that is never found fails
  // the check below and doesn't hang.
  for (int i = 0; i < 200 && !type("eqclass total").starts_with("75 "); ++i)
    type("clk method bfacf\nclk z .2\nclk step 10000\nclk z .1\nclk runtolength 24\neqclass locexp");
  const std::string total = type("eqclass total");
  EXPECT_EQ(total, "75 knots total in 3 eq classes\t\n");
  std::filesystem::create_directory("classes");
  type("eqclass save classes\neqclass init\neqclass load classes");
  EXPECT_EQ(type("eqclass total"), total);
  // Only one class is left now, so the save writes no second file, and the one from the earlier
  // save is still in the directory. The answer has to name it, as loading would mix the two.
  const std::string fewer = type("eqclass init\neqclass locate 1\neqclass save classes");
  EXPECT_NE(fewer.find("`classes/1.news' is from an earlier save"), std::string::npos) << fewer;
  for (const char* lines : {"clk load 3.1", "reflect x\neqclass init"}) {
    type(lines);
    const std::string knot = type("homfly");
    type("eqclass settings 9 40 1\neqclass locexp");
    EXPECT_EQ(type("homfly"), knot) << "mirrored";
  }
  type("eqclass settings 1000 108 0\neqclass init");
}

}  // namespace
}  // namespace vortikal
