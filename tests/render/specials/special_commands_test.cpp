/*
 * Tests commands that turn, store or export the link, mostly by their exact answers and the
 * resulting bead positions, together with the colour cycling, text placement and sphere
 * subdivision behind the display. The tests derived from Session type commands and then read the
 * shared link, parameters or files; the others call functions directly.
 */
#include <cmath>

#include <gtest/gtest.h>

#include "core/link.h"
#include "render/appearance/colour.h"
#include "render/appearance/colour_cycle.h"
#include "render/specials/icosphere.h"
#include "render/specials/scene_strings.h"
#include "support/session.h"

namespace vortikal {
namespace {

class ViewTraces : public Session {};

TEST_F(ViewTraces, DebugTellsWhatIsSet) {
  const std::pair<const char*, const char*> cases[] = {
      {"show axes grid", ">axes< 2\nspecial mode: 0x2.\n>+grid< 2\nspecial mode: 0x6.\n"},
      {"mode sb",
       "---> value = 0, what = sb, type = 4, npar = 1\nstrlen (what) = 2.\nmode = 1.\nmode = 16.\n"
       "knot_drawing_mode set to 17\n"},
      {"3dop gravity", "gravity direction: (0.000000, -1.000000, 0.000000)\n"}};
  type("Debug = 1");
  for (const auto& [line, answer] : cases) EXPECT_EQ(type(line), answer) << line;
  type("Debug = 0");
}

class Project : public Session {};

TEST_F(Project, TheDirectionBecomesZ) {
  type("unknot 3");
  const Vector3 bead{1, 2, 3};
  const auto projected = [&](const std::string& words) {
    // The bead is put back before each command, so that one projection doesn't build on another.
    link.position[0] = bead;
    type("project " + words);
    return link.position[0];
  };
  // The direction already is z, so z stays 3 while x and y make a quarter turn. The length 5 must
  // not scale anything.
  EXPECT_NEAR(vec_dist(projected("0 0 5"), {2, -1, 3}), 0, 1e-12);
  EXPECT_NEAR(projected("x").z, 1, 1e-12);
  EXPECT_NEAR(projected("y").z, 2, 1e-12);
  const Vector3 random = projected("r");
  // The direction is unknown here, but a rotation keeps the length.
  EXPECT_NEAR(vec_length(random), vec_length(bead), 1e-12);
  EXPECT_EQ(projected("triad 0"), bead);
  // The first vector (0, 1, 0) becomes z, the second (0, 0, 1) becomes x and their cross product,
  // the old x axis, becomes y: (1, 2, 3) turns into (3, 1, 2).
  EXPECT_NEAR(vec_dist(projected("triad 0 1 0 0 0 1"), {3, 1, 2}), 0, 1e-12);
}

TEST_F(Project, OnlyTheChosenComponentTurns) {
  // With new = false the second square joins the first, so bead 1 belongs to the first component
  // and bead 5 to the last.
  type("unknot 4\nnew = false\nunknot 4\nnew = true");
  const Vector3 first = link.position[1], second = link.position[5];
  type("project 1 1 0 nosuch\nproject 1 1 0 last");
  EXPECT_EQ(link.position[1], first);
  EXPECT_NE(link.position[5], second);
}

TEST_F(Project, ExtremesAndErrors) {
  type("torus 2 3 60");
  const std::string least = type("project minxings 30");
  // A trefoil can't be drawn with fewer than 3 crossings, so 3 is the least that can be found.
  EXPECT_NE(least.find("projecting in 30 random directions\nfound min of 3 xings\n"), std::string::npos) << least;
  // Taken after the search for the least crossings. None of the refused commands below may move
  // the beads.
  const Vector3 before = link.position[0];
  const char* usage = "*** usage: project X Y Z   project x   project y   project r\n";
  EXPECT_EQ(type("project z"), usage);
  EXPECT_EQ(type("project 1 2"), usage);
  EXPECT_EQ(type("project x 7"), usage);
  EXPECT_EQ(type("project b 0 0"), "*** must be different beads\n");
  // With 60 beads the last one is 59, so 60 is just out of range.
  EXPECT_EQ(type("project b 0 60"), "*** invalid or missing parameters\n");
  EXPECT_EQ(type("project triad 6"), "*** bad usage\n");
  EXPECT_EQ(type("project triad 1 0 0 2 0 0"), "*** vectors u and v are parallel\n");
  EXPECT_EQ(link.position[0], before);
}

TEST_F(Project, TheLineOfTwoBeads) {
  type("torus 2 3 60\nproject b 3 40");
  EXPECT_NEAR(link.position[3].x, link.position[40].x, 1e-9);
  EXPECT_NEAR(link.position[3].y, link.position[40].y, 1e-9);
  // Both beads lie on one line of sight, the first one named nearer to the eye.
  EXPECT_GT(link.position[3].z, link.position[40].z);
}

class ViewStack : public Session {};
TEST_F(ViewStack, BringsTheLookBack) {
  // Views come back in reverse order: the first pop restores scale 2, the second 0.5 along with
  // the bradius from before any change.
  type("scale = 0.5\nview push\nscale = 2\nbradius = 3\nmode b\nview push\nview pop\nview pop");
  EXPECT_EQ(parameter("scale"), 0.5);
  EXPECT_EQ(parameter("bradius"), 0.18);
  EXPECT_EQ(type("view pop"), "*** no view to pop\n");
  type("reset all");
}

class ColourCycle : public Session {};
TEST_F(ColourCycle, SineWaves) {
  const Colour red = cyclic_hsv_to_rgb(0, 1, 1);
  // Each channel is 0.5 + 0.5 * sin(hue + phase) with phases 0, 60 and 120. At hue 0 green and
  // blue agree because sin 60 = sin 120 = sqrt(3) / 2.
  EXPECT_NEAR(red.red, 0.5, 1e-12);
  EXPECT_NEAR(red.green, 0.5 + std::sqrt(3) / 4, 1e-12);
  EXPECT_NEAR(red.blue, 0.5 + std::sqrt(3) / 4, 1e-12);
  EXPECT_NEAR(cyclic_hsv_to_rgb(-30, 1, 1).red, cyclic_hsv_to_rgb(330, 1, 1).red, 1e-9);
  EXPECT_EQ(type("cmode show"), "cmode 0\n");
  // Only two amplitudes are given, so the third keeps its 1.
  EXPECT_EQ(type("cmode 3 2 0"), "amplitudes = (2.000, 0.000, 1.000).\n");
  // At hue 90 the red wave is at its top, 1; doubled it is cut back to 1. The amplitude 0 removes
  // green altogether.
  EXPECT_EQ(hsv_to_rgb_hook(90, 1, 1).red, 1);
  EXPECT_EQ(hsv_to_rgb_hook(90, 1, 1).green, 0);
  EXPECT_EQ(type("cmode show"),
            "cmode 1 0.000000 60.000000 120.000000\ncmode 2 1.000000 1.000000 1.000000\n"
            "cmode 3 2.000000 0.000000 1.000000\n");
  EXPECT_EQ(type("cmode 7"), "*** Unknown option.\n");
  type("cmode 3 1 1 1\nreset all");
  EXPECT_EQ(type("cmode show"), "cmode 0\n");
}

TEST(StringPosition, Words) {
  const struct {
    const char* word;
    int at;
    char anchor;
  } cases[] = {{"100", 100, 'l'}, {"-20", 780, 'l'}, {"m", 400, 'l'}, {"m-30", 370, 'l'},
               {"cm", 400, 'c'},  {"r-5", 795, 'r'}, {"", 0, 'l'}};
  // The positions refer to a width of 800: -20 counts from the right edge, 800 - 20 = 780, and
  // m-30 from the middle, 400 - 30 = 370.
  for (const auto& c : cases) {
    const StringPosition position = parse_string_position(c.word, 800);
    EXPECT_EQ(position.at, c.at) << c.word;
    EXPECT_EQ(position.anchor, c.anchor) << c.word;
  }
}

TEST(Icosphere, TrianglesCoverTheSphere) {
  int triangles = 0;
  double volume = 0, farthest = 0;
  EXPECT_TRUE(icosphere_subdivide(4, [&](const Vector3& a, const Vector3& b, const Vector3& c) {
    ++triangles;
    // Each triangle and the centre span a tetrahedron of this signed volume; together they come
    // close to the volume of the unit ball, 4 pi / 3.
    volume += vec_dot(a, vec_cross(b, c)) / 6;  // above 0: seen from outside they run against the clock
    farthest = std::max(farthest, std::abs(vec_length(a) - 1));
  }));
  // Every step splits a triangle into 4, so 4 steps make 4^4 = 256 out of each of the 20 faces.
  EXPECT_EQ(triangles, 20 * 256);
  EXPECT_NEAR(volume, 4 * M_PI / 3, 0.02);
  EXPECT_LT(farthest, 1e-12);
}
TEST(Icosphere, StopsAtTheLimit) {
  // With the limit exceeded the function must return false without handing out a single triangle;
  // the callback fails the test if it is called.
  EXPECT_FALSE(icosphere_subdivide(
      9, [](const Vector3&, const Vector3&, const Vector3&) { FAIL(); }, -1));
}

class BeadAndStickFiles : public Session {};
TEST_F(BeadAndStickFiles, OneBlockForEachBeadAndEdge) {
  const auto count = [](const std::string& text, const std::string& word) {
    int n = 0;
    for (auto at = text.find(word); at != text.npos; at = text.find(word, at + 1)) ++n;
    return n;
  };
  type("delete all");
  EXPECT_EQ(type("bssdl"), "*** Nothing to output.\n");
  type("unknot 5\nnew = false\nunknot 7\nnew = true\nopen 1");
  EXPECT_EQ(type("bssdl"), "Bead data written to file `knot-b.sdl'.\n\nStick data written to file `knot-s.sdl'.\n");
  // 5 + 7 beads. Opening component 1 takes away one of its 7 edges but no bead, which leaves 5 + 6
  // sticks.
  EXPECT_EQ(count(read_file("knot-b.sdl"), "inst VXbead ();"), 12);
  EXPECT_EQ(count(read_file("knot-s.sdl"), "inst VXstick ();"), 5 + 6);
  type("unknot 3\nopen 0");
  // The first stick runs 2 units straight down in z. Its middle is (1, 1, -1), the turn about y is
  // 180 degrees, and the scale holds twice the radius 0.5 and the length 2.
  link.position[0] = {1, 1, 0}, link.position[1] = {1, 1, -2};
  type("cyl-rad = 0.5\nbssdl a b\nreset all");
  // A position of 0 means that this block opens the file.
  EXPECT_EQ(read_file("b-s.sdl").find(
                "{\n   trn (1.000000, 1.000000, -1.000000);\n   rot (zaxis, 0.000000);\n   rot (yaxis, 180.000000);\n"
                "   scale (1.000000, 1.000000, 2.000000);\n   inst VXstick ();\n}\n"),
            0);
}

}  // namespace
}  // namespace vortikal
