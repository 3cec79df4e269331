/*
 * Compares pictures of the program's windows before and after commands, clicks and keys, to check
 * that they are redrawn when something changed and left alone otherwise. Each test drives a
 * Screen, takes a picture and counts the pixels that differ from another one.
 */
#include <fstream>
#include <sstream>

#include <gtest/gtest.h>

#include "support/screen.h"

namespace vortikal {
namespace {

constexpr char kView[] = "Vortikal", kPanel[] = "Control Panel";

/// Clicks the panel at a place in its own units.
void click_panel(Screen& screen, double x, double y) {
  const Picture panel = screen.picture(kPanel);
  // The panel counts as 160 units wide, with y upwards from its bottom edge. At 320 pixels a unit
  // is 2 pixels, so (70, 220) is 140 from the left and 440 above the bottom.
  const double unit = panel.width / 160.0;
  screen.click(kPanel, int(x * unit), int(panel.height - y * unit));
}

TEST(Changes, TheViewShowsWhatEveryLineDid) {
  const std::pair<const char*, const char*> cases[] = {
      {"", "trz = 3"},
      {"mode x", "ncurve = 1"},
      {"mode b 0", "bradius = .5"},
      {"show energy", "energy format \"%.7f\""},
      {"energy model symm; show +energy", "syfmag = 5"},
      {"txt on; txt 10 100 x; txt set dowker", "dowker -alpha 1"},
      {"mode F", "field type magnetic"},
      {"splane 3 77 180; spin", "spactivate 0 30 0"},
      {"suspend 60 20 10", "torus 3 4 200"},
  };
  Screen screen({"-nopanels"});
  screen.type("resize 200 200");
  for (const auto& [before, line] : cases) {
    screen.type(std::string("reset all; torus 2 3;") + before);
    const Picture old = screen.picture();
    screen.type(line);
    // Taken before disp forces a redraw; afterwards it would no longer tell whether the line had
    // updated the view by itself.
    const Picture shown = screen.picture();
    screen.type("disp");
    EXPECT_EQ(different_pixels(shown, screen.picture()), 0) << line;
    EXPECT_GT(different_pixels(shown, old), 0) << line;
  }
}

TEST(Changes, NothingIsDrawnWithoutAReason) {
  Screen screen({"-nopanels"});
  // The drawing hook prints a word, so a redraw shows up in the answer. The last command has to
  // bring that word, which proves that the hook was in place during the silent steps.
  screen.type("torus 2 3\nlua . function frame() print('frame') end\nlua draw frame");
  EXPECT_EQ(screen.type("echo still"), "still\n");
  screen.move(kView, 50, 50);
  EXPECT_EQ(screen.answer(), "");
  screen.write("Vortikal Commands", "abc");
  EXPECT_EQ(screen.answer(), "");
  EXPECT_NE(screen.type("trz = 1").find("frame"), std::string::npos);
}

TEST(Changes, APictureLiesOverTheSceneUntilThatChanges) {
  Screen screen({"-nopanels"});
  std::ofstream(screen.folder() + "/dots.ppm") << "P6\n2 2\n255\n" << std::string(12, 'z');
  screen.type("torus 2 5");
  const Picture scene = screen.picture();
  screen.type("rotate z 0; disp t; showpnm dots.ppm; imgout copy.ppm; angle");
  // The image has 2 by 2 pixels of three bytes each, so exactly 4 pixels of the scene may differ.
  EXPECT_EQ(different_pixels(scene, screen.picture()), 4);
  std::ostringstream copy;
  copy << std::ifstream(screen.folder() + "/copy.ppm").rdbuf();
  EXPECT_NE(copy.str().find("zzzzzz"), std::string::npos);
  screen.type("torus 2 5");
  EXPECT_EQ(different_pixels(scene, screen.picture()), 0);
  screen.write("Vortikal Commands", "showpnm dots.ppm");
  screen.press("Vortikal Commands", {"Return"});
  EXPECT_EQ(different_pixels(scene, screen.picture()), 4);
}

TEST(Changes, KnobsFollowButtons) {
  Screen screen;
  screen.type("torus 2 3; sradius = .2; button main thick \"sradius = .8\" 60 215 20 10");
  // The middle of the new button, which starts at 60, 215 and measures 20 by 10.
  click_panel(screen, 70, 220);
  const Picture clicked = screen.picture(kPanel);
  screen.type("sradius = .8");
  // Typing the value that the button has set must leave the panel as it is, since its knobs moved
  // with the click.
  EXPECT_EQ(different_pixels(clicked, screen.picture(kPanel)), 0);
}

TEST(Changes, EscapeEndsARunAndItsButtonShowsIt) {
  const struct {
    const char* page;
    double x, y;
  } cases[] = {{"torus 2 3", 15, 55}, {"panel set 4d; <tsinit.vxc", 20, 172}, {"panel set clk; clk load 3.1", 45, 118}};
  Screen screen;
  screen.type("resize 200 200");
  for (const auto& [page, x, y] : cases) {
    screen.type(page);
    const auto colour = [&, x = x, y = y] {
      // A new picture for each call, read 9.5 units left of the clicked place and 2.5 above it.
      const Picture panel = screen.picture(kPanel);
      const double unit = panel.width / 160.0;
      return panel.at(int((x - 9.5) * unit), int(panel.height - (y + 2.5) * unit));
    };
    const auto at_rest = colour();
    click_panel(screen, x, y);
    EXPECT_NE(colour(), at_rest) << page;
    // The screen is shared by the cases, so a run also has to end before the next page is loaded.
    screen.press(kView, {"Escape"});
    EXPECT_EQ(colour(), at_rest) << page;
  }
}

}  // namespace
}  // namespace vortikal
