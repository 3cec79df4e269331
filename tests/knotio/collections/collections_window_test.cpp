#include <cstdio>
#include <fstream>
#include <sstream>
#include <string>

#include <gtest/gtest.h>

#include "support/screen.h"

namespace vortikal {
namespace {

/// Movies and grids of pictures need a window.
class CollectionsWindow : public ::testing::Test {
 protected:
  static constexpr const char* kView = "Vortikal";
  /// Clicks the middle of a cell of an 8 x 8 grid.
  void click_cell(int row, int column) {
    const Picture view = screen.picture(kView);
    screen.click(kView, view.width * (2 * column + 1) / 16, view.height * (2 * row + 1) / 16);
  }
  bool answers(const std::string& lines, const std::string& text) {
    const std::string said = screen.type(lines);
    return said.find(text) != said.npos || (ADD_FAILURE() << said, false);
  }

  Screen screen;
};

TEST_F(CollectionsWindow, AClickInTheZooLoadsAKnot) {
  screen.type("torus 2 3 77\nmode l\ntrx = 99\nguipref zoo 1");  // a shifted view shows the cells all the same
  const Picture before = screen.picture(kView);
  screen.type_until("Click on a knot", "panel click A");
  const Picture grid = screen.picture(kView);
  EXPECT_GT(different_pixels(before, grid), before.width * before.height / 50);
  const auto label = [](const Picture& seen) {  // in the corner of the uppermost left cell, where the ring isn't
    int pixels = 0;
    for (int y = seen.height / 8 - 14; y < seen.height / 8 - 2; ++y)
      for (int x = 2; x < 22; ++x) pixels += seen.at(x, y) != seen.at(0, 0);
    return pixels;
  };
  EXPECT_GT(label(grid), 20);
  screen.type_until("Click on a knot", "guipref zoo 0");
  EXPECT_EQ(label(screen.picture(kView)), 0);
  click_cell(1, 2);  // entry 11
  EXPECT_TRUE(answers("load *", "knot loaded from `7.3'"));
  EXPECT_TRUE(answers("undo\nundo\ninfo", " 1 component, 77 beads"));

  screen.type("panel click A");
  screen.press(kView, {"Escape"});  // gives the grid up
  EXPECT_TRUE(answers("info", " 1 component, 77 beads"));
}

/// Its tangle holder stands at beads that it hasn't got.
TEST_F(CollectionsWindow, TheZooShowsADamagedFile) {
  screen.type("load tangle-sum.k\nsave 3.1\ndelete all");
  const std::string path = screen.folder() + "/3.1", line = "show +tholders";
  std::ostringstream content;
  content << std::ifstream(path).rdbuf();
  std::string file = content.str();
  const std::size_t end = file.rfind("endf");
  file.replace(end - 16, 16, 16, '\x70');
  file.insert(end, std::string("COMM\0\0\0", 7) + char(line.size()) + line);
  std::ofstream(path) << file;
  screen.type_until("Click on a knot", "panel click A");
}

TEST_F(CollectionsWindow, MoviesPlay) {
  EXPECT_TRUE(answers("movie list\nmovie clist", "none\n"));
  EXPECT_TRUE(answers("movie new", "current movie set to `m0'\n"));
  screen.type("torus 2 3 60\nmovie add\nscale 2\nmovie add\ntorus 2 5 61\nmovie add");
  EXPECT_TRUE(answers("movie show 4", "invalid frame number 4"));
  EXPECT_TRUE(answers("movie ftime m0 0.01", "time set to 0.0s (frame time 0.0s)"));
  EXPECT_TRUE(answers("movie save film\nmovie load film copy", "movie `film' read with 3 frames"));
  int read = 0;  // with the frames' serial numbers
  std::sscanf(screen.type("movie list").c_str(), "copy: %*d:%*d  3  0  5.0 m0: %*d:%*d  3  0  0.0%n", &read);
  EXPECT_GT(read, 0);

  screen.type_until("over\n", "movie atend m0 \"echo over\"\nmovie rplay m0");
  EXPECT_TRUE(answers("info", " 1 component, 60 beads"));
  screen.type_until("over\n", "movie tween m0 1\nmovie play m0");  // the last frame has other beads
  const std::string last = screen.type("movie new t 1 1\nload 4.1;movie add;scale 2;movie add\ninfo short");
  screen.type_until("over\n", "movie atend t \"echo over\"\nload 3.1\nmovie play t");
  EXPECT_NE(last.find(screen.type("info short")), last.npos) << "no shape between the frames is left";
  EXPECT_TRUE(answers("movie time copy 1000\nmovie play copy\nmovie load film copy", "is currently playing"));
  EXPECT_EQ(screen.type("go\nmovie load film copy").find("playing"), std::string::npos);  // the run has ended it
  EXPECT_TRUE(answers("movie stop\nmovie load film copy\nmovie init\nmovie play", "no movies loaded"));
}

}  // namespace
}  // namespace vortikal
