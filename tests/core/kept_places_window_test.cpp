/*
 * Compares pictures of two undrawn rings with something attached to a bead or component, before
 * and after the link is edited. `after` resets the program, builds the rings and types further
 * lines, so that pictures start from the same state. The table lists what can be attached, and its
 * flags take out the edits that may rightly change the picture.
 */
#include <string>
#include <vector>

#include <gtest/gtest.h>

#include "support/screen.h"

namespace vortikal {
namespace {

/// Something at a bead or a component of a link, which a user makes by one line.
struct Kind {
  const char *name, *make;
  bool follows_order = true;  ///< else it means the first or last bead, whichever that is
  bool follows_moves = true;
};
const Kind kKinds[] = {
    {"Text", "txt on; txt bead 7.5 HERE"},
    {"TextAtAnEnd", "txt on; txt ecomp 1 HERE", false},
    {"Scenery", "scenery on; scenery object eobj/gsphere bead 7"},
    {"SceneryAtAComponent", "scenery on; scenery object eobj/gsphere cmcomp 1"},
    {"Rotor", "show rotors; rotor add R; rotor let R0 pull bead 7", true, false},
    {"SpinPlane", "splane 3 11"},
    {"BeadColours", "cbc on; cbc bcol white; cbc brad .2; cbc bcol red 3 9; cbc brad .4 5"},
    {"Bases", "mode T; dna standard; dna twist 20"},
    {"TangleHolder", "open 0; open 1; show +tholders; tholder f0 l0 f1 l1", false},
    {"Shadow", "mode S; 3dop shadow 1"},
};

class AtTheLink : public testing::Test {
 protected:
  /// Two rings, of which nothing is drawn.
  Picture after(const std::string& lines) {
    // With `new = 0` the second ring joins the first instead of replacing it; `new = 1` goes back
    // to replacing, which the `torus` edits count on.
    screen.type("reset all; mode k; unknot 20 3; new = 0; unknot 16 2 4 1 1 0 0 1; new = 1; " + lines);
    return screen.picture();
  }
  Screen screen{{"-nopanels"}};
};

class EveryKind : public AtTheLink, public testing::WithParamInterface<Kind> {};
TEST_P(EveryKind, StaysWhereItWasMade) {
  const Kind& kind = GetParam();
  const std::string make = kind.make;
  const Picture made = after(make);
  // Without this, two empty pictures would agree below and prove nothing.
  EXPECT_GT(made.drawn(), 50);
  std::vector<const char*> edits{"swap 0 1", "new = 0; unknot 5 .1; swap up; delete 0", "torus 2 3\nundo",
                                 "delete 0\nundo"};
  // These renumber the beads, so whatever hangs on the first or last one may move.
  if (kind.follows_order) edits.insert(edits.end(), {"shift 3", "revbeads", "shift 3\nundo"});
  for (const char* edit : edits) EXPECT_LT(different_pixels(made, after(make + "\n" + edit)), 20) << edit;
  if (!kind.follows_moves) return;
  // Making a thing before or after the move must give the same picture, with fewer than 20 pixels
  // different.
  for (const std::string move : {"scale .5", "translate 1 -2 0"}) {
    EXPECT_LT(different_pixels(after(move + "; " + make), after(make + "; " + move)), 20) << move;
  }
}
INSTANTIATE_TEST_SUITE_P(Link, EveryKind, testing::ValuesIn(kKinds),
                         [](const auto& info) { return std::string(info.param.name); });

TEST_F(AtTheLink, NumbersMoveAndEndWithIt) {
  const std::string make = "txt on; txt xing on; dowker";
  const Picture none = after("");
  EXPECT_GT(different_pixels(none, after(make)), 50);
  EXPECT_LT(different_pixels(after("scale .5; " + make), after(make + "; scale .5")), 20);
  // One ring is left, but rings are not drawn, so the picture must equal the empty one exactly.
  EXPECT_EQ(different_pixels(none, after(make + "; delete 0")), 0);
  EXPECT_GT(different_pixels(none, after("txt on; stats octant")), 50);
  EXPECT_EQ(different_pixels(none, after("txt on; stats octant; torus 2 3")), 0);
}

}  // namespace
}  // namespace vortikal
