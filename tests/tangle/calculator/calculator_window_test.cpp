/*
 * Works the calculator panel and the selection of tangle holders by simulated clicks and reads
 * back pictures and answers. One Screen serves the whole test, so each step starts from the stack,
 * view and zoom that the steps before have left.
 */
#include <string>

#include <gtest/gtest.h>

#include "support/screen.h"

namespace vortikal {
namespace {

bool has(const std::string& text, const std::string& part) {
  return text.find(part) != std::string::npos;
}

TEST(TangleWindow, KeysOfThePanelWorkOnTheStackThatTheViewShows) {
  Screen screen;
  screen.type("panel set TC");
  const std::string stack = "Tangle Calculator Stack";
  // Nothing is drawn for an empty stack, so the pixels counted after the first key come from its
  // tangle.
  EXPECT_EQ(screen.picture(stack).drawn(), 0);
  const auto key = [&](const std::string& c) { return screen.type("panel click \" " + c + " \""); };
  key("7");
  const Picture one = screen.picture(stack);
  EXPECT_GT(one.drawn(), 1000);
  screen.type("unknot 9\ngo 1\npanel set TC");
  EXPECT_EQ(different_pixels(screen.picture(stack), one), 0) << "after a run, which shows the link";
  screen.type("perspective 20; eye from 1 1 1; fog on; draw broken");
  // Fifty pixels are allowed to differ where more than 1000 are drawn, enough for small
  // differences but not for another view.
  EXPECT_LT(different_pixels(screen.picture(stack), one), 50) << "however the link is seen";
  screen.type("perspective 60; eye from 0 0 1; fog off; draw normal");
  key("3"), key("x");
  key("#");
  EXPECT_TRUE(has(key("N"), "copied to Arena: 2 components")) << screen.answer();
  screen.type("panel set MAIN");
  EXPECT_EQ(screen.type("xing"), "10\n");
  const double zoom = screen.parameter("vscale");
  screen.type("panel set TC\ntangle 33333333f\npanel set MAIN");
  EXPECT_LT(screen.parameter("vscale"), 0.8 * zoom) << "a polyhedron of large tangles is in view as a whole";

  // The mouse makes a holder of the ends nearest to a click, the next click turns it.
  screen.type("tangle 0.\ntholder select");
  const Picture view = screen.picture("Vortikal Arena");
  // The middle comes from the picture's own size, so the click doesn't depend on how large the
  // window is.
  screen.click("Vortikal Arena", view.width / 2, view.height / 2);
  EXPECT_TRUE(has(screen.type("tholder info"), "thold 3 0 7 4 R")) << screen.answer();
  screen.click("Vortikal Arena", view.width / 2, view.height / 2, 3);
  EXPECT_TRUE(has(screen.answer(), "tangle holder selection ended")) << screen.answer();
}

}  // namespace
}  // namespace vortikal
