/*
 * Edits links with a simulated mouse and keyboard and reads the result back through typed
 * commands. A test loads a link, turns bead numbers into places in the window, acts there, and
 * then asks for coordinates, counts or messages. Places are worked out from the link as it is at
 * that moment, so they are asked for again after an edit, or kept on purpose to return to the same
 * spot. The last tests pull at a relaxing link in the arena or type on the control panel.
 */
#include <algorithm>
#include <cmath>
#include <cstdio>

#include <gtest/gtest.h>

#include "core/vector.h"
#include "support/screen.h"

namespace vortikal {
namespace {

struct Pixel {
  int x, y;
};

/// The Edit page, with the view window in which the mouse edits the link.
class EditWindow : public ::testing::Test {
 protected:
  static constexpr const char* kView = "Vortikal Edit";
  static constexpr const char* kPanel = "Control Panel";

  EditWindow() { screen.type("panel set EDIT"); }

  Vector3 bead(int i) {
    Vector3 p;
    // The answer repeats the bead's number, which %*d skips.
    std::sscanf(screen.type("mbead " + std::to_string(i)).c_str(), "bead %*d at %lf %lf %lf", &p.x, &p.y, &p.z);
    return p;
  }
  Pixel pixel(const Vector3& p) {
    double x = 0, y = 0;
    const std::string point = std::to_string(p.x) + " " + std::to_string(p.y) + " " + std::to_string(p.z);
    std::sscanf(screen.type("vpproject " + point).c_str(), "%lf %lf", &x, &y);
    // The program counts y from the bottom of the window and the mouse from the top, so y is
    // turned round: in a window 600 high, y = 200.4 becomes 600 - 200 = 400. The rounding to whole
    // pixels is why the tests allow small errors in where a drag ends.
    return {int(std::lround(x)), height - int(std::lround(y))};
  }
  Pixel cylinder(int i) { return pixel(vec_midpoint(bead(i), bead(i + 1))); }
  void drag(Pixel from, int dx, int dy) { screen.drag(kView, from.x, from.y, from.x + dx, from.y + dy); }
  /// Clicks while a key is held, which chooses what the click does.
  void click(const char* key, Pixel at) {
    // The pointer is brought to the item before the key goes down, so that the view window is the
    // one that hears of the key.
    screen.move(kView, at.x, at.y);
    screen.hold_key(key, true);
    screen.click(kView, at.x, at.y);
    screen.hold_key(key, false);
  }
  /// A place on the control panel in its own units.
  void click_panel(double x, double y, int times = 1) {
    // The panel is 160 units wide and a unit has as many pixels upwards as sideways, so the width
    // scales y too. With a panel 320 wide and 700 high, the place (6, 246) is the pixel (12, 700 -
    // 492 = 208).
    screen.click(kPanel, int(x * panel.width / 160), panel.height - int(y * panel.width / 160), 1, times);
  }
  int beads() { return int(screen.parameter("nbeads")); }

  // Has to be declared before the two members below, which are initialised from it. Both are read
  // before the constructor's body turns to the Edit page.
  Screen screen;
  const Picture panel = screen.picture(kPanel);
  const int height = screen.picture("Vortikal").height;
};

TEST_F(EditWindow, DraggedBeadEndsWhereTheMouseLetsGo) {
  screen.type("torus 2 3 30");
  const Vector3 start = bead(4), other = bead(5);
  const Pixel from = pixel(start);
  drag(from, -35, 20);
  EXPECT_NEAR(pixel(bead(4)).x, from.x - 35, 1);
  EXPECT_NEAR(pixel(bead(4)).y, from.y + 20, 1);
  EXPECT_EQ(bead(5), other);
  screen.type("undo");
  EXPECT_EQ(bead(4), start);

  // On the background the mouse turns the view.
  const std::string view = screen.type("viewmatrix");
  screen.drag(kView, 10, 10, 60, 40);
  EXPECT_NE(screen.type("viewmatrix"), view);
}

TEST_F(EditWindow, TheItemUnderTheMouseIsMarkedAroundItsTube) {
  for (const char* tubes : {"mode s", "mcyl all 1.6", "mode c", "mode s 0"}) {
    screen.type(std::string("torus 2 3 30; ") + tubes);
    const Pixel at = pixel(bead(4)), beside = cylinder(9);
    // In the corner the pointer is on no item, which gives the unmarked picture to compare with.
    screen.move(kView, 5, 5);
    const Picture plain = screen.picture(kView);
    for (const Pixel& item : {at, beside}) {
      screen.move(kView, item.x, item.y);
      const Picture marked = screen.picture(kView);
      // Counts the pixels that differ in a square of 120 by 120 about the item; more than 50 of
      // these 14400 must change.
      int changed = 0;
      for (int x = item.x - 60; x < item.x + 60; ++x)
        for (int y = item.y - 60; y < item.y + 60; ++y) changed += plain.at(x, y) != marked.at(x, y);
      EXPECT_GT(changed, 50) << tubes;
    }
  }
}

TEST_F(EditWindow, HelpCanBeReadOnABrightBackground) {
  screen.type("background = white");
  const Picture view = screen.picture(kView);
  // White is high in each channel, so a low value in the third one comes from something drawn on
  // the background.
  EXPECT_GT(std::ranges::count_if(view.pixels, [](const auto& pixel) { return pixel[2] < 128; }), 1000);
}

TEST_F(EditWindow, NeighboursFollowADraggedBead) {
  struct Case {
    const char* lines;
    std::vector<double> moves;  ///< of each bead, as parts of the dragged bead's
  };
  // A bead k places along the strand moves by roidecay to the power k, and not at all when k
  // exceeds roisize. In the closed ring of six the shorter way round counts, so bead 4 has k = 2
  // and moves by 0.25. Once the ring is opened there is one way left: bead 4 has k = 4 and moves
  // by 0.0625.
  const Case cases[] = {{"roisize = 0", {1, 0, 0, 0, 0, 0}},
                        {"roisize = 2\nroidecay = 0.5", {1, .5, .25, 0, .25, .5}},
                        {"roisize = 10\nroidecay = 0.5", {1, .5, .25, .125, .25, .5}},
                        {"roisize = 10\nroidecay = 0.5\nopen 0", {1, .5, .25, .125, .0625, .03125}}};
  // Drags must stay where the mouse leaves them, so neither the refusal of unsafe positions nor
  // the joining of ends may interfere with the ratios.
  screen.type("edit prohibit 0 join 0");
  auto moves = [&] {
    std::vector<Vector3> before;
    for (int i = 0; i < 6; ++i) before.push_back(bead(i));
    drag(pixel(before[0]), 40, 0);
    std::vector<double> moved;
    for (int i = 0; i < 6; ++i) moved.push_back(vec_dist(bead(i), before[i]));
    // Counts down so that the divisor moved[0] is itself divided last; counting up would make it 1
    // at once and leave the others undivided.
    for (int i = 5; i >= 0; --i) moved[i] /= moved[0];
    return moved;
  };
  for (const Case& c : cases) {
    screen.type(std::string("unknot 6 4\n") + c.lines);
    const std::vector<double> moved = moves();
    for (int i = 0; i < 6; ++i) EXPECT_NEAR(moved[i], c.moves[i], 1e-4) << c.lines << ", bead " << i;
  }
  // The link and the last case's decay are still in force here, yet with whole components moving
  // each bead must go as far as the dragged one.
  click_panel(6, 246);  // "move components"
  for (double part : moves()) EXPECT_NEAR(part, 1, 1e-4);
}

TEST_F(EditWindow, ConstraintsHoldAndUnsafeMovesAreTakenBack) {
  screen.type("torus 2 3 30\nrotate x 20\nrotate y 30");
  const Vector3 start = bead(4);
  click_panel(109, 212);  // "x"
  EXPECT_NE(screen.answer().find("no movement in: x direction"), std::string::npos);
  drag(pixel(start), 20, 10);
  // A blocked coordinate must not change at all, hence the exact comparison, while the distance
  // from the origin further down is held to within rounding.
  EXPECT_EQ(bead(4).x, start.x);
  EXPECT_GT(vec_dist(bead(4), start), 0.1);
  click_panel(109, 192);  // "r"
  const double radius = vec_length(bead(4));
  drag(pixel(bead(4)), 20, 10);
  EXPECT_NEAR(vec_length(bead(4)), radius, 1e-5);
  click_panel(109, 219);  // "none"

  // Two rings side by side; a bead of the first may not stop within the second one's strand.
  screen.type("rotate identity\nunknot 12 3\nnew = 0\nunknot 12 3 7 0 0 0 0 1");
  const Vector3 at = bead(0);
  // The second ring has radius 3 about x = 7, so its strand comes as near as x = 4, which is where
  // the drag aims.
  const Pixel from = pixel(at), to = pixel({4, 0, 0});
  screen.drag(kView, from.x, from.y, to.x, to.y);
  EXPECT_NE(screen.answer().find("Prohibiting operation because it creates an unsafe position."), std::string::npos);
  EXPECT_EQ(bead(0), at);
  // One undo must take away the second ring. Had the refused drag been recorded, it would be
  // undone instead and two components would remain.
  screen.type("undo");
  EXPECT_EQ(screen.parameter("ncomps"), 1) << "what was taken back is no step of undo";
  // Brings the second ring back, so that the same drag can show that it goes through once the
  // refusal is off.
  screen.type("load -redo\nedit prohibit 0");
  screen.drag(kView, from.x, from.y, to.x, to.y);
  EXPECT_NEAR(bead(0).x, 4, 0.05);
}

TEST_F(EditWindow, KeysChooseWhatAClickDoes) {
  screen.type("unknot 12 5");
  click("d", pixel(bead(3)));
  EXPECT_EQ(beads(), 11);
  // Places are worked out after the deletion, since the beads behind the deleted one have new
  // numbers.
  click("s", cylinder(6));
  EXPECT_EQ(beads(), 12);

  // Moving off the item calls the click off.
  const Pixel away = pixel(bead(4));
  screen.move(kView, away.x, away.y);
  screen.hold_key("d", true);
  drag(away, 60, 60);
  screen.hold_key("d", false);
  EXPECT_EQ(beads(), 12);

  screen.hold_key("a", true);
  const Pixel middle = cylinder(8);
  // Has to be read before the drag, as bead() asks for the link as it is now. Dragging 100 pixels
  // to the right must make the cylinder about 1.414 times as long.
  const double length = vec_dist(bead(8), bead(9));
  drag(middle, 100, 0);
  screen.hold_key("a", false);
  EXPECT_NEAR(vec_dist(bead(8), bead(9)), std::sqrt(2) * length, 1e-3);

  // A loop around the strand is linked with it.
  click("u", cylinder(0));
  EXPECT_EQ(screen.parameter("ncomps"), 2);
  // Which way the new loop runs is left open, so a linking number of either sign will do.
  const std::string linking = screen.type("lnknum 0 1");
  EXPECT_TRUE(linking.find("is 1\n") != linking.npos || linking.find("is -1\n") != linking.npos) << linking;

  click("d", cylinder(5));  // cuts
  // After the cut the strand begins at bead 0 and ends at bead 11. The drag covers three quarters
  // of the gap between them, which must be near enough for the ends to join without touching.
  const Pixel end = pixel(bead(11)), begin = pixel(bead(0));
  drag(end, (begin.x - end.x) * 3 / 4, (begin.y - end.y) * 3 / 4);
  EXPECT_NE(screen.answer().find("Joining ends"), std::string::npos) << screen.answer();
}

TEST_F(EditWindow, OnlyWhatIsSeenIsPicked) {
  screen.type("unknot 12 5\nedit prohibit 0");
  const Pixel top = pixel(bead(3)), bottom = pixel(bead(9)), side = cylinder(11);
  // Counts the bright pixels in the last 90 rows of the picture, where the help text stands.
  // Hiding parts of the link must not hide the text with them.
  const auto help = [&] {
    const Picture view = screen.picture(kView);
    return std::count_if(view.pixels.end() - 90 * view.width, view.pixels.end(),
                         [](const auto& c) { return c[0] > 200; });
  };
  // Keeps the pointer off the link while the text is counted, so that no marked item adds pixels
  // of its own.
  screen.move(kView, 5, 5);
  const auto text = help();
  EXPECT_GT(text, 500);
  for (const std::string hiding :
       {"clipplane on; clipplane normal 0 -1 0; clipplane point 0 -2 0", "clipplane off; head 1"}) {
    screen.type(hiding);
    click("d", top);
    click("d", side);
    EXPECT_EQ(beads(), 12) << hiding;
    screen.move(kView, 5, 5);
    EXPECT_NEAR(help(), text, 50) << hiding;
  }
  // The plane keeps the normal and the point set above. It cuts off the upper part of the ring and
  // leaves bead 9 at the bottom to be picked.
  screen.type("head off; clipplane on");
  click("d", bottom);
  EXPECT_EQ(beads(), 11);
}

TEST_F(EditWindow, AKeyChoosesNothingOnceItIsUp) {
  screen.type("unknot 12 5");
  const Pixel at = pixel(bead(3));
  // Three ways in which the release of "d" can differ from its press: another key is held down
  // meanwhile, or the pointer has moved to the panel. The click that follows must still delete
  // nothing.
  for (const std::string other : {"shift", "ctrl", ""}) {
    screen.move(kView, at.x, at.y);
    screen.hold_key("d", true);
    if (!other.empty()) screen.hold_key(other, true);  // or the panel hears of the release
    if (other.empty()) screen.move(kPanel, 2, 2);
    screen.hold_key("d", false);
    if (!other.empty()) screen.hold_key(other, false);
    screen.click(kView, at.x, at.y);
    EXPECT_EQ(beads(), 12) << other;
  }
}

TEST_F(EditWindow, ComponentsAreSelectedByTheirHandles) {
  screen.type("unknot 12 2\nnew = 0\nunknot 10 2 0 6 0 0 0 1\nunknot 8 2 -6 0 0 0 0 1");
  // 40 pixels from the middle of the first cylinder, away from the middle of the window.
  const Pixel middle = cylinder(12), end = pixel(bead(12)), centre = pixel({0, 0, 0});
  // A direction in window pixels along the cylinder; its cross product with the z axis is square
  // to it, and the sign is then chosen so that it points away from the window's middle.
  const Vector3 along = vec_unit({double(end.x - middle.x), double(end.y - middle.y), 0});
  Vector3 out = vec_cross(kAxisZ, along);
  if (vec_dot(out, {double(middle.x - centre.x), double(middle.y - centre.y), 0}) < 0) out = -out;
  screen.click(kView, int(middle.x + 40 * out.x), int(middle.y + 40 * out.y));
  screen.press(kView, {"Delete"});
  // Of the 12 + 10 + 8 beads, the 10 of the second ring are gone, which shows whose handle was
  // clicked.
  EXPECT_EQ(beads(), 20);
  screen.press(kView, {"ctrl+a", "ctrl+z", "shift+Delete"});
  EXPECT_EQ(beads(), 0);
}

TEST_F(EditWindow, ScriptsLetTheUserChooseAComponent) {
  screen.type(
      "unknot 12 2\nnew = 0\nunknot 12 2 6 0 0 0 0 1\nselect action 1 \"the right one\" \"echo chosen\"\n"
      "select on");
  const Pixel left = cylinder(3), right = cylinder(15);
  const Picture before = screen.picture(kView);
  screen.move(kView, right.x, right.y);
  EXPECT_GT(different_pixels(before, screen.picture(kView)), 500);
  screen.click(kView, right.x, right.y);
  EXPECT_EQ(screen.answer(), "chosen\n");
  screen.click(kView, left.x, left.y);
  EXPECT_EQ(screen.answer(), "");
  // Pressing on the component and letting go elsewhere is a drag, not a choice, so its command
  // must not run.
  screen.drag(kView, right.x, right.y, left.x, left.y);
  EXPECT_EQ(screen.answer(), "");
  // The ring on the right becomes component 0 and must take its action along, rather than leave it
  // with the number 1.
  screen.type("swap 0 1");
  screen.click(kView, right.x, right.y);
  EXPECT_EQ(screen.answer(), "chosen\n");
}

TEST_F(EditWindow, ASpringPullsABeadOfARelaxingLink) {
  // These two forces are set to zero so that they do not mask the pull of the mouse.
  screen.type("panel set MAIN\nunknot 12 5\nhooke = 0\nelecforce = 0\ndrag = 1\ngo 1000000");
  const Vector3 start = bead(0);
  const Pixel from = pixel(start);
  screen.move("Vortikal Arena", from.x, from.y);
  screen.hold_button(true);
  screen.move("Vortikal Arena", from.x + 60, from.y);
  screen.type("ago 30");
  EXPECT_GT(bead(0).x, start.x + 1);
  screen.hold_button(false);
  // The bead that was last pulled is still named after the release; before a bead is picked the
  // answer is -1.
  EXPECT_EQ(screen.type("mouse bead"), "0\n");
}

TEST_F(EditWindow, EndsOfARelaxingLinkJoinWhereTheyAreAtTheRelease) {
  const char* const arena = "Vortikal Arena";
  screen.type("panel set MAIN\nunknot 40 5\nopen 0\nmechforce = 0\nelecforce = 0\ndrag = 1\ngo 100000000");
  const Pixel from = pixel(bead(0));
  // Moves the pointer to a distance from where bead 0 began, waits until the bead has followed to
  // within 5 pixels, and lets go. Letting go sooner would test the place of the mouse and not that
  // of the bead. Returns whether the ends were joined.
  const auto pull = [&](int away) {
    screen.move(arena, from.x + away, from.y);
    while (std::abs(pixel(bead(0)).x - from.x - away) > 5) screen.type("");
    screen.hold_button(false);
    return screen.answer().find("Joining ends") != std::string::npos;
  };
  screen.move(arena, from.x, from.y);
  screen.hold_button(true);
  EXPECT_FALSE(pull(150));
  // The pointer is still 150 pixels out, and so is the bead, so pressing again takes hold of the
  // same end.
  screen.hold_button(true);
  EXPECT_TRUE(pull(10));
}

TEST_F(EditWindow, ValuesOfSlidersAreTyped) {
  click_panel(125, 256, 2);
  // The old value is rubbed out first. Pressing Shift between "0.2" and "5" must add nothing, so
  // that 0.25 is what gets entered.
  screen.press(kPanel, {"BackSpace", "BackSpace", "BackSpace", "BackSpace", "BackSpace", "BackSpace", "BackSpace"});
  screen.write(kPanel, "0.2");
  screen.press(kPanel, {"Shift_L", "5", "Return"});
  EXPECT_EQ(screen.parameter("roidecay"), 0.25);
}

}  // namespace
}  // namespace vortikal
