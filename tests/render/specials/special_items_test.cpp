/*
 * Types short command scripts into a Session, with no window drawn, and compares the answered text
 * character by character. Three tables feed the same test body: the words that show and hide
 * items, the drawing options, and the utility sphere. A set of shown items is read back as one
 * number, in which labels count 1, axes 2 and grid 4.
 */
#include <gtest/gtest.h>

#include "support/session.h"

namespace vortikal {
namespace {

struct Case {
  const char *lines, *answer;
};
class SpecialItems : public Session, public ::testing::WithParamInterface<Case> {};
TEST_P(SpecialItems, Answer) {
  type("verbose = 2");
  EXPECT_EQ(type(GetParam().lines), GetParam().answer);
  // Items and options set by a case would otherwise still be in force for the next one.
  type("reset all");
}
// A plain word replaces the set, so axes and then sph gives 1024 alone, while + adds, - removes
// and both ~ and ! toggle. Axes with grid is 2 + 4 = 6.
INSTANTIATE_TEST_SUITE_P(
    Words, SpecialItems,
    ::testing::Values(Case{"show axes grid\nspecial .", "6\n"}, Case{"show axes\nspecial +grid\nspecial .", "6\n"},
                      Case{"show axes -grid ~labels\nspec .", "3\n"},  // signs act on what the first word left
                      Case{"show s\nspec .\nshow sph\nspec .", "131072\n1024\n"},
                      Case{"show axes\nshow ~axes\nspec .\nshow !axes\nspec .", "0\n2\n"},
                      Case{"show axes\nshow -push\nshow grid\nshow -pop\nspec .", "2\n"},
                      Case{"show axes\nspecial +nosuch\nspec .\nspecial\nspec .", "2\n0\n"},
                      Case{"show set 70\nspec .", "70\n"}, Case{"show -pull", "unknown option `-pull'\n"},
                      Case{"show axes\nshow command\nspec .", "option `command' has been removed\n0\n"},
                      Case{"show axes\nspecial grz 2.5\nspec .", "grz set to 2.500000\n2\n"},
                      Case{"show grid\nreset all > said\nspec .", "0\n"}));

// Values out of range are moved to the nearest allowed one: ostep 0 reads back as 1 and ostart -5
// as 0. Gravity is kept at length 1, and a zero vector leaves the old direction.
INSTANTIATE_TEST_SUITE_P(
    Options, SpecialItems,
    ::testing::Values(
        Case{"3dop ostep\n3dop ostep 0\n3dop ostep\n3dop ostart -5\n3dop ostart", "20\n1\n0\n"},
        Case{"3dop oscale 2\n3dop oscale\n3dop ooffset", "2.000000\n0.100000\n"},
        Case{"3dop gravity 0 0 5\n3dop gravity\n3dop gravity 0 0 0\n3dop gravity",
             "gravity direction: (0.000000, 0.000000, 1.000000)\ngravity direction: (0.000000, 0.000000, 1.000000)\n"},
        Case{"3dop anagtex 0\n3dop anagtex", "on\noff\n"},
        Case{"3dop ochmax 300", "open component hue maximum set to 300.000000\n"},
        Case{"3dop axes a b", "needs three labels\n"}, Case{"3dop nosuch 1", "*** unknown option `nosuch'\n"}));

// The count of numbers decides their meaning: one is a radius, two are x and y, four are radius
// and centre. Five are ignored, so the defaults show.
INSTANTIATE_TEST_SUITE_P(
    UtilitySphere, SpecialItems,
    ::testing::Values(Case{"sphere 3", "Utility sphere of radius 3.00 at (0.00, 0.00, 0.00) off\n"},
                      Case{"sphere 1 2", "Utility sphere of radius 6.00 at (1.00, 2.00, 0.00) off\n"},
                      Case{"sphere 2 1 1 1", "Utility sphere of radius 2.00 at (1.00, 1.00, 1.00) off\n"},
                      Case{"sphere 2 1 1 1 1", "Utility sphere of radius 6.00 at (0.00, 0.00, 0.00) off\n"},
                      Case{"sphere 3\nsphere nosuch\nsphere on",
                           "Utility sphere of radius 3.00 at (0.00, 0.00, 0.00) off\n*** unknown option `nosuch'\n"
                           "Utility sphere of radius 3.00 at (0.00, 0.00, 0.00) on\n"}));

}  // namespace
}  // namespace vortikal
