/*
 * Loads links in every way the load command offers and checks the result by what it is, not by its
 * coordinates. Knots are told by id, determinant and linking numbers, and by the number of edges
 * in each component. Most tests first write their source files with save or write_file, then load
 * them plainly, combined or as a sum. Undo is used between steps to return to the link before, so
 * the order of the lines matters.
 */
#include <set>

#include "core/numbers.h"
#include "dynamics/measures/shape_measures.h"
#include "knotio/objects/scene.h"
#include "support/invariants.h"
#include "support/session.h"

namespace vortikal {
namespace {

class LoadForms : public Session {
 protected:
  static std::string configuration() { return knot_from_scene().describeFilaments(); }
};

/// Whatever is loaded is read as a link of its own and mirrored, and only then joins the one that was there.
TEST_F(LoadForms, EverySourceComesInByTheSameDoor) {
  type("clk load 3.1;save x.k;save x.txt;save x.vect;save x.news;save |x");
  // The step file is made from the letters of the lattice knot: each becomes its place in EWNSUD
  // counted from 1, so E is 1 and D is 6.
  std::string steps = "Wexa header\n0 0 0";
  for (const char letter : read_file("x.news").substr(0, 24))
    steps += " " + std::to_string(std::string("EWNSUD").find(letter) + 1);
  write_file("x.wexa", steps + " -111 -999\n");
  std::string file = read_file("x.k");
  // A COMM section goes in before the last endf: 4 bytes of tag, 4 of length and the 9 of "reflect
  // z", 17 in all. The count must be given because the length holds zero bytes.
  write_file("turned.k", file.insert(file.rfind("endf"), std::string("COMM\0\0\0\x09reflect z", 17)));
  for (const std::string source : {"x.k", "x.txt", "x.vect", "x.news", "|x", "x.wexa", "turned.k"})
    for (const std::string star : {"", "*"}) {
      SCOPED_TRACE(source + star);
      // The star mirrors what is loaded, and so does the command inside turned.k. Both together
      // cancel, hence the exclusive or.
      const bool mirrored = (source == "turned.k") != (star == "*");
      const std::string trefoil = mirrored ? "3.1 mirrored" : "3.1";
      type("load 5.2;load " + source + star);
      EXPECT_EQ(type("id"), trefoil + "\n");
      type("load 5.2;load combine " + source + star);
      // Component 0 is the link that was there and component 1 the newcomer. Only the newcomer may
      // be mirrored, so 5.2 is expected plain in all cases.
      EXPECT_EQ(type("keep 0;id"), "5.2\n");
      EXPECT_EQ(type("undo\nkeep 1;id"), trefoil + "\n");
      type("load 5.2\nload osum " + source + star);
      EXPECT_EQ(type("id"), trefoil + " # 5.2\n");
      EXPECT_EQ(type("undo\nid"), "5.2\n");
    }
}

TEST_F(LoadForms, SumsHaveTheProductOfTheDeterminants) {
  type("torus 2 5 60\nsave five\ntorus 2 3 50\nsave three");
  // Determinants multiply under a sum, so 3 and 5 give 15 and two trefoils give 9. All 50 + 60
  // edges are kept in the single component.
  type("load three\nload sum five");
  EXPECT_EQ(configuration(), "110c");
  EXPECT_EQ(type("det"), "15\n");
  type("load three\nload sum three");
  EXPECT_EQ(type("det"), "9\n");
  type("undo");
  EXPECT_EQ(configuration(), "50c");

  // The torus link has two components of 30 edges; 60 more go into the second, which makes 30 and
  // 90.
  type("torus 2 4 60\nload sum five 1");  // the second component of the link
  EXPECT_EQ(configuration(), "30c:90c");
  type("save link\nload five\nload sum link -1");  // any component of the file
  EXPECT_EQ(link.component_count, 2);
}

TEST_F(LoadForms, SumsOfSticksAndLatticeKnotsKeepWhatTheirPartsHave) {
  // Numbers passed in are a starting set, so the values of two links can be gathered into one.
  // Zeros are dropped because a sum changes how many unlinked pairs there are, while the linked
  // ones must stay the same.
  const auto linking_numbers = [](std::multiset<int> numbers = {}) {
    for (int a = 0; a < link.component_count; ++a)
      for (int b = 0; b < a; ++b) numbers.insert(linking_number(a, b));
    numbers.erase(0);
    return numbers;
  };
  // A fixed seed makes the choice of pairs repeatable, so that a failure can be run again.
  seed_random(2);
  const char* const names[] = {"3.1", "4.1", "5.2", "6.2", "7.4", "8.19", "2.2.1", "4.2.1", "6.3.1"};
  for (const std::string folder : {"ms/", "mseq/", "mscl/"})
    for (int trial = 0; trial < 30; ++trial) {
      const std::string left = folder + names[random_int_range(0, 9)], right = folder + names[random_int_range(0, 9)];
      type("load " + right);
      const int determinant = link_determinant(), components = link.component_count;
      const std::multiset<int> numbers = linking_numbers();
      for (const std::string way : {" sum ", " osum "}) {
        SCOPED_TRACE(left + way + right);
        type("load " + left);
        // Taken from the left link before the sum replaces it, and multiplied with the determinant
        // measured for the right one.
        const int product = determinant * link_determinant();
        const std::multiset<int> all_numbers = linking_numbers(numbers);
        const int all = components + link.component_count;
        // Two knots have two components together. With more, osum has to complain and leave the
        // parts side by side, so nothing is merged and the checks on the sum do not apply.
        const bool stays_apart = way == " osum " && all > 2;
        ASSERT_EQ(type("load" + way + right).find("***") != std::string::npos, stays_apart);
        if (stays_apart) {
          EXPECT_EQ(link.component_count, all);
          continue;
        }
        EXPECT_EQ(link_determinant(), product);
        EXPECT_EQ(linking_numbers(), all_numbers);
        // The joined strands must not touch or nearly touch, which would leave the knot type to
        // rounding.
        EXPECT_GT(min_nonadjacent_distance(), 0.01);
      }
    }
}

TEST_F(LoadForms, WhatJoinsTheLinkBringsItsOwnColoursOrTakesThoseOfItsPlaces) {
  type("load 6.3.2;colour 1 red;save red;reset all");
  for (const std::string way : {"combine 6.3.2", "sum 6.3.2 1", "combine red", "sum red"}) {
    SCOPED_TRACE(way);
    type("load 3.1;colour 0 gold\nload " + way);
    int gold = 0, red = 0;
    for (int k = 0; k < link.component_count; ++k) {
      gold += type("info -full c " + std::to_string(k)) == "1.000000 0.843137 0.000000 \n";
      red += type("info -full c " + std::to_string(k)) == "1.000000 0.000000 0.000000 \n";
    }
    EXPECT_EQ(gold, 1);
    // Only the ways that end in the file "red" bring a red component; the same link without
    // colours of its own must show none. The comparison is with 0 or 1.
    EXPECT_EQ(red, way.ends_with("red"));
  }
}

TEST_F(LoadForms, BeadsKeepTheirMassesInASum) {
  // Gathers the lengths of both edges at every bead with rmass 0. Sorting makes the result
  // independent of the numbering, which a sum changes.
  const auto edges_at_heavy_beads = [] {
    std::vector<double> lengths;
    for (int b = 0; b < link.bead_count; ++b)
      for (const int neighbour : {link.prev[b], link.next[b]})
        if (link.rmass[b] == 0) lengths.push_back(vec_dist(link.position[b], link.position[neighbour]));
    std::ranges::sort(lengths);
    return lengths;
  };
  type("torus 2 3 50\nrmass 7 0\nsave |heavy");
  const std::vector<double> edges = edges_at_heavy_beads();
  for (const char* way : {"load sum |heavy", "load osum |heavy"}) {
    type(std::string("load |heavy\n") + way);
    const std::vector<double> now = edges_at_heavy_beads();
    ASSERT_EQ(now.size(), 4u) << way;
    // Each of the two lengths must now occur twice, so sorted entries 0 and 1 match the first
    // edge, 2 and 3 the second. The size is asserted before, or the index could run past the end.
    for (int i = 0; i < 4; ++i) EXPECT_NEAR(now[i], edges[i / 2], 1e-9) << way;
  }
}

TEST_F(LoadForms, SumsThatFailLeaveTheLink) {
  type("torus 2 3 50\nsave three");
  // The link has one component, numbered 0, so 1 is already out of range.
  EXPECT_NE(type("load sum three 1").find("*** bad value of 1 for component number\n"), std::string::npos);
  EXPECT_NE(type("load sum nothing").find("can't open file"), std::string::npos);
  EXPECT_EQ(configuration(), "50c");
  type("open 0");
  EXPECT_NE(type("load sum three").find("*** can only do direct sum on closed components\n"), std::string::npos);
  EXPECT_EQ(configuration(), "49o");
  // With no link to join, the sum is simply the file.
  type("delete all\nload sum three");
  EXPECT_EQ(configuration(), "50c");
  EXPECT_EQ(type("load sum"), "*** needs something to sum\n");
}

TEST_F(LoadForms, LettersWalkToTheCornersOfATetrahedron) {
  write_file("x.fa", ">1\nAC\nGT acgt\n");
  const std::string said = type("load chrom x.fa 1 0 2 2 2 2");
  EXPECT_NE(said.find("Weights: 2 4.000000  2 4.000000  2 4.000000  2 4.000000  \n"), std::string::npos) << said;
  // Eight letters in either case, spread over two lines, give eight beads and so seven edges; the
  // line that starts with > adds none.
  EXPECT_EQ(configuration(), "7o");
  EXPECT_NEAR(vec_dist(link.position[4], link.position[0]), 0, 1e-12);  // four different letters lead back
  EXPECT_NEAR(vec_dist(link.position[1], link.position[0]), 4, 1e-12);
  type("load chrom x.fa 2 5");
  EXPECT_EQ(configuration(), "2o");
  EXPECT_NE(type("load chrom x.fa 1 0 2 2 2 0").find("must be above 0"), std::string::npos);
  type("load chrom x.fa 1 0 2 2 2 2\nload chrom x.fa 0 4");
  EXPECT_EQ(link.bead_count, 1);
}

TEST_F(LoadForms, MeasuredHeightsBecomePoints) {
  write_file("small.afm", "10 20 30\n-4 50");
  EXPECT_NE(type("load small.afm").find("Read 5 points"), std::string::npos);
  // Line ends do not matter for the numbering: the fourth number, first on the second line, is the
  // height of point 3.
  EXPECT_EQ(link.position[3].z, -4);
  EXPECT_EQ(type("mode ?"), "mode p\n");
  write_file("note.txt", "no numbers");
  EXPECT_NE(type("load note.txt\nmode ?").find("mode p\n"), std::string::npos) << "as before";
  EXPECT_EQ(type("unknot 20\nmode ?"), "mode s\n") << "of a knot, points show next to nothing";
  EXPECT_EQ(type("undo\nmode ?"), "mode p\n");
  EXPECT_EQ(type("scale 2\nmode b\nundo\nmode ?"), "mode b\n") << "the user's choice";
  std::string heights;
  // One number more than 256 full rows of 256 can hold, so the last one would begin row 257.
  for (int i = 0; i <= 256 * 256; ++i) heights += "7 ";
  write_file("wide.afm", heights);
  EXPECT_NE(type("load wide.afm").find("more than 256 rows"), std::string::npos);
}

}  // namespace
}  // namespace vortikal
