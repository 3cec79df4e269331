/*
 * Runs the real program on a screen of its own and judges it by what it prints and by the pixels
 * it shows. Commands go in through Screen::type, which returns only once the windows show their
 * effect, so a picture can be compared at once with an earlier one.
 */
#include <algorithm>
#include <cstdio>
#include <fstream>

#include <gtest/gtest.h>

#include "support/screen.h"

namespace vortikal {
namespace {

TEST(TrialsOnTheScreen, WorkWithTheView) {
  Screen screen({"-nopanels"});
  screen.type("test cone 0");
  EXPECT_EQ(screen.type("test select 1; test select 0; test drag 1; test drag 0"),
            "select on\nselect off\ndrag on\ndrag off\n");
  EXPECT_TRUE(screen.type("test time").starts_with("global "));

  screen.type("torus 2 3 40");
  const Picture before = screen.picture();
  screen.type("test rotate 0.5 0.5 90 1");  // within the dead zone
  EXPECT_EQ(different_pixels(before, screen.picture()), 0);
  screen.type("test rotate 0.9 0.5 90 1");
  EXPECT_GT(different_pixels(before, screen.picture()), 1000);
  screen.type("test view 1 0 0 0 1 0 0 1 0 -1 0 0 0");
  EXPECT_LT(different_pixels(before, screen.picture()), 200);

  // Places from -1 to 1 lie in the largest square in the middle of the window.
  std::ofstream(screen.folder() + "/places.txt") << "0 0 0.9\n0.5 0 0.9\n0 0.5 0.9\n";
  const std::string places = screen.type("load places.txt; test unproject; test project");
  double x[3], y[3], z[3];
  ASSERT_EQ(std::sscanf(places.c_str() + places.find('('), "(%lf, %lf, %lf) (%lf, %lf, %lf) (%lf, %lf, %lf)", x, y, z,
                        x + 1, y + 1, z + 1, x + 2, y + 2, z + 2),
            9)
      << places;
  // The first place lies in the middle of the window, so its x and y are half the width and
  // height. With 400 and 300, half is 300 and a step of 0.5 covers 150 pixels.
  const double half = std::min(x[0], y[0]);
  EXPECT_NEAR(x[1] - x[0], half / 2, 1e-3);
  EXPECT_NEAR(y[2] - y[0], half / 2, 1e-3);
  EXPECT_NEAR(z[0], 0.9, 1e-5);

  screen.type("test depth");
  EXPECT_NE(screen.type("info").find("1 component, 201 beads"), std::string::npos);
}

TEST(TrialsOnTheScreen, BuildKnotsFromPublishedCodes) {
  Screen screen({"-nopanels"});
  screen.type("test diagram diagram-cases.txt");
  const std::string last = "4 8 10 12 2 14 6 \n";
  std::string code;
  // Each question gives the program time to go on to the next diagram; 500 bounds the wait if the
  // last code never comes.
  for (int i = 0; i < 500 && code != last; ++i) code = screen.type("dowker");
  EXPECT_EQ(code, last);
  screen.type("torus 2 3\nhide all");
  EXPECT_EQ(screen.picture().drawn(), 0) << "texts of the last knot";
}

}  // namespace
}  // namespace vortikal
