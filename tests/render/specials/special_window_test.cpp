/*
 * Types commands into a Screen and judges the result by counting pixels that differ between two
 * pictures. A lower bound asks for a visible change, while a difference of 0 asks that a command
 * has been undone without a trace. Settings last from one line to the next inside a test, so the
 * order of the commands matters and several loops depend on what the round before left. Where text
 * tells more than pixels, the answer that type returns is checked instead.
 */
#include <algorithm>
#include <fstream>

#include <gtest/gtest.h>

#include "support/screen.h"

namespace vortikal {
namespace {

TEST(SpecialWindow, EveryItemIsSeenAndGoesAgain) {
  Screen screen({"-nopanels"});
  // The lines are finished before the picture is taken, so the picture returned belongs to the
  // state after them.
  const auto after = [&](const std::string& lines) {
    screen.type(lines);
    return screen.picture();
  };
  const Picture plain = after("unknot 60; cradius = 0.2; mode c; rotate x 20");
  // A bare `special` clears the shown items. Both comparisons are with the same plain picture, so
  // an item that changed something lasting would fail here or spoil the next round.
  for (const char* item : {"labels", "axes", "grid", "orientation", "energy", "euler", "acn", "rog", "sphere",
                           "backdrop", "attitude", "faxes", "lenrat", "fps", "ips"}) {
    EXPECT_GT(different_pixels(plain, after(std::string("show ") + item)), 100) << item;
    EXPECT_EQ(different_pixels(plain, after("special")), 0) << item;
  }
  screen.type("show labels");
  // Each mode is compared with the one before it, not with the plain picture, so neighbours in
  // this list have to look different from each other.
  for (const char* mode : {"1", "3", "4", "5"}) {
    const Picture before = screen.picture();
    EXPECT_GT(different_pixels(before, after(std::string("label-mode = ") + mode)), 50) << mode;
  }
  screen.type("show sphere");
  // These looks pile up on one sphere, and each must change what the one before drew. A reordered
  // list tests other pairs.
  for (const char* look : {"icos", "luxo 4", "cheapo 5 6", "3", "2 4 0 0", "colour red"}) {
    const Picture before = screen.picture();
    EXPECT_GT(different_pixels(before, after(std::string("sphere ") + look)), 100) << look;
  }
  // A change of the link or of the model shows in the energy.
  const Picture energy = after("show energy");
  const Picture model = after("energy model size");
  EXPECT_GT(different_pixels(energy, model), 10);
  // The link is made again with the very words that gave the plain picture, so a single pixel of
  // difference means that `reset all` left some setting behind.
  EXPECT_EQ(different_pixels(plain, after("reset all; unknot 60; cradius = 0.2; mode c; rotate x 20")), 0);
}

TEST(SpecialWindow, WhatLiesOnATubeIsSeenThere) {
  Screen screen({"-nopanels"});
  const auto after = [&](const std::string& lines) {
    screen.type(lines);
    return screen.picture();
  };
  // The link is new in each round but the tube settings are not: `mcyl off` in the second entry
  // ends what the first began, so the entries can't be shuffled freely.
  for (const char* tubes :
       {"mcyl all 1.6", "mcyl off; sradius = 1.6", "sradius = .9; vcn = 3; vcA = .8", "vcn = 0; surface rad cyl 2 mul",
        "surface init; mode s 0; mcyl all 1.6", "dfunc normal; mode c", "mode x"}) {
    const Picture plain = after(std::string("unknot 60 8; ") + tubes);
    for (const char* item : {"orientation", "labels; label-mode = 3", "labels; label-mode = 4", "labels"})
      EXPECT_GT(different_pixels(plain, after(std::string("show ") + item)), 100) << item << " on " << tubes;
    // Without this the labels would still stand in the plain picture of the next round.
    after("special; label-mode = 0");
  }
}

TEST(SpecialWindow, TheMouseTurnsAndMovesTheClipPlane) {
  Screen screen({"-nopanels"});
  screen.type("unknot 60; cradius = 0.2; mode c");
  const Picture whole = screen.picture();
  const int x = whole.width / 2, y = whole.height / 2;
  // Flipping the normal -1 0 0 gives 1 0 0, as the text further down confirms, so the flip is
  // tested along with the plane.
  screen.type("clipplane normal -1 0 0; clipplane flip; clipplane on; show clipplane");
  const int with_handle = screen.picture().drawn();
  screen.type("special");
  const int half = screen.picture().drawn();
  // The plane passes through the middle of the ring, so about half of its pixels stay, give or
  // take a tenth of the whole. The handle has to add more than 100 to that.
  EXPECT_NEAR(half, whole.drawn() / 2, whole.drawn() / 10);
  EXPECT_GT(with_handle, half + 100);
  const std::string at_start =
      "clipplane point 0.000000 0.000000 0.000000\nclipplane normal  1.000000 0.000000 0.000000\n";
  EXPECT_EQ(screen.type("clipplane"), at_start);
  // Dragging with button 3 shifts the plane: the normal must stay exactly as it was while the x of
  // the point leaves 0.0.
  screen.drag("Vortikal", x, y, x + 60, y, 3);
  const std::string moved = screen.type("clipplane");
  EXPECT_NE(moved.find("normal  1.000000 0.000000 0.000000"), std::string::npos) << moved;
  EXPECT_EQ(moved.find("point 0.0"), std::string::npos) << moved;
  screen.type("clipplane point 0 0 0");
  // A drag with the default button turns the plane instead. The two flips cancel each other, so a
  // normal that no longer begins with 1.000000 comes from the drag.
  screen.drag("Vortikal", x, y, x + 60, y);
  EXPECT_EQ(screen.type("clipplane flip; clipplane flip; clipplane").find("normal  1.000000"), std::string::npos);
  // The comma operator makes sure that the command is typed before the picture is taken. The same
  // form is used for the grid below.
  EXPECT_EQ(different_pixels(whole, (screen.type("clipplane off"), screen.picture())), 0);
  screen.type("delete all; clipplane reset; show grid; rotate y 30");
  const Picture grid = screen.picture();
  EXPECT_EQ(different_pixels(grid, (screen.type("clipplane on"), screen.picture())), 0);  // it lies in the plane
}

TEST(SpecialWindow, TextsCanBeClicked) {
  Screen screen({"-nopanels"});
  const Picture empty = screen.picture();
  // The named string carries a command of its own, which a click on the text runs. That command
  // makes a torus of 40 beads, and the bead count then proves that the click arrived.
  screen.type("nstring blank _; nstring cm 100 Make_a_torus 1 \"torus 2 5 40\"; string 2 0 1 0 2 Hello");
  EXPECT_GT(screen.picture().drawn(), 1000);
  // The click must hit the letters at half the width, 104 pixels from the lower edge. If the text
  // is placed elsewhere, this has to move with it.
  screen.click("Vortikal", empty.width / 2, empty.height - 104);
  EXPECT_NE(screen.type("info").find("40 beads"), std::string::npos);
  EXPECT_EQ(screen.type("string 25 x"), "*** Parameter out of bounds.\n");
  // `string` without arguments removes the texts, so nothing at all may be left in the window.
  EXPECT_EQ((screen.type("delete all; string"), different_pixels(empty, screen.picture())), 0);
}

TEST(SpecialWindow, BeadsWithColoursOfTheirOwn) {
  Screen screen({"-nopanels"});
  screen.type("unknot 20; cbc on; cbc brad 2; cbc bcol red 3 9; cbc ccol blue comp 0; cbc crad 0.2 4");
  const Picture coloured = screen.picture();
  // Asking for little green as well as much red keeps white parts from being counted as red.
  const auto reds = [](const Picture& p) {
    return std::count_if(p.pixels.begin(), p.pixels.end(), [](const auto& c) { return c[0] > 150 && c[1] < 50; });
  };
  EXPECT_GT(reds(coloured), 500);
  screen.type("cbc bcol #40ff0000 3 9");
  EXPECT_GT(different_pixels(coloured, screen.picture()), 500);  // they shine through
  // The red beads are saved first and then painted over, so the colours and radii that come back
  // after loading can only have come from the file.
  screen.type("cbc bcol red 3 9; save x.k; cbc bcol white; cbc brad 0.1; cbc ccol white");
  EXPECT_GT(different_pixels(coloured, screen.picture()), 500);
  screen.type("load x.k");
  EXPECT_LT(different_pixels(coloured, screen.picture()), 200);  // files round the places of beads
  // The 20 beads are numbered 0 to 19, so 20 is refused, and a range with one bad end is refused
  // whole. The link has just component 0, hence the complaint about 1.
  EXPECT_EQ(screen.type("cbc bcol red 2 20; cbc bcol red 20; cbc bcol red comp 1; cbc bcol red x; cbc brad x; cbc x"),
            "*** at least one bad value of 2 or 20 for bead index\n*** bad value of 20 for bead index\n"
            "*** no component numbered `1\n*** expecting an integer, got `x'\n*** `cbc': `x' is not a number\n"
            "cbc: unknown option `x'\n");
  // None of the refused commands may have changed the picture, not even the range whose first end
  // was good.
  EXPECT_LT(different_pixels(coloured, screen.picture()), 200);  // files round the places of beads
  // These two exports answer with a message that they can't show the colours and radii set for
  // single beads.
  for (const char* line : {"jvxout x", "stlout x"})
    EXPECT_NE(screen.type(line).find("can't follow the colours and radii of `cbc'"), std::string::npos) << line;
  screen.type("draw spectrum");
  const Picture hues = screen.picture();
  screen.type("disp");
  EXPECT_EQ(different_pixels(hues, screen.picture()), 0) << "every frame begins with the same hue";
}

TEST(SpecialWindow, FogFilledLinksAndMarkers) {
  Screen screen({"-nopanels"});
  screen.type("unknot 60; cradius = 0.2; mode c; rotate x 60");
  Picture before = screen.picture();
  const Picture plain = before;
  // Every step is compared with the picture just before it, since `before` moves along. A step
  // that did nothing would fail even though earlier ones had changed much.
  for (const char* lines : {"fog on", "fog range 5 9", "fog mode exp", "fog off; mode cE", "tess colour red",
                            "tess offset -2", "open 0; mode ck", "show cofmass", "anchor = 1; mode a"}) {
    screen.type(lines);
    const Picture now = screen.picture();
    EXPECT_GT(different_pixels(before, now), 100) << lines;
    before = now;
  }
  // A mode above 4 is refused. The word `colour` can't be shortened to `col` here.
  EXPECT_EQ(screen.type("tess 7; tess 2; tess col red"),
            "bad value (should be from 0 to 4)\ntessellation mode set to `positive'\nunknown option `col'\n");
  screen.type("reset all; load 6.3.2; mode E; colour all red; colour 1 blue; tess colour last");
  const Picture filled = screen.picture();
  // A pixel with both red and blue above 80 would be a blend of the two components, which is what
  // may not occur.
  EXPECT_EQ(
      std::count_if(filled.pixels.begin(), filled.pixels.end(), [](const auto& c) { return c[0] > 80 && c[2] > 80; }),
      0);  // each part has the colour of a component, none a mixture
  EXPECT_EQ(screen.type("fog mode x; fog x"),
            "*** unknown option `x', choose from (linear, exp, exp2)\n*** unknown option `x'\n");
  // With a range of 0 to 1 the whole link lies beyond the end of the fog and takes its colour,
  // which is that of the background, so no pixel counts as drawn.
  screen.type("open t; mode c; background = 0x664422; fog range 0 1; fog mode linear; fog on");
  EXPECT_EQ(screen.picture().drawn(), 0);  // far off all is background
  screen.type("fog range 7 10; anaglyph on");
  EXPECT_GT(screen.picture().drawn(), 1000);  // also for eyes that stand farther away
  screen.type("reset all; unknot 60; cradius = 0.2; mode c; rotate x 60");
  EXPECT_EQ(different_pixels(plain, screen.picture()), 0);
}

TEST(SpecialWindow, PicturesBehindTheLink) {
  Screen screen({"-nopanels"});
  const Picture empty = screen.picture();
  // Each file is one pixel wide and two high, which needs 6 bytes: the two letters of the name and
  // `z` make the upper pixel, `rgb` the lower. For ft the upper pixel is f, t, z.
  for (const char* name : {"up", "dn", "bk", "ft", "lf", "rt"})
    std::ofstream(screen.folder() + "/" + name + ".ppm") << "P6\n1 2\n255\n" << name << "zrgb";
  screen.type("special skybox");
  EXPECT_GT(different_pixels(empty, screen.picture()), empty.width * empty.height * 9 / 10);
  screen.type("ortho; rotate y 30");
  // The second letter of the name is the green value near the top of the window: t for ft, but f
  // for lf.
  EXPECT_EQ(screen.picture().at(5, 5)[1], 't');  // still of ft, not of lf, which is beside the eye
  screen.type("persp; rotate home");
  screen.type("special; 3dop bgimage up 100 background");
  const int drawn = screen.picture().drawn();
  EXPECT_GT(drawn, 1000);
  // Another picture of the same size takes over the place and scale of the first, so the count of
  // pixels stays the same.
  screen.type("3dop bgimage dn");
  EXPECT_EQ(screen.picture().drawn(), drawn);
  screen.type("3dop bgimage up.ppm 200; show bgimage; 3dop bgimage depth 0");
  EXPECT_GT(drawn, screen.picture().drawn());
  // The ending .ppm is added to a bare name. After the failure no picture is left, not even the
  // old one.
  EXPECT_EQ(screen.type("3dop bgimage none"), "\n*** can't open file `none.ppm'\n");
  EXPECT_EQ(screen.picture().drawn(), 0);
  screen.type("special");
  screen.type("showpnm ft.ppm");
  // The file holds one by two pixels and is shown unscaled, hence exactly 2.
  EXPECT_EQ(screen.picture().drawn(), 2);
}

TEST(SpecialWindow, LinksBlink) {
  Screen screen({"-nopanels"});
  // An interval of 1000 seconds keeps the timer from stepping in during the test, so the links
  // change just when `blink` is typed.
  screen.type("blink \"unknot 10\" \"unknot 20\" \"unknot 30\" '1000; blink updown");
  // Going up and down turns round at the ends without repeating them: 10, 20, 30, 20, 10, 20.
  for (const char* beads : {"10 beads", "20 beads", "30 beads", "20 beads", "10 beads", "20 beads"}) {
    const std::string info = screen.type("blink; info");
    EXPECT_NE(info.find(beads), std::string::npos) << beads << "\n" << info;
  }
  EXPECT_EQ(screen.type("blink ?"), "blinking: `unknot 10' `unknot 20' `unknot 30' at interval 1000.00 seconds\n");
  EXPECT_EQ(screen.type("blink a.k"), "*** improper usage of this command\n");
  // Once the blinking has run out, the list is empty and the interval is back at 0.50.
  screen.type("blink stop 2; blink up; blink; blink; blink");
  EXPECT_EQ(screen.type("blink ?"), "blinking: NOTHING at interval 0.50 seconds\n");
  // The first timer is due at 0.1 seconds, before the one that is waited for at 0.2. If `blink
  // init` had not cancelled it, its word would have come by then.
  const std::string said = screen.type_until("last", "tfunc .1 \"echo first\"; blink init; tfunc .2 \"echo last\"");
  EXPECT_EQ(said.find("first\n"), said.npos) << "all timed commands are cancelled";
}

TEST(SpecialWindow, ComesBackAfterTheGlasses) {
  Screen screen;
  screen.type("show backdrop grid\ndrop ca red\n3dop colG blue\n3dop gravity 1 0 0");
  const Picture before = screen.picture();
  // Gravity is asked for in words, while the colours of backdrop, drop and grid are checked by the
  // picture that follows.
  EXPECT_TRUE(screen.type("anaglyph on\nanaglyph off\n3dop gravity").ends_with("(1.000000, 0.000000, 0.000000)\n"));
  EXPECT_EQ(different_pixels(before, screen.picture()), 0);
  screen.type("special; background = white; unknot 12; mode D; delaunay colour yellow d; anaglyph on");
  EXPECT_GT(screen.picture().drawn(), 1000) << "bright lines can be seen on white";
}

}  // namespace
}  // namespace vortikal
