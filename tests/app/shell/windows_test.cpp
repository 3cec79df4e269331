/*
 * Drives the program's windows as a user does, with keys, clicks and drags, and judges it by its
 * answers, its window places and its pixels. A Screen runs one program, and windows are addressed
 * by their titles. Calling type sends lines and returns what they answer, while write and press go
 * to a named window and answer collects the output afterwards. Many tests keep a Picture from
 * before an action and count the pixels that differ later. Tests that need frames or real
 * placement ask for a window manager with kOpenbox.
 */
#include <gtest/gtest.h>

#include "support/screen.h"

namespace vortikal {
namespace {

constexpr char kView[] = "Vortikal", kCommands[] = "Vortikal Commands", kHelp[] = "Vortikal Help";

TEST(Windows, CommandWindowRunsWhatIsTyped) {
  Screen screen;
  const Picture before = screen.picture(kCommands);
  screen.write(kCommands, "hoke = 7; echo done");
  // Home and two steps right put the cursor after "ho", so the missing letter turns "hoke" into
  // "hooke".
  screen.press(kCommands, {"Home", "Right", "Right", "o", "Return"});
  EXPECT_EQ(screen.answer(), "done\n");
  EXPECT_EQ(screen.type("param hooke"), "hooke = 7.000000\n");
  EXPECT_GT(different_pixels(before, screen.picture(kCommands)), 300) << "the typed line and its answer are seen";

  // Up brings back "hooke = 7; echo done", and four BackSpaces remove "done". The lines sent by
  // type don't come between.
  screen.press(kCommands, {"Up", "BackSpace", "BackSpace", "BackSpace", "BackSpace"});
  screen.write(kCommands, "again; hoo");
  // Tab completes "hoo" to "hooke" with a space after it, which BackSpace takes away.
  screen.press(kCommands, {"Tab", "BackSpace", "equal", "5", "Return"});
  EXPECT_EQ(screen.answer(), "again\n") << "history";
  EXPECT_EQ(screen.type("param hooke"), "hooke = 5.000000\n") << "completion";
}

TEST(Windows, CommandWindowShowsMistakesOfTheStart) {
  // The temporary Screen ends with this statement, before the second one starts. Its count is the
  // measure for a start without mistakes.
  const int usual = Screen().picture(kCommands).drawn();
  EXPECT_GT(Screen({"-par", "no-such", "1"}).picture(kCommands).drawn(), usual + 200);
}

TEST(Windows, ViewFollowsMouseKeysAndMenu) {
  Screen screen;
  screen.type("torus 2 3");
  const Picture front = screen.picture(kView);
  EXPECT_GT(front.drawn(), 10'000);

  screen.drag(kView, 300, 300, 400, 350);
  EXPECT_GT(different_pixels(front, screen.picture(kView)), 10'000) << "the drag turned the knot";
  screen.press(kView, {"Home"});
  // Not one pixel may differ, so Home must restore the view exactly.
  EXPECT_EQ(different_pixels(front, screen.picture(kView)), 0);

  screen.type("bindkey space \"vscale = .1\"");
  screen.press(kView, {"space"});
  EXPECT_EQ(screen.type("param vscale"), "vscale = 0.100000\n");
  EXPECT_LT(screen.picture(kView).drawn(), front.drawn() / 2);

  // The menu opens by a click, not by the drag that zooms; its fourth line shows the help.
  screen.click(kView, 100, 100, 3);
  EXPECT_FALSE(screen.window_open(kHelp));
  // The menu's top is at the click, y = 100. Past its edge of 6 pixels and three lines of 22,
  // another 11 reach the middle of the fourth line, y = 183.
  screen.click(kView, 130, 100 + 2 + 4 + 3 * 22 + 11);
  EXPECT_TRUE(screen.window_open(kHelp));
  screen.press(kHelp, {"Escape"});
  EXPECT_FALSE(screen.window_open(kHelp));
}

TEST(Windows, ClicksThatOpenAMenuOrCloseItChooseNothing) {
  Screen screen;
  for (const char* window : {kCommands, kView}) {
    const Picture before = screen.picture(window);
    // So near the lower right corner a menu has no room to the right or below. However it opens
    // and closes there, no answer and no changed pixel may remain.
    for (int i = 0; i < 6; ++i) screen.click(window, before.width - 20, before.height - 12, 3);
    // Button 5 is the wheel in X.
    screen.click(window, before.width - 20, before.height - 12, 5);
    EXPECT_EQ(screen.answer(), "") << window;
    EXPECT_EQ(different_pixels(before, screen.picture(window)), 0) << window;
  }
}

TEST(Windows, UndoTakesBackOnePressOfAKey) {
  Screen screen({"-nopanels"});
  screen.type("torus 2 3\nbindkey q about z 30");
  screen.press(kView, {"q", "q"});
  const std::string twice = screen.type("mbead 4");
  screen.press(kView, {"q"});
  // Makes sure that the third press changed the bead; otherwise the check after undo would prove
  // nothing.
  EXPECT_NE(screen.type("mbead 4"), twice);
  screen.type("undo");
  // One undo must lead back to two presses, not to the state before all three.
  EXPECT_EQ(screen.type("mbead 4"), twice);
}

TEST(Windows, StandBesideEachOtherAndTakeSizes) {
  Screen screen({}, 1024, 768);
  screen.type("resize 300 200");
  EXPECT_EQ(screen.picture(kView).width, 300);
  screen.type("fullscreen");
  EXPECT_EQ(screen.picture(kView).width, 1024);
  // The second call leaves full screen and must bring back the size set by resize.
  screen.type("fullscreen");
  EXPECT_EQ(screen.picture(kView).height, 200);
  screen.type("layout 1");
  EXPECT_GT(screen.picture(kView).height + screen.picture(kCommands).height, 600);
}

TEST(Windows, ALineTypedElsewhereBringsTheCommandWindowUp) {
  Screen screen({}, 1024, 768, Screen::kOpenbox);
  for (const char* window : {"Control Panel", kView}) {
    screen.close(kCommands);
    while (screen.window_open(kCommands)) screen.type("");  // the window manager takes its time
    screen.click(window, 3, 150);
    screen.write(window, "scale = 3; echo here\n");  // the first letters have a meaning in the view
    EXPECT_TRUE(screen.window_open(kCommands)) << window;
    EXPECT_NE(screen.answer().find("here\n"), std::string::npos) << window;
  }
  screen.type("fullscreen\nidle rotate y 1");
  // Each Escape ends one thing: the first the idle command, the second full screen.
  screen.press(kView, {"Escape"});
  EXPECT_EQ(screen.picture(kView).width, 1024) << "what ran has ended, and nothing else";
  screen.press(kView, {"Escape"});
  EXPECT_LT(screen.picture(kView).width, 1024);
  screen.type("panel set CELTIC\nfullscreen");
  screen.press("Vortikal Celtic", {"Escape"});
  EXPECT_LT(screen.picture("Vortikal Celtic").width, 1024) << "where Escape ends the program otherwise";
}

TEST(Windows, AllLieOnTheScreenUnderAWindowManager) {
  constexpr char kPanel[] = "Control Panel";
  for (const auto& [width, height] : {std::pair{1280, 800}, {1366, 768}, {1920, 1080}}) {
    Screen screen({}, width, height, Screen::kOpenbox);
    // Width and height are structured bindings, which not every compiler lets a lambda capture
    // directly, so they are copied under the same names.
    const auto expect_tiled = [&, width = width, height = height](const std::vector<std::string>& names) {
      std::vector<Screen::Area> others;
      for (const std::string& name : names) {
        const Screen::Area a = screen.frame_of(name);
        EXPECT_TRUE(a.x >= 0 && a.y >= 0 && a.x + a.width <= width && a.y + a.height <= height) << name << height;
        // Two frames overlap only if they do so in both directions. Shared edges are allowed: one
        // from 0 to 100 and one from 100 to 200 pass.
        for (const Screen::Area& b : others)
          EXPECT_FALSE(a.x < b.x + b.width && b.x < a.x + a.width && a.y < b.y + b.height && b.y < a.y + a.height)
              << name << " covers another window at " << width;
        others.push_back(a);
      }
    };
    expect_tiled({kView, kCommands, kPanel});
    screen.type("help welcome");
    expect_tiled({kView, kCommands, kPanel, kHelp});
    screen.write(kHelp, "echo quite so\n");
    EXPECT_EQ(screen.answer(), "quite so\n") << "the help has the keyboard, and hands the line on";
    for (const char* layout : {"layout 2", "layout 3"}) {
      screen.type(layout);
      expect_tiled({kView, kCommands, kPanel, kHelp});
    }

    const Screen::Area before = screen.frame_of(kCommands);
    // Saves the places, moves the windows away and reads the places back from the file.
    screen.type("layout save\nlayout 1\n<&layout.vxc");
    EXPECT_EQ(screen.frame_of(kCommands).y, before.y) << "saved places don't creep by the height of a title bar";
    // The places are now read while the help is closed; when it opens again it must still find a
    // free one.
    screen.press(kHelp, {"Escape"});
    screen.type("layout 1\n<&layout.vxc\nhelp welcome");
    expect_tiled({kView, kCommands, kPanel, kHelp});
    screen.type("layout commands 5000 -900 500 200");  // on a screen that isn't there
    // With a single name this checks only that the window lies on the screen, not that it leaves
    // the others uncovered.
    expect_tiled({kCommands});
  }
}

TEST(Windows, AnExhibitFillsTheScreenWithoutAFrame) {
  Screen screen({"-exhibit"}, 1024, 768, Screen::kOpenbox);
  screen.type("fullscreen");
  // A frame as high as the screen leaves no room for a title bar.
  EXPECT_EQ(screen.frame_of(kView).height, 768);
  screen.type("exhibit fullscreen go");
  EXPECT_EQ(screen.frame_of(kView).height, 768) << "it stays, also when a show starts again";
}

TEST(Windows, WhatTheMouseHasLeftIsNotMarked) {
  constexpr char kBoard[] = "Vortikal Celtic";
  Screen screen;
  screen.type("panel set CELTIC");
  const Picture before = screen.picture(kBoard);
  screen.move(kBoard, before.width / 2, before.height * 43 / 100);  // a line between two cells
  EXPECT_GT(different_pixels(before, screen.picture(kBoard)), 50);
  // The pointer goes straight into another window, and the mark on the board must vanish with it.
  screen.move("Control Panel", 20, 300);
  EXPECT_EQ(different_pixels(before, screen.picture(kBoard)), 0);
}

TEST(Windows, EscapeThatClosesTheHelpDoesNothingElse) {
  Screen screen;
  screen.type("panel set CELTIC\nhelp celtic\nlayout help 50 50 400 300");  // here Escape ends the program
  screen.press(kHelp, {"Escape"});
  EXPECT_FALSE(screen.window_open(kHelp));
  // An answer proves that the program still runs, so the Escape did not reach the panel as well.
  EXPECT_EQ(screen.type("echo on"), "on\n");
}

TEST(Windows, SubmenusOpenToTheLeftAtTheRightEdge) {
  Screen screen;
  const int x = screen.picture(kView).width - 20;
  // Only 20 pixels are left on the right, so the menu must open to the left, and the moves below
  // aim 40 pixels that way.
  screen.click(kView, x, 100, 3);
  screen.move(kView, x - 40, 100 + 2 + 4 + 22 + 11);  // "View"
  // This is the same fourth line of the first menu that shows the help in the test above. The
  // submenu opened from the second line must not cover it.
  screen.click(kView, x - 40, 100 + 2 + 4 + 3 * 22 + 11);
  EXPECT_TRUE(screen.window_open(kHelp));
}

TEST(Windows, ANapBeginsWithWhatWasMadeBefore) {
  Screen screen;
  screen.type("delete all");
  // An empty link gives 0 even after a nap, so the other answer below can only come from the new
  // component.
  EXPECT_EQ(screen.type("nap 0; param npoly"), "npoly = 0\n");
  EXPECT_NE(screen.type("unknot 9; nap 0; param npoly"), "npoly = 0\n");
}

TEST(Windows, LongCommandsAnswerAndStop) {
  Screen screen;
  screen.type("torus 2 3 20000");
  for (const char* line : {"nap 1000", "mangle 1000000000", "acn"}) {
    screen.write(kCommands, std::string(line) + "; echo never");
    // Escape follows Return at once and must stop the running command as well as the rest of its
    // line.
    screen.press(kCommands, {"Return", "Escape"});
    const std::string answer = screen.type("echo next");
    EXPECT_TRUE(answer.ends_with("next\n") && answer.find("never") == answer.npos) << line << "\n" << answer;
  }
}

TEST(Windows, CountsThatSizeAWindowOrADrawingAreBounded) {
  Screen screen;
  screen.type("torus 2 4");
  // 1e30 doesn't fit into an int, so the bound has to be tested before the number is converted.
  for (const char* line : {"map open 1e30", "resize 70000", "layout view 0 0 70000 70000"})
    EXPECT_NE(screen.type(line).find("must be from 1 to 8192"), std::string::npos) << line;
  // 2147483647 is the largest 32-bit int, so adding even 1 to it would overflow.
  screen.type("show orientation\n3dop ostep 2147483647\ndisp t\n3dop ostart 2147483647\ndisp t");
  screen.type("ldna close 1e9\nldna draw 255\ndisp t");
  EXPECT_GT(screen.picture().drawn(), 0);
}

TEST(Windows, TheXOfTheViewAsksOnce) {
  Screen screen;
  screen.close(kView);
  // An empty line sends no command; it only collects what closing the window has made the program
  // say.
  EXPECT_EQ(screen.type(""), "close the window again to leave the program\n");
  EXPECT_TRUE(screen.window_open(kView));
  screen.close(kView);
  EXPECT_EQ(screen.wait_for_end(), 0);
}

TEST(Windows, ClosingTheViewEndsTheProgram) {
  Screen screen;
  screen.close(kCommands);
  EXPECT_EQ(screen.type("torus 2 3 20; exit"),
            "Constructing torus knot (2, 3)\ntype exit again to leave the program\n");
  EXPECT_TRUE(screen.window_open(kCommands)) << "the question is seen";
  // The exit above has already asked, so closing the view once is enough here.
  screen.close(kView);
  EXPECT_EQ(screen.wait_for_end(), 0);
}

}  // namespace
}  // namespace vortikal
