/*
 * Takes pictures of base pairs and DNA loops, saves them as PNG files to be looked at, and checks
 * that they differ by enough pixels. One session runs through the test, so each picture depends on
 * the commands before it.
 */
#include <cstdlib>

#include <gtest/gtest.h>

#include "support/screen.h"

namespace vortikal {
namespace {

TEST(DnaWindow, BasePairsAndLoopsAreShown) {
  Screen screen;
  const char* const view = "Vortikal Arena";
  screen.type("torus 2 3 60\nmode z");
  // Counts what is drawn before there are base pairs, so the slabs are judged by what they add.
  const int nothing = screen.picture(view).drawn();
  screen.type("dna sequence ATGC\ndna twist 36\nmode T");
  const Picture slabs = screen.picture(view);
  slabs.save("/tmp/dnah/slabs.png");
  EXPECT_GT(slabs.drawn(), nothing + 3000);
  screen.type("<dna-bases.vxc");
  const Picture atoms = screen.picture(view);
  atoms.save("/tmp/dnah/atoms.png");
  EXPECT_GT(different_pixels(slabs, atoms), 3000);
  screen.type("dna txt");
  screen.picture(view).save("/tmp/dnah/txt.png");

  screen.type("txt init\npanel set CONS 1\nldna 20000");
  screen.picture("").save("/tmp/dnah/search.png");
  const Picture loops = screen.picture(view);
  screen.type("ldna draw 319\nldna close 40");
  const Picture model = screen.picture(view);
  model.save("/tmp/dnah/model.png");
  EXPECT_GT(different_pixels(loops, model), 3000);
  screen.type("panel set CONS 2");
  screen.picture("").save("/tmp/dnah/display.png");
}

}  // namespace
}  // namespace vortikal
