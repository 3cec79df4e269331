/*
 * Types `torus` commands into a session and compares the printed message, the name, the component
 * count and the bead count then found in `link`.
 */
#include "construct/torus.h"

#include "core/link.h"
#include "support/session.h"

namespace vortikal {
namespace {

using Torus = Session;

TEST_F(Torus, CommandBuildsKnotsAndLinks) {
  struct Case {
    const char *line, *name;
    int components, beads;
  };
  // The component count is the greatest common divisor: 4 and 6 give 2, 3 and 5 give 1. The bead
  // count is for the whole link.
  for (const Case& c : {Case{"torus 2 3", "torus knot (2, 3)", 1, 80}, Case{"torus 2 4 80", "2-component torus link (2, 4)", 2, 80},
                        Case{"torus 3 5 0", "torus knot (3, 5)", 1, 33}, Case{"torus 3 5 -1", "torus knot (3, 5)", 1, 80},
                        Case{"torus 4 6 10", "2-component torus link (4, 6)", 2, 10},
                        Case{"torus number 7", "3-component torus link (3, 3)", 3, 78}}) {
    EXPECT_EQ(type(c.line), "Constructing " + std::string(c.name) + "\n");
    EXPECT_EQ(link.name, c.name);
    EXPECT_EQ(link.component_count, c.components) << c.line;
    EXPECT_EQ(link.bead_count, c.beads) << c.line;
  }
}

}  // namespace
}  // namespace vortikal
