/*
 * Drives the control panel of a running program with clicks, drags and typed commands, and reads
 * the effect back from the text answers. Places go through pixel(), which measures the panel's
 * present picture, so they hold at whatever size the panel has. GoogleTest builds a new Screen for
 * each test, while the steps inside one test build on each other.
 */
#include <cmath>

#include <gtest/gtest.h>

#include "support/screen.h"

namespace vortikal {
namespace {

/// The control panel as a user has it: places are panel units, as `panel info` gives them.
class PanelWindow : public ::testing::Test {
 protected:
  static constexpr const char* kPanel = "Control Panel";

  std::pair<int, int> pixel(double x, double y) {
    const Picture panel = screen.picture(kPanel);
    const double unit = panel.width / 160.0;
    return {int(x * unit), int(panel.height - y * unit)};
  }
  void click(double x, double y, int times = 1) {
    const auto [px, py] = pixel(x, y);
    for (int i = 0; i < times; ++i) screen.click(kPanel, px, py);
  }
  // Reads the number after the `=` of the answer; std::stod skips a blank before it and throws if
  // no number follows.
  double parameter(const std::string& name) {
    const std::string answer = screen.type("param " + name);
    return std::stod(answer.substr(answer.find('=') + 1));
  }

  Screen screen;
};

TEST_F(PanelWindow, TabsButtonsAndBoxesAnswer) {
  screen.type("torus 2 3\nmode s");
  click(50, 158);  // "beads & cyls"
  EXPECT_NE(screen.type("param dirty"), "");
  click(5, 193);  // the box "smooth"
  const std::string info = screen.type("panel info");
  EXPECT_NE(info.find("Current control panel is 1, subpanel 1"), info.npos);
  // The middle of the last of seven tabs that share the 160 units, at about 148.6.
  click(6.5 * 160 / 7, 295);  // the tab "DemoA"
  EXPECT_NE(screen.type("panel info").find("BUTTON trefoil/trefoil"), std::string::npos);
  EXPECT_NE(screen.type("panel set nowhere").find("Unknown control panel"), std::string::npos);
}

TEST_F(PanelWindow, SlidersAreDraggedAndTyped) {
  const double before = parameter("vscale");
  const auto [x0, y0] = pixel(10, 128);
  const auto [x1, y1] = pixel(25, 128);
  screen.drag(kPanel, x0, y0, x1, y1);
  EXPECT_GT(parameter("vscale"), before * 1.2);
}

TEST_F(PanelWindow, ScriptsAddButtons) {
  screen.type("button MAIN two_words \"hooke = 7\" 4 40 40 10\npanel click \"two words\"");
  EXPECT_EQ(parameter("hooke"), 7);
  click(24, 45);
  // The closing 8 gives a button that works once: hooke goes from 7 to 8, and the second click
  // changes nothing.
  EXPECT_EQ(screen.type("button MAIN once \"hooke += 1\" 50 40 40 10 8"), "");
  click(70, 45);
  click(70, 45);
  EXPECT_EQ(parameter("hooke"), 8);
}

}  // namespace
}  // namespace vortikal
