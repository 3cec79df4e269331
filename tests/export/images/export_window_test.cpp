// Exports that need the view window, on one screen.

#include <algorithm>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <string>

#include <gtest/gtest.h>

#include "core/files.h"
#include "core/output.h"
#include "support/screen.h"

namespace vortikal {

namespace {

// Expects exactly one comment line after the magic number. The getline after the sizes ends their
// line, and the next one skips the maximum value, so that the read starts at the first pixel byte.
Picture read_ppm(const std::string& path) {
  Picture picture;
  std::ifstream file(path, std::ios::binary);
  std::string line;
  std::getline(file, line);
  std::getline(file, line);
  file >> picture.width >> picture.height;
  std::getline(file, line);
  std::getline(file, line);
  picture.pixels.resize(std::size_t(picture.width) * picture.height);
  file.read(reinterpret_cast<char*>(picture.pixels.data()), long(3 * picture.pixels.size()));
  // A file that is too short fails the test here, but the picture is still returned.
  EXPECT_EQ(std::size_t(file.gcount()), 3 * picture.pixels.size());
  return picture;
}

/// What one eye sees alone through coloured glasses.
int coloured_pixels(const Picture& picture) {
  // Grey and white have equal red and green, so they don't count, however bright they are.
  return int(std::ranges::count_if(picture.pixels, [](const auto& p) { return std::abs(p[0] - p[1]) > 60; }));
}

/// How many pixels of the small picture show the background where the one twice as large doesn't, or the reverse.
int misplaced_pixels(const Picture& small, const Picture& big) {
  int count = 0;
  // The top left corner of each picture stands for its background, so nothing may be drawn there.
  // The big picture is read at every second pixel of every second row, which needs it to be at
  // least twice as large.
  for (int y = 0; y < small.height; ++y)
    for (int x = 0; x < small.width; ++x)
      count += (small.at(x, y) == small.at(0, 0)) != (big.at(2 * x, 2 * y) == big.at(0, 0));
  return count;
}

}  // namespace

TEST(ExportWindow, TiledPicturesAndDiagramsShowTheView) {
  Screen screen;
  screen.type("torus 2 3 100\nshow axes\nscale=0.3");
  ASSERT_NE(screen.type("imtile small 1").find("PPM image written to file `small.ppm'"), std::string::npos);
  ASSERT_NE(screen.type("imtile big 2").find("image written to file `big.ppm'"), std::string::npos);
  const Picture small = read_ppm(screen.folder() + "/small.ppm"), big = read_ppm(screen.folder() + "/big.ppm");
  ASSERT_EQ(big.width, 2 * small.width);
  ASSERT_GT(small.drawn(), 1000);
  // One pixel in thirty may differ, because edges fall differently at twice the resolution.
  EXPECT_LT(misplaced_pixels(small, big), small.drawn() / 30);
  screen.type("clrfun n\nimtile trails 2\nclrfun cz");  // not of one tile in the next
  EXPECT_LT(misplaced_pixels(small, read_ppm(screen.folder() + "/trails.ppm")), small.drawn() / 30);
  screen.type("imtile wide 2 1");  // not stretched
  // Two tiles across and one down give a wider view, in which the figure must keep the pixel count
  // it has in a single tile.
  EXPECT_NEAR(read_ppm(screen.folder() + "/wide.ppm").drawn(), small.drawn(), small.drawn() / 30);
  // 2 tiles of 5001 make 10002 pixels, just over the limit. The next call stays below it with
  // 5000, but its single tile is larger than the window.
  EXPECT_NE(screen.type("imtile x 2 2 5001 10").find("image size exceeds maximum of 10000"), std::string::npos);
  EXPECT_NE(screen.type("imtile x 1 1 5000 10").find("should not exceed viewport"), std::string::npos);
  EXPECT_NE(screen.type("imtile x 0").find("bad values"), std::string::npos);

  // Both eyes see the tiles.
  screen.type("anaglyph on\nimtile big 2");
  const int coloured = coloured_pixels(screen.picture());
  EXPECT_GT(coloured, 300);
  // Twice the width and height give four times the pixels. The tolerance is a quarter of that.
  EXPECT_NEAR(coloured_pixels(read_ppm(screen.folder() + "/big.ppm")), 4 * coloured, coloured);
  // On paper colours are the user's.
  const auto figure = [&] {
    screen.type("psmode=44\npsout k");
    const std::string text = read_whole_file(screen.folder() + "/k.eps").value_or("");
    // If the name isn't found, min turns npos into the length of the text, and substr returns an
    // empty string instead of throwing.
    return text.substr(std::min(text.find("/thinC0"), text.size()), 60);
  };
  // Must run before the glasses are switched off, since each call of figure exports the current
  // state.
  const std::string with_glasses = figure();
  screen.type("anaglyph off");
  EXPECT_EQ(with_glasses, figure());

  // Texts, points and lines grow with the picture.
  screen.type(
      "dna twist 30\nmode pT\n3dop point size 5\n3dop line width 5\nshow energy labels\nlabel-mode = 4\ntxt on\ntxt 20 "
      "100 Knot\n"
      "imtile small 1\nimtile big 3");
  const int drawn = read_ppm(screen.folder() + "/small.ppm").drawn();
  EXPECT_GT(drawn, 2000);
  // Three times the width and height give 9 times the pixels. Lines that kept their width would
  // only grow 3 times, and points of a fixed size not at all.
  EXPECT_NEAR(read_ppm(screen.folder() + "/big.ppm").drawn(), 9 * drawn, drawn);
  // Six tiles of half the window are as wide as three whole ones, so the same count is expected as
  // before.
  screen.type(text_printf("imtile big 6 6 %d %d", small.width / 2, small.height / 2));  // however many tiles it has
  EXPECT_NEAR(read_ppm(screen.folder() + "/big.ppm").drawn(), 9 * drawn, drawn);
  screen.type("mode s\n3dop line width 1");

  // A converter of our own, which only copies.
  const std::string converter = screen.folder() + "/converter";
  // The eighth argument is the output name with a "png:" prefix, which the shell strips. The
  // temporary stream closes at the end of the statement, so the script is complete before it is
  // run.
  std::ofstream(converter) << "#!/bin/sh\ncp \"$1\" \"${8#png:}\"\n";
  std::filesystem::permissions(converter, std::filesystem::perms::owner_all);
  screen.type("lximgout -path " + converter);
  EXPECT_NE(screen.type("lximgout fine 2 100").find("image written to file `fine.png'"), std::string::npos);
  // The copied file is still a PPM despite its name, so read_ppm can read it. Here big is the
  // picture of two tiles read at the start, not the later files of that name.
  EXPECT_EQ(read_ppm(screen.folder() + "/fine.png").width, big.width);

  // A script may draw the tiles.
  std::ofstream(screen.folder() + "/script.vxc") << "mode c\ndisp\nmode s\n";
  screen.type("imtile \"<script\" 1");
  EXPECT_GT(read_ppm(screen.folder() + "/script.ppm").drawn(), 1000);
  std::ofstream(screen.folder() + "/look.vxc") << "mode s\n";  // or only choose what they show
  screen.type("mode 0\nimtile \"<look\" 1");
  EXPECT_GT(read_ppm(screen.folder() + "/look.ppm").drawn(), 1000);
  screen.type("mode q");
  EXPECT_GT(screen.picture().drawn(), 1000);

  screen.type("show\nmode D\ndelaunay mode d");
  const int triangles = screen.picture().drawn();
  screen.type("delaunay vedge 100\ndelaunay mode dv");
  EXPECT_GT(triangles, 500);
  EXPECT_GT(screen.picture().drawn(), triangles);
  const Picture lines = screen.picture();
  screen.type("texture checker; texture on");
  EXPECT_EQ(different_pixels(lines, screen.picture()), 0) << "a texture is for surfaces";
  screen.type("texture off; background = white");
  for (const std::string layer : {"mode p", "mode D"}) {
    screen.type(layer);
    EXPECT_GT(screen.picture().drawn(), 500) << "white on white: " << layer;
  }
  screen.type("background = 0x444444");

  // What spins fast is whole in a picture of many tiles.
  screen.type("mode s; hide 0; hide energy; txt off; scenery on; scenery scale 3; scenery offset 1 0 0");
  // Both pictures have five tiles and differ only in the rotation. If the object turned between
  // tiles, its parts wouldn't fit together and the count would change.
  screen.type("scenery object eobj/rsphere 0 0 0; imtile small 5; scenery set autorotate 9000 9000 0 0; imtile big 5");
  const int still = read_ppm(screen.folder() + "/small.ppm").drawn();
  EXPECT_GT(still, 10000);
  EXPECT_NEAR(read_ppm(screen.folder() + "/big.ppm").drawn(), still, still / 20);
}

TEST(ExportWindow, ThePanelWritesPrinterModelsAndShowsTheirSpace) {
  Screen screen;
  screen.type("torus 2 3 40\nscale=0.25\npanel set EXPO");
  EXPECT_NE(screen.type("panel click stlout").find("StL data (2880 facets)"), std::string::npos);
  const int link = screen.picture().drawn();
  const Picture panel = screen.picture("Control Panel");
  // The position is a fraction of the panel's size, so it holds if the panel is scaled.
  // Multiplying comes first because 455 / 821 alone would be 0 in integers.
  screen.click("Control Panel", panel.width * 3 / 4, panel.height * 455 / 821);  // "Show StL"
  EXPECT_GT(screen.picture().drawn(), link + 500);
}

}  // namespace vortikal
