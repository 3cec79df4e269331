/*
 * Works the Celtic page through its windows, with clicks, drags and keys, and judges it by the
 * program's answers, its parameters and the pixels drawn. Each test starts a `Screen` and runs as
 * one long session, in which every step builds on the design left by the steps before, so the
 * order of the lines matters. Crossing counts serve as evidence that a click has hit the intended
 * side or cell. The tests also follow the design between pages, files and undo.
 */
#include <algorithm>
#include <string>

#include <gtest/gtest.h>

#include "support/screen.h"

namespace vortikal {
namespace {

TEST(CelticWindow, KnotsAreDesignedWithTheMouse) {
  Screen screen;
  screen.type("vscale = .3\nnstring m0 m45 unseen 1 torus\npanel set CELTIC\ncelt grid 4 2");
  const char* const window = "Vortikal Celtic";
  const Picture before = screen.picture(window);
  EXPECT_GT(before.drawn(), 10000);
  // Turns grid units into pixels. The shorter side of the window spans 20 / 1.5, about 13.3 units;
  // if it has 400 pixels, one unit is 30 and x = 3 lies 90 to the right of the middle.
  const auto grid_x = [&](double x) {
    return int(before.width / 2 + x * 1.5 * std::min(before.width, before.height) / 20);
  };
  // Pixels count downwards and the grid upwards, hence the minus.
  const auto grid_y = [&](double y) {
    return int(before.height / 2 - y * 1.5 * std::min(before.width, before.height) / 20);
  };

  // A wall in the upper and the lower half cuts the plait in two.
  screen.click(window, grid_x(0), grid_y(1));
  // The 4 x 2 grid starts with 10 crossings, and each wall removes one.
  EXPECT_NE(screen.answer().find("9 crossings"), std::string::npos) << screen.answer();
  screen.click(window, grid_x(0), grid_y(-1));
  // What remains are two 2 x 2 grids with 4 crossings and 2 components each.
  EXPECT_NE(screen.answer().find("4 components, 8 crossings"), std::string::npos) << screen.answer();
  EXPECT_GT(different_pixels(before, screen.picture(window)), 500);

  // While a key is held, cells are taken out of use.
  screen.move(window, grid_x(3), grid_y(1));
  screen.hold_key("a", true);
  screen.click(window, grid_x(3), grid_y(1));
  // The corner cell shares two sides with its neighbours, so two crossings go with it.
  EXPECT_NE(screen.answer().find("6 crossings"), std::string::npos) << screen.answer();
  screen.hold_key("a", false);

  // The grid follows the middle button.
  screen.drag(window, grid_x(0), grid_y(0), grid_x(2), grid_y(1), 2);
  // The drag moved the grid by (2, 1), so this click hits the first wall, once at (0, 1), and
  // removes it: 6 + 1 = 7.
  screen.click(window, grid_x(2), grid_y(2));
  EXPECT_NE(screen.answer().find("7 crossings"), std::string::npos) << screen.answer();

  // Strands can be watched as they grow.
  screen.press(window, {"d", "n", "k"});
  EXPECT_NE(screen.answer().find("New path started at"), std::string::npos) << screen.answer();
  EXPECT_NE(screen.answer().find("possible moves: "), std::string::npos) << screen.answer();
  screen.press(window, {"t"});
  bool grown = false;  // by one point whenever the program has nothing else to do
  // Growth depends on idle time, so the list of points is asked for repeatedly, up to 100 times,
  // instead of once after a fixed wait.
  for (int tries = 0; tries < 100 && !grown; ++tries) {
    screen.press(window, {"p"});
    grown = screen.answer().find("7: (") != std::string::npos;
  }
  EXPECT_TRUE(grown) << screen.answer();

  EXPECT_EQ(screen.type("psout k"), "*** this page doesn't show the link, so nothing is written\n");
  screen.write("Vortikal Commands", "nap 1000");
  screen.press("Vortikal Commands", {"Return", "mousemove", "200", "200", "key", "Escape"});  // only ends the command
  EXPECT_EQ(screen.answer().find("leave"), std::string::npos) << screen.answer();
  screen.press(window, {"Escape"});
  // Nothing is running now, so the same key asks about leaving the program.
  EXPECT_TRUE(screen.answer().ends_with("press Escape again to leave the program\n")) << screen.answer();
  screen.press(window, {"K"});
  EXPECT_NE(screen.answer().find("copied to Vortikal arena"), std::string::npos) << screen.answer();
  screen.type("panel set MAIN");
  EXPECT_TRUE(screen.window_open("Vortikal Arena"));
  EXPECT_EQ(screen.parameter("vscale"), 0.3) << "the view keeps its own zoom";
  screen.type("panel set CELTIC\ncelt grid 16 2\ncelt copy\npanel set MAIN");
  // The old zoom would give 0.3 * 31 = 9.3, so it has to fall below about 0.16.
  EXPECT_LT(screen.parameter("vscale") * 31, 5) << "until a knot is too large for it";
  screen.type("panel set CELTIC\nsave a.k\nload 3.1\npanel set MAIN");
  EXPECT_EQ(screen.parameter("vscale"), 0.3);
  screen.type("panel set CELTIC\nload a.k\npanel set MAIN");
  EXPECT_LT(screen.parameter("vscale") * 31, 5) << "loaded with its design";
  screen.type("panel set CELTIC\ntrx = 30\ncelt grid 2");
  EXPECT_EQ(screen.parameter("trx"), 0) << "a new grid is in sight";
}

// Merely opening the page must not create a design that counts as something to save, while one
// click on the board does.
TEST(CelticWindow, ALookAtItsPageMakesNoDesign) {
  Screen screen;
  screen.type("torus 2 3 30\npanel set CELTIC\npanel set MAIN\nsave a.k\ndelete all");
  EXPECT_EQ(screen.type("save a.k"), "*** nothing to save\n");
  screen.type("load a.k");
  EXPECT_EQ(screen.parameter("nbeads"), 30);
  EXPECT_NE(screen.type("delete all\ncelt click 0 1\nsave b.k").find("saved to `b.k'"), std::string::npos);
  // One that was loaded is shown with its knot.
  screen.type("celt grid 2");
  // The untouched board has 10 crossings and the click cut one, so 9 shows that the design came
  // from the file. A file without a design leaves the 12 of the 3 x 3 grid alone.
  EXPECT_NE(screen.type("load b.k\npanel set CELTIC").find("9 crossings"), std::string::npos);
  EXPECT_NE(screen.type("celt grid 2\nload b.k").find("9 crossings"), std::string::npos);
  EXPECT_NE(screen.type("celt grid 3\nload a.k\ncelt diagram").find("12 crossings"), std::string::npos) << "as it was";
  // So does a wheel that is touched but still shows the same number.
  const Picture panel = screen.picture("Control Panel");
  // The panel is laid out 160 units wide, with heights measured from its bottom edge.
  const double unit = panel.width / 160.0;
  const int x = int(20 * unit), y = int(panel.height - 203 * unit);
  // Two pixels are too few to change the number, so the grid must not be built anew.
  screen.drag("Control Panel", x, y, x + 2, y);
  EXPECT_NE(screen.type("celt diagram").find("12 crossings"), std::string::npos);
  screen.drag("Control Panel", x, y, x + int(8 * unit), y);
  EXPECT_EQ(screen.type("celt diagram").find("12 crossings"), std::string::npos) << "another number of columns";

  Screen fresh;
  fresh.type("torus 2 3 30\nload " + screen.folder() + "/b.k\npanel set CELTIC");
  // No design was there before the file, so undo falls back on the board with its 10 crossings.
  EXPECT_NE(fresh.type("undo").find("10 crossings"), std::string::npos) << "the board is never empty";
}

TEST(CelticWindow, TheBoardShowsTheKnotThatIsCopied) {
  Screen screen;
  screen.type("panel set CELTIC\ncelt show k\ncelt grid 3 2\ncelt copy");
  const char* const window = "Vortikal Celtic";
  const std::string knot = screen.type("id");
  const Picture before = screen.picture(window);
  screen.press(window, {"x"});  // the same grid, seen from behind
  screen.type("celt copy");
  // Turning the grid round has to change the picture and the copied knot together. If only one of
  // them followed, either the `id` or the pixels would differ.
  EXPECT_EQ(screen.type("id"), knot);
  EXPECT_LT(different_pixels(before, screen.picture(window)), 100);
  screen.type("disp");
  screen.press("Vortikal Commands", {"Escape"});  // which ends a run, not the page
  EXPECT_LT(different_pixels(before, screen.picture(window)), 100);

  screen.type("celt colour kp blue");
  const Picture blue = screen.picture(window);
  EXPECT_GT(std::count(blue.pixels.begin(), blue.pixels.end(), std::array<std::uint8_t, 3>{0, 0, 255}), 1000);

  // The near side of a box stays in view.
  screen.type("celt show s\ncelt box 3 2 2\ncelt click 0 .5\ncelt show b");
  // Few pixels are asked for, as it only matters that the box hasn't vanished, from the front and
  // then from behind.
  EXPECT_GT(screen.picture(window).drawn(), 100);
  screen.press(window, {"x"});
  EXPECT_GT(screen.picture(window).drawn(), 100);

  // A design that fits a wide window stays whole in a narrow one.
  screen.type("celt grid 16 9\nresize 300 700");
  // Sixteen columns of two units are 32 units wide, and at the current zoom they have to stay
  // below 20.
  EXPECT_LT(screen.parameter("vscale") * 32, 20) << "what the window shows of a grid";
}

}  // namespace
}  // namespace vortikal
