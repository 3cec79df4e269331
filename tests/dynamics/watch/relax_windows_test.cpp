/*
 * Drives the program with its windows open, by typed lines, clicks and keys, and judges the result
 * by answers and by pictures of the windows. The first test follows a run that goes on in idle
 * time, the second the proximity map, its panel, the plot and the field lines.
 */
#include <gtest/gtest.h>

#include "support/screen.h"

namespace vortikal {

TEST(RelaxWindows, ARunGoesOnInIdleTimeAndShowsItself) {
  Screen screen;
  screen.type("torus 2 3 60\nittarget = 30");
  const Picture before = screen.picture("");
  // `go` returns at once, so the next line is answered before the 30 iterations are done.
  EXPECT_EQ(screen.type("go\nparam hooke"), "hooke = 1.000000\n");  // lines are answered meanwhile
  while (screen.type("if relaxing \"echo on\"") == "on\n") continue;
  EXPECT_EQ(screen.type("param iteration"), "iteration = 30\n");
  EXPECT_GT(different_pixels(before, screen.picture("")), 1000);

  screen.type("reset\ngo");
  // A short `ago` in between leaves the running `go` alive, while the commands in the list below
  // end it.
  EXPECT_EQ(screen.type("ago 2\nif relaxing \"echo on\""), "on\n");
  for (const std::string end : {"go 0", "reset", "clk load 3.1", "load 3.1; template auto", "ldna 20.0"})
    EXPECT_EQ(screen.type("go\n" + end + "\nif relaxing \"echo it goes on\"").find("it goes on"), std::string::npos)
        << end;
  // The second `go 10` adds no second warning.
  EXPECT_EQ(screen.type("torus 2 3 3001\ngo 10\ngo 10"),
            "Constructing torus knot (2, 3)\n"
            "\n *** Number of beads (3001) exceeds the limit allowed for relaxation (3000)\n"
            "     To increase the limit, enter the command `go beadlimit 3002'\n");
}

TEST(RelaxWindows, MapPlotAndFieldLinesAreDrawn) {
  Screen screen;
  screen.type("torus 2 3 40");
  const Picture unmarked = screen.picture();
  screen.type("map open 200\nmap heatmap 1");
  ASSERT_TRUE(screen.window_open("Proximity"));
  const Picture map = screen.picture("Proximity");
  EXPECT_EQ(map.width, 200);
  // With 40 edges on 200 pixels a cell is 5 wide, and row 0 is at the bottom, so this pixel lies
  // in cell (0, 0).
  EXPECT_GT(map.at(2, 197)[0], 250);  // the distance of a cylinder to itself, white
  EXPECT_LT(map.at(100, 2)[0], 250);
  screen.click("Proximity", 100, 20);
  EXPECT_GT(different_pixels(map, screen.picture("Proximity")), 5);  // the outline of the chosen cell
  // Modifier keys alone must not move the choice or print anything.
  screen.press("Proximity", {"Shift_L", "Control_L", "Alt_L"});
  EXPECT_EQ(screen.answer(), "");
  screen.press("Proximity", {"Right"});
  EXPECT_NE(screen.answer().find("distance between edges"), std::string::npos);
  EXPECT_EQ(screen.type("map scale 0"), "*** the scale of the map must be above 0\n");
  screen.type("map close");
  EXPECT_EQ(different_pixels(unmarked, screen.picture()), 0);  // the view marks the chosen pair no longer
  screen.type("map panel");
  const Picture panel = screen.picture("Control Panel");
  // The panel is laid out 160 units wide, and heights count from its lower edge, so clicks are
  // scaled from its real size.
  const double unit = panel.width / 160.0;
  screen.click("Control Panel", int(7 * unit), int(panel.height - 103 * unit));
  EXPECT_EQ(screen.answer(), "map mode is `beads'\n");
  // Changing the mode in the panel must not open the map again.
  EXPECT_FALSE(screen.window_open("Proximity"));

  for (const char* lines :
       {"mode sF\nfield type magnetic", "field start 8", "plot numvalues 100\nplot sine\nplot on"}) {
    const Picture before = screen.picture("");
    screen.type(lines);
    EXPECT_GT(different_pixels(before, screen.picture("")), 50) << lines;
  }
}

}  // namespace vortikal
