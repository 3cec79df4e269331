/*
 * Runs the small trials behind the command test, mostly by comparing the whole answer with the
 * expected text. Others are judged by what they leave behind: parameters, files in the session's
 * folder or a link loaded from such a file. Lines separated by a newline run one after another,
 * like those separated by semicolons. The crossing numbers of rational tangles are also checked by
 * direct calls.
 */
#include "core/link.h"
#include "support/session.h"
#include "tangle/solver/rational.h"

namespace vortikal {
namespace {

using TestCommand = Session;

TEST_F(TestCommand, ChoosesTrialsByTheirOrder) {
  // Ackermann (2, n) is 2n + 3 and (3, n) is 2^(n + 3) - 3, hence 9 and 61, while (4, 2) is
  // 2^65536 - 3 and far beyond any integer type.
  const struct {
    const char *line, *answer;
  } cases[] = {
      {"test", "*** Unknown test `'\n"},
      {"test tpx", "*** Unknown test `tpx'\n"},
      {"test dra", "*** Unknown test `dra'\n"},
      {"test g", "this version of Vortikal uses GLUT\n"},
      {"test select 1", "*** this test needs graphics\n"},
      {"test rgb 1 0.5 0", "30.000000 1.000000 1.000000\n1.000000 0.500000 0.000000\n"},
      {"test ackermann 2 3", "Ackermann (2, 3) is 9\n"},
      {"test ackermann 3 3", "Ackermann (3, 3) is 61\n"},
      {"test ackermann 4 2", "*** Ackermann (4, 2) is out of range\n"},
      {"test ackermann -1 2", "*** Ackermann (-1, 2) is out of range\n"},
      {"test eee a.k", "YES\n"},
      {"test eee a.longer", "NO\n"},
      {"test ravelix 4 0", "0 1\n1 0\n1 1\n-1 1\n"},
      {"test ravelix 0 0", "*** invalid arguments\n"},
      {"test tp \"2026-01-31 12:05:06 UTC\"", "y 2026 m 1 d 31 h 12 m 5 s 6\n"},
      {"test tp yesterday", "*** can't read the date `yesterday'\n"},
      {"test mrc", "*** can't open file `volume.mrc'\n*** test failed\n"},
      {"camel hELLO wORLD", "HelloWorld\n"},
      {"camelCase", ""},
  };
  for (const auto& [line, answer] : cases) EXPECT_EQ(type(line), answer) << line;
  EXPECT_TRUE(type("test md5 abc").starts_with("abc 900150983cd24fb0d6963f7d28e17f72 x"));
}

TEST_F(TestCommand, ChangesParameters) {
  type("par1 = 4\ntest pa 1 2 3");
  EXPECT_EQ(parameter("par1"), 11);
  type("par2 = 4\ntest parm 2 1 5");
  // The second number is added and the remainder by the third is kept: (4 + 1) % 5 is 0. Below, (1
  // - 7) % 5 is -1, because a remainder in C++ takes the sign of the dividend.
  EXPECT_EQ(parameter("par2"), 0);
  type("par2 = 1\ntest parm 2 -7 5");
  EXPECT_EQ(parameter("par2"), -1);
  type("par0 = 3\ntest paradjust 12 2 2 4");
  EXPECT_EQ(parameter("par0"), 2);
  EXPECT_EQ(type("test paradjust 0 2 2 0"), "*** can't divide by 0\n");
}

TEST_F(TestCommand, RunsFilesInMemory) {
  // The file sample exists only after test intfex, so the same command fails here and works below.
  EXPECT_EQ(type("test if2"), "*** can't find internal file `sample'\n");
  type("test intfex");
  EXPECT_EQ(parameter("sradius"), 0.3);
  // Setting another value first proves that if2 really runs the stored file again.
  type("sradius = 1\ntest if2");
  EXPECT_EQ(parameter("sradius"), 0.3);
  type("test file o mine\ntest file p mine \"par1 = 77\"\ntest file c mine\ntest file e mine");
  EXPECT_EQ(parameter("par1"), 77);
}

TEST_F(TestCommand, UnpacksAFile) {
  type("test lzw");
  EXPECT_GT(read_file("c-test.dat").size(), 1000u);
}

TEST_F(TestCommand, PutsFramesAtTurnedRays) {
  write_file("rays.dat", "2 0 0\n0 3 0\n");
  type("test rays 0 0 90\ndelete all\nload rtriad.k");
  // Each of the two rays has three components of two beads, so the second frame starts at bead 6.
  // The link has to be complete before that index is read.
  ASSERT_EQ(link.component_count, 6);
  // A quarter turn about z takes (2, 0, 0) to (0, 2, 0) and (0, 3, 0) to (-3, 0, 0).
  EXPECT_LT(vec_dist(link.position[0], {0, 2, 0}), 1e-5);
  EXPECT_LT(vec_dist(link.position[6], {-3, 0, 0}), 1e-5);
}

// The count is the sum of the continued fraction: 7/3 = 2 + 1/3 gives 2 + 3 = 5, and 4/6 is first
// reduced to 2/3 = 1/(1 + 1/2), which gives 3. The sign doesn't matter for 5/-2, and 1/1, 0/5 and
// 5/0 have no crossings. The last entry is the smallest int, written as a difference because
// 2147483648 is no int.
TEST_F(TestCommand, TellsCrossingsOfRationalTangles) {
  const struct {
    int p, q, crossings;
  } cases[] = {{3, 1, 3},
               {1, 1, 0},
               {-1, 1, 0},
               {1, 3, 3},
               {5, 2, 4},
               {2, 5, 4},
               {7, 3, 5},
               {5, -2, 4},
               {4, 6, 3},
               {0, 5, 0},
               {5, 0, 0},
               {2, 1, 2},
               {-2147483647 - 1, 1, -2147483647 - 1}};
  for (const auto& [p, q, crossings] : cases) EXPECT_EQ(rational_nxings(p, q), crossings) << p << '/' << q;
  EXPECT_TRUE(type("test nxings 4 -6").ends_with("-2/3:  nxings is 3\n"));
  EXPECT_TRUE(type("test nxings 0 0").ends_with("*** Nxings (0, 0) called\n0/0:  nxings is 0\n"));
}

}  // namespace
}  // namespace vortikal
