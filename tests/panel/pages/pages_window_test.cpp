/*
 * Works the tool pages as a user would, by clicking buttons under their labels and dragging
 * sliders, and checks the answers, the parameters and the link that follow. Places without a label
 * are given in panel units and turned into pixels from a fresh picture of the panel. Most tests
 * open a page first, since a label or a place means something only on the page that is showing.
 * Others cover tabs made by scripts, the text size, printing, and the panel inside the view.
 */
#include <algorithm>
#include <fstream>
#include <iterator>
#include <string>

#include <gtest/gtest.h>

#include "support/screen.h"

namespace vortikal {
namespace {

/// The pages with the tools, as a user finds them. Buttons are clicked by their labels.
class PanelPages : public ::testing::Test {
 protected:
  static bool has(const std::string& text, const std::string& part) { return text.find(part) != std::string::npos; }
  /// Places are panel units.
  void click(double x, double y) {
    // The panel is measured at each click. One of its 160 units across is also the unit upwards,
    // and y is turned round because the mouse counts from the top.
    const Picture panel = screen.picture("Control Panel");
    const double unit = panel.width / 160.0;
    screen.click("Control Panel", int(x * unit), int(panel.height - y * unit));
  }
  /// Drags a slider's knob or wheel.
  void drag(double x0, double x1, double y) {
    const Picture panel = screen.picture("Control Panel");
    const double unit = panel.width / 160.0;
    const int row = int(panel.height - y * unit);
    screen.drag("Control Panel", int(x0 * unit), row, int(x1 * unit), row);
  }

  Screen screen;
};

TEST_F(PanelPages, DynamicsStartsAndStops) {
  screen.type("torus 2 3 40\npanel set DYNA\npanel click \"go 0\"");
  while (screen.parameter("iteration") < 5) screen.type("");
  // The button keeps its label while it starts and stops, so the same click now ends the run.
  screen.type("panel click \"go 0\"");
  const double iteration = screen.parameter("iteration");
  // Two empty lines give the program the chance to go on; a run that had not really stopped would
  // count further.
  screen.type("\n\n");
  EXPECT_EQ(screen.parameter("iteration"), iteration);

  // A step may not be longer than strands are apart, and the user is told so once.
  const std::string warning = "cannot maintain knot type", relief = "is now satisfactory";
  // Lengthens the step beyond the distance at which strands count as close; the drag back to the
  // left has to bring the message that this is over.
  drag(10, 30, 58);
  EXPECT_GT(screen.parameter("max-dr"), screen.parameter("close"));
  EXPECT_TRUE(has(screen.type("panel click A"), "fast no collisions"));
  drag(30, 5, 58);
  EXPECT_TRUE(has(screen.answer(), relief)) << screen.answer();
}

TEST_F(PanelPages, ConstructionsFollowTheirSliders) {
  screen.type("panel set CONS\npanel click create");
  EXPECT_EQ(screen.parameter("nbeads"), 80);
  EXPECT_EQ(screen.type("xing"), "5\n");
  // A drag that ends where it began is a click, which ticks the box. From then on, moving a slider
  // must build a new knot without the create button.
  drag(52, 52, 270);   // "auto create"
  drag(90, 110, 246);  // "M"
  EXPECT_GT(std::stoi(screen.type("xing")), 5);
  EXPECT_NE(screen.parameter("nbeads"), 80);
  screen.type("panel click create 2");  // a chain
  EXPECT_EQ(screen.parameter("ncomps"), 12);
  // In the mirror the two crossings "a" become two of "A", and the third "A" makes three alike,
  // which close to the trefoil 3.1. The strand that takes no part closes to 0.1. Had the braid
  // been kept unmirrored, two crossings would cancel and leave no trefoil.
  screen.type("panel click a\npanel click a\nreflect x\npanel click A\npanel click close");
  EXPECT_EQ(screen.type("id"), "3.1 and 0.1\n");  // a braid in a mirror goes on as such
}

TEST_F(PanelPages, TheZoomOfABraidEndsWithIt) {
  screen.type("load 4.1\nvscale = .9\npanel set CONS\npanel click a\npanel click b");
  const double braid = screen.parameter("vscale");
  EXPECT_LT(braid, .9);
  screen.type("panel click a\nundo");
  // Undo goes back one letter and still shows a braid, so the smaller zoom must stay. The user's
  // own .9 returns with the next ordinary knot.
  EXPECT_EQ(screen.parameter("vscale"), braid);
  screen.type("panel set MAIN\nload 4.1");
  EXPECT_EQ(screen.parameter("vscale"), .9);
}

TEST_F(PanelPages, WholeNumbersFollowASlowDrag) {
  screen.type("panel set CONS");
  const Picture panel = screen.picture("Control Panel");
  const double unit = panel.width / 160.0;
  screen.move("Control Panel", int(10 * unit), int(panel.height - 246 * unit));  // the wheel "N"
  screen.hold_button(true);
  // Moves one pixel at a time, each less than it takes to change a whole number. If each move were
  // rounded by itself the wheel would stand still, so the parts have to add up over the 12 pixels.
  for (int x = 1; x <= 12; ++x) screen.move("Control Panel", int(10 * unit) + x, int(panel.height - 246 * unit));
  screen.hold_button(false);
  EXPECT_TRUE(has(screen.type("panel click create\nname"), "(8, 5)")) << screen.answer();
}

TEST_F(PanelPages, DecorativeKnotsComeWithTheLookThatIsTicked) {
  screen.type("panel set CAT");
  click(75, 197);  // "d5"
  EXPECT_TRUE(has(screen.answer(), "loaded from `d5/")) << screen.answer();
  EXPECT_TRUE(screen.type("id").starts_with("5."));
  EXPECT_EQ(screen.parameter("sradius"), 0.4);
  // With the box ticked, loading had set this to 0.4. Once it is cleared, the user's value of 1
  // must outlast the next knot.
  screen.type("sradius = 1");
  click(47, 159);   // the box "set sradius"
  click(145, 185);  // "c8"
  EXPECT_TRUE(has(screen.answer(), "loaded from `c8/")) << screen.answer();
  EXPECT_EQ(screen.parameter("sradius"), 1);
  click(30, 173);  // "c3/d3"
  EXPECT_TRUE(screen.type("id").starts_with("3.1"));
}

TEST_F(PanelPages, ComputationsTeachTheirCommands) {
  screen.type("torus 2 3 40\npanel set COMP");
  for (int click = 1; click <= 6; ++click) {
    const std::string answer = screen.type("panel click \"linking number\"");
    EXPECT_TRUE(has(answer, "writhe is -3"));
    // The hint about the typed command comes with the first five clicks and is gone at the sixth,
    // while the result itself is given each time.
    EXPECT_EQ(has(answer, "equivalent to entering `lnknum'"), click <= 5) << click;
  }
}

TEST_F(PanelPages, SurfaceRowsFollowComponents) {
  screen.type("chain 4 9\nname 0 b\nname 1 a\npanel set SURF 1");
  const std::string info = screen.type("panel info");
  const auto place = [&](const char* label) { return info.find(label); };
  // Named components come first in the order of their names, so "a" stands before "b" although it
  // has the higher number; those without a name follow by number.
  EXPECT_LT(place("a   (1)"), place("b   (0)"));
  EXPECT_LT(place("b   (0)"), place("component #2"));
  EXPECT_LT(place("component #2"), place("component #3"));
}

TEST_F(PanelPages, TabsAndSlidersServeScripts) {
  EXPECT_TRUE(has(screen.type("tab Mine 3 LUA"), "lua 64\nmain 1\n"));
  // Defined before the slider is dragged, so that the drag finds the function and its echo shows
  // that it was called.
  screen.type("lua . function interfaceCallback () echoVX ('moved') end");
  const Picture panel = screen.picture("Control Panel");
  const double unit = panel.width / 160.0;
  screen.click("Control Panel", int(57 * unit), int(panel.height - 293 * unit));
  screen.type("luaslider par5 height");
  drag(8, 50, 208);
  EXPECT_TRUE(has(screen.answer(), "moved"));
  EXPECT_GT(screen.parameter("par5"), 0.2);
  EXPECT_TRUE(has(screen.type("panel info"), "SLIDER  height"));
  // Three wrong uses are typed at once, and their three messages must come back in the same order.
  EXPECT_EQ(screen.type("tab x 15 Main\ntab x 1 nowhere\ntab x 1"),
            "*** `15' is out of bounds\n*** there is no tab named `nowhere'\nusage: tab LABEL POSITION TAB\n");
}

TEST_F(PanelPages, SmallAnswers) {
  EXPECT_EQ(screen.type("ppp"), "*** Not implemented yet.\n");
  EXPECT_TRUE(has(screen.type("panel set lorenz"), "add lorenz panel\n"));
  // The first visit added the tab and said so; a second one finds it there and stays silent.
  EXPECT_EQ(screen.type("panel set main\npanel set lorenz"), "");
}

TEST_F(PanelPages, TextsGoOffAndComeBack) {
  const auto label_pixels = [&](const char* line) {
    screen.type(line);
    const Picture panel = screen.picture("Control Panel");
    // Counts the pixels in exactly the colour of the labels. A different font must cost more than
    // half of them, and the reset must bring back the very same number.
    return std::ranges::count(panel.pixels, std::array<std::uint8_t, 3>{0xff, 0x99, 0});
  };
  const auto before = label_pixels("panel set comp");
  EXPECT_LT(label_pixels("font 21"), before / 2);
  EXPECT_EQ(label_pixels("panel reset"), before);
}

TEST_F(PanelPages, PagesArePrinted) {
  screen.type("panel set DYNA\ncharge = 2000000\npanel psout whole\npanel psout band 100 200");
  const auto read = [this](const char* name) {
    std::ifstream file(screen.folder() + "/" + name);
    return std::string(std::istreambuf_iterator<char>(file), {});
  };
  const std::string whole = read("whole.eps"), band = read("band.eps");
  EXPECT_TRUE(has(whole, "%%BoundingBox: 30 30 382 ")) << whole.substr(0, 500);
  EXPECT_TRUE(has(whole, " 2000000) show"));
  // A panel unit is 2.2 units on paper after a margin of 30, so the band from 100 to 200 runs from
  // 30 + 220 = 250 to 30 + 440 = 470, and the width of 160 ends at 30 + 352 = 382.
  EXPECT_TRUE(has(band, "%%BoundingBox: 30 250 382 470"));
  for (const auto& [label, in_band] : {std::pair{"(set anchors) show", true}, {"( charge) show", false}}) {
    EXPECT_TRUE(has(whole, label));
    // A label outside the band must be left out of the file altogether, not just hidden by the
    // bounding box.
    EXPECT_EQ(has(band, label), in_band) << label;
  }
}

TEST_F(PanelPages, ThePanelWorksInsideTheView) {
  screen.type("txt subwindows on");
  const int height = screen.picture("Vortikal").height;
  // At first a panel unit has two pixels, and the corners of panel and window are the same.
  const auto click = [&](int x, int y) { screen.click("Vortikal", 2 * x, height - 2 * y); };
  click(34, 293);  // the tab "Dyna"
  EXPECT_TRUE(has(screen.type("panel info"), "Current control panel is 4096"));
  // Moves the panel 100 pixels to the right and 20 up. The next click adds the same shift to the
  // place of a tab, so it hits the tab only if the panel takes clicks where it is now drawn.
  screen.drag("Vortikal", 2 * 60, height - 2 * 5, 2 * 60 + 100, height - 2 * 5 - 20);  // on the background
  screen.click("Vortikal", 2 * 11 + 100, height - 2 * 293 - 20);
  EXPECT_TRUE(has(screen.type("panel info"), "Current control panel is 1,"));
}

}  // namespace
}  // namespace vortikal
