/*
 * Turns Dowker-Thistlethwaite codes into closed curves and uses the determinant to tell which knot
 * came out. A code goes through knot_from_dt_code, append_component puts the points into the
 * global link, and link_determinant reads that link, so it has to be cleared before the next knot.
 */
#include "construct/links/dt_diagram.h"

#include <sys/utsname.h>

#include "construct/links/constructors.h"
#include "core/link.h"
#include "support/invariants.h"
#include "support/session.h"

namespace vortikal {
namespace {

using DtDiagram = Session;

TEST_F(DtDiagram, KnotsOfTheTables) {
  struct Case {
    const char* knot;
    std::vector<int> code;
    int determinant;
  };
  for (const Case& c :
       {Case{"3_1", {4, 6, 2}, 3}, Case{"4_1", {4, 6, 8, 2}, 5}, Case{"5_1", {6, 8, 10, 2, 4}, 5},
        Case{"5_2", {4, 8, 10, 2, 6}, 7}, Case{"6_1", {4, 8, 12, 10, 2, 6}, 9},
        Case{"7_7", {4, 8, 10, 12, 2, 14, 6}, 21}, Case{"8_18", {6, 8, 10, 12, 14, 16, 2, 4}, 45},
        Case{"8_19", {4, 8, -12, 2, -14, -16, -6, -10}, 3}, Case{"8_20", {4, 8, -12, 2, -14, -6, -16, -10}, 9},
        Case{"8_21", {4, 8, -12, 2, 14, -6, 16, 10}, 15}}) {
    clear_link();
    ASSERT_TRUE(append_component(knot_from_dt_code(c.code), true)) << c.knot;
    EXPECT_EQ(link_determinant(), c.determinant) << c.knot;
  }
}

// An empty result is the refusal. Among the bad codes, {3, 5, 1} has odd labels, {4, 4, 2} repeats
// one and {4, 6, 800} exceeds 6, the largest for three crossings.
TEST_F(DtDiagram, RefusesWhatIsNoKnot) {
  for (const std::vector<int>& code : {std::vector<int>{}, {4, 6}, {3, 5, 1}, {4, 4, 2}, {4, 6, 800}, {4, 6, 8, 10, 2}})
    EXPECT_TRUE(knot_from_dt_code(code).empty());
}

TEST_F(DtDiagram, StrandsKeepApartAndTheCodeComesBack) {
  const std::vector<Vector3> knot = knot_from_dt_code({4, 10, 12, 14, 2, 8, 6});
  const int n = int(knot.size());
  // The curve is closed, so the upper bound on j - i keeps out pairs that are near neighbours
  // across the end.
  for (int i = 0; i < n; ++i)
    for (int j = i + 5; j < n && j - i <= n - 5; ++j) EXPECT_GT(vec_dist(knot[i], knot[j]), 1) << i << ' ' << j;
  clear_link();
  ASSERT_TRUE(append_component(knot, true));
  EXPECT_EQ(type("dowker"), "4 10 12 14 2 8 6 \n");
}

TEST_F(DtDiagram, ConstructorBuildsTheKnot) {
  utsname machine;
  ::uname(&machine);
  const std::string name = std::string("diagram-") + machine.machine;
  EXPECT_TRUE(run_constructor(name, {std::to_string(kConstructorCaller), "0", "2", "4", "6", "8", "2"}));
  EXPECT_EQ(link_determinant(), 5);
  // Letters count the even labels, a = 2, b = 4, c = 6, so "bca" is 4 6 2.
  for (const char* code : {"4 6 2", "bca", "[4, 6, 2]", "4,6,2"}) {
    type("delete all");
    type(std::string("diagram ") + code);
    EXPECT_EQ(link_determinant(), 3) << code;
  }
}

}  // namespace
}  // namespace vortikal
