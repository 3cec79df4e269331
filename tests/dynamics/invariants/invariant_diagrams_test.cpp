/*
 * Checks how crossings seen along z are turned into Gauss codes and into Metafont drawings.
 * Polylines are given directly or taken from a typed knot; the `mf` command writes characters to a
 * file, which is read back and searched. A drawing that cannot be made must leave the earlier file
 * alone.
 */
#include "core/link.h"
#include "dynamics/invariants/polyline_code.h"
#include "support/session.h"

namespace vortikal {
namespace {

using Diagrams = Session;

TEST_F(Diagrams, GaussCodeOfPolylines) {
  using Line = std::vector<Vector3>;
  const Line square{{0, 0, 0}, {2, 0, 0}, {2, 2, 0}, {0, 2, 0}};
  // Passes over one side of the square and under the next one.
  const Line linked{{1, 1, 1}, {3, 1, 1}, {3, 3, -3}, {1, 3, -3}};
  EXPECT_EQ(gauss_code_from_polylines({}), "");
  EXPECT_EQ(gauss_code_from_polylines({square}), "");
  EXPECT_EQ(gauss_code_from_polylines({square, {{5, 5, 0}, {6, 5, 0}, {6, 6, 0}}}), "|");
  // `a` marks passing over, `b` under, and `|` separates components. The second line crosses x = 2
  // at z = 1, over the square, and its closing piece crosses y = 2 at z = -1, under it.
  EXPECT_EQ(gauss_code_from_polylines({square, linked}), "b1+a2+|a1+b2+");
  type("torus 2 3 40");
  const int beads = link.bead_count;
  const std::string code = type("pgauss");
  EXPECT_EQ(code, "a1-b2-a3-b1-a2-b3-\n");
  // Six passages of three characters make 18.
  EXPECT_EQ(type("gauss").find(code.substr(0, 18)), 0u);
  EXPECT_EQ(link.bead_count, beads);
}

TEST_F(Diagrams, KnotAsMetafontCharacter) {
  type("torus 2 3 40");
  const std::string answer = type("mf T\nmf 34\nmf");
  EXPECT_NE(answer.find("Found 6 crossings.\n"), answer.npos);
  EXPECT_NE(answer.find("Data written to file `knotchar.mf' as character [84].\n"), answer.npos);
  const std::string text = read_file("knotchar.mf");
  EXPECT_EQ(text.find("\nbeginknotchar (\"T\");  \"The letter T\";\np"), 0u);
  EXPECT_NE(text.find("\n\nbeginknotchar (34);  \np"), text.npos);
  // Without an argument the character after the last one is taken: `#` is 35 and follows 34.
  EXPECT_NE(text.find("\n\nbeginknotchar (\"#\");  \"The punctuation #\";\np"), text.npos);
  // The file holds three characters; the counts below are for the first.
  const std::string one = text.substr(0, text.find("endchar"));
  const auto count = [&](const std::string& word) {
    int n = 0;
    for (std::size_t at = 0; (at = one.find(word, at)) != one.npos; ++at) ++n;
    return n;
  };
  EXPECT_EQ(count("vxpenpos"), 12);  // 6 passages and a pause behind each
  EXPECT_EQ(count("\nstringdraw"), 6);
  EXPECT_EQ(count("\nerase stringdraw"), 3);
  EXPECT_NE(type("mf 1 other x").find("***"), std::string::npos);
  // `w` starts the file afresh, so the new character stands at its very beginning.
  type("mf 1 knotchar w");
  EXPECT_EQ(read_file("knotchar.mf").find("\nbeginknotchar (1);  \n"), 0u);
  const std::string crowded = type("knot number 15\nmf");  // neighbouring cylinders have crossings
  EXPECT_EQ(crowded.find("***"), crowded.npos);
  EXPECT_NE(crowded.find("DRAW:  from 27 via 27 to 30.\n"), crowded.npos);
  const std::string good = read_file("knotchar.mf");
  EXPECT_EQ(type("knot number 27\nmf 1 knotchar w").find("written"),
            std::string::npos);  // a cylinder with two crossings
  EXPECT_EQ(read_file("knotchar.mf"), good);
  EXPECT_EQ(type("unknot 6 2\nmf"), "");
  type("torus 2 2 40");
  EXPECT_EQ(type("mf"), "*** must be a proper knot\n");
}

}  // namespace
}  // namespace vortikal
