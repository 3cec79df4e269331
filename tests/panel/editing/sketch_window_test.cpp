/*
 * Draws strands with the mouse on the Sketch page and checks the link that results, both while it
 * is drawn and after Finish or a change of page. Clicks add single beads and drags add whole
 * paths, and the mouse button decides whether the strand runs above or below. The tests also check
 * what the page leaves behind: zoom, colours and the coordinates of links that were not drawn.
 */
#include <cmath>
#include <string>

#include <gtest/gtest.h>

#include "core/numbers.h"
#include "support/screen.h"

namespace vortikal {
namespace {

class SketchWindow : public ::testing::Test {
 protected:
  using Path = std::vector<std::array<int, 2>>;
  static constexpr const char* kView = "Vortikal Sketch";

  /// A wide braid is shown smaller, which must not matter any more when it is gone.
  SketchWindow() { screen.type("panel set CONS\npanel click k\npanel set SKETCH"); }
  /// The usual picture of a torus knot; the buttons change where the strand goes from above to below.
  void draw_torus_knot(int p, int q) {
    const Picture view = screen.picture(kView);
    const int steps = 50 * p;
    Path path;
    int button = 0;
    for (int i = 0; i <= steps; ++i) {
      // The radius swings between 0.16 and 0.44 of the height, so the curve stays inside the
      // window and clear of its middle. The 0.1 added to t shifts the start away from the place
      // where the sine changes its sign.
      const double t = 2 * kPi * i / steps + 0.1, r = view.height * (0.3 + 0.14 * std::cos(q * t));
      const int wanted = std::sin(q * t) > 0 ? 1 : 3;
      // A drag has one button, so when the strand changes level the path so far is drawn and the
      // next piece starts from its last point. Without that shared point the strand would have a
      // gap.
      if (wanted != button && !path.empty()) {
        screen.drag(kView, path, button);
        path = {path.back()};
      }
      button = wanted;
      path.push_back({int(view.width / 2 + r * std::cos(p * t)), int(view.height / 2 - r * std::sin(p * t))});
    }
    screen.drag(kView, path, button);
  }
  Screen screen;
};

TEST_F(SketchWindow, DrawnKnotsAreKnots) {
  screen.type("delete all");
  draw_torus_knot(2, 5);
  EXPECT_EQ(screen.parameter("ncomps"), 1);
  const std::string code = screen.type("dowker");
  // Both signs are accepted: the test asks for the right knot, not for which of its two mirror
  // images was drawn.
  EXPECT_TRUE(code == "-6 -8 -10 -2 -4 \n" || code == "6 8 10 2 4 \n") << code;
  const double between_hues = screen.parameter("hincr");
  screen.type("panel click Finish");
  EXPECT_EQ(screen.type("dowker"), code);
  EXPECT_EQ(screen.parameter("hincr"), between_hues) << "strands keep their colours";
  EXPECT_EQ(screen.parameter("vscale"), 0.35);
  EXPECT_LT(screen.parameter("nbeads"), 150);
  EXPECT_TRUE(screen.window_open("Vortikal Arena"));
}

TEST_F(SketchWindow, StrandsAreClickedTakenBackAndCompleted) {
  screen.type("panel click \"Delete all\"");
  const auto click = [&](int x, int y) { screen.click(kView, x, y); };
  const auto background = screen.picture(kView).at(300, 200);
  click(200, 200), click(400, 200), click(400, 400);
  EXPECT_NE(screen.picture(kView).at(300, 200), background) << "the strand is seen while it is drawn";
  EXPECT_EQ(screen.parameter("nbeads"), 3);
  screen.type("panel click \"Delete last\"");
  EXPECT_EQ(screen.parameter("nbeads"), 2);
  // The last click is a few pixels from the first bead at (200, 200). It closes the strand and
  // adds no bead, so 2 + 2 = 4 remain, and the next click begins a new component.
  click(400, 400), click(200, 400), click(202, 203);  // back at the start
  EXPECT_EQ(screen.parameter("nbeads"), 4);
  click(500, 500), click(600, 500);
  EXPECT_EQ(screen.parameter("ncomps"), 2);
  screen.type("panel click open");
  click(500, 600), click(600, 600);
  EXPECT_EQ(screen.parameter("ncomps"), 3);
  // The strand begun last has two beads and is still unfinished, so Finish drops it and three
  // components become two.
  screen.type("panel click Finish");
  EXPECT_EQ(screen.parameter("ncomps"), 2) << "two beads are no component";
}

TEST_F(SketchWindow, WhatWasDrawnInAWiderViewStaysInView) {
  screen.type("delete all\nvscale = 0.1");
  for (const auto& [x, y] : {std::pair(100, 100), {500, 100}, {500, 500}, {100, 500}, {101, 102}})
    screen.click(kView, x, y);
  screen.type("panel click Finish");
  const double zoom = screen.parameter("vscale");
  // The zoom may grow to fit the drawing but must stay below the usual 0.35, which the next link
  // gets back.
  EXPECT_GT(zoom, 0.1);
  EXPECT_LT(zoom, 0.3);
  screen.type("torus 2 3");
  EXPECT_EQ(screen.parameter("vscale"), 0.35);
}

TEST_F(SketchWindow, LeavesOtherLinksAlone) {
  screen.type("delete all");
  screen.click(kView, 200, 200), screen.click(kView, 400, 200), screen.click(kView, 400, 400);
  screen.type("undo");
  // Undo took one of the three beads away, and this click must add the third to the same strand
  // instead of starting another.
  screen.click(kView, 300, 400);
  EXPECT_EQ(screen.parameter("ncomps"), 1) << "the strand goes on after `undo'";
  EXPECT_EQ(screen.parameter("nbeads"), 3);
  // This link replaces the drawing while the page is still open, so leaving the page must not
  // finish or move it as if it had been drawn.
  const std::string helix = screen.type("helix 30 3\ntranslate 4 0 0\ncoords");
  EXPECT_EQ(screen.type("panel set main\ncoords"), helix);
}

}  // namespace
}  // namespace vortikal
