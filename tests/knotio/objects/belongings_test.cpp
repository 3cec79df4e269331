/*
 * Types command lines into a session and checks that what hangs on a link, such as glue marks,
 * tangle holders, kept beads, bases, name and notes, is still right afterwards. The cases share
 * the global `link` and `tangle_holders`, which typed commands change, and look at them directly
 * between lines. A newline ends a typed line, while a semicolon joins commands into one line,
 * which decides how much an `undo` takes back. Where the globals don't tell enough, saved files
 * are compared.
 */
#include <algorithm>
#include <string>
#include <utility>
#include <vector>

#include "construct/growth/graph.h"
#include "core/kept_beads.h"
#include "core/link.h"
#include "support/session.h"
#include "tangle/holders/holders.h"

namespace vortikal {
namespace {

// Takes copies of coordinates, so that a state from before a command can be compared with the
// arrays the command has since overwritten.
class WithTheLink : public Session {
 protected:
  static std::vector<Vector3> places() { return {link.position.begin(), link.position.begin() + link.bead_count}; }
  // Lists positions holder by holder, not bead numbers, because edits may renumber beads while the
  // places must stay.
  static std::vector<Vector3> held_places() {
    std::vector<Vector3> held;
    for (const TangleHolder& holder : tangle_holders)
      for (int bead : holder.bead) held.push_back(link.position[bead]);
    return held;
  }
};

TEST_F(WithTheLink, GlueMarksFollowTheirBeads) {
  for (const char* edit : {"swap 0 1", "swap reverse", "cut 3", "reap 4", "join l0 f2", "refine nbeads 40", "refine 2",
                           "revbeads 1", "split .3", "delete 2", "delete us-bead 1", "torus 2 3;delete 3",
                           "save -a;delete all;unknot 5;load combine -a", "delete all\nundo"}) {
    // With `new = 0` each line is added to the link instead of replacing it. The first gets beads
    // 0 to 5, the second starts at bead 6, and gluing joins their first beads at the origin.
    type("delete all\nnew = 0\nline from 0 0 0 to 5 0 0 edges 5\nline from 0 1 0 to 0 5 1 edges 7");
    type("line from 6 0 0 to 9 0 0 edges 2\nglue f0 f1");
    type(edit);
    int glued = 0, neighbours = 0;
    for (int b = 0; b < link.bead_count; ++b) {
      // A positive cluster number marks a glued bead, a negative one the bead beside it. Two glued
      // line ends have one neighbour each, hence the two counts of 2 after whichever edit was
      // made.
      if (link.cluster[b] > 0) {
        ++glued;
        EXPECT_EQ(link.position[b], kOrigin) << edit;
      } else if (link.cluster[b] < 0) {
        ++neighbours;
        EXPECT_TRUE(link.cluster[link.prev[b]] > 0 || link.cluster[link.next[b]] > 0) << edit;
      }
    }
    EXPECT_EQ(glued, 2) << edit;
    EXPECT_EQ(neighbours, 2) << edit;
  }
  EXPECT_NE(type("cut 0").find("1 glue mark dropped"), std::string::npos);
}

TEST_F(WithTheLink, HoldersKeepTheirEnds) {
  for (const char* edit : {"split .5", "refine 2", "refine nbeads 90", "swap up", "revbeads", "cut 2 8",
                           "new = 0;unknot 9;new = 1;swap up;delete 0", "torus 2 3\nundo", "tsolver option cat"}) {
    // The link isn't rebuilt between rounds, so each edit works on what the one before it left.
    type("tholder cube 6");
    const std::vector<Vector3> held = held_places();
    type(edit);
    const std::vector<Vector3> now = held_places();
    ASSERT_EQ(now.size(), held.size()) << edit;
    for (std::size_t i = 0; i < held.size(); ++i) EXPECT_LT(vec_dist(now[i], held[i]), 1e-9) << edit;
  }
  EXPECT_NE(type("delete 0").find("2 tangle holders dropped"), std::string::npos);
}

TEST_F(WithTheLink, WhoKeepsABeadOrComponentFindsItAgain) {
  for (const char* edit :
       {"shift 3", "revbeads", "swap 0 1", "tsp", "refine 3", "refine nbeads 300", "refine nbeads 40", "split .1",
        "delete 0", "delete us-bead 3", "cut 55 70", "cut 0 20", "torus 2 3\nundo", "new = 0;unknot 9;swap up"}) {
    // The first ring takes beads 0 to 39 and the second 40 to 89, so point 57.5 lies on component
    // 1, whose height 1 identifies it later.
    type("delete all\nunknot 40 3\nnew = 0;unknot 50 2 4 1 1 0 0 1;new = 1");
    const KeptPoint point(57.5);
    const KeptComponent component(1);
    const Vector3 before = *point.place();
    type(edit);
    ASSERT_TRUE(point.place()) << edit;
    // Refining to a given number of beads replaces the polygon's corners, so the point is only
    // expected near its old place.
    EXPECT_LT(vec_dist(*point.place(), before), 0.1) << edit;
    EXPECT_NEAR(link.position[link.component[component.number()].first].z, 1, 1e-9) << edit;
  }
  type("delete all\nnew = 1\nunknot 40 3\nshift 5");
  // The shift has renumbered the beads. Undoing it must change the kept number so that it still
  // leads to the same place.
  const KeptBead kept(7);
  const Vector3 before = link.position[7];
  type("undo");
  EXPECT_EQ(link.position[kept.number()], before);
  type("delete us-bead " + std::to_string(kept.number()));
  // Deleting the kept bead gives -1. When a new link replaces the old one, the keeper starts again
  // from the number it was made with, 7.
  EXPECT_EQ(kept.number(), -1);
  type("unknot 9");
  EXPECT_EQ(kept.number(), 7);
  // There is no component 1 yet. The keeper answers -1 until a second component is added, and from
  // then on it follows that one, as the swap to 0 shows.
  const KeptComponent later(1);
  type("shift 1\nundo");
  EXPECT_EQ(later.number(), -1);
  type("new = 0\nunknot 9");
  EXPECT_EQ(later.number(), 1);
  type("swap 0 1");
  EXPECT_EQ(later.number(), 0);
}

TEST_F(WithTheLink, TheNextOneHasNoneOfIt) {
  // The section must be in the first file, or its absence from the second would prove nothing
  // about the torus that replaced the link.
  for (const auto& [make, section] : {std::pair("worm", "WORM"), {"unknot 9;dna randomize", "ATGC"}}) {
    type(std::string("delete all\n") + make + "\nsave a.k\ntorus 2 3\nsave b.k");
    EXPECT_NE(read_file("a.k").find(section), std::string::npos);
    EXPECT_EQ(read_file("b.k").find(section), std::string::npos);
  }
}

TEST_F(WithTheLink, UndoGivesAGraphItsEdgesBack) {
  type("HVA = 1\ngraph matrix\npenta 2");
  const std::string graph = graph_file_content();
  for (const char* edit : {"tree 0.6 0.3 3 15", "delete us-bead 5", "revbeads;revbeads;jitter"}) {
    type(edit);
    // Makes sure that the edit did something, since an edit without effect would make the
    // comparison after `undo` pass too.
    EXPECT_NE(graph_file_content(), graph) << edit;
    type("undo");
    EXPECT_EQ(graph_file_content(), graph) << edit;
  }
}

TEST_F(WithTheLink, BasesComeBackWithTheirLink) {
  type("unknot 6;dna sequence ATGCAA;dna standard;save a.k\nload 4.1\nundo\nsave b.k");
  EXPECT_EQ(read_file("a.k"), read_file("b.k"));
}

TEST_F(WithTheLink, NameAndNotesGoWithTheLinkAndComeBackWithIt) {
  for (const char* line : {"conway 3,21,2", "tangle 23#", "random tangle", "diagram 4 6 8 2", "load sum 4.1",
                           "lsystem FFF", "acn test", "line", "clk news ENWS"}) {
    type("torus 2 3\nmeta Author X");
    const std::string name = link.name;
    type(line);
    EXPECT_NE(link.name, name) << line;
    EXPECT_EQ(type("meta -info").find("Author"), std::string::npos) << line;
    type("undo");
    EXPECT_EQ(link.name, name) << line;
    EXPECT_EQ(type("meta -info"), "Author = X\n") << line;
  }
}

TEST_F(WithTheLink, ARefusedCommandLeavesTheLinkAndItsHistory) {
  write_file("bad.k", "Vortikal 1.0\nnothing");
  type("unknot 7\nclk load 3.1\nname mine\nmeta Author X\nrmass 5 0");
  const std::vector<Vector3> before = places();
  const std::string history = type("undo list");
  const auto steps = [](const std::string& list) {
    // Counts the lines from the first `undo` on. Without the `min`, a list that lacks the word
    // would make `substr` throw, as `npos` is beyond its end.
    return std::ranges::count(list.substr(std::min(list.find("undo"), list.size())), '\n');
  };
  for (const char* line :
       {"tangle 1a", "clk combine", "clk combine mscl/3.1", "deform to nosuch", "load bad.k", "load combine bad.k",
        "load sum nosuch", "load sum 4.1 7 7", "open 0 nosuch", "mxbx = 30;template auto"}) {
    EXPECT_NE(type(line).find("***"), std::string::npos) << line;
    EXPECT_EQ(places(), before) << line;
    EXPECT_EQ(link.name, "mine") << line;
    EXPECT_EQ(type("meta -info"), "Author = X\n") << line;
    EXPECT_EQ(link.rmass[5], 0) << line;
    EXPECT_EQ(steps(type("undo list")), steps(history)) << line;
  }
  // The refused target must not disturb the stored shape: interpolation still gives the ring of
  // radius 4, not the present one of radius 8.
  type("unknot 60 4\ndeform store\nunknot 60 8\ndeform to nosuch\ndeform interp 0 0");
  EXPECT_NEAR(vec_length(link.position[0]), 4, 1e-6);
  // Undoing a deformation must not use up the stored shape, so the second run reaches radius 4
  // again.
  type("unknot 60 8\ndeform go 1\nundo\ndeform go 1");
  EXPECT_NEAR(vec_length(link.position[0]), 4, 1e-6);
}

}  // namespace
}  // namespace vortikal
