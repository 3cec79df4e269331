/*
 * Checks the tangle solver against known knot theory: which two-bridge knots lie one crossing
 * change apart, which tangles turn one knot into another, and how fractions are written for the
 * calculator. `Ravelix_REDUX` takes a flat list of integers, returns whether it succeeded and
 * leaves its results in the shared `solver_script` and `solver_error_text`, so a test reads these
 * before it calls again. One test also builds the proposed tangles with session commands and
 * measures their determinants.
 */
#include "tangle/solver/solver.h"

#include <numeric>
#include <string>

#include "core/output.h"
#include "core/strings.h"
#include "support/invariants.h"
#include "support/session.h"
#include "tangle/calculator/templates.h"
#include "tangle/solver/rational.h"
#include "tangle/solver/solutions.h"

namespace vortikal {
namespace {

class Solver : public Session {
 protected:
  // GoogleTest makes a new fixture for each test, so this runs after each one and keeps tangles
  // and templates from reaching the next. The `Session` part is destroyed later, so `type` still
  // works here.
  ~Solver() override {
    type("tangle clear");
    tangle_templates.clear();
  }
};

TEST_F(Solver, KnowsWhatACrossingChangeCanDo) {
  struct Case {
    int A, B, Z, V;
    bool possible;
  };
  // Two-bridge knots: unknotting numbers and Gordian distances as published.
  for (const Case& c :
       {Case{1, 1, 3, 1, true}, Case{1, 1, 5, 2, true}, Case{1, 1, 5, 1, false}, Case{1, 1, 7, 2, true},
        Case{1, 1, 7, 1, false}, Case{1, 1, 15, 4, false}, Case{3, 1, 5, 1, true}, Case{3, 1, 7, 1, false},
        Case{1, 1, 11, 2, true}, Case{3, 1, 3, 2, false}, Case{5, 1, 7, 1, true}}) {
    // The relation has no direction, so each pair is asked both ways. The pair 3/1 and 3/2 is the
    // trefoil and its mirror image, as 2 is -1 modulo 3.
    EXPECT_EQ(Ravelix::one_crossing_change_apart(c.A, c.B, c.Z, c.V), c.possible) << c.A << "/" << c.B << " " << c.Z;
    EXPECT_EQ(Ravelix::one_crossing_change_apart(c.Z, c.V, c.A, c.B), c.possible) << "backwards";
  }
}

TEST_F(Solver, ItsTanglesMakeTheKnots) {
  type("< Ravelix-init.vxc\nverbose = 0");
  int rows = 0;
  for (const std::vector<int>& arguments : {std::vector<int>{3, 1, 5, 2, 0, 1, 2, 1, 0, 0, 0},
                                            {1, 1, 3, 1, 1, 1, 1, -1, 0, 0, 0, 4},
                                            {5, 2, 7, 3, 0, 1, 1, 1, 0, 2, 1},
                                            {11, 3, 9, 2, 1, 2, 1, 1, 1, 1, 0},
                                            {3, 1, 5, 1, 1, 1, 1, -1, 0, 0, 0, 4 + 64}}) {
    ASSERT_TRUE(Ravelix::Ravelix_REDUX(arguments)) << solver_error_text;
    int knot = 0;
    // Walks a copy, so that the commands typed in the loop can't change the list under it.
    for (const std::string& line : std::vector<std::string>(solver_script)) {
      if (!line.starts_with("tsolver eqbox")) continue;
      const std::vector<std::string> words = string_split(line, "\"");
      for (const std::string& tangle : {words[1], words.back()}) {
        type("tangle " + tangle);
        // N(p/q) has determinant |p|. The first `eqbox` line belongs to A at index 0 and the
        // second to Z at index 2, hence the step of 2.
        EXPECT_EQ(link_determinant(), arguments[std::size_t(knot)]) << line;
      }
      knot += 2;
      ++rows;
    }
  }
  // Five problems with two lines each. Without this count, a script that lacks such lines would
  // pass unchecked.
  EXPECT_EQ(rows, 10);
}

TEST_F(Solver, FindsTheTanglesOfEnzymes) {
  struct Case {
    // A, B, Z, V, then the two tangles as numerator and denominator. N(a/b + c/d) has numerator ad
    // + bc: for -1/3, adding 0/1, 1/1, 2/1 and 3/1 gives -1, 2, 5 and 8, the knots and links of
    // the first three rows up to sign.
    std::vector<int> knots_and_tangles;
    const char *first, *second;
  };
  // Tn3 resolvase turns the unknot into the Hopf link and goes on to the figure eight knot and the Whitehead link: its
  // published tangle is -1/3. The others keep the unknot, where the search has nothing to divide.
  for (const Case& c : {Case{{1, 1, -2, -1, 0, 1, 1, 1}, "N(-1/3 + 0/1)", "N(-1/3 + 1/1)"},
                        Case{{2, 1, 5, 2, 1, 1, 2, 1}, "N(-1/3 + 1/1)", "N(-1/3 + 2/1)"},
                        Case{{5, 2, 8, 3, 2, 1, 3, 1}, "N(-1/3 + 2/1)", "N(-1/3 + 3/1)"},
                        Case{{1, 1, 1, 1, 2, 3, 2, 1}, "N(1/-1 + 2/3)", "N(1/-1 + -2/-1)"},
                        Case{{1, 1, 3, 1, 1, -2, 1, 0}, "N(2/3 + -1/2)", "N(2/3 + 1/0)"}}) {
    std::string texts;
    std::vector<int> arguments = c.knots_and_tangles;
    arguments.insert(arguments.end(), {0, 0, 0, Ravelix::kFilterSecond | Ravelix::kIgnoreDuplicates});
    // `N` refers into the arguments, so counting it up asks for the next solution. The loop ends
    // after three or at the first failure.
    for (int& N = arguments[8]; N < 3 && Ravelix::Ravelix_REDUX(arguments); ++N)
      for (const std::string& line : solver_script) texts += line + "\n";
    EXPECT_NE(texts.find(c.first), texts.npos) << texts;
    EXPECT_NE(texts.find(c.second), texts.npos) << texts;
  }
  ASSERT_TRUE(Ravelix::Ravelix_REDUX({1, 1, 2, 1, 0, 1, 1, 1, 0, 7, 7, 9}));
  EXPECT_TRUE(solver_script[3].starts_with("tsolver title \"Solution #1 of 2 for h = 0:")) << solver_script[3];
}

TEST_F(Solver, SolvesForEverySignAndTwist) {
  for (int A : {0, 1, 3})
    for (int Z = -9; Z <= 9; ++Z)
      for (int V = -2; V <= 3; ++V)
        for (int f = -2; f <= 2; ++f)
          for (int h = -1; h <= 1; ++h) {
            // A fraction must be in lowest terms. As gcd(Z, 0) is |Z|, V = 0 stays only with Z = 1
            // or -1.
            if (Z == 0 || std::gcd(Z, V) != 1) continue;
            const std::string problem = text_printf("%d/1 to %d/%d with %d/1, h = %d", A, Z, V, f, h);
            Ravelix::Ravelix_REDUX({A, 1, Z, V, f, 1, 2, 1, 0, h, 0, 72});
            // Having no solution is fine, so the returned value is ignored. Only a solver that
            // finds a mistake in its own result fails.
            ASSERT_EQ(solver_error_text.find("mistake"), std::string::npos) << problem << solver_error_text;
          }
  // N(-3/1) is N(3/2) and N(3/-1), but not its mirror image N(3/1).
  std::string texts;
  for (int N = 0; N < 6; ++N) {
    Ravelix::Ravelix_REDUX({0, 1, -3, 1, 0, 1, 2, 1, N, 0, 0, 0});
    for (const std::string& line : solver_script) texts += line + "\n";
  }
  EXPECT_NE(texts.find("= N(3/-1)"), texts.npos) << texts;
  EXPECT_EQ(texts.find("= N(3/1)"), texts.npos) << texts;
}

TEST_F(Solver, TellsWhyThereIsNoSolution) {
  EXPECT_FALSE(Ravelix::Ravelix_REDUX({1, 1, 3}));
  EXPECT_TRUE(solver_error_text.starts_with("too few arguments")) << solver_error_text;
  EXPECT_FALSE(Ravelix::Ravelix_REDUX({2, 4, 3, 1, 0, 1, 2, 1, 0, 0, 0}));
  EXPECT_TRUE(solver_error_text.starts_with("A (2) and B (4) must be relatively prime")) << solver_error_text;
  EXPECT_FALSE(Ravelix::Ravelix_REDUX({1, 1, 3, 1, 0, 1, 4, 2, 0, 0, 0, 1}));
  EXPECT_TRUE(solver_error_text.starts_with("f2 (4) and g2 (2) must be relatively prime")) << solver_error_text;
  EXPECT_FALSE(Ravelix::Ravelix_REDUX({1, 1, 7, 1, 1, 1, 1, -1, 0, 0, 0, 4}));
  // Here the reason stands in the script and not in the error text. The lines are joined without
  // separators.
  const std::string script = std::accumulate(solver_script.begin(), solver_script.end(), std::string());
  EXPECT_NE(script.find("convert N(1/1) into N(7/1) via a single crossing change."), script.npos) << script;
  // 2147483647 is the largest 32-bit int, so products of these arguments don't fit one. The solver
  // must turn them down.
  EXPECT_FALSE(Ravelix::Ravelix_REDUX({2147483647, 1, 2147483629, 1, 2147483647, 2, 1, 1, 0, 2147483647, 9}));
}

TEST_F(Solver, WritesFractionsForTheCalculator) {
  struct Case {
    long p, q;
    const char* text;
  };
  // The texts are read from left to right, with `a b *` meaning 1/a + b. For 5/2, `11*` is 1/1 + 1
  // = 2 and `2*` makes it 1/2 + 2 = 5/2. A closing `z` changes the sign, numbers of two digits
  // need brackets, and 4/2 is reduced first.
  for (const Case& c : {Case{5, 2, "11*2*"}, Case{7, 3, "12*2*"}, Case{1, 3, "12*0*"}, Case{-1, 3, "12*0*z"},
                        Case{-3, 1, "3z"}, Case{12, 1, "(12)"}, Case{1, 0, "i"}, Case{4, 2, "2"}})
    EXPECT_EQ(rational_to_tcalc_string(c.p, c.q), c.text);
  // The ratio of neighbouring Fibonacci numbers has the longest continued fraction for its size.
  // Written with ones alone it has 39 terms; ending in 2 it would have 38.
  EXPECT_EQ(fraction_expand(102334155, 63245986).size(), 39u) << "Fibonacci numbers";
}

}  // namespace
}  // namespace vortikal
