/*
 * Builds braids from words and compares them with knot theory: determinants, linking numbers and
 * component counts that can be worked out without the program's geometry. Words go in as typed
 * commands, through the panel's buttons or straight to the parser, and the result is read from the
 * global link. Conway symbols take another path: they become a small stack program, which a model
 * here evaluates with fractions to get the determinant. Since the link outlasts a command, the
 * test of bad input checks that it is still the one built before.
 */
#include "construct/links/braid.h"

#include <array>
#include <numeric>
#include <set>

#include "construct/links/braid_words.h"
#include "construct/links/conway_notation.h"
#include "core/link.h"
#include "core/numbers.h"
#include "core/output.h"
#include "dynamics/measures/shape_measures.h"
#include "panel/pages/braids_panel.h"
#include "panel/toolkit/panel_objects.h"
#include "panel/toolkit/panel_window.h"
#include "support/invariants.h"
#include "support/session.h"

namespace vortikal {
namespace {

using Braids = Session;

TEST_F(Braids, ClosedWordsAreThePublishedKnots) {
  struct Case {
    const char* word;
    int components, determinant;
  };
  // Determinants known from knot theory: the trefoil aaa has 3, the figure eight aBaB has 5, and
  // aBaBaB closes to the Borromean rings, three components with 16.
  for (const Case& c : {Case{"aaa", 1, 3}, Case{"aBaB", 1, 5}, Case{"a^5", 1, 5}, Case{"a^3bAb", 1, 7},
                        Case{"(ab)^4", 1, 3}, Case{"aBaBaB", 3, 16}, Case{"a^2", 2, 2}, Case{"a*0a", 2, 2},
                        Case{"aabACbC", 1, 9}, Case{"-cheapo a^3", 1, 3}, Case{"-lattice A^3", 1, 3}}) {
    type("braid -closed " + std::string(c.word));
    EXPECT_EQ(link.component_count, c.components) << c.word;
    EXPECT_TRUE(all_components_closed()) << c.word;
    EXPECT_EQ(link_determinant(), c.determinant) << c.word;
  }
  type("undo");
  EXPECT_EQ(link.component_count, 1);
  type("reset all");
}

TEST_F(Braids, ClosuresOfAnyWidthRunTheWayOfTheBraid) {
  seed_random(1);
  for (int trial = 0; trial < 90; ++trial) {
    const int strings = 2 + trial % 11;
    // strand[p] is the strand that stands at place p now; ring[s] is the closed component that
    // strand s ends up in, or -1 while unknown.
    std::vector<int> strand(strings), ring(strings, -1);
    std::iota(strand.begin(), strand.end(), 0);
    std::string word;
    std::vector<std::array<int, 3>> crossings;  // two strands and the sign
    for (int letters = random_int_range(1, 10); letters > 0; --letters) {
      const int place = random_int_range(0, std::min(strings - 1, 3)), sign = random_uniform() < 0.75 ? 1 : -1;
      word += char((sign > 0 ? 'a' : 'A') + place);
      // Noted before the swap, because the letter crosses the strands that stand at these places
      // at this moment.
      crossings.push_back({strand[place], strand[place + 1], sign});
      std::swap(strand[place], strand[place + 1]);
    }
    int rings = 0;
    // Closing joins an end to the start at the same place, so the cycles of the permutation are
    // the components. With 3 strings and the word a, strand is 1 0 2: strands 0 and 1 share ring
    // 0, and strand 2 is ring 1. Rings are numbered by their lowest strand, and the link must
    // number its components alike for the linking numbers to match.
    for (int first = 0; first < strings; ++first) {
      rings += ring[first] < 0;
      for (int s = first; ring[s] < 0; s = strand[s]) ring[s] = rings - 1;
    }
    const std::string line =
        text_printf("-%s -strings %d %s", std::array{"luxo", "cheapo", "lattice"}[trial % 3], strings, word.c_str());
    // Both ways of closing give the same link, so one value must remain for the two.
    std::set<int> determinants;
    for (const bool in_plane : {false, true}) {
      type((in_plane ? "braid -open " : "braid -closed ") + line);
      if (in_plane) close_braid_in_plane();
      ASSERT_EQ(link.component_count, rings) << line;
      EXPECT_GT(min_nonadjacent_distance(), 0.1) << line;
      determinants.insert(link_determinant());
      for (int a = 0; a < rings; ++a)
        for (int b = 0; b < a; ++b) {
          // The signs of the crossings between two different components add up to twice their
          // linking number; aa has two of sign 1 and links once. Crossings of a component with
          // itself match no pair, as a and b differ.
          int twice = 0;
          for (const auto& [s, t, sign] : crossings)
            twice += std::minmax(ring[s], ring[t]) == std::minmax(a, b) ? sign : 0;
          EXPECT_EQ(2 * linking_number(a, b), twice) << line << in_plane;
        }
    }
    EXPECT_EQ(determinants.size(), 1u) << line;
  }
  type("reset all");
}

TEST_F(Braids, WordsAreWrittenOut) {
  struct Case {
    const char *word, *meaning;
  };
  for (const Case& c : {Case{"ab^2(aB)^2", "abbaBaB"}, Case{"a^12", "aaaaaaaaaaaa"}, Case{"(ab)^2^3", "abababababab"},
                        Case{"[ab]@2", "abab"}, Case{"Abba rocks", "Abbarocks"}, Case{"\"a * b\"", "ab"},
                        Case{"a*0", "a0"}, Case{"0a", "0a"}, Case{"a^0", ""}, Case{"ab^0c", "ac"}}) {
    const std::string answer = type("verbose = 2\nbraid " + std::string(c.word) + "\nverbose = 1");
    EXPECT_NE(answer.find(")\n" + std::string(c.meaning) + "\n"), answer.npos) << c.word << ": " << answer;
  }
  EXPECT_EQ(link.component_count, 4);
  type("braid c");
  EXPECT_EQ(link.component_count, 4);
  type("braid -strings 5 a");
  EXPECT_EQ(link.component_count, 5);
}

TEST_F(Braids, InverseLettersMirrorInThePlane) {
  type("braid a");
  const std::vector<Vector3> over(link.position.begin(), link.position.begin() + link.bead_count);
  type("braid A");
  ASSERT_EQ(link.bead_count, std::ssize(over));
  for (int b = 0; b < link.bead_count; ++b)
    EXPECT_NEAR(vec_dist(link.position[b], {over[b].x, over[b].y, -over[b].z}), 0, 1e-12);
}

TEST_F(Braids, BadLinesLeaveTheLink) {
  type("unknot 12 3");
  struct Case {
    const char *line, *answer;
  };
  // The last two words stand for 99,980,001 and 9,989,001 letters. The second number is below the
  // limit of 16,000,000, so it is refused for its beads, of which a letter needs more than one.
  for (const Case& c :
       {Case{"braid",
             "Example usages:\n  braid dBac\n  braid c^3aB(cd)^3\n  braid -strings 7 (cb^2)^3DcA\n"
             "  braid Abba rocks\n"},
        Case{"braid -strings 30 a", "*** bad value of 30 for number of strings\n"},
        Case{"braid -strings x a", "*** expecting an integer for the number of strings\n"},
        Case{"braid -x a",
             "*** unknown option `-x', choose from: -luxo, -cheapo, -lattice, -TeX texfile, -strings Nstrings\n"},
        Case{"braid (a0)", " *** Braid error: parse error\n"}, Case{"braid a^b", " *** Braid error: parse error\n"},
        Case{"braid (a", " *** Braid error: parse error\n"}, Case{"braid 2", "*** syntax error in braid word\n"},
        Case{"braid (a^9999)^9999", "*** too many beads in braid, limit is 16000000\n"},
        Case{"braid (a^999)^9999", "*** too many beads in braid, limit is 16000000\n"}}) {
    EXPECT_EQ(type(c.line), c.answer) << c.line;
    EXPECT_EQ(link.bead_count, 12) << c.line;
  }
  // 20000 open brackets must come back as a failed parse, however deep the nesting.
  EXPECT_FALSE(braid_parse('l', -1, std::string(20000, '(')));
  EXPECT_EQ(type("braid a0"), " *** Braid error: parse error\n");
  // Here the message comes with a braid: the a before the 0 gives two strings that replace the
  // unknot, unlike (a0) above.
  EXPECT_EQ(link.component_count, 2);
}

TEST_F(Braids, WritesTeX) {
  EXPECT_EQ(type("braid -TeX words one aB^2(ab)^3\nbraid -tex words two A*[b"),
            "TeX written to file `words.tex'.\n *** Braid error: parse error\nTeX written to file `words.tex'.\n");
  // The second word is added to the same file and is written as far as it could be read.
  EXPECT_EQ(read_file("words.tex"),
            "\\def\\one{$ \\sigma_{1}\\sigma_{2}^{-2}(\\sigma_{1}\\sigma_{2})^{3} $}\n"
            "\\def\\two{$ \\sigma_{1}^{-1}  \\relax (\\sigma_{2} $}\n");
}

TEST_F(Braids, PanelBuildsLetterByLetter) {
  constexpr unsigned kPage = 1u << kReservedPanel;
  build_braids_panel(kPage, 100);
  const auto find = [](std::string_view label) -> PanelObject& {
    for (const auto& object : panel_objects())
      if (object->panels == kPage && ((object->button() && object->button()->on_label == label) ||
                                      (object->slider() && object->slider()->label == label)))
        return *object;
    throw std::runtime_error("no " + std::string(label));
  };
  const auto press = [&](std::string_view label) {
    const PanelButton& button = *find(label).button();
    button.callback(button.argument);
  };
  press("a"), press("a"), press("a");
  EXPECT_EQ(link.component_count, 3);
  press("c");
  EXPECT_EQ(link.component_count, 4);
  EXPECT_EQ(*find(" nstrings").slider()->int_value, 4);
  undo_pending = true;
  // Deleting takes the c off, undo brings it back and the second delete takes it off again, which
  // leaves aaa for two strings to close into a trefoil.
  press("delete");
  type("undo");  // the letter is there again
  press("delete");
  PanelSlider& strings = *find(" nstrings").slider();
  *strings.int_value = 2;
  strings.callback();
  press("close");
  EXPECT_EQ(link.component_count, 1);
  EXPECT_EQ(link_determinant(), 3);
  constexpr double kHalfBraid = 46, kSeen = 4;  // the view's half height
  EXPECT_LE(parameter("vscale") * kHalfBraid, kSeen);
  type("vscale = 0.35");
}

TEST_F(Braids, ConwayNotationBecomesCalculatorOperations) {
  struct Case {
    const char *symbol, *program;
  };
  // Programs are in postfix order: a digit puts a tangle on the stack, an operator works on the
  // top one or two, and N or a polyhedron's letter ends it.
  for (const Case& c :
       {Case{"", "1N"}, Case{"3", "3N"}, Case{"32", "32*N"}, Case{"3,2", "3r2r#N"}, Case{"3,2,2", "3r2r#2r#N"},
        Case{"(3,2),2", "3r2r#r2r#N"}, Case{"6*", "111111a"}, Case{"6**2.3", "231111b"}, Case{"2:2", "212111a"},
        Case{".2.3", "231111b"}, Case{"3-", "3-N"}, Case{"[3,2][2,2]", "3r2r#2r2r#*N"}, Case{"21,3,2+", "21*r3r#2+r#N"},
        Case{"6*2.2.2.2.2.2", "222222a"}, Case{"8*20", "20*1111111f"}, Case{"8*.20", "120*111111f"},
        Case{"10***", "1111111111k"}})
    EXPECT_EQ(conway_to_tcalc(c.symbol), c.program) << c.symbol;
  // Here the second field holds the message that is printed, not a program.
  for (const Case& c :
       {Case{"2 3", "parse error"}, Case{"2.", "parse error"}, Case{"2i", "parse error"}, Case{"(3", "parse error"},
        Case{"3)", "parse error"}, Case{"*2", "Invalid polyhedron specification"}, Case{"2*3", "Unknown polyhedron."},
        Case{"99999999999*", "Unknown polyhedron."},
        Case{"6*2.2.2.2.2.2.2", "Too many dots for indicated polyhedron type"}}) {
    testing::internal::CaptureStdout();
    EXPECT_FALSE(conway_to_tcalc(c.symbol)) << c.symbol;
    EXPECT_EQ(testing::internal::GetCapturedStdout(), "conway: " + std::string(c.program) + "\n") << c.symbol;
  }
  std::string name;
  EXPECT_EQ(lookup_basic_polyhedron('m', &name), 11);
  EXPECT_EQ(name, "11*");
  EXPECT_EQ(lookup_basic_polyhedron('d'), 0);
}

/// The determinant of the knot that a calculator program builds: a tangle is a fraction that isn't reduced.
long determinant_of(const std::string& program) {
  struct Fraction {
    long p, q;
  };
  std::vector<Fraction> stack;
  for (char c : program) {
    if (c >= '0' && c <= '9') {
      stack.push_back({c - '0', 1});
      continue;
    }
    Fraction& t = stack.back();
    if (c == 'N') return std::labs(t.p);
    if (c == 'r') std::swap(t.p, t.q);
    if (c == 'z') t.p = -t.p;
    if (c == '+' || c == '-') t.q += c == '+' ? t.p : -t.p;
    if (c != '*' && c != '#') continue;
    // A copy, since t refers to the element that pop_back removes.
    const Fraction second = t;
    stack.pop_back();
    Fraction& first = stack.back();
    // For 32*N the 3/1 is turned to 1/3 and added to 2/1, giving 7/3 and the determinant 7.
    // Reducing would lose factors: 3,3,2- has 6/9 before the last sum and 6 * 2 - 9 = 3, while 2/3
    // would give 1.
    if (c == '*') std::swap(first.p, first.q);
    first = {first.p * second.q + second.p * first.q, first.q * second.q};
  }
  return -1;
}

TEST_F(Braids, ConwayNotationOfThePublishedKnots) {
  struct Case {
    const char* symbol;
    int determinant;
  };
  for (const Case& c : {
           Case{"22", 5},           Case{"32", 7},           Case{"312", 11},
           Case{"21112", 21},       Case{"2222", 29},        Case{"21111112", 89},
           Case{"3,3,2", 21},       Case{"3,3,2-", 3},       Case{"3,21,2-", 9},
           Case{"21,21,2-", 15},    Case{"211,3,2", 43},     Case{"3,21,2+", 45},
           Case{"3,3,21-", 9},      Case{"4,3,3-", 3},       Case{"5,21,2-", 11},
           Case{"22,3,21", 63},     Case{"(3,2)(3,2)", 61},  Case{"(21,2)(21,2)", 85},
           Case{"(3,2)-(3,2)", 11}, Case{"(3,2)-(21,2)", 1}, Case{"[21,2]-[21,2]", 13},
           Case{"[3,2][21,2]", 71},
       })
    EXPECT_EQ(determinant_of(conway_to_tcalc(c.symbol).value_or("")), c.determinant) << c.symbol;
  // The program ends in a polyhedron's letter, which determinant_of can't evaluate, so its text is
  // compared.
  EXPECT_EQ(conway_to_tcalc("3:-20:-20"), "3120*z120*z1a");
}

}  // namespace
}  // namespace vortikal
