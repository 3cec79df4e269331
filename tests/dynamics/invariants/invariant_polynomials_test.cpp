/*
 * Checks knot polynomials, and the names found for knots, by typing commands that build a link and
 * comparing the answers. Expected values are either written out or follow from invariance: turning
 * a link must not change its polynomial, even where strands overlap in the view. Where no right
 * answer can be had, a message has to appear in its place. Two tests put small shell scripts in
 * place of the outside programs.
 */
#include <filesystem>

#include "command/trust.h"
#include "core/numbers.h"
#include "support/session.h"

namespace vortikal {
namespace {

using Polynomials = Session;

TEST_F(Polynomials, AreThePublishedOnes) {
  struct Case {
    const char* line;
    // For 3.1 the polynomial 1 - t + t^2 gives 3 at -1 and 7 at -2.
    int at_minus_1, at_minus_2;  ///< of the Alexander polynomial
    const char* az;              ///< HOMFLY-PT polynomial in a and z
    const char* name;
  };
  for (const Case& c : {
           // Capital letters are the inverse crossings, so A^3 and a^3 are mirror images and their
           // polynomials differ by exchanging a and a^-1.
           Case{"unknot 12 3", 1, 1, "1", "0.1"},
           Case{"braid -closed A^3", 3, 7, "2a^2 - a^4 + z^2a^2", "3.1"},
           Case{"braid -closed a^3", 3, 7, "- a^-4 + 2a^-2 + z^2a^-2", "3.1 mirrored"},
           Case{"braid -closed AbAb", 5, 11, "a^-2 - 1 + a^2 - z^2", "4.1"},
           Case{"braid -closed A^3BaB", 7, 16, "a^2 + a^4 - a^6 + z^2a^2 + z^2a^4", "5.2"},
           Case{"braid -closed AABacBc", 9, 20, "a^-2 - a^2 + a^4 - z^2 - z^2a^2", "6.1"},
           Case{"braid -closed (ab)^4", 3, 91,
                "a^-10 - 5a^-8 + 5a^-6 - 5z^2a^-8 + 10z^2a^-6 - z^4a^-8 + 6z^4a^-6 + z^6a^-6", "8.19"},
           Case{"braid -closed A^3*B^3", 9, 49, "4a^4 - 4a^6 + a^8 + 4z^2a^4 - 2z^2a^6 + z^4a^4", "3.1 # 3.1"},
       }) {
    type(c.line);
    EXPECT_EQ(type("det"), std::to_string(c.at_minus_1) + "\n") << c.line;
    EXPECT_EQ(type("alex -2"), std::to_string(c.at_minus_2) + "\n") << c.line;
    EXPECT_EQ(type("homfly az"), c.az + std::string("\n")) << c.line;
    EXPECT_EQ(type("id"), c.name + std::string("\n")) << c.line;
  }
}

TEST_F(Polynomials, OfLinksInAllPieces) {
  type("braid -closed a^2");
  EXPECT_EQ(type("homfly"), "M^-1L^-3 + M^-1L^-1 - ML^-1\n");
  type("unknot 12 3\nnew = 0\nunknot 12 4");
  EXPECT_EQ(type("homfly"), "- M^-1L^-1 - M^-1L\n");
  EXPECT_EQ(type("homfly mm"), "- M^(-1)*L^(-1) - M^(-1)*L\n");
  EXPECT_EQ(type("id"), "0.2.1\n");
  type("new = 1\ntorus 2 4");
  EXPECT_EQ(type("id\nrevbeads 1\nid"), "4.2.1\n4.2.1\n") << "whichever way round its components run";
  EXPECT_EQ(type("braid -closed a^3b^2\nid"), "3.1 mirrored # 2.2.1\n");
  EXPECT_EQ(type("braid -closed a^2b^2c^2\nid"), "2.2.1 # 2.2.1 # 2.2.1\n");
}

TEST_F(Polynomials, NameMirrorImagesAndParts) {
  // 9.42 and 10.125 share their HOMFLY-PT polynomial with their mirror images, so it cannot tell
  // which of the two was loaded and the name has to offer both. Parts that lie apart are named
  // separately and joined by `and`.
  for (const auto& [lines, name] : {
           std::pair{"load 9.42", "9.42 or 9.42 mirrored"},
           {"load 10.125", "10.125 or 10.125 mirrored"},
           {"load 10.123", "10.123"},  // it is its mirror image
           {"load 3.1\nload combine 0.1\ntranslate 30 0 0 1", "3.1 and 0.1"},
           // No two of the first three hang together, but all do.
           {"load 6.3.2\nload combine 9.42\ntranslate 30 0 0 3", "(9.42 or 9.42 mirrored) and 6.3.2"},
       }) {
    // The last number given to `translate` picks the component: 6.3.2 has components 0 to 2, so 3
    // is the 9.42 added to it.
    type(lines);
    EXPECT_EQ(type("id"), name + std::string("\n")) << lines;
  }
}

TEST_F(Polynomials, AreRecorded) {
  // The row is written by the bare `data`, from the values that `det` and `homfly` worked out
  // before it.
  type("data open row\ndata format /D,/h\ntorus 2 3\ndet\nhomfly\ndata\ndata close");
  EXPECT_EQ(read_file("row"), "3,- 2L^2 - L^4 + M^2L^2 \n");
}

// 8964377427999630 is just below 2^53 = 9007199254740992, up to which a double holds whole numbers
// exactly; 21 digits exceed even 64-bit integers.
TEST_F(Polynomials, AreRightOrNone) {
  // The largest coefficient of the first is 8964377427999630, that of the second has 21 digits.
  EXPECT_NE(type("torus 2 81 810\nhomfly").find("8964377427999630"), std::string::npos);
  type("torus 2 101 1010");
  EXPECT_EQ(type("homfly"), "*** The coefficients are too large.\n");
  type("load 3.1\nacn bf 20\nbswap s l");
  EXPECT_EQ(type("id"), "3.1\n") << "as seen from its best side";
  type("torus 2 3\nduplicate 0");
  EXPECT_EQ(type("homfly"), "*** The crossings make no plane diagram: strands lie on each other.\n");
}

TEST_F(Polynomials, OfRandomPolygonsAreTheSameFromAllSides) {
  seed_random(4);
  for (int i = 0; i < 8; ++i) {
    type(i % 2 ? "hedgehog 150" : "random uniform 30 5");
    const std::string polynomial = type("homfly");
    EXPECT_FALSE(polynomial.starts_with("***")) << polynomial;
    EXPECT_EQ(type("about x 70\nhomfly"), polynomial);
    // This holds for the polygons that the fixed seed gives, not for knots in general: some have a
    // trivial Alexander polynomial and a non-trivial HOMFLY-PT one. Another seed could therefore
    // break it.
    EXPECT_EQ(polynomial == "1\n", type("alex -2") == "1\n") << polynomial;
  }
}

TEST_F(Polynomials, AreTheSameWhereStrandsFallTogetherInTheView) {
  write_file("unknot.txt", "1 8 9\n8 8 5\n6 0 6\n6 8 2\n2 8 1\n9 8 3\n3 0 6\n4 4 9\n");
  write_file("folded.txt", "9 3 6\n7 7 4\n6 7 9\n7 2 1\n7 9 5\n6 9 0\n8 5 4\n7 7 2\n");  // goes back on itself
  for (const char* view : {"load mscl/9.3\ndelete downto 0\nfitto 7", "load mscl/9.8\nrefine nbeads 100\nabout z 30",
                           "load mscl/9.26\nabout y 30\nabout z 45", "load unknot.txt\nabout z 30", "load folded.txt",
                           "chain 12 9 1 45", "chain 7\nabout x 90"}) {
    type(view);
    const std::string seen = type("homfly\ndet");
    EXPECT_EQ(type("gauss\ndowker").find("***"), std::string::npos) << view;
    // Odd angles separate strands that lay over each other; the answer must be the one found
    // before turning.
    type("about x 17.3\nabout y 41.9\nabout z 5.7");
    EXPECT_EQ(type("homfly\ndet"), seen) << view;
    // Had both views been refused alike, the comparison above would have passed.
    EXPECT_EQ(seen.find("diagram"), seen.npos) << view;
  }

  // Two rings that meet are no link: at a bead, even where the picture shows them apart, or where one goes back on
  // itself through the other.
  for (const char* rings : {"3 4 4\n9 5 1\n8 7 8\n\n3 4 4\n7 4 5\n2 2 0\n5 5 4\n",
                            "0 0 0\n10 0 0\n0 0 0\n-3 -3 0\n-3 3 0\n\n5 0 -2\n5 0 2\n9 5 3\n"}) {
    // In the first file both rings have the bead 3 4 4. In the second, the other ring runs from 5
    // 0 -2 to 5 0 2 and so meets, at 5 0 0, the stretch that goes to 10 0 0 and back.
    write_file("meeting.txt", rings);
    type("load meeting.txt\nabout y 30");
    EXPECT_EQ(type("homfly"), "*** The crossings make no plane diagram: strands lie on each other.\n");
  }
  type("load 9.26\nabout x 340.5\nabout y 72.09\nscale 1.2e-13 7.6e-7 1\nabout x 159.5\nabout y 87.49");
  EXPECT_EQ(type("homfly").substr(0, 3), "***") << "it is almost a line";
  // Next to a distance of 1e12 the size of a ring vanishes, so the command refuses instead of
  // giving a name.
  type("unknot 20\ntranslate 1e12 0 0\nload combine 8.19");
  EXPECT_EQ(type("id"), "*** component #0 is too small to be told from a point; `keep 0; centre' helps\n");
}

TEST_F(Polynomials, AlexanderWorksWithAnAlgebraProgram) {
  // It shows what it is told to print, up to the first value.
  write_file("algebra", "#!/bin/sh\necho 'some greeting'\nsed -n 's/^printf(\"\\([^%]*\\).*/\\1/p'\n");
  std::filesystem::permissions("algebra", std::filesystem::perms::owner_all);
  type("torus 2 3");
  EXPECT_TRUE(type("alex").starts_with("*** Maple executable cannot be found.\n"));
  EXPECT_EQ(type("alex maple ./algebra linux\nalex maple"), "No Maple executable location set.\n");
  EXPECT_EQ(type("alex maple ./algebra"), "Setting Maple executable to `./algebra'.\n");
  // With the star the files are written but no program is called.
  EXPECT_EQ(type("alex scratch *name\nalex"),
            "scratch files `_name-A.txt' and `_name-B.txt' created\nnot calling Maple\n");
  EXPECT_EQ(read_file("_name-A.txt").substr(0, 3), "\n3\n");
  EXPECT_EQ(read_file("_name-B.txt").substr(0, 13), "p := 1-t+t^2:");
  type("alex scratch name");
  // The answer has the labels without values, since sed stops at the first `%`, and the script's
  // greeting is left out.
  EXPECT_EQ(type("alex 2.5"), "scratch files `name-A.txt' and `name-B.txt' created\n poly is \n Det = \n");
  type("unknot 12 3");
  EXPECT_EQ(type("alex"), " poly is [1]\n Det = 1\n");
  type("alex scratch \"\"");
  EXPECT_EQ(type("alex use math\nalex\nalex use maple"), " poly is {1}\n Det = 1\n");
}

TEST_F(Polynomials, NeedAKnot) {
  EXPECT_EQ(type("delete all\nhomfly"), "nothing loaded\n");
  EXPECT_EQ(type("id"), "*** nothing loaded\n");
  EXPECT_EQ(type("unknot 12 3\nhomfly -x\nalex 0"), "*** value should be non-zero\n");
  EXPECT_EQ(type("open 0\ndet"), "not defined for open-ended knots\n");
  EXPECT_EQ(type("braid -closed a^2\ndet"), "*** must be a proper knot\n");
  type("torus 2 3");
  EXPECT_EQ(type("alex id"), "*** needs a filename!\n");
  type("alex id values");
  // The first two numbers are the values at -1 and -2, as in the table for 3.1.
  EXPECT_EQ(read_file("values"), "3 7 0\n");
  const SecureScope secure(1);
  EXPECT_EQ(type("det").substr(0, 3), "***");
}

TEST_F(Polynomials, UntilTheLinkIsKnotted) {
  // The unknot does not meet the condition, so the quoted command has to run; 3 is the determinant
  // of the trefoil it makes.
  type("unknot 12 3\nuntil knotted \"torus 2 3\"");
  EXPECT_EQ(type("det"), "3\n");
}

TEST_F(Polynomials, LegacyProgramGetsTheCrossings) {
  type("torus 2 3\nhomfly legacy");
  EXPECT_EQ(type("homfly crossings"), "- 2L^2 - L^4 + M^2L^2\ncrossing data written to file `crossings'\n");
  const std::string data = read_file("crossings");
  EXPECT_EQ(data.substr(0, 6), "1\n\n6\n\n");
  EXPECT_EQ(std::count(data.begin(), data.end(), '\n'), 9);
  EXPECT_EQ(type("homfly option oneline\nhomfly"), "@- 2L^2 - L^4 + M^2L^2@\n");
  // `push` saves the options with `oneline` set; `pop` brings them back, so the `@` marks return
  // and CForm goes.
  type("homfly option push\nhomfly option mathematica");
  EXPECT_EQ(type("unknot 12 3\nhomfly"), "CForm [Factor [1\n]]\n");
  EXPECT_EQ(type("homfly option pop\nhomfly"), "@1@\n");
  EXPECT_EQ(type("homfly option 7"), "*** unknown option `7' (1)\n");
  // A program that fails leaves the link to look at.
  write_file("broken", "#!/bin/sh\n");
  std::filesystem::permissions("broken", std::filesystem::perms::owner_all);
  // The empty script runs without an error of its own but prints nothing, which has to count as
  // failure.
  type("torus 2 3\nhomfly option savebad bad\nhomfly option local\nhomfly executable broken\nhomfly");
  EXPECT_TRUE(std::filesystem::exists("bad0.k"));
  type("homfly option savebad\nhomfly option local\nhomfly executable homfly\nhomfly option reset\nhomfly legacy");
}

}  // namespace
}  // namespace vortikal
