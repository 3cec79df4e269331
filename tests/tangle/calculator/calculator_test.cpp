/*
 * Feeds Conway symbols and tangle expressions to the program as typed lines and checks what
 * becomes of the link and the tangle stack. The determinant is the usual measure, joined by knot
 * names, component and bead counts and the exact text of refusals. Link, stack and settings are
 * global, so the lines of a test build on each other and their order matters.
 */
#include <string>

#include "core/link.h"
#include "support/invariants.h"
#include "support/session.h"
#include "tangle/calculator/tangle.h"

namespace vortikal {
namespace {

class Tangles : public Session {
 protected:
  // Runs before the Session destructor, so the line is still typed inside the test's own folder.
  ~Tangles() override { type("tangle clear"); }
};

TEST_F(Tangles, ConwayNotationGivesThePublishedKnots) {
  struct Case {
    const char* symbol;
    int determinant;
    const char* name;
  };
  // The determinants can be worked out by hand. `2112` gives 2, then 2*1+1 = 3, 3*1+2 = 5 and
  // 5*2+3 = 13. `3,3,2` gives 3*3 + 3*2 + 3*2 = 21, and its minus sign takes away 3*3*2 = 18,
  // which leaves 3.
  for (const Case& c :
       {Case{"3", 3, "3.1"}, Case{"22", 5, "4.1"}, Case{"2112", 13, "6.3"}, Case{"2 1 1 1 2", 21, "7.7"},
        Case{"3,3,2", 21, "8.5"}, Case{"3,21,2", 27, "8.10"}, Case{"3,3,2-", 3, "8.19"}, Case{"3,21,2+", 45, "9.24"},
        Case{"(3,2)(21,2)", 71, "10.80"}, Case{"(3,2)-(21,2)", 1, "10.153"}, Case{"3 -2 2", 7, "5.2"},
        Case{"-2 1,2,3", 3, "8.19"}, Case{"3,2,-2 -1", 3, "8.19"}, Case{"\"2 1, 2,3\"", 27, "8.10"}}) {
    type(std::string("conway ") + c.symbol);
    EXPECT_EQ(link_determinant(), c.determinant) << c.symbol;
    const std::string name = type("id");
    // Just the start is compared, so a name with `mirrored` after it passes too. The determinant
    // doesn't tell the two hands apart either.
    EXPECT_TRUE(name.starts_with(c.name)) << c.symbol << ": " << name;
  }
}

/// Determinants by continued fractions. Strands that ran through each other made these other knots.
TEST_F(Tangles, LargeTanglesAreJoinedAroundWhatStandsOut) {
  struct Case {
    const char* symbol;
    int determinant;
  };
  // For `2,3,3141+` the sum is 1/2 + 1/3 + 19/23 + 1 = 367/138, and its numerator is the
  // determinant.
  for (const Case& c : {Case{"2,441", 55}, Case{"2,3,3141+", 367}, Case{"(14,2,(134,1))", 317}}) {
    type(std::string("conway ") + c.symbol);
    EXPECT_EQ(link_determinant(), c.determinant) << c.symbol;
  }
  type("tangle 4 4# $ (6)##Z-@x");  // the closing arcs are as high as the mirrored strands
  EXPECT_EQ(link_determinant(), 9);
  type("tgspace = 0.2; tg1offset = -0.5; tangle 3@zD");  // these arcs reach into the tangle
  EXPECT_EQ(link_determinant(), 3);
  type("tangle 222111c");  // deep crossings on the faces of a small cube
  EXPECT_EQ(link_determinant(), 54);
  // The comma leaves the tangle on the stack, so the N closes a tangle that was built before
  // tgspace became 3.
  type("tangle 3,\ntgspace = 3; tangle N");  // a small tangle between arcs for large ones
  EXPECT_EQ(link_determinant(), 3);
}

TEST_F(Tangles, ConwayNotationNamesTheMirrorImageInTheBiologySense) {
  EXPECT_EQ(type("conway 3,2+\nid"), "tangle 3r2+r#N\n6.2 mirrored\n");
  type("tangle sense bio\nreset all");  // which leaves the sense alone
  // In the other sense the plus of the symbol turns into a minus in the printed expression, and
  // the same symbol names the other hand of 6.2.
  EXPECT_EQ(type("conway 3,2+\nid"), "tangle 3r2-r#N\n6.2\n");
  // Put back by hand, because the program lives on into the next test and a reset doesn't touch
  // the sense.
  type("tangle sense math");
}

TEST_F(Tangles, UnfinishedConwayNotationIsRefused) {
  type("tangle 3");
  for (const char* symbol : {"3,", "-", "3, -", "8*2*", "6*2.2.2.2.2.", "(3,2", "3.2:"})
    EXPECT_EQ(type(std::string("conway \"") + symbol + "\""), "conway: parse error\n") << symbol;
  // Still the determinant of the tangle 3 typed at the start, so no refused symbol has replaced
  // the link.
  EXPECT_EQ(link_determinant(), 3);
}

TEST_F(Tangles, BasicPolyhedraComeFromTheChosenFiles) {
  type("conway 6*2\nconway template X");
  EXPECT_NE(type("conway 6*2").find("can't open file `6stpolyX.k'"), std::string::npos);
  type("conway template\nconway 6*2");
  EXPECT_EQ(link_determinant(), 24);
  type("tangle 311S");  // a ring closes the sum, not its mirror image
  EXPECT_EQ(type("id"), "5.1\n");
}

TEST_F(Tangles, ExpressionsBecomeTheLink) {
  struct Case {
    const char* expression;
    int components, beads;
    bool closed;
  };
  type("tgas = off");
  // The point keeps a tangle from being closed: `0.` has 8 beads in open strands, `0` has 12 in
  // closed components. Both leave the stack empty.
  for (const Case& c : {Case{"0.", 2, 8, false}, Case{"0", 2, 12, true}, Case{"i", 1, 12, true}, Case{"1", 1, 12, true},
                        Case{"23#", 1, 38, true}, Case{"1`#", 2, 20, true}, Case{"111111c", 3, 48, true},
                        Case{"(1,2,3)", 2, 50, true}, Case{"123o", 2, 50, true}}) {
    type(std::string("tangle ") + c.expression);
    EXPECT_EQ(link.component_count, c.components) << c.expression;
    EXPECT_EQ(link.bead_count, c.beads) << c.expression;
    EXPECT_EQ(all_components_closed(), c.closed) << c.expression;
    EXPECT_TRUE(tangle_stack.empty()) << c.expression;
  }
  type("tgas = on");
  EXPECT_NE(type("tgfuzz = 9; tangle 9").find("strands have passed through each other"), std::string::npos);
}

TEST_F(Tangles, RefusedOperatorsStopTheExpression) {
  struct Case {
    const char *expression, *answer;
  };
  // The `N` in the answer to `1,(2` isn't in the expression. It is the closing operator, which the
  // program adds at the end and which here falls inside the open parenthesis. The bead count
  // 6000000008 doesn't fit into 32 bits, so it has to be worked out in a wider type to be reported
  // like this.
  for (const Case& c : {Case{"~", "*** wrong number of tangles (0) for `~' command (expecting at least 1)\n"},
                        Case{"11111c", "*** wrong number of tangles (5) for `c' command (expecting 6)\n"},
                        Case{"(1+2)", "*** bad symbol `+' found inside parentheses.\n"},
                        Case{"1,(2", "*** bad symbol `N' found inside parentheses.\n"},
                        Case{"(1,2/3)", "*** can't have both `,' and `/' inside parentheses\n"},
                        Case{"(1/2,3)", "*** can't have both `/' and `,' inside parentheses\n"},
                        Case{"Q", "*** unknown tangle operator `Q'\n"},
                        Case{"(0/0)", "*** rational_to_tcalc_string () called with arguments (0,0)\n"},
                        Case{"(2147483647/2147483646)", "*** the numbers of the fraction are too large\n"},
                        Case{"(999999999999)", "*** too many beads (6000000008) in tangle\n"}}) {
    // A fresh link for each case shows whether the refused expression touched it. The clearing at
    // the end keeps tangles left on the stack from counting as operands of the next case.
    type("tangle 3");
    EXPECT_EQ(type(std::string("tangle ") + c.expression), c.answer);
    EXPECT_EQ(link_determinant(), 3) << "the link stays";
    type("tangle clear");
  }
}

TEST_F(Tangles, OperatorsMoveBeadsAndEnds) {
  type("tangle 3,");
  EXPECT_EQ(tangle_stack.front().beads.size(), 20u);
  // Nine spacings from the middle, with tgspace at 0.6, which makes 5.4.
  EXPECT_DOUBLE_EQ(tangle_stack.front().end[kSouthEast]->position.x, 9 * 0.6);
  const Vector3 corner = tangle_stack.front().end[kNorthWest]->position;
  // Each string repeats an operator until the tangle is back in place, `@` four times and the
  // others twice. The distance allows for rounding.
  for (const char* identity : {"@@@@,", "xx,", "yy,", "zz,"}) {
    type(std::string("tangle ") + identity);
    EXPECT_LT(vec_dist(tangle_stack.front().end[kNorthWest]->position, corner), 1e-9) << identity;
  }
  type("tangle padding on\ntangle 3r3#,\ntangle padding off");
  EXPECT_EQ(tangle_stack.front().beads.size(), 20u + 22 + 2) << "only the lower one is extended";
  // Push stores the settings along with the tangles, so the pop brings tgspace back from 2 to 0.6.
  type("tangle push\ntgspace = 2\ntangle pop");
  EXPECT_EQ(parameter("tgspace"), 0.6);
  EXPECT_EQ(type("tangle pop"), "*** nothing to pop\n");
}

}  // namespace
}  // namespace vortikal
