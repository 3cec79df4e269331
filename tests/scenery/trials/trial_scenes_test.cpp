/*
 * Types commands into a session and checks what they print, what they leave in the global link and
 * what they write to files. Each type() call runs one or more lines, split by newlines, and
 * returns their output, so one call can both prepare a scene and fetch an answer. Within a test,
 * later lines build on the scene, the settings and the open files that earlier ones left, so their
 * order matters.
 */
#include <algorithm>

#include "core/link.h"
#include "dynamics/relax/integrators.h"
#include "knotio/objects/scene.h"
#include "scenery/trials/demonstrations.h"
#include "support/session.h"

namespace vortikal {
namespace {

using TrialScenes = Session;

// Each bead moves on a straight line between its two stored places. The second knot is three times
// the first, so a quarter of the way gives 0.75 * 1 + 0.25 * 3 = 1.5, and half gives 2. The 40
// beads of the last torus can't be paired with the 30 stored as a.
TEST_F(TrialScenes, GoFromOneStoredKnotToAnother) {
  type("torus 2 3 30\ntest tween a");
  const Vector3 start = link.position[7];
  type("scale 3 3 3\ntest tween b");
  EXPECT_EQ(type("test tween 1 4"), "interpolating by 0.250\n");
  EXPECT_LT(vec_dist(link.position[7], 1.5 * start), 1e-9);
  EXPECT_EQ(type("test tween .5"), "interpolating by 0.500\n");
  EXPECT_LT(vec_dist(link.position[7], 2 * start), 1e-9);
  EXPECT_EQ(type("test tween 3 0"), "*** can't divide by 0\n");
  type("torus 2 3 40\ntest tween b");
  EXPECT_NE(type("test tween .5").find("mismatched configurations"), std::string::npos);
}

// Three rings of a Brunnian link have the polynomial of three rings that lie apart.
TEST_F(TrialScenes, ABrunnianLinkFallsApartWithoutAnyRing) {
  type("load brunnian4.k");
  EXPECT_NE(type("homfly").find("M^7L"), std::string::npos);
  for (const char* ring : {"0", "1", "2", "3"}) {
    type(std::string("load brunnian4.k\ndelete ") + ring);
    // This is ((L^-1 + L) / M)^2, one factor for each ring beyond the first.
    EXPECT_EQ(type("homfly"), "M^-2L^-2 + 2M^-2 + M^-2L^2\n") << ring;
  }
}

TEST_F(TrialScenes, WriteAKnotWithNotesAndReadItBack) {
  // Saving must leave the scene empty, so the four components checked below, open and closed in
  // turn, can only come from reading.
  EXPECT_TRUE(type("test save").ends_with("number of filaments is 4\n"));
  EXPECT_EQ(link.component_count, 0);
  type("test bknot");
  ASSERT_EQ(link.component_count, 4);
  EXPECT_EQ(link.name, "Pluto");
  for (int k = 0; k < 4; ++k) EXPECT_EQ(link.component[k].closed, k % 2 == 1);
}

TEST_F(TrialScenes, JoinPiecesToATrefoil) {
  type("test grid");
  EXPECT_EQ(link.component_count, 4);
  type("join grid");
  EXPECT_EQ(link.component_count, 1);
  EXPECT_EQ(type("homfly"), "- 2L^2 - L^4 + M^2L^2\n");
}

TEST_F(TrialScenes, TellTheExponentsOfForces) {
  // Takes the number after the last ") = "; stod stops at the first character that doesn't belong
  // to it.
  const auto exponent = [](const std::string& said) { return std::stod(said.substr(said.rfind(") = ") + 4)); };
  type("power = 4");
  EXPECT_NEAR(exponent(type("test pelec")), 4, 1e-5);
  EXPECT_NEAR(exponent(type("test pmech")), 3, 1e-5);
}

TEST_F(TrialScenes, PutBeadsIntoNewPlaces) {
  type("torus 2 3 8\ntest pitch 45");
  EXPECT_EQ(link.component_count, 2);
  const std::string angles = type("keep 0\ntest gpos");
  // One line for each pair among the 8 beads of the component kept: 28.
  EXPECT_EQ(std::count(angles.begin(), angles.end(), '\n'), 8 * 7 / 2);

  // Four corners of a cube lie on the sphere around its middle.
  write_file("corners.txt", "0 0 0\n2 0 0\n0 2 0\n0 0 2\n9 9 9\n");
  type("load corners.txt\ntest sphere");
  // Bead 4 began at 9 9 9 and is the one moved to the centre; the four corners before it define
  // the sphere.
  EXPECT_LT(vec_dist(link.position[4], {1, 1, 1}), 1e-9);
  EXPECT_EQ(type("test midpoint 1 2"), "1.000000 1.000000 0.000000\n");

  type("delete all\ntest fan 30\ntest fan 30\ntest cone 0");
  ASSERT_EQ(link.component_count, 3);
  for (int i = 0; i < 6; i += 2) EXPECT_NEAR(vec_dist(link.position[i], link.position[i + 1]), 1, 1e-9);
  EXPECT_EQ(link.position[1], link.position[3]);
  EXPECT_EQ(link.position[4], (Vector3{0, 0, 7}));

  type("test bezier 10 2 1.5");
  for (int k = 0; k < link.component_count; ++k) EXPECT_EQ(link.component[k].beads(), 67);
  EXPECT_GT(link.component_count, 0);
  type("test bezier 20 1.5 3");
  EXPECT_NEAR(knot_from_scene().length(), 20 / 1.5 * utility_sphere.radius, 0.5);
  EXPECT_TRUE(type("test bezier 10 2 1").starts_with("***"));
}

TEST_F(TrialScenes, TellWhenTwoComponentsHaveComeApart) {
  type("alias ~record \"par1 = 5; par2 =\"");
  write_file("apart.txt", "0 0 0\n1 0 0\n0 1 0\n\n9 0 0\n9 1 0\n9 0 1\n");
  // par1 starts at 0, so the 5 found below shows that the alias was run.
  type("par1 = 0\nload apart.txt\ntest 9.48");
  EXPECT_EQ(parameter("par1"), 5);
  EXPECT_EQ(link.component_count, 1);
  EXPECT_EQ(type("test link 20"), "*** this test needs two components\n");
}

TEST_F(TrialScenes, WriteARowForEachTrialOfAnExperiment) {
  EXPECT_EQ(type("test data run 3"), "*** Data file not opened.\n");
  type("test data trials\ntest data 20 3 50");
  EXPECT_EQ(type("test data more"), "*** You must do a `test data close' first!\n");
  EXPECT_EQ(type("test data run 10001"), "*** Absurd value of 10001 for number of trials.\n");
  // None of the refused settings may replace 20 3 50, which the last row still shows at its end.
  EXPECT_EQ(type("test data 100000 3 50"), "*** the number of segments must be from 3 to 3000, not 100000\n");
  EXPECT_EQ(type("test data 20 0 50"), "*** the radius must be positive, at most 1e9\n");
  EXPECT_EQ(type("test data 20 3 0"), "*** the number of views must be from 1 to 1000000, not 0\n");
  EXPECT_EQ(type("test data run 3").find("***"), std::string::npos);
  EXPECT_EQ(type("test data clo"), "Data file `trials.csv' closed.\n");
  EXPECT_EQ(type("test data close"), "*** no data file opened\n");
  const std::string rows = read_file("trials.csv");
  EXPECT_EQ(std::count(rows.begin(), rows.end(), '\n'), 3);
  EXPECT_NE(rows.find("\n2, "), std::string::npos);
  EXPECT_TRUE(rows.ends_with(", 20, 3.000000, 50\n"));
}

TEST_F(TrialScenes, WriteSlicesTrianglesAndAPicture) {
  std::string squares;
  for (int k = 0; k < 6; ++k) squares += "0 0 " + std::to_string(k) + "\n1 0 0\n1 1 0\n0 1 0\n\n";
  write_file("squares.txt", squares);
  type("load squares.txt\ntest cell x 3");
  const std::string cell = read_file("x.eobj");
  EXPECT_TRUE(cell.starts_with("# cell\n24\n"));
  // Square k holds beads 4k to 4k + 3, so corner 0 of the first three squares is 0, 4, 8. A step
  // of three squares leads from 0 to 12, and the last such pair is 11 and 23.
  EXPECT_NE(cell.find("\ns 20 21 22 23\ns  0 4 8\ns  1 5 9\n"), std::string::npos);
  EXPECT_NE(cell.find("\ns  15 19 23\ns  0 12\n"), std::string::npos);
  EXPECT_TRUE(cell.ends_with("\ns  11 23\n"));
  EXPECT_TRUE(type("test cell x 4").ends_with("*** does not computer, panicking1\n"));

  type("test icos 0");
  EXPECT_TRUE(read_file("face.tmp").ends_with("F 57 57 58 58 59 59\n"));
  EXPECT_EQ(type("test png"), "*** option not supported\n");
}

TEST_F(TrialScenes, CountAndSplit) {
  // The sum is n(n + 1) / 2 for n = 10^12, about 5 * 10^23 and more than 64 bits hold.
  EXPECT_TRUE(type("test trillium").ends_with("\n1000000000000\nsum is 500000000000500000000000\n"));
  EXPECT_EQ(type("test explode , a,,b"), "a,,b : >a< >< >b<\n");
  EXPECT_EQ(group_thousands(999), "999");
  EXPECT_EQ(group_thousands(1234567), "1,234,567");
  // The sign has to come from the minus of -0.0: 30/60 + 36/3600 = 0.51.
  EXPECT_NEAR(dms_to_decimal(-0.0, 30, 36), -0.51, 1e-12);
  EXPECT_EQ(type("test waste reset"), "");
}

}  // namespace
}  // namespace vortikal
