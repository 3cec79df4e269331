/*
 * Works the control panel through its windows and compares pictures, parameters, files and command
 * answers. Panel units are turned into pixels from the panel's current picture, and a click or
 * drag is followed by a question to the same program, so the order of steps matters within a test.
 * The last two tests start their own Screen because they need other options or another screen
 * size; with `-subpanel` the panel lies inside the view and is reached through the title of the
 * view's window.
 */
#include <fstream>
#include <iterator>
#include <string>

#include <gtest/gtest.h>

#include "support/screen.h"

namespace vortikal {
namespace {

/// The control panel as a user has it: places are panel units, as `panel info` gives them.
class PanelWindow : public ::testing::Test {
 protected:
  static constexpr const char* kPanel = "Control Panel";

  // The panel is 160 units wide and heights count upwards from its lower edge, while pixels count
  // downwards. At a width of 320 a unit is 2 pixels, so a height of 158 lies 316 pixels above the
  // bottom.
  std::pair<int, int> pixel(double x, double y) {
    const Picture panel = screen.picture(kPanel);
    const double unit = panel.width / 160.0;
    return {int(x * unit), int(panel.height - y * unit)};
  }
  void click(double x, double y, int times = 1) {
    const auto [px, py] = pixel(x, y);
    for (int i = 0; i < times; ++i) screen.click(kPanel, px, py);
  }

  // Gives an empty string if the file cannot be opened, so a missing file shows up as text that is
  // not found.
  std::string read_file(const std::string& name) {
    std::ifstream file(screen.folder() + "/" + name);
    return {std::istreambuf_iterator<char>(file), {}};
  }

  Screen screen;
};

TEST_F(PanelWindow, TabsButtonsAndBoxesAnswer) {
  screen.type("torus 2 3\nmode s");
  const Picture tubes = screen.picture();
  click(50, 158);  // "beads & cyls"
  EXPECT_GT(different_pixels(tubes, screen.picture()), 500);
  // The two clicks undo the first one from opposite sides: smooth tubes replace the cylinders,
  // then the beads are switched off. The picture must match the first one pixel for pixel.
  click(5, 193);  // the box "smooth", which takes the cylinders away
  click(5, 169);  // "beads"
  EXPECT_EQ(different_pixels(tubes, screen.picture()), 0);
  click(6.5 * 160 / 7, 295);  // the tab "DemoA"
  EXPECT_NE(screen.type("panel info").find("BUTTON trefoil/trefoil"), std::string::npos);
  EXPECT_EQ(screen.type("panel set 0\npanel click Display"), "") << "a label is no button";
  // The name of a subpage is enough to select its page as well. `panel info` gives both as bits,
  // not as running numbers.
  EXPECT_NE(screen.type("panel set RAVELIX\npanel info").find("panel is 512, subpanel 8\n"), std::string::npos);
  EXPECT_NE(screen.type("panel set nowhere").find("Unknown control panel"), std::string::npos);
}

TEST_F(PanelWindow, SlidersAreDraggedAndTyped) {
  const double before = screen.parameter("vscale");
  const auto [x0, y0] = pixel(10, 128);
  const auto [x1, y1] = pixel(25, 128);
  screen.drag(kPanel, x0, y0, x1, y1);
  EXPECT_GT(screen.parameter("vscale"), before * 1.2);
  screen.type("torus 2 3 20000");  // its frames take longer than a double click
  const auto [x, y] = pixel(45, 128);
  // The bindings x and y are copied into captures of their own, as C++17 does not let a lambda
  // capture structured bindings. A double click opens the number for typing, seven BackSpaces
  // empty it, and no Return follows, so the next click has to store the digit.
  const auto type_over = [&, x = x, y = y](const char* digit) {
    screen.click(kPanel, x, y, 1, 2);
    screen.press(kPanel,
                 {"BackSpace", "BackSpace", "BackSpace", "BackSpace", "BackSpace", "BackSpace", "BackSpace", digit});
  };
  type_over("2");
  click(5, 193);  // in place of Return
  EXPECT_EQ(screen.parameter("vscale"), 2);
  type_over("1");
  // A click in the other window must end the typing just as one on the panel does.
  screen.click("Vortikal", 10, 10);
  EXPECT_EQ(screen.parameter("vscale"), 1);
}

TEST_F(PanelWindow, TorusKnotsGoOnWithEachFurtherClick) {
  // The order of the rows is the test: a second Torus goes on at 65, and the random selection in
  // between sets the count back to the first 64.
  const std::pair<const char*, const char*> clicks[] = {{"Torus", "First 64 torus knots"},
                                                        {"Torus", "Torus knots #65 to #128"},
                                                        {"RTor", "A random selection of torus knots"},
                                                        {"Torus", "First 64 torus knots"}};
  for (const auto& [button, answer] : clicks)
    EXPECT_NE(screen.type(std::string("panel click ") + button).find(answer), std::string::npos) << answer;
}

TEST_F(PanelWindow, ColoursAndThePageOutliveTheProgram) {
  // The last colour command writes mine.vxc into the program's folder, where a colour given by
  // name appears as a hexadecimal triplet.
  screen.type("panel colour h red\npanel colour -\npanel colour -\npanel colour mine\npanel set SURF 1");
  EXPECT_NE(read_file("mine.vxc").find("panel colour high #ff0000\npanel colour low #998877\n"), std::string::npos);
  for (int times = 0; times < 2; ++times) screen.close("Vortikal");
  // The memo is read after the program has ended, so it holds what was saved on leaving. The first
  // Screen stays alive meanwhile, because read_file() looks in its folder.
  EXPECT_EQ(screen.wait_for_end(), 0);
  Screen next;
  next.type(read_file(".Vortikal/cpanelMemo.vxc"));  // what the next start runs
  // Subpage 1 is reported as its bit, 1 << 1 = 2.
  EXPECT_NE(next.type("panel info").find("Current control panel is 8, subpanel 2\n"), std::string::npos);
}

TEST_F(PanelWindow, ScriptsAddButtons) {
  // The underscore of the name becomes a blank in the label, and `panel click` goes by the label.
  // The button covers 4 to 44 across and 40 to 50 up, so (24, 45) is its middle.
  screen.type("button MAIN two_words \"hooke = 7\" 4 40 40 10\npanel click \"two words\"");
  EXPECT_EQ(screen.parameter("hooke"), 7);
  click(24, 45);
  EXPECT_EQ(screen.type("button MAIN once \"hooke += 1\" 50 40 40 10 8"), "");
  click(70, 45);
  click(70, 45);
  EXPECT_EQ(screen.parameter("hooke"), 8);
  // Neither the first button nor the one whose file does not exist may be on the panel afterwards.
  screen.type("button MAIN \"BFACF x\" nop 5 20 30 10\nbutton panel MAIN\nbutton lost <nosuch.vxc");
  for (const char* label : {"BFACF x", "lost"}) EXPECT_EQ(screen.type("panel info").find(label), std::string::npos);
}

TEST_F(PanelWindow, ClosedItGivesTheViewBackAndOpensAgain) {
  screen.type("torus 2 3");
  const Picture knot = screen.picture();
  for (const char* line : {"panel on", "panel set main", "layout"}) {
    // This page takes over the view, so closing the panel has to bring back both the knot's
    // picture and the title of its window.
    screen.type("panel set tc");
    screen.close(kPanel);
    screen.type("");
    EXPECT_FALSE(screen.window_open(kPanel));
    EXPECT_EQ(different_pixels(knot, screen.picture("Vortikal Arena")), 0);
    screen.type(line);
    // A tab that answers shows that the reopened panel takes the mouse, and not merely that a
    // window is there.
    click(34, 293);  // the tab "Dyna"
    EXPECT_NE(screen.type("panel info").find("control panel is 4096"), std::string::npos) << line;
  }
}

TEST(PanelInTheView, FitsAndWorksOnEveryPage) {
  Screen screen({"-subpanel"}, 1280, 800);
  const int height = screen.picture().height;
  // The panel keeps a shape of 429 to 827, so 160 units of width make about 308.4 units of height,
  // and these fill the height of the view.
  const double unit = height / (160.0 * 827 / 429);
  const auto at = [&](double x, double y) { return std::pair{int(x * unit), int(height - y * unit)}; };
  const auto click = [&](const char* window, double x, double y) {
    screen.click(window, at(x, y).first, at(x, y).second);
  };
  // Its backdrop is blue, from top to bottom, whatever the view shows.
  const auto seen = [&](const char* window) {
    const Picture view = screen.picture(window);
    int blue = 0;
    // Looks down the column of pixels next to the left edge and counts rows where blue exceeds
    // green by more than 25; a tenth of the rows may fail, for edges and letters.
    for (int y = 0; y < height; ++y) blue += view.at(1, y)[2] > view.at(1, y)[1] + 25;
    return blue > 0.9 * height;
  };
  // The title of the window changes with the page, so the next click has to name the new title.
  click("Vortikal", 125, 293);  // the tab "TCalc"
  EXPECT_TRUE(seen("Tangle Calculator Stack"));
  click("Tangle Calculator Stack", 57, 303);
  EXPECT_TRUE(seen("Vortikal Celtic"));
  screen.type("panel set main\npanel click Rand");
  EXPECT_TRUE(seen("Vortikal Arena")) << "over a zoo";
}

TEST(PanelOnASmallScreen, FramesOfSlidersAreWhole) {
  Screen screen({}, 1280, 768);
  screen.type("panel set SKETCH");
  const Picture panel = screen.picture("Control Panel");
  int lines = 0;
  // Walks down one column of pixels that crosses the slider frames. Five frames with an upper and
  // a lower edge, one pixel thick, give 10 matches; a lost or doubled edge changes the sum.
  for (int y = 0; y < panel.height; ++y)
    lines += panel.at(panel.width * 102 / 160, y) == std::array<std::uint8_t, 3>{0xcc, 0x33, 0};
  EXPECT_EQ(lines, 2 * 5);
}

}  // namespace
}  // namespace vortikal
