/*
 * Drives the window as a user would, with typed commands and mouse drags, and judges the result by
 * printed answers, parameters and counts of pixels. One screen lives through the whole test, so a
 * step starts from the link and the settings left by the step before. Pictures are taken before a
 * change and compared with the picture after it.
 */
#include <algorithm>

#include <gtest/gtest.h>

#include "support/screen.h"

namespace vortikal {
namespace {

TEST(FourDWindow, ThePlaneIsDraggedAndTheSurfaceIsSeen) {
  Screen screen;
  screen.type("torus 2 3 60\nsplane 0 30");
  const Picture knot = screen.picture();
  screen.drag("Vortikal", 400, 300, 440, 300);  // a bead for 4 pixels
  // The drag of 40 pixels moves both beads by 10, from 0 and 30 to 10 and 40.
  EXPECT_EQ(screen.type("splane"), "Current spin plane beads: 10 40   angle: 0.00\n");
  screen.drag("Vortikal", 400, 300, 430, 300, 3);
  EXPECT_EQ(screen.type("splane"), "Current spin plane beads: 10 40   angle: 30.00\n");

  const std::string beads = screen.type("coords");
  screen.type_until("Done twisting!", "tsba = 12\ntsbb = 30\ntsn = 1\ntscheck 0.1");
  EXPECT_EQ(screen.type("coords"), beads);
  screen.type("tscheck 100");
  screen.type("skew x 1");  // maps the knot as it is, not as it is shown
  EXPECT_EQ(screen.type("coords"), beads);

  screen.type("tsn = 0\nvscale = 0.25\nspin 20 30 10");
  const Picture surface = screen.picture();
  EXPECT_GT(different_pixels(knot, surface), 10'000);
  screen.type("spin incr 0 40 0");
  const Picture turned = screen.picture();
  EXPECT_GT(different_pixels(surface, turned), 10'000);
  screen.type("4dop display +ca");
  EXPECT_GT(screen.picture().drawn(), turned.drawn());

  screen.type("4dop display s\n4dcurve -99 99 120 120\n4dscm = 2\n4dsm = 18\nspin");
  const Picture curves = screen.picture();
  // Counts pixels whose second channel is more than twice each of the others.
  EXPECT_GT(std::ranges::count_if(curves.pixels, [](auto& p) { return p[1] > 2 * p[0] && p[1] > 2 * p[2]; }), 1000);

  screen.type("HVA = 1\nvscale = 0.3\nhincr = 30\npenta 3");
  const Picture graph = screen.picture();
  EXPECT_GT(graph.drawn(), 10'000);
  EXPECT_EQ(screen.parameter("hincr"), 30);
  screen.type("cgraph 0 60");
  EXPECT_GT(different_pixels(graph, screen.picture()), 1000);
  screen.type("HVA = 0\nunknot 100 3\ndla seed 0 0 0\ndla points knot");
  EXPECT_GT(screen.picture().drawn(), 50);
}

}  // namespace
}  // namespace vortikal
