/*
 * Writes figures with `psout` and `pdfout` and checks them in two ways: by the text of the
 * PostScript file and by what Ghostscript paints from it. `ink` gives the box that is really
 * painted, and `print` with `colour_at` tells which colour lies at a place of the link. For the
 * latter a test fixes the phantom extent and colours one component red and the others blue, so
 * that the colour at a crossing names the upper strand. Options last from line to line, so the
 * order of the lines within a test matters.
 */
#include <algorithm>
#include <array>
#include <cmath>
#include <cstdio>
#include <filesystem>
#include <set>

#include "command/command.h"
#include "command/trust.h"
#include "core/files.h"
#include "core/link.h"
#include "core/output.h"
#include "core/strings.h"
#include "platform/process.h"
#include "support/session.h"
#include "tangle/holders/placed_tangles.h"

namespace vortikal {

namespace {

using Box = std::array<double, 4>;

/// The numbers behind a word of a text.
Box read_box(const std::string& text, const std::string& word) {
  // Stays at zeros if the word is missing; the failure is noted and the test goes on.
  Box box{};
  const std::size_t at = text.find(word);
  EXPECT_NE(at, std::string::npos) << word << " in " << text.substr(0, 300);
  if (at != std::string::npos)
    std::sscanf(text.c_str() + at + word.size(), "%lf %lf %lf %lf", &box[0], &box[1], &box[2], &box[3]);
  return box;
}

/// Prints a file and gives what Ghostscript says.
std::string ghostscript(const std::vector<std::string>& options, const std::string& file) {
  // The options and the file reach gs through "$@", so the shell doesn't read them again and names
  // may hold any characters. The last word only fills $0. The error stream is joined in, as the
  // bbox device writes its answer there.
  std::vector<std::string> words{"sh", "-c", "exec gs -q -dSAFER -dBATCH -dNOPAUSE \"$@\" 2>&1", "gs"};
  words.insert(words.end(), options.begin(), options.end());
  words.push_back(file);
  const ProcessResult result = run_program(words);
  EXPECT_EQ(result.status, 0) << file << ": " << result.output;
  return result.output;
}

}  // namespace

class Figure : public Session {
 protected:
  ~Figure() override {
    type("mode s");
    remove_temporary_folder();
  }
  static Box ink(const std::string& file) {
    // The box comes from the painted marks, not from the one that the file claims for itself.
    return read_box(ghostscript({"-sDEVICE=bbox"}, file), "%%HiResBoundingBox:");
  }
  /// The printed page, a pixel for each point.
  static std::string print(const std::string& file) {
    // At 72 dots per inch a pixel is a point, and the page is cropped to the bounding box of the
    // file.
    ghostscript({"-sDEVICE=ppmraw", "-r72", "-dEPSCrop", "-sOutputFile=page.ppm"}, file);
    return read_file("page.ppm");
  }
  /// What a page of 540 points shows at a place of the link, when the phantom extent is -10 -10 10 10: "red", "blue"
  /// ...
  static std::string colour_at(const std::string& page, double x, double y) {
    // The pixels are the last 540 x 540 x 3 bytes, so the header can have any length.
    const std::size_t pixels = page.size() - 3 * 540 * 540;
    // 20 units on 540 points make 27 points for each unit, with the origin at pixel 270. Rows run
    // downwards, so y is subtracted. The place (6, 0) is column 432 in row 270.
    const auto* p = reinterpret_cast<const unsigned char*>(page.data()) + pixels +
                    3 * (int(270 - 27 * y) * 540 + int(270 + 27 * x));
    // Whatever is neither light nor more red than blue counts as blue, black too.
    return p[0] > 200 && p[1] > 200 ? "white" : p[0] > p[2] ? "red" : "blue";
  }
};

/// The other components become blue.
void colour_red(int component) {
  for (int k = 0; k < link.component_count; ++k) {
    ComponentRecord& c = link.component[k];
    c.red = k == component, c.green = 0, c.blue = k != component;
  }
}

TEST_F(Figure, EveryModePrintsInsideItsBoxAndInTheSamePlace) {
  // The length is given because the pixels contain zero bytes, which would otherwise end the
  // string.
  write_file("psout.pgm", "P5\n# 2 x 2\n2 2\n255\n" + std::string("\x00\xff\xff\x00", 4));
  type("torus 2 3 40\npslinewidth=.3");
  Box first{};
  // Mode 1 comes first, as its ink is the measure for the others.
  for (int mode : {1, 0, 2, 3, 4, 5, 10, 11, 13, 30, 40, 41, 42, 43, 44, 45, 100, 101}) {
    const std::string answer = type("psmode=" + std::to_string(mode) + "\npsout k");
    ASSERT_NE(answer.find("PostScript written to file `k.eps'."), std::string::npos) << answer;
    const Box page = read_box(read_file("k.eps"), "%%BoundingBox:"), drawn = ink("k.eps");
    if (mode == 1) first = drawn;
    EXPECT_EQ(page, (Box{36, 126, 576, 666}));
    for (int i = 0; i < 2; ++i) {
      EXPECT_GE(drawn[i], page[i]) << mode;
      EXPECT_LE(drawn[i + 2], page[i + 2]) << mode;
      // The sum of two opposite sides is twice the middle, so the drawings may be off centre by 2
      // points against each other.
      EXPECT_NEAR(drawn[i] + drawn[i + 2], first[i] + first[i + 2], 4) << mode;
    }
    // Strings are thinner than the tube: half a radius in place of a whole one, on either side.
    EXPECT_NEAR(drawn[2] - drawn[0], first[2] - first[0], mode >= 40 && mode < 100 ? 40 : 4) << mode;
  }
  type("line from 0 0 0 to 9 0 0 edges 1\nmode V\npsmode=10\npsout k");  // one long patch beside the other
  // A patch that is far longer than the others must not reach past the left side of the page at
  // 36.
  EXPECT_GE(ink("k.eps")[0], 35.9);
  // An unknown mode has to be refused before a file is opened.
  EXPECT_EQ(type("psmode=7\npsout never"), "*** Unknown psmode.\n");
  EXPECT_FALSE(std::filesystem::exists("never.eps"));
}

TEST_F(Figure, TheUpperStrandIsSeenAtEveryCrossing) {
  // Long strands that run up and down, so that the nearer one isn't the one whose middle is nearer.
  type("psop phantom -10 -10 10 10\nauto-colour=f\nscmode=4\nsmart=f\npsbackface=1");
  type("lua . a={{x=-9,y=0,z=-9},{x=0,y=0,z=0},{x=9,y=0,z=9}} b={{x=6,y=-8,z=2},{x=6,y=0,z=2},{x=6,y=8,z=2}}");
  type(
      "lua . c={{x=-6,y=-8,z=-2},{x=-6,y=0,z=-2},{x=-6,y=8,z=-2}} for _,p in ipairs{a,b,c} do addComponentVX(p,false) "
      "end");
  // The Lua variables last from one line to the next, which is how the second line could use a and
  // b.
  ASSERT_EQ(link.component_count, 3);
  colour_red(0);
  for (int mode : {44, 45, 13, 10}) {
    type("pslinewidth=-1\npsmode=" + std::to_string(mode) + "\npsout k");
    const std::string page = print("k.eps");
    // At x = 6 the red strand has z = 6 and passes over the one at 2. At x = -6 it has z = -6 and
    // passes under the one at -2. The place (0, 5) lies beside all three and has to stay white.
    EXPECT_EQ(colour_at(page, 6, 0), "red") << mode;
    EXPECT_EQ(colour_at(page, -6, 0), "blue") << mode;
    EXPECT_EQ(colour_at(page, 0, 5), "white") << mode;
  }
  // Three strands, each over the next: only pieces can be put in order.
  type(
      "delete all\nlua . a={{x=-8,y=-4,z=3},{x=8,y=-4,z=-3}} b={{x=6,y=-8,z=3},{x=-2,y=8,z=-3}} "
      "c={{x=2,y=8,z=3},{x=-6,y=-8,z=-3}}");
  type(
      "lua . for _,p in ipairs{a,b,c} do table.insert(p,2,{x=(p[1].x+p[2].x)/2,y=(p[1].y+p[2].y)/2,z=0}) "
      "addComponentVX(p,false) end");
  // At (-4, -4), for example, strand 0 has z = 1.5 and strand 2 has z = -1.5. The other two
  // crossings have the same heights, so the three strands lie over each other in a circle.
  const struct {
    int upper, lower;
    double x, y;
  } crossings[] = {{0, 2, -4, -4}, {1, 0, 4, -4}, {2, 1, 0, 4}};
  for (int mode : {44, 45, 13})
    for (const auto& [upper, lower, x, y] : crossings) {
      // Only the strand that should be on top is red, so one pixel decides.
      colour_red(upper);
      type("psmode=" + std::to_string(mode) + "\npsout k");
      EXPECT_EQ(colour_at(print("k.eps"), x, y), "red") << mode << " " << upper << " over " << lower;
    }
  // A single stroke that runs over a strand, turns and runs under it.
  type(
      "delete all\nlua . a={{x=-8,y=-8,z=3},{x=0,y=8,z=0},{x=8,y=-8,z=-3}} b={{x=-9,y=2,z=0},{x=0,y=2,z=0},"
      "{x=9,y=2,z=0}} for _,p in ipairs{a,b} do addComponentVX(p,false) end");
  colour_red(0);
  for (int mode : {44, 45}) {
    type("psmode=" + std::to_string(mode) + "\npsout k");
    const std::string page = print("k.eps");
    // The red stroke meets y = 2 at x = -3 with z = 1.125, above the blue strand at 0, and again
    // at x = 3 with z = -1.125, below it.
    EXPECT_EQ(colour_at(page, -2.83, 2), "red") << mode;
    EXPECT_EQ(colour_at(page, 2.83, 2), "blue") << mode;
  }
  // Long strokes that pass close to each other: the lower strand stops on both sides of the upper one.
  const struct {
    const char* knot;
    double x, y, to_x, to_y;
  } gaps[] = {{"ms/9.39", 0.221, -3.333, 0.367, 0.133},
              {"ms/7.7", -4.463, 2.435, 0.359, 0.237},
              {"mscl/3.1", 1, -1, 0.34, 0},
              {"mscl/10.100", 1, 1, 0, 0.34},
              {"ms/9.3.10", 4.511, 6.839, 0, 0.34},  // the strands nearly touch
              {"mscl/7.2", 0, 1, 0, 0.34},           // others turn back close to it
              {"mscl/10.72\nviewmatrix 0 1 0 0 0 1", 0, 0, 0.34, 0}};
  // The first place lies on the upper strand. The same offset is then taken to both sides of it,
  // where the gap in the lower strand has to show.
  for (const auto& [knot, x, y, to_x, to_y] : gaps) {
    type("load " + std::string(knot) + "\npsmode=44\npsout k");
    const std::string page = print("k.eps");
    EXPECT_NE(colour_at(page, x, y), "white") << knot;
    EXPECT_EQ(colour_at(page, x + to_x, y + to_y), "white") << knot;
    EXPECT_EQ(colour_at(page, x - to_x, y - to_y), "white") << knot;
  }
}

TEST_F(Figure, StringsAreWholeWhereTheyTurnAwayFromTheViewer) {
  type("psop phantom -10 -10 10 10\nauto-colour=f\nscmode=4\nsradius=4\npsmode=44");
  // In the first row the strand comes from the left, rises straight towards the viewer at (0, 0)
  // and leaves downwards. The place (0.3, 0.3) is on the outer side of that corner, where two
  // separate strokes would leave a notch.
  const struct {
    const char* beads;
    double x, y;
  } corners[] = {
      {"{x=-8,y=0,z=-2},{x=0,y=0,z=-2},{x=0,y=0,z=2},{x=0,y=-8,z=2}", 0.3, 0.3},
      {"{x=-8,y=2,z=4},{x=0,y=2,z=4},{x=6,y=2,z=4},{x=6,y=1,z=-4},{x=0,y=-3,z=-4},{x=-6,y=-7,z=-4}", 4.3, 0.4},
      {"{x=-8,y=-8,z=0},{x=-8,y=8,z=0},{x=8,y=8,z=0}", -8.8, -2},
  };
  for (const auto& [beads, x, y] : corners) {
    type("delete all\nlua . addComponentVX({" + std::string(beads) + "},false)");
    colour_red(0);
    type("psout k");
    EXPECT_EQ(colour_at(print("k.eps"), x, y), "red") << beads;
  }
  // The gap beside one leg of a turn leaves the other one whole.
  const struct {
    const char* knot;
    double x, y;
  } turns[] = {{"10.17", -7.597, -8.76}, {"ms/0.1", 0.812, 6.849}};
  for (const auto& [knot, x, y] : turns) {
    type("sradius=.9\nload " + std::string(knot) + "\npsout k");
    EXPECT_NE(colour_at(print("k.eps"), x, y), "white") << knot;
  }
  // Cut strokes overlap, so that no seam shows.
  type("load ms/4.1\npsout k");
  // A P0 line holds the four points of a curve, the first two numbers being its start and the last
  // two its end.
  std::set<std::pair<double, double>> starts;
  std::vector<std::pair<double, double>> ends;
  for (const std::string& line : string_split(read_file("k.eps"), "\n")) {
    double p[8];
    if (!line.ends_with(" P0") || std::sscanf(line.c_str(), "%lf %lf %lf %lf %lf %lf %lf %lf", p, p + 1, p + 2, p + 3,
                                              p + 4, p + 5, p + 6, p + 7) != 8)
      continue;
    starts.emplace(p[0], p[1]);
    ends.emplace_back(p[6], p[7]);
  }
  EXPECT_GT(ends.size(), 7u) << "some are cut";
  // Strokes that merely met would share a point. The comparison is exact, as both numbers are read
  // from the same text format.
  for (const auto& end : ends) EXPECT_FALSE(starts.contains(end)) << end.first << " " << end.second;
  // A smooth strand has one stroke for each bead, however wide the gaps are.
  for (const char* gaps : {"sradius=1\npserase=2", "sradius=.3\npserase=12"}) {
    type("load 9.32\n" + std::string(gaps) + "\npsout k");
    // A stroke cut in two would raise the count above the number of beads.
    const auto is_stroke = [](const std::string& line) { return line.ends_with(" P0"); };
    EXPECT_EQ(std::ranges::count_if(string_split(read_file("k.eps"), "\n"), is_stroke), link.bead_count) << gaps;
  }
}

TEST_F(Figure, CrossingsAndClustersAreMarked) {
  type("torus 2 3 40\npsmode=40\npsxing=2\npsout k");
  const std::string file = read_file("k.eps");
  int marks = 0;
  // Adds 1 for each line that marks a negative crossing.
  for (const std::string& line : string_split(file, "\n")) marks += line.find(" -1 crossing  % crossing ") != line.npos;
  EXPECT_EQ(marks, 3) << "a left trefoil";
  // The settings add up: each figure also has those of the rows before it. `ink` fails the test if
  // Ghostscript can't print one of them.
  for (const char* setting : {"psxing=1", "psxing=5", "psmode=4", "psclusters=1", "psold=1"}) {
    type(std::string(setting) + "\npsout k");
    ink("k.eps");
  }

  // This definition takes its two numbers off the stack and paints nothing.
  EXPECT_NE(read_file("k.eps").find("draw the       clusters.\n\n      /ClusterMark {pop pop} def\n"),
            std::string::npos);

  // A tube that leans towards the viewer hides no part of its mark.
  type("psold=0\npsclusters=0\npsxing=2\npsmode=13\npslinewidth=-1\npsop phantom -10 -10 10 10\ndelete all");
  type("lua . a={{x=-6,y=0,z=-9},{x=0,y=0,z=0},{x=6,y=0,z=9}} b={{x=2,y=-8,z=-4},{x=2,y=1,z=-4},{x=2,y=8,z=-4}}");
  type("lua . for _,p in ipairs{a,b} do addComponentVX(p,false) end");
  type("psout k");
  const std::string page = print("k.eps");
  // The upper tube crosses at (2, 0) with z = 3 over the strand at -4. The two places lie close to
  // that crossing, left and right of its middle, and have to show the white of the mark.
  for (double side : {-0.13, 0.13}) EXPECT_EQ(colour_at(page, 2 + side, 0.08), "white");

  // Nor does a string that begins to rise there.
  type("delete all\nlua . a={{x=-6,y=0,z=1},{x=-3,y=0,z=0},{x=3,y=0,z=0},{x=6,y=0,z=1}}");
  // Only a was set anew; b is still the strand of the drawing before.
  type("lua . for _,p in ipairs{a,b} do addComponentVX(p,false) end\npsmode=45\npsout k");
  EXPECT_EQ(colour_at(print("k.eps"), 2.13, 0.08), "white");

  // A string above a mark hides it, also where one that hardly touches it from below is painted last.
  type("delete all\nlua . a={{x=-6,y=0,z=0},{x=6,y=0,z=0}} c={{x=-6,y=.3,z=.8},{x=6,y=.3,z=.8}}");
  type("lua . d={{x=-2,y=-.6,z=2.3},{x=2.3,y=-.6,z=.2}}");
  type("lua . for _,p in ipairs{a,b,c,d} do addComponentVX(p,false) end\npsout k");
  // Strand c runs 0.8 above a and only 0.3 beside it, so it covers the mark where a crosses b at
  // (2, 0).
  EXPECT_NE(colour_at(print("k.eps"), 2.08, 0.04), "white");

  // Strings round the corners between distant beads, and marks lie on the strings, also where these lean.
  for (const auto& [lines, crossings] :
       {std::pair{"load ms/4.1\npsxing=1", 4}, {"load ms/5.1\npsxing=2\npsmode=41", 6}}) {
    type(lines);
    EXPECT_EQ(type("psout k").find("***"), std::string::npos) << lines;
    const std::string strings = print("k.eps");
    marks = 0;
    for (const std::string& line : string_split(read_file("k.eps"), "\n")) {
      double x, y;
      // Each mark begins with its place in the coordinates of the link; lines without two leading
      // numbers aren't marks.
      if (line.find("crossing  % crossing") == line.npos || std::sscanf(line.c_str(), "%lf %lf", &x, &y) != 2) continue;
      ++marks;
      // A mark that had slipped off its string would lie on white paper.
      EXPECT_NE(colour_at(strings, x, y), "white") << lines << line;
    }
    EXPECT_EQ(marks, crossings);
  }
  // The gap below a marked strand stays where the lower one rises towards the viewer.
  type("load mseq/9_6\nfitto 7\npsmode=40\npsout k");
  EXPECT_EQ(colour_at(print("k.eps"), -3.71, 0.19), "white");

  // Marks change nothing about the strings, also where one lies in a turn.
  type("load 10_97\nviewmatrix 0.118 0.551 -0.826 0.808 -0.537 -0.242\npsxing=0\npsout plain\npsxing=2\npsout k");
  std::vector<std::string> strokes[2];
  // Collects the strokes of the figure without marks and of the one with them, in the order of
  // painting. They have to agree as text, number for number.
  for (int i = 0; i < 2; ++i)
    for (const std::string& line : string_split(read_file(i ? "k.eps" : "plain.eps"), "\n"))
      if (line.ends_with(" P0") || line.ends_with(" P1")) strokes[i].push_back(line);
  EXPECT_FALSE(strokes[0].empty());
  EXPECT_EQ(strokes[0], strokes[1]);
}

TEST_F(Figure, ABrokenSurfaceStandsApart) {
  type("torus 2 3 40\nnsegments=40\npsmode=2\npslinewidth=-1\nbroff=.5\npsop bbox smallest\npsscale=10");
  type("psold=1\npsout k");
  const Box whole = ink("k.eps");
  const std::string answer = type("psout k broken");
  EXPECT_NE(answer.find("Drawing as a broken surface.\n"), std::string::npos) << answer;
  const Box broken = ink("k.eps");
  // At 10 points for each unit, 4 * .5 = 2 units outwards make 20 points on either side, so the
  // broken figure is 40 points wider.
  EXPECT_NEAR(broken[2] - broken[0], whole[2] - whole[0] + 2 * 10 * 4 * .5, 1.5) << "four normals times broff outwards";

  type("psscale=-1\npsop pagesize 300 200\npsop bbox fullpage\npsout k broken");
  const Box small = ink("k.eps");
  // With the scale left to the program, the pieces that were moved outwards have to be counted
  // when it fits the figure to the page.
  EXPECT_TRUE(small[0] >= 0 && small[1] >= 0 && small[2] <= 300 && small[3] <= 200) << "on its page";

  type("breakup f 2\npar0=1\npsout k broken");
  EXPECT_GT(std::ranges::count(read_file("k.eps"), '\n'), 40 * 3 * 40) << "the plane has all pieces";
}

TEST_F(Figure, ATubeOfTwoSidesShowsBoth) {
  type("torus 2 3 60\nviewmatrix 1 0 0 0 .5 -.866\nnsegments=2\npsmode=1\npsout k");
  EXPECT_GT(std::ranges::count(read_file("k.eps"), '\n'), 60 * 3 * 2);
}

TEST_F(Figure, TubesOfFewBeadsHaveNoHolesAtTheirCorners) {
  type("load ms/7.2.8\nsmart=f\nrotate x 37\nrotate y 20\nrotate z 50\nrotate x 81\npsmode=2\npslinewidth=-1");
  // Counts the zero bytes of the printed page, a measure of how much dark ink lies on it.
  const auto ink_on_page = [this](const char* backs) {
    type(text_printf("psbackface=%s\npsout k", backs));
    return std::ranges::count(print("k.eps"), '\0');
  };
  const auto ink = ink_on_page("f");
  // The backs of the tube can be seen only through holes. If the corners are closed, drawing the
  // backs changes the count by no more than 0.2 percent.
  EXPECT_NEAR(double(ink_on_page("t")), double(ink), 0.002 * double(ink));
}

TEST_F(Figure, TheRainbowRunsOnceAlongEveryKindOfTube) {
  type("line from -9 0 0 to 9 0 0 edges 30\npsop phantom -10 -10 10 10\npsmode=11\ncyl-rad=2");
  for (const char* mode : {"s", "V", "x"}) {
    type("mode " + std::string(mode) + "\npsout k");
    // The place is 12.3 of 18 units along the line, about 0.68, where a colour circle that starts
    // at red has come to blue.
    EXPECT_EQ(colour_at(print("k.eps"), 3.3, 0.2), "blue") << mode;
  }
}

TEST_F(Figure, PagesShowMoreThanTheStrands) {
  // The ring leaves the middle and the corners of the page free, so colours found there come from
  // the options.
  type("unknot 40 8\npsmode=40\npsop phantom -10 -10 10 10");
  const struct {
    const char* lines;
    double x, y;
    const char* colour;
  } cases[] = {
      {"psop fancy draw 3\npsop fancy fill blue", 0, 0, "blue"},
      {"psop fancy draw 5\npsop fancy eofill red", 0, 0, "red"},
      {"psop fancy draw 9\npsop fancy circle blue\npsop fancy circle size 0 3", 2, 0, "blue"},
      {"psop fancy draw 17\npsop fancy bbox red", 9, 9, "red"},
      {"psop clip circle", 9, 9, "white"},
      {"psop clip off\npsop fancy draw 1\npsop frame circle 0 5\npsop frame colour red\npsop frame linewidth 1", 5, 0,
       "red"},
      {"psop frame circle 0 7", 7, 0, "red"},
  };
  // Nothing is reset between the rows, so each one adds to the options before it. The clip circle,
  // for instance, has to cut away the red that the row before put into the corner.
  for (const auto& [lines, x, y, colour] : cases) {
    type(lines);
    type("psout k");
    EXPECT_EQ(colour_at(print("k.eps"), x, y), colour) << lines;
  }
  // A frame finds room on the page, and what is hidden has none.
  type("psop phantom none\npsop frame circle 2\npsop bbox smallest\npsout k");
  const Box page_box = read_box(read_file("k.eps"), "%%BoundingBox:"), framed = ink("k.eps");
  // With the smallest box, the frame is the outermost thing on the page and should fill its width.
  EXPECT_NEAR(framed[2] - framed[0], page_box[2] - page_box[0], 2);
  type("torus 2 4 40\nhide 1\npsop frame path\npsout k\npsop bbox square");
  const std::string file = read_file("k.eps");
  // `torus 2 4` has two components and one is hidden. The first and the last match being the same
  // means that only one path was written.
  EXPECT_EQ(file.find(" toPS moveto"), file.rfind(" toPS moveto")) << "one path";
  // Of a link from a template the holders, without what lies in them.
  type("tholder cube\ntholder install q\ntangle 111111q\npsop frame off\npsop fancy draw 0");
  type("psop phantom -40 -40 40 40\npsop tholders on\npsop tholders fillcolour red blue\npsout k");
  const std::string page = print("k.eps");
  const std::vector<PlacedTangleHolder> tangles = tangleHolderForDisplay();
  ASSERT_EQ(tangles.size(), 6u);
  // The extent is 40 here, while `colour_at` reckons with 10, so the places are divided by 4.
  EXPECT_EQ(colour_at(page, tangles[5].centre.x / 4, tangles[5].centre.y / 4), "blue");
  type("psop phantom none\npsop tholders scale 2\npsout k");
  const Box box = read_box(read_file("k.eps"), "%%BoundingBox:"), discs = ink("k.eps");
  // Holders drawn at twice their size need a larger box; 0.1 allows for rounding.
  for (int i = 0; i < 2; ++i) EXPECT_TRUE(discs[i] >= box[i] - 0.1 && discs[i + 2] <= box[i + 2] + 0.1) << i;
  type("torus 2 3");
  // Another link has no holders, and undo has to bring them back together with the old one.
  EXPECT_EQ(tangleHolderForDisplay().size(), 0u);
  type("undo");
  EXPECT_EQ(tangleHolderForDisplay().size(), 6u);
}

TEST_F(Figure, SpunKnotsAreDrawnAndTheirPlaneIsNoted) {
  type("torus 2 3 60\n4dss = 12\nsplane 0 30\nspin 0 0 0\nmode h\npsmode=1\npsout k");
  const Box page = read_box(read_file("k.eps"), "%%BoundingBox:"), drawn = ink("k.eps");
  EXPECT_NEAR(drawn[3] - drawn[1], page[3] - page[1], 2);
  type("psmode=40\npsout strings");
  // The surface comes out the same in mode 40 as in mode 1, pixel for pixel.
  EXPECT_EQ(print("strings.eps"), print("k.eps")) << "a surface has no strings";
  // Two triangles of 16 strips for each edge; the spun knot has far fewer patches.
  type("suspend 60 20 10\npsout k");
  // Only the part after this mark is searched, so that definitions in the prolog don't count as
  // patches.
  const std::string suspension = read_file("k.eps"), data = suspension.substr(suspension.find("% Begin data"));
  // Each name becomes one character that can be counted. The least is 2 * 16 * 60 = 1920 patches.
  EXPECT_GE(std::ranges::count(string_replace_all(data, "Patch0", "@"), '@'), 2 * 16 * 60);
  type("mode s\nshow +spin\npsout k");
  EXPECT_NE(read_file("k.eps").find("/SpinPlane3x "), std::string::npos);
  type("reset");
}

TEST_F(Figure, OneLineOfThePrologWidensAllStrings) {
  type("unknot 40 8\npsop phantom -10 -10 10 10\npsmode=44\ncolour 0 red\npsout k");
  EXPECT_EQ(colour_at(print("k.eps"), 9, 0), "white");
  // The finished file is edited as a user might do it by hand. As `thick` is defined through
  // `thin`, one number widens both, and the string then reaches the place that was white.
  write_file("k.eps", string_replace_all(read_file("k.eps"), "/thin 12.", "/thin 81."));
  EXPECT_EQ(colour_at(print("k.eps"), 9, 0), "red");
  EXPECT_NE(read_file("k.eps").find("/thick {thin "), std::string::npos);
  type("reset all");
}

TEST_F(Figure, BeadsAndCylindersAreDrawnByDepth) {
  type("torus 2 3 20\nmode cb");
  // With a limit of 100 no stick is divided, so there is one fragment for each of the 20.
  const std::string answer = type("psout k 100");
  EXPECT_NE(answer.find("Number of fragments = 20.\n"), std::string::npos) << answer;
  EXPECT_EQ(read_box(read_file("k.eps"), "%%BoundingBox:"), (Box{36, 126, 576, 666}));
  type("ccmode=4\npsout k .2");
  const Box drawn = ink("k.eps");
  EXPECT_GE(drawn[1], 126);
  EXPECT_LE(drawn[3], 666);
  EXPECT_EQ(type("psout never 0"), "*** bad value for subdivision limit\n");
  EXPECT_EQ(type("pssdl = 0\npsout never"), "*** bad value for subdivision limit\n");
  // The .2 given with `psout k` was kept as the parameter, and neither of the refused zeros has
  // replaced it.
  EXPECT_EQ(par.pssdl, 0.2);

  // Every stick ends behind its nearer bead, also where both lie at one depth up to rounding.
  type("reset\ntorus 3 3\nmode cb\nbradius=.7\ncradius=.3\npsout k");
  const std::string figure = read_file("k.eps");
  int ends = 0;
  for (const std::string& line : string_split(figure, "\n")) {
    double x, y, to_x, to_y;
    int component;
    // A stick is a line with both of its ends and `uc` with the component number.
    if (std::sscanf(line.c_str(), "%lf %lf %lf %lf uc%d", &x, &y, &to_x, &to_y, &component) != 5) continue;
    // Looks for the bead at the far end of the stick by its text, so the format has to be the one
    // of the file.
    const std::size_t bead = figure.find(text_printf("\n%.2f %.2f bd%d\n", to_x, to_y, component));
    // Where a stick is cut, its piece ends at no bead and has nothing to compare.
    if (bead == std::string::npos) continue;
    ++ends;
    // Later lines paint over earlier ones, so the bead has to come after the stick to cover its
    // end.
    EXPECT_LT(figure.find(line), bead) << line;
  }
  // Guards against a change of format that would make the loop skip everything.
  EXPECT_GT(ends, 50);

  // Beads thinner than their sticks lie hidden in them, however steep these are.
  type("reset\nunknot 20 5\nmode cb\nviewmatrix 1 0 0  0 .5 .866\nbradius=.4\ncradius=.5\npsout k");
  std::vector<std::pair<double, double>> sticks;
  int hidden = 0;
  for (const std::string& line : string_split(read_file("k.eps"), "\n")) {
    double x, y, to_x, to_y;
    if (std::sscanf(line.c_str(), "%lf %lf %lf %lf", &x, &y, &to_x, &to_y) == 4) sticks.emplace_back(x, y);
    if (!line.ends_with(" bd0") || std::sscanf(line.c_str(), "%lf %lf", &x, &y) != 2) continue;
    ++hidden;
    // Holds only the sticks painted so far. One that starts within 10 points of the bead would
    // mean that the bead was painted on top of its own stick.
    for (const auto& [a, b] : sticks) EXPECT_GT(std::hypot(a - x, b - y), 10) << line;
  }
  EXPECT_EQ(hidden, 20);
}

TEST_F(Figure, NamesAreTakenAsTheyAre) {
  type("torus 2 3 20");
  // Characters with a meaning for the shell or in PostScript strings, which must end up in the
  // file name unchanged.
  const std::string name = "a b;c'(d)\\$(touch x)%&>'[e]";
  for (const char* command : {"psout", "pdfout", "export"}) {
    type(std::string(command) + " \"" + name + "\"");
  }
  EXPECT_TRUE(read_file(name + ".eps").starts_with("%!PS-Adobe-2.0 EPSF-2.0\n"));
  EXPECT_TRUE(read_file(name + ".pdf").starts_with("%PDF"));
  EXPECT_TRUE(read_file(name + ".obj").starts_with("# "));
  // Just the three figures may be there: a name that was split or run as a command would leave
  // other files, and so would a forgotten temporary one.
  EXPECT_EQ(std::distance(std::filesystem::directory_iterator("."), {}), 3);
  type("psop name on");
  for (const auto& [lines, label] : {std::pair{"name \"Knoten (7-4) für Anna\"", "Knoten (7-4) für Anna"},
                                     {"load 7.4", ""},
                                     {"load mscl/5.2*", "5.2*"}}) {
    type(lines);
    type("psout k");
    // Ghostscript gives back the text on the page, so the label is read as it was printed, with
    // its umlaut and brackets.
    EXPECT_EQ(string_trim(ghostscript({"-sDEVICE=txtwrite", "-sOutputFile=-"}, "k.eps")), label);
  }
  type("psop extension ps; pdfout k");
  EXPECT_NE(read_file("k.pdf").find("/FontFile"), std::string::npos) << "a PDF brings its fonts along";
}

TEST_F(Figure, AFailureIsReportedAndKeepsTheOldFile) {
  EXPECT_EQ(type("psout k"), "nothing to output\n");
  type("torus 2 3 20");
  write_file("k.pdf", "old");
  // One converter fails, one succeeds without writing anything, and one doesn't exist. Each has to
  // be reported as a failure, so the exit status alone can't decide.
  for (const char* converter : {"/bin/false", "/bin/true", "./nothing"}) {
    const std::string answer = type("pdfout -path " + std::string(converter) + "\npdfout k");
    EXPECT_NE(answer.find("*** no PDF was written to `k.pdf'"), std::string::npos) << answer;
    EXPECT_EQ(answer.find("PDF written"), std::string::npos) << answer;
  }
  // A failed conversion must not touch the PDF that was there before.
  EXPECT_EQ(read_file("k.pdf"), "old");
  // The last of these puts the setting back, and the default converter has to work as well.
  for (const char* converter : {"gs", "\"not set\""})
    EXPECT_NE(type("pdfout -path " + std::string(converter) + "\npdfout k").find("PDF written"), std::string::npos);
  EXPECT_EQ(type("psout no/such/folder/k").find("written to"), std::string::npos);
  // For the rest of the test, commands run at secure level 2, where `psout` must not write.
  const SecureScope scope(2);
  EXPECT_EQ(type("psout never").find("written to"), std::string::npos);
  EXPECT_FALSE(std::filesystem::exists("never.eps"));
}

TEST_F(Figure, OptionsAnswer) {
  // No row resets the options. In the first row 210 mm are 595.3 points; a margin of 36 on both
  // sides leaves a square of 523, and (841.9 - 523.3) / 2 gives its lower side at 159.
  const std::pair<const char*, const char*> cases[] = {
      {"psop pagesize 210mm 297mm\npsop pagesize",
       "PostScript pagesize custom 595.3 x 841.9 PostScript points, square bbox set to 36 159 559 683.\n"},
      {"psop pagesize L", "PostScript pagesize set to `letter' (8.5in X 11in, 612.0 X 792.0 PostScript points).\n"},
      {"psop pagesize 0 3", "*** neither width nor height may be zero\n"},
      {"psop pagesize 3xx 3",
       "*** Unrecognized unit, choose from (mm in cm ft).\n*** neither width nor height may be zero\n"},
      {"psop bbox big", "*** unrecognized option `big', use one of: square fullpage smallest\n"},
      {"psop name", "yes\n"},
      {"psop name on", "yes\n"},
      {"psop format \"%.1f%n\"", "*** `%.1f%n' is no format for a number, such as \"%.2f\"\n"},
      {"psop patchname a{b", "*** `a{b' can't be a name in PostScript\nPostScript patchname set to `Patch'\n"},
      {"psop patchname 3", "*** `3' can't be a name in PostScript\nPostScript patchname set to `Patch'\n"},
      {"psop phantom 1 2 3 4", "phantom knot enabled with extent: 1 2 3 4\n"},
      {"psop phantom none", "phantom knot disabled\n"},
      {"psop tholders colour red blue", "using 2 colours\ntholder output is ... off\n"},
      {"psop frame ring", "*** unknown option `ring', use one of: circle path plpath sphere colour linewidth\n"},
      {"psop frame path", "*** current knot not suitable\n"},
      {"psop extension ../x", "*** an extension holds no `/'\n"},
      {"psop extension", "*** needs the extension\n"},
  };
  for (const auto& [line, answer] : cases) EXPECT_EQ(type(line), answer) << line;
  // `psop name` without a word switches the label over. It is on after the table, so two of them
  // leave it on.
  type("torus 2 3 20\npsop format \"%.3f\"\npsmode=40\npsop name\npsop name\npsout k");
  const std::string file = read_file("k.eps");
  // Brackets in a PostScript string are escaped, and the figure still has to print.
  EXPECT_TRUE(file.find("(torus knot \\(2, 3\\)) dup") != file.npos);
  ink("k.eps");
}

}  // namespace vortikal
