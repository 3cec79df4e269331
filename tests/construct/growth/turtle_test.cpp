/*
 * Turns strings of letters into walks, first through turtle_run directly, then through the
 * commands that read lattice walks and grow L-systems. The letters drive the turtle, which moves,
 * draws or saves its state, and the resulting knot becomes the link when a command made it. An
 * open walk of n edges has n + 1 beads and a closed one n, which explains the bead counts below.
 * The L-system commands keep their axiom, rules and angles between calls, so the order of typed
 * lines matters.
 */
#include "construct/growth/turtle.h"

#include <cstdlib>
#include <filesystem>

#include "core/link.h"
#include "support/session.h"

namespace vortikal {
namespace {

using TurtleWalks = Session;

TEST_F(TurtleWalks, DrawWhatTheLettersTell) {
  struct Case {
    const char* letters;
    double alpha, delta;
    // Edges of each filament, with o for open and c for closed: the gap in FfF gives 1o:1o.
    const char* shape;
    Vector3 end;
  };
  for (const Case& c : {
           Case{"F", 90, 0, "1o", {0, 1, 0}},
           Case{"FfF", 0, 0, "1o:1o", {3, 0, 0}},
           Case{"F[+F]F", 0, 90, "1o:1o:1o", {2, 0, 0}},
           Case{"F-F-F-F", 0, 90, "4c", {0, 0, 0}},
           Case{"F+F", 0, 90, "2o", {1, -1, 0}},
           Case{"F^F", 0, 90, "2o", {1, 0, -1}},
           Case{"F|F/F", 0, 30, "3o", {-1, 0, 0}},
           Case{"NESW", 0, 0, "4c", {0, 0, 0}},
           Case{"UnD5", 0, 0, "1o:4o", {1, 2, 0}},
           Case{"'NeFx ", 0, 0, "1o", {1, 0, 0}},
       }) {
    Turtle turtle;
    const Knot knot = turtle_run(turtle, c.letters, c.alpha, c.delta);
    EXPECT_EQ(knot.describeFilaments(), c.shape) << c.letters;
    EXPECT_LT(vec_dist(turtle.state.position, c.end), 1e-9) << c.letters;
  }
}

TEST_F(TurtleWalks, FailuresLeaveNothingButTheirText) {
  // At most 3 edges and 2 filaments. The same turtle serves all four runs, so a failed one must
  // not spoil the next.
  Turtle turtle{{}, 3, 2};
  for (const auto& [letters, text] :
       {std::pair("][F", "stack underflow"), std::pair("][]F", "stack underflow"),
        std::pair("FFFF", "too many edges (4)"), std::pair("FfFfF", "too many filaments (3)")}) {
    const Knot knot = turtle_run(turtle, letters, 0, 90);
    EXPECT_EQ(knot.name, text);
    EXPECT_EQ(knot.numFilaments(), 0);
  }
}

TEST_F(TurtleWalks, LatticeWalksAreLoaded) {
  write_file("square.news", "NESW\n");
  write_file("moved.news", "a 10 20 30\r\nNNEESSWW\r\n");
  write_file("long.news", std::string(5000, 'N'));
  write_file("bad.news", "]N");
  write_file("two.news", "NESW \r\nNNEE\r\n");
  type("news square.news");
  EXPECT_TRUE(link.bead_count == 4 && link.component[0].closed);
  EXPECT_EQ(type("news moved.news"), "found `a 10 20 30'\nstarting location set to 10 20 30\n");
  EXPECT_EQ(link.position[0], Vector3(10, 20, 30));
  EXPECT_EQ(type("news bad.news"), "*** stack underflow\n");
  // The failed file leaves the closed walk of 8 from before.
  EXPECT_EQ(link.bead_count, 8);
  EXPECT_EQ(type("news two.news"), "only the first line of letters is read\n");
  EXPECT_EQ(link.bead_count, 4);
  type("newsud long.news");
  EXPECT_EQ(link.bead_count, 5001);
  EXPECT_EQ(type("turtle centre 0\nturtle center toggle"), "turtle auto-centring is off\nturtle auto-centring is on\n");
  type("torus 2 3\nload square.news");
  EXPECT_EQ(link.bead_count, 4);
}

TEST_F(TurtleWalks, LsystemsGrow) {
  EXPECT_EQ(type("lsystem F"), "F\nproduction length is 1\n1 edge in 1 filament\n");
  EXPECT_EQ(type("lsystem F F + F\nlsystem 1"), "F -> F+F\nF+F\nproduction length is 3\n2 edges in 1 filament\n");
  // A second pass would give F+F+F+F, 7 letters against a limit of 5, so the production stays at
  // F+F and the link at 3 beads.
  EXPECT_EQ(type("lsystem limit 5\nlsystem 2\nlsystem produce"),
            "size limit is 5\n*** production exceeds size limit (5)\nF+F\n");
  EXPECT_EQ(link.bead_count, 3);
  // The snowflake has 3 * 4^n edges and closes.
  type("lsystem init\nlsystem axiom F++F++F\nlsystem F F-F++F-F\nlsystem 5");
  EXPECT_TRUE(link.bead_count == 3 * 1024 && link.component[0].closed);
  type("undo");
  EXPECT_EQ(link.bead_count, 3);
  type("lsystem delta 30 40\nlsystem delta 45");
  EXPECT_EQ(type("lsystem"), "axiom: F++F++F\nF -> F-F++F-F\ndelta = 45.000000\nalpha = 90.000000\n");
  // A symbol with something after it is a rule, even the digit 3, while X alone becomes the axiom
  // and draws nothing.
  EXPECT_EQ(type("lsystem 3 F\nlsystem 2.5\nlsystem X"),
            "3 -> F\n*** incorrect usage of this command\nX\nproduction length is 1\n*** nothing was drawn\n");
  type("lsystem init");
}

TEST_F(TurtleWalks, TheOldFormAsksItsConstructor) {
  const std::string path = std::getenv("PATH");
  // The constructor is looked up on PATH, so the folder of the running test is put first.
  const std::string folder = std::filesystem::read_symlink("/proc/self/exe").parent_path();
  ::setenv("PATH", (folder + ":" + path).c_str(), 1);
  type("lsys old\nlsys axiom F++F++F\nlsys F F-F++F-F\nlsys 2");
  EXPECT_TRUE(link.bead_count == 48 && link.component[0].closed);
  type("lsys twopass on\nlsys +1");
  // One more pass than 2 gives 3 * 4^3 edges, and 5 fewer than 3 gives the -2 below.
  EXPECT_EQ(link.bead_count, 192);
  EXPECT_EQ(type("lsys -5"), "*** increment would lead to negative number (-2), which would be distressing\n");
  type("lsys save mine");
  EXPECT_EQ(read_file("mine.vxc"),
            "lsys init\nlsys axiom F++F++F\nlsys delta 60.000000\nlsys alpha 90.000000\nlsys F F-F++F-F\n");
  write_file("a walk", "NNEESSWW\n");
  type("news \"a walk\"");
  EXPECT_EQ(link.bead_count, 8);
  type("lsys anewsud 500");
  EXPECT_EQ(link.bead_count, 501);
  const Vector3 place = link.position[0];
  type("lsys axiom f\nlsys 0");  // draws nothing
  EXPECT_EQ(link.position[0], place);
  EXPECT_EQ(type("lsys init\nlsys 2\nlsys new"), "*** no axiom set\nusing new L-systems\n");
  ::setenv("PATH", path.c_str(), 1);
}

}  // namespace
}  // namespace vortikal
