// The lattice page, as a user finds it.

#include <algorithm>
#include <string>

#include <gtest/gtest.h>

#include "support/screen.h"

namespace vortikal {
namespace {

TEST(LatticeWindow, PageRunsTheMovesAndSitesAreShown) {
  Screen screen;
  // The answer is read from behind the equals sign, so the name of the parameter doesn't matter.
  const auto beads = [&] {
    const std::string answer = screen.type("param nbeads");
    return std::stoi(answer.substr(answer.find('=') + 1));
  };
  // Places are given in units of which the panel is 160 wide, with y counted from the bottom,
  // while a click counts from the top. On a panel 320 pixels wide (45, 118) becomes x = 90 and y =
  // height - 236.
  const auto click_at = [&](double x, double y) {
    const Picture panel = screen.picture("Control Panel");
    const double unit = panel.width / 160.0;
    screen.click("Control Panel", int(x * unit), int(panel.height - y * unit));
  };
  const auto click_run_button = [&] { click_at(45, 118); };  // "run", or "stop" while it runs
  screen.type("panel set CLK");
  click_run_button();
  EXPECT_NE(screen.answer().find("nuthin' loaded"), std::string::npos) << screen.answer();
  screen.type("clk news NESW\nclk nedges 0 100\nclk z .25\nspecial");
  click_run_button();  // it says "run" again
  // Each empty line gives the running simulation another turn. The limit of 1000 keeps a run that
  // never grows from hanging the test.
  for (int i = 0; i < 1000 && beads() < 40; ++i) screen.type("");
  click_run_button();
  const int stopped = beads();
  EXPECT_GE(stopped, 40);
  // Two more turns would change the length if the run were still going.
  screen.type("\n\n");
  EXPECT_EQ(beads(), stopped);

  // Move 0 keeps the length, so the number of beads must stay.
  screen.type("panel click \"0 only\"\npanel click step");
  EXPECT_EQ(beads(), stopped);
  EXPECT_NE(screen.type("panel click \"from z\"\nclk z .2\nclk z").find("z = 0.2000"), std::string::npos);

  const Picture knot = screen.picture();
  screen.type("clk fill 5");
  click_at(7, 158);  // the box "occupied"
  EXPECT_GT(different_pixels(knot, screen.picture()), 10);

  // What a box doesn't name stays as it is.
  screen.type("show energy rog");
  // The click changes a single bit: 16777792 - 576 = 16777216, which is 2 to the 24th. The second
  // click takes it away again and leaves the 576 that was there before.
  click_at(7, 144);  // "length"
  EXPECT_EQ(screen.type("special ."), "16777792\n");
  click_at(7, 144);
  EXPECT_EQ(screen.type("special ."), "576\n");

  screen.type("special\nclk news NNNESSSW\ntxt off");
  EXPECT_EQ(screen.type("clk recombo showsites"), "kount is 1\n");
  const Picture marked = screen.picture();
  // A pixel counts as green when it has more than twice as much green as red and as blue.
  EXPECT_GT(std::ranges::count_if(marked.pixels, [](auto& p) { return p[1] > 2 * p[0] && p[1] > 2 * p[2]; }), 50);
}

TEST(LatticeWindow, EmbeddedLinkStaysOnTheLatticeDuringARelaxation) {
  Screen screen{{"-nopanels"}};
  screen.type("load 4.1\nscale 2\ngo\nembed clk");
  for (int i = 0; i < 20; ++i) screen.type("");  // the run would go on in between
  EXPECT_EQ(screen.type("clk load").find("***"), std::string::npos);
}

TEST(LatticeWindow, ARunEndsWhenTheUserTakesOutAComponent) {
  Screen screen{{"-nopanels"}};
  screen.type("clk load 2.2.1\nclk run\nclk step");
  // The run has to end with the deletion, for its next step would show both components again.
  EXPECT_NE(screen.type("delete 1\nclk step\nid").find("0.1"), std::string::npos);
}

TEST(LatticeWindow, TheKnotThatEndsASearchStaysInView) {
  Screen screen{{"-nopanels"}};
  screen.type("clk load 3.1\nclk z .2\nclk ntarget 24\nclk target run \"echo done\"\nclk search 1");
  screen.type_until("done\n", "clk run");
  EXPECT_NE(screen.type("info").find("24 beads"), std::string::npos);
}

TEST(LatticeWindow, SitesStayAtTheKnotAndEndWithIt) {
  Screen screen{{"-nopanels"}};
  // Everything is reset and the same rectangle loaded, so two pictures differ only by the lines
  // given.
  const auto after = [&](const std::string& lines) {
    screen.type("reset all\nclk init\nclk jitter 0\nclk news NNNESSSW\nmode k\n" + lines);
    return screen.picture();
  };
  const std::string marks = "clk recombo showsites", sites = "special +bfacf\nclk latshow 4";
  for (const std::string& make : {marks, sites}) {
    EXPECT_GT(after(make).drawn(), 10) << make;
    // Marking and then moving must look like moving and then marking, but for a few pixels at the
    // edges.
    for (const std::string move : {"about z 90", "translate 1 0 0", "clk recombo orient"})
      EXPECT_LT(different_pixels(after(move + "\n" + make), after(make + "\n" + move)), 20) << make << " " << move;
  }
  EXPECT_EQ(after(marks + "\ntorus 2 3\nmode k").drawn(), 0);
  const std::string own = "\ntxt on\ntxt 5 0 0 HELLO";  // gets the number of a mark that is gone
  EXPECT_EQ(different_pixels(after(marks + "\ntxt init\nscenery init" + own), after(own)), 0);
  // The marks are made anew before each of the 3 steps, and the old ones must not pile up.
  EXPECT_LT(different_pixels(after("clk prob 0 0 0\nclk prestep \"" + marks + "\"\nclk step 3"), after(marks)), 20);
  EXPECT_LT(different_pixels(after("clk prestep \"" + marks + " x\"\nclk run\n\n\n"), after(marks)), 20);
  after("clk prob 0 0 0\nclk prestep \"" + marks + " x\"");
  for (int run = 0; run < 2; ++run) screen.type_until("kount is 1", "clk run");  // the second one goes on from there
  EXPECT_NE(screen.type("clk info").find("1k iterations"), std::string::npos);
  EXPECT_EQ(different_pixels(after("clk prob 0 0 1\n" + sites + "\nclk step 50\nundo"), after(sites)), 0);
}

}  // namespace
}  // namespace vortikal
