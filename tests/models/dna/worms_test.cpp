/*
 * Builds worms, open chains of beads described by an edge length and three angles per segment, and
 * checks that beads and angles stay in step. Commands either change the angles and rebuild the
 * beads, or change the beads, whereupon the angles are taken from the link anew. The tests compare
 * positions before and after such a round trip, also through undo, files and changes to the order
 * of components.
 */
#include <cmath>
#include <string>
#include <vector>

#include "core/link.h"
#include "panel/editing/edit_tools.h"
#include "support/session.h"

namespace vortikal {
namespace {

class Worms : public Session {
 protected:
  Worms() {
    // With 0 as the second numbers the segments come out alike, which the helix below depends on.
    type("worm squish\nworm number 20 0\nworm edge 1 0\nworm theta 30 0\nworm phi 30 0\nworm tau 30 0\nverbose = 0");
  }
  ~Worms() override { type("worm squish"); }
  static std::vector<Vector3> beads() { return {link.position.begin(), link.position.begin() + link.bead_count}; }
  static void expect_near(const std::vector<Vector3>& a, const std::vector<Vector3>& b, double tolerance) {
    // Ends the helper when the sizes differ, before the loop could index past the shorter list.
    ASSERT_EQ(a.size(), b.size());
    for (std::size_t i = 0; i < a.size(); ++i) EXPECT_LT(vec_dist(a[i], b[i]), tolerance) << i;
  }
};

TEST_F(Worms, EqualTurnsMakeAHelix) {
  type("worm");
  ASSERT_EQ(link.bead_count, 21);
  EXPECT_FALSE(link.component[0].closed);
  const double half = 0.5, root = std::sqrt(3) / 2;
  // The first edge has length 1: 1/4 + 3/16 + 9/16 = 1.
  EXPECT_LT(vec_dist(link.position[1], {half, -half * root, root * root}), 1e-12);
  // On a helix the distance of two beads depends just on how many edges lie between them.
  for (int apart = 1; apart < 5; ++apart)
    for (int i = 0; i + apart < 21; ++i)
      EXPECT_NEAR(vec_dist(link.position[i], link.position[i + apart]),
                  vec_dist(link.position[0], link.position[apart]), 1e-12);
  type("worm 1 2 3");
  EXPECT_EQ(link.component_count, 2);
  EXPECT_EQ(link.position[21], Vector3(1, 2, 3));
}

TEST_F(Worms, AnglesBendWhatFollows) {
  type("worm number 6 0\nworm theta 0 0\nworm phi 0 0\nworm tau 0 0\nworm");
  EXPECT_LT(vec_dist(link.position[6], {0, 0, 6}), 1e-12);
  // Segments 0 to 2 still lead up to (0, 0, 3); the bend at segment 3 turns the other three along
  // x, to (3, 0, 3). The name must survive the rebuilding.
  type("name 0 tail\nworm set 3 0 90 0");
  EXPECT_EQ(link.component[0].name, "tail");
  EXPECT_LT(vec_dist(link.position[6], {3, 0, 3}), 1e-12);
  EXPECT_EQ(type("worm set 3"), "worm segment #3: theta = 0.000000, phi = 90.000000, tau = 0.000000\n");
  EXPECT_EQ(type("undo\nworm set 3"), "worm segment #3: theta = 0.000000, phi = 0.000000, tau = 0.000000\n");
  EXPECT_EQ(type("worm set 5 0 0 8\nundo\nworm set 5"),
            "worm segment #5: theta = 0.000000, phi = 0.000000, tau = 0.000000\n");
  // Segments 2 to 5 turn by 90 degrees each, so these four edges return to where they began, at
  // (0, 0, 2).
  type("worm set 2 5 0 90 0");  // a square
  EXPECT_LT(vec_dist(link.position[6], {0, 0, 2}), 1e-12);
  type("worm set all 0 0 0");
  EXPECT_LT(vec_dist(link.position[6], {0, 0, 6}), 1e-12);
  // With 6 segments the numbers run from 0 to 5, so 6 is already refused; the other lines have the
  // wrong number of values or an unknown word.
  for (const char* line : {"worm set 9", "worm set 6 1 2 3", "worm set 1 2 3", "worm x", "worm 1 2"})
    EXPECT_EQ(type(line).substr(0, 3), "***") << line;
}

TEST_F(Worms, FollowTheirLink) {
  type("worm number 6 0\nworm phi 20 8\nworm");
  const std::string angles = type("worm set 3");
  // Moving, scaling or turning the whole link leaves the angles between its edges as they are.
  type("translate 1 2 3\nscale 2\nrotate x 40\nrotate y 20\nrotate fix\nrotate home\nproject 1 2 3\nproject triad 3");
  EXPECT_EQ(type("worm set 3"), angles);
  for (const char* change :
       {"translate 5 0 0", "reflect gxG", "jitter 0.3", "cut 2", "join l0 f1", "refine 2", "revbeads 0", "cut 2 3"}) {
    type(change);
    const std::vector<Vector3> before = beads();
    // The order matters: the angles must be read from the changed beads before the rebuilding uses
    // them.
    type("worm set 1");  // takes the angles from the link
    rebuild_worms();
    expect_near(beads(), before, 1e-4);
  }
  type("close 0\nworm 9 9 9");
  EXPECT_TRUE(link.component[0].closed);
  EXPECT_NE(type("worm set 1 70 0 0").find("`worm current'"), std::string::npos) << "a ring can't be bent";
  type("worm current\nworm set 1 70 0 0");
  EXPECT_FALSE(link.component[0].closed);
}

TEST_F(Worms, AnyLinkBecomesWorms) {
  type("torus 2 4 40\nopen 1\nname 0 ring");
  std::vector<Vector3> before = beads();
  // The torus has two components of 20 beads, and component 0 is still closed. As a worm it is
  // open and repeats its first bead at index 20.
  before.insert(before.begin() + 20, before[0]);  // closed components end where they began
  type("worm current");
  expect_near(beads(), before, 1e-9);
  // `worm squish` forgets the worms and undo brings them back, so setting an angle must find all
  // three again.
  type("worm 9 9 9\nworm squish\nundo\nworm set 0 0 0 0");
  EXPECT_EQ(link.component_count, 3);
  EXPECT_EQ(link.component[0].name, "ring");
  type("delete all");
  EXPECT_EQ(type("worm current").substr(0, 3), "***");
}

TEST_F(Worms, AreSavedWithTheLink) {
  type("worm number 5 0\nworm phi 10 20\nworm\nworm 4 0 0");
  const std::vector<Vector3> before = beads();
  type("save worms");
  const std::string file = read_file("worms");
  const std::size_t first = file.find("WORM"), second = file.find("WORM", first + 1);
  // Each of the 5 segments takes 16 bytes. The length field says 0x54 = 84 = 5 * 16 + 4, and the 4
  // are the version number.
  EXPECT_EQ(second - first, 16u * 5 + 24);
  EXPECT_EQ(file.substr(first + 4, 4), std::string("\0\0\0\x54", 4));
  type("worm squish\nload worms");
  expect_near(beads(), before, 1e-5);
  // Bead 7 is the second one of the second worm. Its angles turn what follows, so beads 0 to 7
  // stay where they were.
  type("worm set 7 0 0 0");  // builds them all anew
  ASSERT_EQ(link.bead_count, 12);
  expect_near({link.position.begin(), link.position.begin() + 8}, {before.begin(), before.begin() + 8}, 1e-5);

  // The two added worms have beads 12 to 23, so 13 lies in the first of them.
  type("load combine worms\nworm set 13 0 90 0");
  EXPECT_NE(type("worm set 13").find("phi = 90"), std::string::npos) << "added worms are worms, too";
  type("duplicate 1\nworm set 25 0 80 0");
  EXPECT_NE(type("worm set 25").find("phi = 80"), std::string::npos) << "as are duplicates";
  type("revbeads 0\nworm set 2 0 70 0");
  EXPECT_NE(type("worm set 2").find("phi = 70"), std::string::npos) << "and worms from the other end";
  type("swap 0 1\nsave swapped");
  EXPECT_NE(read_file("swapped").find("WORM"), std::string::npos) << "worms keep to the order of their components";
  type("load 3.1\nsave trefoil\nload worms\nload combine trefoil\nswap reverse\nsave last");
  EXPECT_EQ(read_file("last").find("WORM"), std::string::npos) << "the trefoil would be taken for a worm";

  std::string damaged = file;
  // Bytes 8 to 11 after the start of the tag hold the version, with the lowest byte last.
  damaged[first + 11] = 1;  // the version
  write_file("damaged", damaged);
  EXPECT_NE(type("load damaged").find("*** Illegal version code found."), std::string::npos);
}

}  // namespace
}  // namespace vortikal
