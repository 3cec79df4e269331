/*
 * Runs the program on a screen of its own and judges it by pixels: a test types commands, takes a
 * picture and counts what is drawn or what differs from an earlier picture. Most limits are rough,
 * since only a clear change matters, but where two ways must lead to the same view the difference
 * has to be exactly 0. State stays in the Screen between commands, so the order of the lines in a
 * test counts.
 */
#include <algorithm>

#include <gtest/gtest.h>

#include "support/screen.h"

namespace vortikal {
namespace {

TEST(DrawnWindow, KeptGeometryShowsEveryChange) {
  Screen screen({"-nopanels"});
  const auto after = [&](const char* lines) {
    screen.type(lines);
    return screen.picture();
  };
  const Picture knot = after("torus 2 3 60");
  EXPECT_GT(knot.drawn(), 20000);
  const Picture turned = after("rotate x 40");
  EXPECT_GT(different_pixels(knot, turned), 5000);
  // Turning there and back must give the same picture to the pixel.
  EXPECT_EQ(different_pixels(knot, after("rotate identity")), 0);
  for (const char* change :
       {"sradius = 0.5", "nsegments = 4", "translate 1 0 0", "vcn = 5", "colour 0 blue", "draw spectrum",
        "saturation = 0.5", "draw broken", "broff = 0.4", "breakup f 4", "draw normal", "mode V", "cradius = 0.5",
        "mode b", "bradius = 1", "mode l", "open 0; mode s", "hide 0"}) {
    // The changes pile up, and each is compared with the picture just before it. Their order
    // matters: cradius can only show after mode V, bradius after mode b and saturation once the
    // spectrum is drawn.
    const Picture before = screen.picture();
    EXPECT_GT(different_pixels(before, after(change)), 100) << change;
  }
  // The last change has hidden the only component.
  EXPECT_EQ(screen.picture().drawn(), 0);
}

TEST(DrawnWindow, EveryLayerHasALookOfItsOwn) {
  Screen screen({"-nopanels"}, 800, 600);
  // The pentagon is there only to lend the trough its cross section; the torus knot then replaces
  // it as the link.
  screen.type("unknot 5\ntrough xsect\ntorus 2 3 60");
  std::vector<Picture> all{screen.picture()};
  for (const char* change : {"mode sA", "arrow N 10; arrow cap 1", "mode p; 3dop point size 2", "mode t", "mode cS",
                             "grid -4", "mode 512", "mode x; sradius = 0.3", "verbose = 3; disp", "verbose = 1; mode f",
                             "dfunc new; mode cb 0", "mode x 0", "nonprop 1 2 1"}) {
    screen.type(change);
    all.push_back(screen.picture());
    EXPECT_GT(all.back().drawn(), 100) << change;
    // Compares the newest picture with all earlier ones, not just the last, so two layers that
    // look alike are found wherever they stand in the list. The bound leaves out the newest
    // itself.
    for (std::size_t i = 0; i + 1 < all.size(); ++i)
      EXPECT_GT(different_pixels(all[i], all.back()), 50) << change << " is like number " << i;
  }
}

TEST(DrawnWindow, AnOpenEndHasTheColourOfItsTube) {
  Screen screen({"-nopanels"});
  screen.type("line 0 0 5 0 0 0; draw spectrum");  // it starts towards the eye
  const Picture end = screen.picture();
  // The line runs along the view, so the middle of the picture shows the end that closes the tube.
  // It must have the red with which the spectrum starts.
  const auto [red, green, blue] = end.at(end.width / 2, end.height / 2);
  EXPECT_GT(red, 200);
  EXPECT_LT(std::max(green, blue), 180);
  for (const char* edges : {"draw dnormal", "mode x"}) {
    screen.type(edges);
    const Picture tube = screen.picture();
    EXPECT_GT(tube.drawn(), 100) << edges;
    // pixels[0] is a corner of the picture and stands for the background. These looks have no
    // closed end, so the middle must show the same colour.
    EXPECT_EQ(tube.at(tube.width / 2, tube.height / 2), tube.pixels[0]) << edges;  // one looks through it
  }
}

TEST(DrawnWindow, AnOpenTubeGlowsWhereItsForcesAre) {
  Screen screen({"-nopanels"});
  screen.type("line numb 30; line -10 0 0 10 0 0; draw forces; mode x");
  const Picture tube = screen.picture();
  // Takes x as a fraction of the width and reads the blue channel on the middle row.
  const auto blue = [&](double x) { return tube.at(int(x * tube.width), tube.height / 2)[2]; };
  EXPECT_NEAR(blue(0.66), blue(0.5), 20);  // only the ends are white
  screen.type("line numb 3; line -10 0 0 10 0 0; fmax set");
  for (const char* mode : {"mode s", "mode x", "mode c; cradius = 0.6"}) {
    screen.type(mode);
    const Picture line = screen.picture();
    // Walks inwards from both sides to the first pixels that are not background. The test left <
    // right stops the walk on an empty row.
    int left = 0, right = line.width - 1;
    while (left < right && line.at(left, line.height / 2) == line.pixels[0]) ++left;
    while (left < right && line.at(right, line.height / 2) == line.pixels[0]) --right;
    // Reads a few pixels inside the outline and not on the edge itself. A high blue value stands
    // for the white glow.
    EXPECT_GT(line.at(left + 3, line.height / 2)[2], 200) << mode;
    EXPECT_GT(line.at(right - 3, line.height / 2)[2], 200) << mode;
  }
}

TEST(DrawnWindow, DisplayFunctions) {
  Screen screen({"-nopanels"});
  const auto drawn = [&](const char* lines) {
    screen.type(lines);
    return screen.picture().drawn();
  };
  // The knot is small and moved off the centre, so the four copies below lie apart and their
  // pixels simply add up.
  const int one = drawn("torus 1 1 40; scale 0.2; translate 6 0 0; mode s");
  EXPECT_NEAR(drawn("dfunc symmetry 4"), 4 * one, one);
  EXPECT_GT(drawn("dfunc flat"), one / 2);
  // The glow spreads beyond the outline and so covers more than twice the pixels.
  EXPECT_GT(drawn("dfunc glowing"), 2 * one);
  EXPECT_NEAR(drawn("dfunc normal"), one, one / 100);  // the background stays black
  EXPECT_EQ(screen.type("dfunc symmetry 109"), "*** bad value (109) for parameter\n");
  EXPECT_EQ(screen.type("dfunc what"), "*** unknown option `what'\n");
  EXPECT_EQ(screen.type("unknot 4; project triad 2; dfunc affine 0; dfunc affine 1; undo"),
            "the link is now its mirror image\n");
  // Without an argument clrfun tells which buffers it clears. The unknown option changes nothing
  // in the answers that follow.
  EXPECT_EQ(screen.type("clrfun d\nclrfun\nclrfun n\nclrfun\nclrfun x\nclrfun 0\nclrfun"),
            "Clearing these buffers: depth buffer\nClearing these buffers: \n*** Unknown option.\n"
            "Clearing these buffers: colour buffer  depth buffer\n");
  // A reset has to lead back to the very pixel count with which the test began.
  EXPECT_EQ(drawn("reset"), one);
}

TEST(DrawnWindow, AStoppedFrameLeavesNothingBehind) {
  Screen screen({"-nopanels"});
  const auto after = [&](const std::string& lines) {
    screen.type(lines);
    return screen.picture();
  };
  // Names each setting that the scenes below change, so a difference at the end can only come from
  // the stopped frame.
  const std::string plain = "dfunc normal; anaglyph off; alpha s 1; blend off; nsegments = 12; ncurve = 3; torus 2 3";
  const Picture whole = after("resize 200 200;" + plain);
  for (const char* scene : {"dfunc glowing 222", "anaglyph on; dfunc glowing 222"}) {
    // Drawing stays off while the large scene is built; the long frame starts only with disp t,
    // when the key is already down.
    screen.type("Drawing = 0; torus 5 7 4000; nsegments = 40;" + std::string(scene));
    screen.move("Vortikal", 100, 100);
    screen.hold_key("Escape", true);  // comes again and again
    EXPECT_NE(screen.type("Drawing = 1; disp t").find("interrupted"), std::string::npos) << scene;
    // The key has to be up again before the next picture, or that frame could be stopped as well.
    screen.hold_key("Escape", false);
    EXPECT_EQ(different_pixels(whole, after(plain)), 0) << scene;
  }
}

TEST(DrawnWindow, TranslucentTubesLetThroughWhatLiesBehind) {
  Screen screen({"-nopanels"});
  const auto after = [&](const char* lines) {
    screen.type(lines);
    return screen.picture();
  };
  const Picture opaque = after("torus 2 4 80; scmode = 1");
  // With opaque tubes, the grid changes only pixels beside them. This is the measure for the
  // translucent case.
  const int seen_beside = different_pixels(opaque, after("show grid"));
  const Picture glass = after("special; alpha s 0.4");
  EXPECT_GT(different_pixels(opaque, glass), 10000);
  // The grid now shows through the tubes too, so at least a quarter more pixels must change.
  EXPECT_GT(different_pixels(glass, after("show grid")), 5 * seen_beside / 4);
  // In which order the components are drawn makes no difference.
  EXPECT_EQ(different_pixels(glass, after("special; swap 0 1")), 0);
  const Picture coloured = after("surface radf cyl; surface colour 0 red 40 blue");
  EXPECT_EQ(different_pixels(coloured, after("swap 0 1")), 0);
  screen.type("surface init");
  // A wall behind it is seen everywhere, and lines before the wall keep their colour.
  const Picture wall = after("block create wall at 0 0 -12 size 200 200 1");
  // The wall fills the view, so every pixel must differ, also those where it is seen through a
  // tube.
  EXPECT_EQ(different_pixels(glass, wall), wall.width * wall.height);
  const Picture lines = after("alpha s 1; show grid");
  // Counts pixels with exactly the colour of the lines; any blending with the wall would shift it.
  EXPECT_GT(std::ranges::count(lines.pixels, std::array<std::uint8_t, 3>{255, 174, 76}), 5000);
}

TEST(DrawnWindow, TheHeadGrows) {
  Screen screen({"-nopanels"});
  const auto drawn = [&](const char* lines) {
    screen.type(lines);
    return screen.picture().drawn();
  };
  const int whole = drawn("unknot 40; mode b; bradius = 0.5"), part = drawn("head 9");
  // With head 9, 11 of the 40 beads are on show, and a twentieth of the whole is allowed for
  // overlaps.
  EXPECT_NEAR(part, whole * 11 / 40, whole / 20);
  EXPECT_LT(drawn("mode s"), whole);
  // The quoted command is run along the way, and its answer appears once.
  EXPECT_EQ(screen.type("head tset 1e9 0.001 \"background\"\ndisp limit 0\nhead tdraw"),
            "0.266667 0.266667 0.266667\nrgb:0.267/0.267/0.267\nrgbi:68/68/68\n");
  // Afterwards the whole chain is back.
  EXPECT_EQ(drawn("mode b"), whole);
}

}  // namespace
}  // namespace vortikal
