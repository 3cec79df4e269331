/*
 * Checks the texts that `txt` commands put over the view, through three channels: the list that
 * `txt list` prints, the answers that clicks on the texts produce, and the number of pixels that
 * differ between two pictures. The fixture starts from no texts, with display and fill switched
 * on, so that counts and positions depend on the test alone. Within a test the commands share one
 * program, so settings such as alignment, fill or expiry stay in force for the lines that follow.
 */
#include <string>

#include <gtest/gtest.h>

#include "support/screen.h"

namespace vortikal {
namespace {

/// Texts over the view, made by command and clicked with the mouse.
class TxtWindow : public ::testing::Test {
 protected:
  TxtWindow() { screen.type("delete all\ntxt on\ntxt fill on"); }
  // Moves on by one character after a match, so overlapping matches count too. It searches the
  // whole list, flags and numbers included, so the pattern has to be specific enough.
  int count(const std::string& what) {
    const std::string list = screen.type("txt list");
    int found = 0;
    for (std::size_t at = 0; (at = list.find(what, at)) != std::string::npos; ++at) ++found;
    return found;
  }
  Screen screen;
};

TEST_F(TxtWindow, ButtonsRunTheirCommandLines) {
  // A negative height counts from the top edge and a positive one from the bottom, while `a` puts
  // a text 25 pixels below the last placed one. The bead label in between must not disturb that
  // column: the second button is still found at 17 + 25 = 42.
  screen.type("txt 20 -20 first \"echo one\"\ntxt bead 1 mark\ntxt 20 a second \"echo two\"\ntxt 20 a short x");
  const auto click = [&](int x, int y) {
    screen.click("Vortikal", x, y);
    return screen.answer();
  };
  EXPECT_EQ(click(30, 17), "one\n");
  EXPECT_EQ(click(30, 42), "two\n");  // 25 pixels below
  EXPECT_EQ(click(30, 67), "");       // one letter is no command line
  EXPECT_EQ(click(30, 92), "");
  screen.type("txt 400 10 low x\ntxt 400 a below \"echo from the top\"");
  // The text before it sits 10 pixels above the bottom edge, so there is no room below, and `a`
  // has to start again at the top of the window.
  EXPECT_EQ(click(410, 12), "from the top\n");
  screen.type("txt c 200 middle\ntxt r 200 beside \"echo beside the middle\"");
  const Picture view = screen.picture("Vortikal");
  // `c` centres a text and `r` puts the next one to its right, hence 60 pixels past the middle.
  // Mouse places count from the top, so a height of 200 is reached from view.height.
  EXPECT_EQ(click(view.width / 2 + 60, view.height - 203), "beside the middle\n");
  // Pressed on one button and released on another, the mouse must run neither command line.
  screen.drag("Vortikal", 30, 17, 30, 42);
  EXPECT_EQ(screen.answer(), "");
  EXPECT_EQ(screen.type("txt click FIRST"), "one\n");
  EXPECT_EQ(screen.type("txt group all off\ntxt group 0"), "");
  EXPECT_EQ(click(30, 17), "");
}

TEST_F(TxtWindow, AreGreyInAnAnaglyph) {
  screen.type("anaglyph on\ntxt init\ntxt on\ntxt fill on\ntxt colour red\ntxt 100 100 XXXX");
  const Picture view = screen.picture();
  // Makes sure that the text was drawn at all; an empty picture would pass the comparison of
  // channels below.
  EXPECT_GT(view.drawn(), 300);
  for (const auto& [red, green, blue] : view.pixels) ASSERT_TRUE(red == green && green == blue);
}

TEST(Txt, DoesNothingInVjMode) {
  // Uses a Screen of its own because the option has to be given at the start, and the fixture
  // starts its program without options.
  EXPECT_EQ(Screen({"-vjmode"}).type("txt 10 10 hi\ntxt list"), "");
}

TEST_F(TxtWindow, OneButtonOfAGroupIsSelected) {
  screen.type("txt select on\ntxt group g\ntxt 20 -20 a nop\ntxt 20 a b nop");
  // Finds the label between `>` and `<`, then reads the decimal number after the next `)`. Bit
  // 0x8000 of it, 32768, marks the selected button; if no number can be read, flags stays 0 and
  // the button counts as not selected.
  const auto selected = [&](const char* name) {
    const std::string list = screen.type("txt list");
    const std::size_t at = list.find(std::string(">") + name + "<");
    int flags = 0;
    std::sscanf(list.c_str() + list.find(')', at), ") %d", &flags);
    return (flags & 0x8000) != 0;
  };
  screen.click("Vortikal", 25, 17);
  EXPECT_TRUE(selected("a") && !selected("b"));
  screen.click("Vortikal", 25, 42);
  EXPECT_TRUE(!selected("a") && selected("b"));
}

TEST_F(TxtWindow, LabelsFollowBeadsAndVanishInTime) {
  const Picture empty = screen.picture("Vortikal");
  screen.type("txt bead 0 here");
  EXPECT_EQ(different_pixels(empty, screen.picture("Vortikal")), 0);  // there is no bead yet
  // The label made before this line must keep its place in the list, so the expiry applies to
  // texts made after it. The loop below goes on asking until the second text has gone.
  screen.type("txt expire 0\ntxt 20 20 gone");
  while (count("gone")) screen.type("");
  EXPECT_EQ(count("here"), 1);
  screen.type("mode B\nunknot 5 6\ntxt xing 0\ntxt off");
  const Picture without = screen.picture("Vortikal");
  screen.type("txt on");
  EXPECT_GT(different_pixels(without, screen.picture("Vortikal")), 50);

  // Without fill and with the smooth tube drawn, the label has to change pixels by its letters
  // alone, which shows that the tube does not cover it.
  screen.type("txt expire 1000\ntxt fill off\ntxt bead 2 \"before the tube\"\ntxt delete first\nmode s\ntxt off");
  const Picture tube = screen.picture("Vortikal");
  screen.type("txt on");
  EXPECT_GT(different_pixels(tube, screen.picture("Vortikal")), 50);

  // With the link hidden its labels must disappear as well, so switching the texts on changes no
  // pixel.
  screen.type("hide all\ntxt off");
  const Picture hidden = screen.picture("Vortikal");
  screen.type("txt on");
  EXPECT_EQ(different_pixels(hidden, screen.picture("Vortikal")), 0);
}

TEST_F(TxtWindow, OnlyTheWhiteThatNobodyAskedForGivesWayToABrightBackground) {
  // A text without a chosen colour has to stand out from white. White that was asked for stays
  // white, so the last picture equals the empty one; this also needs `txt init` to have removed
  // the first hello.
  screen.type("txt fill off\nbackground = white");
  const Picture empty = screen.picture("Vortikal");
  screen.type("txt 20 20 hello");
  EXPECT_GT(different_pixels(empty, screen.picture("Vortikal")), 30);
  screen.type("txt init\ntxt on\ntxt colour white\ntxt 20 20 hello");
  EXPECT_EQ(different_pixels(empty, screen.picture("Vortikal")), 0);
}

TEST_F(TxtWindow, ATextThatBeginsOutsideTheWindowIsSeenInside) {
  // Centred on the left edge, about half of the 40 letters fall outside; the others must still be
  // drawn.
  screen.type("txt fill off\ntxt centre\ntxt 0 20 " + std::string(40, 'X'));
  EXPECT_GT(screen.picture("Vortikal").drawn(), 300);
}

TEST_F(TxtWindow, ATextThatIsGivenReplacesACode) {
  screen.type("torus 2 3 40\nname trefoil\ntxt 20 20 x\ntxt set dowker");
  // A frame is drawn before the list is read, so that the text has been replaced by the code. The
  // Dowker code of a trefoil consists of 4, 6 and 2, hence a single 6.
  screen.picture();
  EXPECT_EQ(count("6"), 1);
  screen.type("txt set name");
  screen.picture();
  EXPECT_EQ(count(">trefoil<"), 1);
}

TEST_F(TxtWindow, CrossingsHaveLabels) {
  screen.type("torus 2 3 40\ntxt xing 1\ndowker");
  // A trefoil has 3 crossings and the curve passes each of them twice, which makes 6 passages,
  // numbered from 1 to 6 by the second label.
  EXPECT_EQ(count("/1849920988: >-<"), 6);  // each passage shows the sign of its crossing
  for (int passage = 1; passage <= 6; ++passage)
    EXPECT_EQ(count("/1849920988: >" + std::to_string(passage) + "<"), 1) << passage;
  screen.type("psxing = 2; psout k");
  EXPECT_EQ(count("/1849920988: >-<"), 6) << "a figure with marked crossings leaves them there";
  // Mirroring reverses the sign of every crossing, so the six labels must change from - to +.
  screen.type("reflect z\ntxt 20 20 x\ntxt set dowker");
  const Picture labelled = screen.picture("Vortikal");
  EXPECT_EQ(count("/1849920988: >+<"), 6);
  screen.type("txt xing 0");
  EXPECT_EQ(count("1849920988"), 0);
  EXPECT_GT(different_pixels(labelled, screen.picture("Vortikal")), 50) << "a code in every frame leaves them seen";
  const std::string total = screen.type("torus 2 4 40\ntxt hack\nlnknum");  // two round components
  // The sign of the linking number depends on the handedness of the torus link, so it is taken
  // from the answer of `lnknum` and the label has to agree with it.
  const bool right_handed = total.find("are 2 (signed) and 2") != std::string::npos;
  EXPECT_EQ(count(right_handed ? "Lk = 2, Tw = ?, Wr = 0" : "Lk = -2, Tw = ?, Wr = 0"), 1) << total;
}

TEST_F(TxtWindow, MistakesAreTold) {
  // The answers are compared in full. The lines share one program, so `txt centre` stays in force
  // after its own line.
  const std::pair<const char*, const char*> lines[] = {
      {"txt init extra", "*** unknown option `init'\n"},
      {"txt font 7", "*** invalid number, use from 0 to 6\n"},
      {"txt pop", "nothing to pop\n"},
      {"txt bead -1 x", "*** illegal value for bead number\n"},
      {"txt bcomp -1 x", "*** illegal value for component number\n"},
      {"txt click nobody", "*** no button with label `nobody' in group \n"},
      {"txt centre\ntxt r 20 x", "*** option `r' not available for centre aligned txt objects\n"},
      {"txt set name", "*** knot is not named\n"}};
  for (const auto& [typed, answer] : lines) EXPECT_EQ(screen.type(typed), answer) << typed;
}

}  // namespace
}  // namespace vortikal
