/*
 * Tests two ways of drawing the link: wavefronts, which grow while frames are shown, and pictures
 * made of characters. Wave options are global and are read back with wavefront info, partly after
 * frames have changed them. The character pictures are compared as whole text, so every space
 * counts.
 */
#include "app/shell/display.h"
#include "core/link.h"
#include "support/session.h"

namespace vortikal {
namespace {

class Waves : public Session {};
class DirectionArt : public Session {};

TEST_F(Waves, AreSetByTheirOptions) {
  type("reset all; wavefront nwaves 0; wavefront c 2.5; wave skip -1; wave blending tog; wave rgb 1 1 0");
  // The 0 given for nwaves is replaced by 222, and the short name wave sets the same options as
  // wavefront.
  EXPECT_EQ(type("wavefront info"),
            "wavefront rotate 1\nwavefront nsegments 102 90.000000\nwavefront start 0\nwavefront skip -1\n"
            "wavefront c 2.500000\nwavefront nwaves 222\nwavefront rgb 1.000000 1.000000 0.000000\n"
            "wavefront cmode 33.330000 1.000000 1.000000 0.000000\nwavefront mode 0\n");
  // A dash keeps the old value, and so do values left out at the end.
  EXPECT_EQ(type("wavefront cmode - 0.5"), "wave cmod 33.330000 0.500000 1.000000 0.000000\n");
  EXPECT_TRUE(type("wavefront out.obj").starts_with("*** unknown option `out.obj'\n"));
  type("reset all");
}

TEST_F(Waves, AreBornInEveryFrame) {
  type("new = 0; delete all; unknot 5; mode +w; wavefront nwaves 3; wavefront skip -1; wavefront nsegments 2");
  type("wavefront mode 1; wavefront cmode 0 1 1 0");  // red, from the first ring on
  // The frames are drawn by a direct call instead of type(), so their message has to be caught
  // from standard output.
  testing::internal::CaptureStdout();
  for (int frame = 0; frame < 7; ++frame) display_view();
  EXPECT_NE(testing::internal::GetCapturedStdout().find("hilarious choice of 2"), std::string::npos);
  const std::string info = type("wavefront info");
  // The impossible 2 was accepted as an option and replaced by 102 only when a frame was drawn.
  EXPECT_NE(info.find("nsegments 102"), std::string::npos);
  EXPECT_NE(info.find("rgb 1.000000 0.000000 0.000000"), std::string::npos);
  type("delete all");
  // A frame must also work once the link is gone.
  display_view();
  type("reset all; new = 1");
}

TEST_F(DirectionArt, DrawsASquare) {
  type("new = 0; delete all; ooo 0");
  EXPECT_EQ(type("ascii"), "");
  // The sides of a square, whose corners are cut by the directions of their neighbours.
  append_component({{-9, -9, 0}, {0, -9, 0}, {9, -9, 0}, {9, 0, 0}, {9, 9, 0}, {0, 9, 0}, {-9, 9, 0}, {-9, 0, 0}},
                   true);
  // Each bead is one character, placed by scaling -9, 0 and 9 to columns 0, 5 and 9. Its shape
  // follows the line between both neighbours: the corner (-9, 9) lies between (0, 9) and (-9, 0),
  // which makes a slash.
  EXPECT_EQ(type("ascii 10 10"),
            "/    -   \\\n          \n          \n          \n          \n"
            "|        |\n          \n          \n          \n\\    -   /\n");
  EXPECT_EQ(type("ascii 58 58"), "*** bad values\n");
  EXPECT_EQ(type("ooo 45"), "--- 45 ---\n0 1 2 3 4 5 6 7 ");
  // The beads stay in columns 0, 5 and 9, but each character is turned by 45 degrees: the slash
  // becomes a dash and the dash a backslash.
  EXPECT_EQ(type("ascii 10 10").substr(0, 10), "-    \\   |");
  type("ooo 0; delete all; new = 1");
}

}  // namespace
}  // namespace vortikal
