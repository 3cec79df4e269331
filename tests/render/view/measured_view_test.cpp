/*
 * Measures drawings instead of just comparing them: points of the scene are projected to pixels,
 * and colours are read there or counted over the whole view. The fixture opens a view of 800 by
 * 600 on black; a test types settings through `after`, gets the picture that results, and hands it
 * to the counting helpers. Settings pile up within a test, so later expectations depend on earlier
 * lines. Two derived fixtures change just the options of the window, one for the control panel and
 * one for split stereo.
 */
#include <algorithm>
#include <cmath>
#include <cstdio>
#include <functional>
#include <set>

#include <gtest/gtest.h>

#include "support/screen.h"

namespace vortikal {
namespace {

using Pixel = std::array<std::uint8_t, 3>;
constexpr Pixel kBlack{0, 0, 0}, kWhite{255, 255, 255}, kRed{255, 0, 0}, kBlue{0, 0, 255};

/// The view alone, with a black background, and where the points of the link lie in it.
class MeasuredView : public testing::Test {
 protected:
  // The size is fixed because some expectations depend on pixel counts, and the black background
  // makes a lit pixel easy to tell.
  explicit MeasuredView(const std::vector<std::string>& options = {"-nopanels"}) : screen(options, 800, 600) {
    screen.type("background = black");
  }
  Picture after(const std::string& lines) {
    screen.type(lines);
    return screen.picture();
  }
  /// Pixels from the lower left corner.
  std::array<double, 2> place(const std::string& point) {
    std::array<double, 2> at{};
    // A failed scan is reported but doesn't stop the test. Coordinates that were not read stay 0.
    EXPECT_EQ(std::sscanf(screen.type("vpproject " + point).c_str(), "%lf %lf", &at[0], &at[1]), 2);
    return at;
  }
  Pixel at(const Picture& picture, const std::string& point) {
    const auto [x, y] = place(point);
    // Projected heights count from the bottom, rows of a picture from the top: in a view 600 high,
    // height 0 is row 599.
    return picture.at(int(x), picture.height - 1 - int(y));
  }
  static int count(const Picture& picture, const Pixel& colour) {
    return int(std::ranges::count(picture.pixels, colour));
  }
  // Takes a condition where light or smoothing blurs the colours. The other overload counts exact
  // matches.
  static int count(const Picture& picture, const std::function<bool(const Pixel&)>& wanted) {
    return int(std::ranges::count_if(picture.pixels, wanted));
  }
  static int shades(const Picture& picture) {
    // The set keeps each colour once, so its size tells hard edges, with a few colours, from
    // smoothed ones with many.
    return int(std::set(picture.pixels.begin(), picture.pixels.end()).size());
  }
  /// How many pixels differ by more than rounding or a sample at an edge.
  static int unlike(const Picture& a, const Picture& b, bool mirrored = false) {
    // Only the red value is compared, and both pictures must have the same size. With `mirrored`,
    // column 0 of the first is held against column 799 of the second at a width of 800.
    int pixels = 0;
    for (int y = 0; y < a.height; ++y)
      for (int x = 0; x < a.width; ++x)
        pixels += std::abs(a.at(x, y)[0] - b.at(mirrored ? a.width - 1 - x : x, y)[0]) > 70;
    return pixels;
  }

  Screen screen;
};

TEST_F(MeasuredView, TheGridHasItsHeightAndItsColours) {
  const Picture grid = after("show grid; grlwidth = 12; 3dop colg blue; 3dop colG red; grid -5");
  // The line at x = 10 has the colour of colG, that at 9 the colour of colg. A y of 0.5 keeps the
  // sample between the cross lines.
  EXPECT_EQ(at(grid, "10 0.5 -5"), kRed);
  EXPECT_EQ(at(grid, "9 0.5 -5"), kBlue);
  // Projected from height 0, the same x and y must miss the line, which proves that the grid was
  // really lowered to -5.
  EXPECT_EQ(at(grid, "10 0.5 0"), kBlack);
  // 1.2426 / 3 is the tangent of 22.5 degrees, a quarter of a right angle. Seen straight on, a
  // spoke stays on the same ray whatever its height, so the point may lie at 0.
  EXPECT_EQ(at(after("grmode = 2"), "3 1.2426 0"), kBlue);  // a fine spoke
  // In front of the view the height means nothing.
  const Picture flat = after("special; vpshow grid; grid 0");
  EXPECT_EQ(different_pixels(flat, after("grid 20")), 0);
}

TEST_F(MeasuredView, LinesAndPointsHaveTheWidthAndTheEdgesThatAreSet) {
  screen.type("torus 2 3 12; 3dop colx red");
  const int thin = count(after("mode 0; show axes"), kRed);
  // Lines eight times as wide should cover about eight times the pixels. Crossings and ends may
  // cost or add as much as one thin drawing.
  EXPECT_NEAR(count(after("3dop line width 8"), kRed), 8 * thin, thin);
  for (const char* lines : {"show sphere", "show grid; rotate z 20", "special; mode l"}) {
    EXPECT_LE(shades(after(lines)), 3) << lines;
    EXPECT_GT(shades(after("3dop line smooth t")), 20) << lines;
    // Smoothing has to go off again, or the next round would not begin with hard edges.
    screen.type("3dop line smooth f");
  }
  // Twelve beads give twelve squares of 20 by 20 pixels, 4800 in all, and no two may overlap.
  EXPECT_EQ(count(after("mode p; 3dop point size 20"), kWhite), 12 * 20 * 20);
  // Round points of diameter 20 cover pi * 10 * 10, about 314 pixels each. Edge pixels count when
  // they are more than half bright.
  EXPECT_NEAR(count(after("3dop point smooth t"), [](const Pixel& p) { return p[0] > 127; }), 12 * 314, 12 * 30);
}

TEST_F(MeasuredView, ARollKeepsDistancesAndAMirrorKeepsTheLook) {
  // With unequal sides a roll that stretched the picture would show: 5 units to the right must
  // become just as many pixels upwards.
  screen.type("resize 500 300");
  const auto [x, y] = place("0 0 0");
  const double distance = place("5 0 0")[0] - x;
  screen.type("persp rotate 90; persp");
  EXPECT_NEAR(place("5 0 0")[0], x, 0.01);
  EXPECT_NEAR(place("5 0 0")[1], y + distance, 0.01);

  // The link is made small and moved off the middle, so that its mirror image falls on another
  // part of the view and a missing mirror can't pass.
  screen.type("persp rotate 0; persp; torus 2 3 40; scale 0.4; translate 5 3 0");
  // Mirroring reverses the order in which the corners of a face run, and with it what counts as
  // front. These looks depend on that side or on the light, and each first switches off the one
  // before.
  for (const char* look : {"glop silhouette 1", "glop silhouette 0; backface 1", "backface 0; light model twosided",
                           "alpha s 0.7", "alpha s 1; dfunc glowing"}) {
    const Picture plain = after(look);
    // Up to a twentieth of the drawn pixels may differ, which leaves room for edges.
    EXPECT_LT(unlike(plain, after("nonprop -1 1 1"), true), plain.drawn() / 20) << look;
    screen.type("nonprop 1 1 1");
  }
  // The symmetric copies together must look like their own mirror image, so one picture is
  // compared with itself.
  const Picture copies = after("dfunc symmetry 2 1; glop silhouette 1");
  EXPECT_LT(unlike(copies, copies, true), copies.drawn() / 20);
}

TEST_F(MeasuredView, OutlinesStayAtTheRimAndFacesAreWhole) {
  // Straight ahead lies the pole of a bead, which fills the square about it.
  const Picture bead = after("unknot 4 8; translate -8 0 0; mode b; bradius = 3; glop silhouette t");
  int dark = 0;
  // Looks at a square of 51 by 51 pixels round the middle, where outlines drawn between the faces
  // near the pole would show as dark pixels.
  for (int y = -25; y <= 25; ++y)
    for (int x = -25; x <= 25; ++x) dark += bead.at(bead.width / 2 + x, bead.height / 2 + y)[0] < 100;
  EXPECT_EQ(dark, 0);

  // Along a straight cylinder nothing changes: no slanted edge crosses its sides.
  screen.type("glop silhouette f; ortho");
  // Two points joined as an open component give one straight rod along x, from -9 to 9.
  screen.type("delete all\nlua . addComponentVX({{x=-9,y=0,z=0},{x=9,y=0,z=0}},false)\nmode c; cradius = 3");
  for (const char* look : {"glop shademodel flat", "glop polygonmode line"}) {
    const Picture rod = after(look);
    int lit = 0, changing = 0;
    for (int y = 0; y < rod.height; ++y) {
      lit += rod.at(rod.width / 2, y) != kBlack;
      // Columns 60 pixels left and right of the middle must agree row by row. A diagonal across a
      // side would meet them at different heights.
      changing += rod.at(rod.width / 2 - 60, y) != rod.at(rod.width / 2 + 60, y);
    }
    // An empty picture would also have equal columns, so some rows have to be lit.
    EXPECT_GT(lit, 4) << look;
    EXPECT_EQ(changing, 0) << look;
  }
}

TEST_F(MeasuredView, TheCapOfAnArrowIsItsBase) {
  // The arrow points straight away from the viewer, who looks at its base. Capped or not, it must
  // leave the same blue background free.
  screen.type(
      "background = blue\nlua . addComponentVX({{x=0,y=0,z=0},{x=0,y=0,z=-1}},false)\northo; mode sA; sradius = 0.1; "
      "arrow base 3 0");
  for (const char* slices : {"3", "4", "5"}) {
    const Picture open = after(std::string("arrow cap 0; arrow slices ") + slices), closed = after("arrow cap 1");
    EXPECT_EQ(count(open, kBlue), count(closed, kBlue)) << slices;
    // Without the cap the view goes into the dark inside of the cone, with it onto a lit disc. Few
    // slices show best whether the corners of cap and cone agree.
    EXPECT_LT(at(open, "0.8 0 0")[0], 100) << slices;
    EXPECT_GT(at(closed, "0.8 0 0")[0], 200) << slices;
  }
}

TEST_F(MeasuredView, TranslucentTubesAreSeenInsideOtherGlass) {
  screen.type("scmode = 1; ccmode = 1; unknot 12 5; sradius = 0.4; matrgb s 1 0 0; alpha s 0.8");
  const auto red = [](const Pixel& p) { return p[0] > 70 && p[0] > p[1] + 40; };
  const int alone = count(screen.picture(), red);
  // Stops here if the tube is hardly visible, since the shares of it asked for below would then
  // mean nothing.
  ASSERT_GT(alone, 1000);
  for (const std::string glass : {"S", "b", "c"})
    screen.type("matrgb " + glass + " 0 0 1; matrgb " + glass + " 0 0 0 e; alpha " + glass + " 0.2");
  // The tube is wrapped in turn by a sphere, by beads and by cylinders. Four fifths of its red
  // must still show through the faint blue, whichever is drawn first.
  for (const char* around :
       {"sphere luxo 3; sphere 8; sphere on", "sphere off; mode sb; bradius = 1.2", "mode sc; cradius = 1.2"})
    EXPECT_GT(count(after(around), red), alone * 8 / 10) << around;
}

TEST_F(MeasuredView, AllTubesAreLitAndTextured) {
  const auto bright = [](const Pixel& p) { return p[0] > 150; };
  const int lit = count(after("torus 2 3 40; mode x"), bright);
  // A negative radius must give a tube as bright as a positive one; normals that pointed inwards
  // would darken it.
  EXPECT_NEAR(count(after("sradius = -0.9"), bright), lit, lit / 50);
  const Picture textured = after("sradius = 0.9; mode s; texture checker 16; texture mode normal; texture on");
  // The checker pattern darkens about half of the bright pixels, with an eighth of them as leeway.
  EXPECT_NEAR(count(textured, bright), lit / 2, lit / 8);
  EXPECT_EQ(different_pixels(textured, after("mode s 0")), 0);
}

TEST_F(MeasuredView, EachBeadColoursItsPartOfTheTube) {
  const Picture ring = after("unknot 8; sradius = 0.5; surface radf cyl; surface colour 0 red 1 blue");
  const int red = count(ring, [](const Pixel& p) { return p[0] > p[2] + 40; });
  const int blue = count(ring, [](const Pixel& p) { return p[2] > p[0] + 40; });
  // Bead 0 is red and the colour given at bead 1 holds to the end, so of eight parts one is red
  // and seven are blue.
  EXPECT_NEAR(7 * red, blue, blue / 5);
  EXPECT_GT(blue, 1000);
}

TEST_F(MeasuredView, EveryBeadHasItsLabel) {
  // The lines to the labels stand upright on a level strand, five pixels or so apart.
  const Picture labels = after(
      "lua . p={} for i=0,59 do p[i+1]={x=i/4-7,y=1,z=0} end addComponentVX(p,false)\n"
      "mode 0; 3dop colb red; 3dop cold black; cyl-rad = 0.1; show labels");
  // The row lies 0.7 above the strand, where it crosses the upright lines but not the strand
  // itself.
  const int y = labels.height - 1 - int(place("0 1.7 0")[1]);
  int lines = 0;
  for (int x = 0; x < labels.width; ++x) lines += labels.at(x, y) == kRed;
  // One pixel wide lines cross the row once each, so 60 beads give 60 red pixels, with one to
  // spare for rounding.
  EXPECT_NEAR(lines, 60, 1);
}

TEST_F(MeasuredView, PicturesOfTheViewHoldWhatItShows) {
  screen.type("background = red; 3dop bgimage * 128; background = black");
  const Picture card = after("show bgimage");  // ten units wide, six behind the middle
  // The edge of the card is at x = 5, so 4.8 lies on it and 5.2 beside it.
  EXPECT_EQ(at(card, "4.8 0 -6"), kRed);
  EXPECT_EQ(at(card, "5.2 0 -6"), kBlack);

  // A still scene under a fading trail comes to its own picture; a new size starts the sums anew.
  const Picture plain = after("special; resize 400 300; torus 2 3 40");
  // Each frame halves the old sum and adds half of the new picture. After 12 frames a still scene
  // has reached 1 - 1/4096 of its brightness, less than one step of 255 away.
  screen.type("accbuffer decay 0.5; accbuffer accum 0.5; accbuffer on\n#12 disp t\nimgout q.ppm; accbuffer off");
  screen.type("delete all; ortho; vscale = 1; 3dop bgimage q.ppm 120; show bgimage");
  EXPECT_LT(unlike(plain, screen.picture()), plain.drawn() / 20);
  // With a decay of 1 the sums never fade, so anything still seen after the change of size would
  // be left over from the old one.
  screen.type("accbuffer decay 1; accbuffer on; disp t; special");
  EXPECT_EQ(after("resize 300 400; disp t").drawn(), 0);
}

TEST_F(MeasuredView, EachEyeHasItsMaterial) {
  screen.type("unknot 40; anaglyph on 0.5 0.8");
  // The two numbers after `anaglyph on` become the grey of the left and the right eye. The
  // material c takes the value of the right one.
  for (const auto& [material, grey] : {std::pair{"L", "0.50"}, {"R", "0.80"}, {"c", "0.80"}})
    EXPECT_NE(screen.type(std::string("smat ") + material).find(std::string("DIFFUSE   ") + grey), std::string::npos)
        << material;
  // The left eye is drawn in red and the right in blue, so one channel is enough to count what
  // each eye sees.
  const auto left = [](const Pixel& p) { return p[0] > 80; };
  const auto right = [](const Pixel& p) { return p[2] > 80; };
  const Picture both = after("matrgb L 0 0 0 s; matrgb R 0 0 0 s"), one = after("material R black");
  EXPECT_GT(count(both, right), 1000);
  EXPECT_EQ(count(one, right), 0);
  EXPECT_EQ(count(one, left), count(both, left));
  // Going off and on again brings back the right eye's material, which was made black just before.
  const Picture glass = after("anaglyph off; anaglyph on; alpha s 0.4");
  EXPECT_EQ(count(glass, [](const Pixel& p) { return p[2] > 200; }), 0);
  EXPECT_EQ(screen.type("colour 0 hsv:0/1/1; colour"), "colour 0 rgb:1.000000/0.000000/0.000000\n");
  // If the red of the knot were used for the right eye, no blue would be left for it to see.
  const Picture loaded = after("save red.k; load red.k");
  EXPECT_GT(count(loaded, right), 1000) << "a red knot that is loaded";
}

TEST_F(MeasuredView, AFlightIsSeenByBothEyesAndEnds) {
  const Picture before = after("torus 2 3 40; anaglyph on");
  screen.type("fly follow 0");
  EXPECT_GT(after("ago 1; ortho; anaglyph new").drawn(), 10000);
  // Undoing the typed changes and ending the flight must lead back to the first picture exactly.
  EXPECT_EQ(different_pixels(before, after("undo; fly follow -1")), 0);
  EXPECT_EQ(different_pixels(before, after("fov = 30")), 0);  // both see from their own places
}

class ViewWithPanel : public MeasuredView {
 protected:
  // The empty list is passed on purpose: the default of the base holds -nopanels, and there would
  // be no slider to drag.
  ViewWithPanel() : MeasuredView(std::vector<std::string>{}) {}
};

TEST_F(ViewWithPanel, ASliderZoomsTheBackgroundPicture) {
  const int before =
      count(after("background = red; 3dop bgimage * 256; background = black; show bgimage; panel set DEMOB 1"), kRed);
  const Picture panel = screen.picture("Control Panel");
  // The height of the slider is given in widths of the panel, up from its lower edge: for a panel
  // 320 wide that is 214 pixels.
  const int y = panel.height - panel.width * 107 / 160;
  screen.drag("Control Panel", panel.width / 2, y, panel.width * 3 / 4, y);
  // Pulling the slider from the middle to three quarters must enlarge the red card by more than
  // half.
  EXPECT_GT(count(screen.picture(), kRed), before * 3 / 2);
}

class SplitView : public MeasuredView {
 protected:
  SplitView() : MeasuredView({"-nopanels", "-sstereo"}) {}
};

TEST_F(SplitView, LeavesATrailWhenColoursAreNotCleared) {
  const int once = after("unknot 20 2; scale 0.3; sradius = 0.3").drawn();
  // The first drawing stays when the link moves up and is drawn again, so two links are seen. The
  // move is large enough to keep them from overlapping much.
  EXPECT_NEAR(after("clrfun d; disp; translate 0 2 0; disp").drawn(), 2 * once, once / 5);
}

TEST_F(MeasuredView, CommandsAnswerAtOnce) {
  screen.type("torus 2 4 20; resize 400 300");
  // The entries share one screen and run in order, so the function f made by one is drawn by the
  // next. For the sphere, 8 meridians are 360 / 8 = 45 degrees apart, and 5 circles from 30 to 150
  // are 120 / 4 = 30 apart. Its lines come once for two drawings.
  const std::pair<const char*, const char*> cases[] = {
      {"background = white; fog colour; fog",
       "density = 0.200000, start = 7.000000, end = 10.000000\n"
       "colour = (1.000000, 1.000000, 1.000000, 1.000000), mode = linear\nfog is currently disabled\n"},
      {"fly lmethod 2", ""},
      {"fly lmethod 3; fly follow 0; fly follow -1", "Flying following component #0\nunknown flying method `3'\n"},
      {"portal add p; portal set 1", "set 1 400x300\n"},
      {"vpshow draw; vpshow width 2; vpshow debug; disp t; vpshow debug", "draw_viewport_objects\nsize of com is 1\n"},
      {"glsl shader Brick; glsl colour red; disp t; glsl brcl 0 0 1; disp t", "red: 1.000000 0.000000 0.000000\n"},
      {"glsl shader Toon; glsl brcl 0 0 1; echo then; disp t; glsl off", "no such uniform named `BrickColor'\nthen\n"},
      {"verbose = 2; sphere cheapo 5 8 30; show sphere; disp t; disp t; verbose = 1",
       "Utility sphere of radius 6.00 at (0.00, 0.00, 0.00) off\n"
       "colatitude / longitude increment = 30.000000 / 45.000000, colatitude start = 30.000000\n"},
      {"lua . function f(a,b) print(a..':'..b) end", ""},
      {"lua draw f; show orientation; disp t; Drawing = 0", "0:-1\n0:0\n0:1\n1:0\n1:1\n"}};
  for (const auto& [lines, answer] : cases) EXPECT_EQ(screen.type(lines), answer) << lines;
}

}  // namespace
}  // namespace vortikal
