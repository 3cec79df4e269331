/*
 * Checks that drawing and exporting only read: the parameters, the colours and the saved file are
 * the same before and after each drawing mode and each exporter. The state is taken as text, by
 * typing kTellAll and reading back state.k, and is stripped of values that may change with any
 * frame. Further tests check that components are seen, and written to files, with their own
 * colours, radii and resolution.
 */
#include <algorithm>
#include <cstring>
#include <fstream>
#include <sstream>

#include <gtest/gtest.h>

#include "support/screen.h"
#include "support/session.h"

namespace vortikal {
namespace {

/// Two rings with all that a component can have of its own.
constexpr char kRings[] =
    "torus 2 2 24; colour 0 red; colour 1 white; mcyl 0 .3; mcyl 1 .6; nseg 1 5; ncur 1 2; twfix; twist = 7\n";
// A single component with its own colour and radius, as a counterpart to the rings.
constexpr char kKnot[] = "torus 2 3 24; colour 0 red; mcyl 0 .3; nseg 5; ncur 2\n";
constexpr char kTellAll[] = "param; colour; save state.k";

/// Without the flags that ask for a frame, the rate of frames and the counts of quads and errors.
std::string without_flags(const std::string& answer) {
  // locdirty comes first, because "dirty = " is also its tail and would leave "loc" behind. The
  // search for the end of the value starts after the name, which contains blanks itself. A value
  // at the very end of the text is erased up to the end.
  std::string kept = answer;
  for (const char* name : {"locdirty = ", "dirty = ", "fps = ", "npoly = ", "panic = "})
    for (std::size_t at; (at = kept.find(name)) != kept.npos;)
      kept.erase(at, kept.find_first_of(" \t\n", at + std::strlen(name)) - at);
  return kept;
}
/// From the first component on; the date stands before it.
std::string components_of(const std::string& file) {
  // Without "comp" in the file, substr() throws std::out_of_range, so an unreadable file cannot
  // pass as an unchanged one.
  return file.substr(file.find("comp"));
}

TEST(DrawingReadsWindow, NoModeChangesParametersColoursOrTheSavedFile) {
  Screen screen({"-nopanels"});
  screen.type(std::string("resize 100 100;") + kRings + kTellAll);
  const auto state = [&] {
    const std::string answer = without_flags(screen.type(kTellAll));
    std::ostringstream file;
    file << std::ifstream(screen.folder() + "/state.k").rdbuf();
    return answer + components_of(file.str());
  };
  const std::string before = state();
  // An empty answer would equal itself in all the comparisons below, so first a known parameter
  // has to be found in it.
  ASSERT_NE(before.find("sradius = 0.9"), before.npos);
  for (char letter : std::string("scVlbpfCthaLqEAFwkTxunDS")) {
    // After the frame it goes back to mode s, so that the states are read in the same mode.
    screen.type(std::string("mode ") + letter + "; disp t; mode s");
    EXPECT_EQ(state(), before) << letter;
  }
  screen.type("mode sbx 0; mode cB 1; disp t");
  // Nothing is saved here, so the answer can only match the beginning of before, which goes on
  // with the file.
  EXPECT_TRUE(before.starts_with(without_flags(screen.type("param; colour")))) << "by letters";
}

TEST(DrawingReadsWindow, ComponentsHaveTheirColoursAndRadii) {
  Screen screen({"-nopanels"});
  screen.type("resize 200 200");
  // Starts from a full reset and counts the pixels whose three channels satisfy wanted.
  const auto count = [&](const std::string& lines, auto wanted) {
    screen.type("reset all;" + lines);
    const Picture picture = screen.picture();
    return std::count_if(picture.pixels.begin(), picture.pixels.end(),
                         [&](auto& p) { return wanted(p[0], p[1], p[2]); });
  };
  // Green and blue must stay below a fifth of red, so that white highlights and the grey
  // background do not count.
  const auto red = [](int r, int g, int b) { return r > 100 && 5 * g < r && 5 * b < r; };
  const auto black = [](int r, int g, int b) { return r + g + b < 10; };
  const auto lit = [](int r, int, int) { return r > 8; };
  for (const char* lines : {"colour 0 red; mode cb; disp t; undo; undo; mode s", "colour 0 red; mode sb 0",
                            "colour 0 red; mode c 0", "mode V; cradius = .9; colour 0 red", "mode sV; colour 0 red"})
    EXPECT_GT(count(std::string("torus 2 2; scale 1;") + lines, red), 1000) << lines;
  // The trefoil 3.1 has one component and 6.3.2 has three. Those that were given no colour must
  // not come out black.
  EXPECT_LT(count("load 3.1; colour 0 red; load 6.3.2", black), 20);
  EXPECT_GT(count("torus 2 2; mode cb 0; torus 2 3; mode l; 3dop line width 9", lit), 300);  // no letters of its own
  EXPECT_LT(count("torus 2 3; colour 0 red; braid abababab; chain 9", black), 20);
  // The glow does not follow the cylinder radii, so the counts are equal to the pixel.
  EXPECT_EQ(count("torus 2 3; dfunc glowing; mcyl all .9", lit), count("torus 2 3; dfunc glowing", lit));

  // The link is deleted, so red can only come from the ball; a second one on the other side about
  // doubles it.
  const std::string ball = "delete all; scenery on; scenery scale 6; scenery object eobj/rsphere 7 0 0";
  const auto one = count(ball, red);
  EXPECT_GT(one, 100);
  EXPECT_NEAR(count(ball + "; scenery object eobj/rsphere -7 0 0", red), 2 * one, one / 4);
}

class ExportsRead : public Session {};

TEST_F(ExportsRead, NoExporterChangesParametersColoursOrTheSavedFile) {
  const auto state = [&] {
    const std::string answer = without_flags(type(kTellAll));
    return answer + components_of(read_file("state.k"));
  };
  for (const char* scene : {kRings, kKnot})
    for (const char* look : {"mode s", "mode s; psmode = 13", "mode s; psmode = 30", "mode cb", "mode V", "mode x"}) {
      type(std::string("reset all;") + scene + look + "; mrcout -size 8; Debug = 1");
      // Taken once for a look and not for each exporter. A change would carry over to the
      // exporters after it, so the assertion stops at the first.
      const std::string before = state();
      for (const char* line :
           {"psout a",  "psout a .4", "psout a broken", "stlout a", "objout a", "lobjout a", "export a.obj", "jvxout a",
            "povray a", "dxf a",      "sdxf a",         "sdl a",    "psdl a",   "slout a",   "pfdxf a",      "pgdxf a",
            "kpath a",  "pdxf a",     "qmap a",         "vertex a", "mrcout a", "anout a",   "save a.vect"}) {
        type(line);
        ASSERT_EQ(state(), before) << scene << look << "; " << line;
      }
    }
}

TEST_F(ExportsRead, ThePathGoesByTheComponentsOwnResolution) {
  type("unknot 20 8; ncur 6; nseg 5; kpath a 0 ncur; smart = false; kpath b");
  EXPECT_EQ(std::ranges::count(read_file("a"), '\n'), 20);
  // With smart off the path has ncur points for a bead: 20 * 6 = 120 lines.
  EXPECT_EQ(std::ranges::count(read_file("b"), '\n'), 120);
}

TEST_F(ExportsRead, FilesHoldTheHuesThatAreSeen) {
  type("torus 2 2; hstart = 0; hincr = 120; save a.vect");
  EXPECT_NE(read_file("a.vect").find("1.000000 0.000000 0.000000 1"), std::string::npos);
  // White for component 1 leaves component 0 at its hue, red at hstart = 0.
  EXPECT_EQ(type("colour 1 white; colour 0"), "colour 0 rgb:1.000000/0.000000/0.000000\n");
}

}  // namespace
}  // namespace vortikal
