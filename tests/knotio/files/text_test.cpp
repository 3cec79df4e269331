/*
 * Saves and loads knots as plain text, in the formats of other programs and as lattice letters.
 * Tables pair each input or format with the configuration, message or file content expected. The
 * tests also cover formats too coarse for the link: some refuse to write a file, others write it
 * and warn that it holds another knot. The coordinate format and the lattice method are global
 * settings, so tests that change them set them back at the end.
 */
#include <filesystem>

#include "core/link.h"
#include "knotio/objects/scene.h"
#include "render/appearance/component_colours.h"
#include "support/session.h"

namespace vortikal {
namespace {

class KnotText : public Session {
 protected:
  static std::string configuration() { return knot_from_scene().describeFilaments(); }
};

// The answer has to begin with the message, so an empty one accepts any answer. An empty
// configuration means that no link is left.
struct TextFile {
  const char *content, *configuration, *message;
};
// The octal bytes are the UTF-8 byte order mark; an octal escape ends after three digits, so the 3
// behind it is a vertex count. Lone carriage returns end lines as well, and two in a row make the
// blank line that separates components. Brackets and commas between numbers are skipped, and a
// comment line between beads also starts a new component.
const TextFile kTexts[] = {
    {"0 0 0\n1 0 0\n0 1 0\n", "3c", ""},
    {"\357\273\2773\r\n0 0 0\r\n1 0 0\r\n0 1 0\r\n", "3c", ""},
    {"0 0 0\r1 0 0\r\r0 1 0\r0 2 0\r", "2c:2c", ""},
    {"-1 0 0\n(1, 0, 0),\n<0,1,0>\n[+1e1\t2 {3}]", "4c", ""},
    {"0 0 0\n1 0 0\n\n0 1 0\n0 2 0\n# a comment\n0 3 0\n", "2c:2c:1c", ""},
    {"% open\n0 0 0\n1 0 0\n% closed\n1 1 1\n", "1o:1c", ""},
    {"Component 0 of 1 open\n0 0 0\n1 0 0\n", "1o", "Component 0 of 1 open\n"},
    {"2\n0 0 0\n1 0 0\n2 0 0\n", "2c", ""},
    {"4\n0 0 0\n1 0 0\n2 0 0\n", "3c", "*** warning: read 3 beads, expected 4\n"},
    {"1\n0.0 0.0 0.0\n", "", "*** bad value (1) for number of vertices in file\n"},
    {"5.000 6.000\n", "", "*** file has deeply inappropriate data on line #1, expecting three numbers\n"},
    {"1 2 3\n1 2 nan\n", "", "*** the file holds coordinates that are no numbers\n"},
    {"1.00 2.00 x\n", "", "*** file has deeply inappropriate data on line #1, expecting three numbers\n"},
    {"% no beads here\n", "", "*** read 0 beads: no line begins with three numbers\n*** aborting load\n"},
    {"1 10 0 0\n2 20 0 0\n", "2c", "Line #1 holds more than three numbers"},
    {"0 0 0\n1 0 0\n0 1 0\n0 0 1e-17\n", "4c", "The last bead lies on the first one: `refine drop 2e-17' takes"},
    {"1 2 3\n", "", "*** error reading file header from `x'\n"},
    {"VECT\n1 2 1\n2\n1\n0 0 0\n1 0 0\n", "", "*** error reading colour line, possible end of file\n"},
};
TEST_F(KnotText, PlainCoordinatesFromOtherProgramsLoad) {
  for (const TextFile& text : kTexts) {
    write_file("x", text.content);
    // A text that is refused leaves the link alone, so the link of the previous row must be gone
    // for the configuration to mean anything.
    type("delete all");
    const std::string answer = type("load x");
    EXPECT_EQ(configuration(), text.configuration) << text.content;
    EXPECT_TRUE(answer.starts_with(text.message)) << text.content << answer;
  }
  // A comment line that names a parameter sets it.
  write_file("x", "% cyl-rad 0.25\n1 2 3\n");
  type("load x");
  EXPECT_EQ(par.cyl_rad, 0.25);
}

struct Output {
  const char *format, *content;
};
// The height 1.5 shows how a format treats fractions: "13" and "int" round it to 2. The trace
// format writes the first point again to close the knot, so three beads give four rows.
const Output kTriangle[] = {
    {"ascii", "0 0 0\n1 0 0\n0 1.5 0\n"},
    {"oascii", "Component 0 of 1 closed\n0 0 0\n1 0 0\n0 1.5 0\n"},
    {"ming", "{3}\n0,\t 0,\t 0\n1,\t 0,\t 0\n0,\t 1.5,\t 0\n"},
    {"oneline", "3  0 0 0  1 0 0  0 1.5 0  \n"},
    {"trace",
     "4\n0 0.000000 0.000000 0.000000\n1 1.000000 0.000000 0.000000\n1 0.000000 1.500000 0.000000\n"
     "1 0.000000 0.000000 0.000000\n"},
    {"vect", "VECT\n1 3 1\n-3\n1\n0 0 0\n1 0 0\n0 1.5 0\n0.500000 0.000000 1.000000 1\n"},
    {"eobj", "# a knot\n3\n0 0 0\n1 0 0\n0 1.5 0\nl 0 1 2\n"},
    {"qhull", "3\n3\n0 0 0\n1 0 0\n0 1.5 0\n"},
    {"basepair", "a 0 0.000000 0.000000 0.000000\na 0 1.000000 0.000000 0.000000\na 0 0.000000 1.500000 0.000000\n"},
    {"13", "0 & 0 & 0\\\\\n1 & 0 & 0\\\\\n0 & 2 & 0\\\\\n"},
    {"int", "0 0 0\n1 0 0\n0 2 0\n"},
};
TEST_F(KnotText, OtherProgramsGetTheirFormats) {
  append_component({{0, 0, 0}, {1, 0, 0}, {0, 1.5, 0}}, true);
  link.name.clear();
  par.scmode = kOwnColours;  // own colours, not hues
  link.component[0].red = 0.5, link.component[0].green = 0, link.component[0].blue = 1;
  for (const Output& output : kTriangle) {
    EXPECT_EQ(type(std::string("save x ") + output.format), "knot saved to `x' as plain text\n");
    EXPECT_EQ(read_file("x"), output.content) << output.format;
  }
  type("save page html");
  EXPECT_NE(read_file("page.html").find("<pre>\n0.000000 0.000000 0.000000\n"), std::string::npos);
  type("save x.vect\nload x.vect");
  EXPECT_EQ(configuration(), "3c");
  EXPECT_FLOAT_EQ(link.component[0].blue, 1);

  // The format stays set for the saves that follow, until the last line of this test replaces it.
  EXPECT_EQ(type("save -c \"%.2f\""), "coordinate output format set to `%.2f'\n");
  type("save x.txt");
  EXPECT_EQ(read_file("x.txt"), "0.00 0.00 0.00\n1.00 0.00 0.00\n0.00 1.50 0.00\n");
  // The -a option appends, so the file then holds the triangle twice and loads as two components.
  type("save -a x.txt;load x.txt");
  EXPECT_EQ(configuration(), "3c:3c");
  // A format must take exactly one floating-point number and keep to a sensible width. Each of
  // these breaks that rule, and the answer has to show the former format still in force.
  for (const char* bad : {"%s", "%f%f", "%d", "%n", "%.100000f"})
    EXPECT_NE(type("save -c \"" + std::string(bad) + "\"").find("set to `%.2f'"), std::string::npos);
  // Only the first 11 characters are kept: the 4 of %.3f and 7 letters of the word.
  EXPECT_EQ(type("save -c \"%.3fmillimetres\""), "coordinate output format set to `%.3fmillime'\n");
  type("save -c \"%.15g\"");
}

TEST_F(KnotText, StepsThatWouldMakeAnotherLinkAreNoFile) {
  for (const std::string link :
       {"load mscl/5.2.1;scale 1.3", "load mscl/3.1;split cyl 10", "load mscl/5.2.1;split cyl 3"})
    for (const std::string format : {"news", "cube"}) {
      type(link + ";save x " + format);
      // No file may appear, because rounding these links to lattice steps would change them.
      EXPECT_FALSE(std::filesystem::exists("x")) << link << ' ' << format;
    }
  for (const std::string link : {"load mscl/5.2.1;translate .5 .5 .5", "load mscl/3.1;scale 1.4;jitter .1"}) {
    type(link + ";save x cube");
    // Removing succeeds only if the file was written, and it also clears the name for the next
    // round and the checks below.
    EXPECT_TRUE(std::filesystem::remove("x")) << link;
  }
  type("load mscl/5.2.1;translate 1e10 0 0;save x cube");
  EXPECT_FALSE(std::filesystem::exists("x")) << "its components would start at one place";
  type("load mscl/5.2.1;translate 4e9 0 0 0;save x news");
  EXPECT_FALSE(std::filesystem::exists("x")) << "no whole number tells how far they are apart";
}

TEST_F(KnotText, RoundingToAnotherKnotIsTold) {
  // The edge along x lies at height 1 and the strand along y crosses it at height 1.03. Rounded to
  // whole numbers both are at 1 and meet. The byte steps of locc are also too coarse for a gap of
  // 0.03, while six decimals and the short integers of locs keep it.
  append_component({{-5, 0, 1}, {5, 0, 1}, {0, 9, 3}}, true);
  append_component({{3, -8, 1}, {3, -8, 11}, {0, -5, 1.03}, {0, 5, 1.03}}, true);
  for (const auto& [format, told] : {std::pair("locf", false),
                                     {"locs", false},
                                     {"locc", true},
                                     {"loci", true},
                                     {"txt", false},
                                     {"html", false},
                                     {"int", true},
                                     {"13", true}})
    EXPECT_EQ(type(std::string("save x ") + format).find("another knot") != std::string::npos, told) << format;
  // At this size the coordinates are around 1e-8, so the six decimals of the page would show
  // nothing but zeros.
  EXPECT_NE(type("scale 1e-9;save x html").find("another knot"), std::string::npos);
}

TEST_F(KnotText, LatticeKnotsAreLetters) {
  append_component({{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 1, 0}}, true);
  // The first command switches to the old method and the last one switches back, since the choice
  // outlives the test.
  EXPECT_EQ(type("save ..newsud\nsave x newsud\nsave ..newsud"),
            "changed NEWSUD save to old method\nusing old method\nknot saved to `x' as NEWSUD\n"
            "changed NEWSUD save to new method\n");
  EXPECT_EQ(read_file("x"), "ENWS\n");
  append_component({{2, 0, 0}, {2, 0, 1}, {2, 0, 0}}, false);
  type("save x.news");
  // Small letters move without drawing: from the square's start at the origin, two steps east lead
  // to the strand at x = 2, which then goes up and down.
  EXPECT_EQ(read_file("x.news"), "ENWSeeUD\n");
  type("delete 0");
  // The edge from (0, 0, 0) to (1, 1, 0) is diagonal, so no single letter can stand for it.
  append_component({{0, 0, 0}, {1, 1, 0}, {0, 1, 0}}, true);
  EXPECT_NE(type("save x.news").find("not suitable"), std::string::npos);
  EXPECT_EQ(read_file("x.news"), "ENWSeeUD\n");  // a refusal leaves the old file
  // The open strand and the triangle are both there, and this format takes one component only.
  EXPECT_EQ(type("save x.news ming"), "*** must be a one component knot\n");
  EXPECT_EQ(read_file("x.news"), "ENWSeeUD\n");
  type("delete all");
  append_component({{0, 0, 0}, {1, 0, 0}}, false);
  type("save y.news;load y.news");
  EXPECT_EQ(configuration(), "1o");
}

}  // namespace
}  // namespace vortikal
