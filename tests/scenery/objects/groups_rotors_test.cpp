/*
 * Drives group and rotor commands through the session's command line and compares the printed
 * answers with the global link and scenery_objects. A group takes its beads out of the link,
 * whereas a rotor works on beads that stay there while steps run. Commands build on what earlier
 * ones left, so their order matters, and both tests end by clearing up and setting new back to 1.
 */
#include "core/link.h"
#include "dynamics/measures/shape_measures.h"
#include "scenery/objects/loading.h"
#include "scenery/objects/scenery.h"
#include "support/session.h"

namespace vortikal {
namespace {

class Groups : public Session {};
class Rotors : public Session {};

TEST_F(Groups, KeepTheLinkInTwoStates) {
  type("new = 0; delete all; group init; unknot 20; unknot 20");
  type("group add wave 2");
  // The group has taken both components, so the link is left empty although the group reports 40
  // beads.
  EXPECT_EQ(link.bead_count, 0);
  EXPECT_TRUE(type("group list").starts_with("#0: wave ns 2 nb 40 nc 2 ra "));
  type("group wave state 0.5 axis 0 1 0 rotation 90 5 0");
  EXPECT_EQ(type("group wave info"),
            "Group wave (0) in state 0.500000 (2 states)\naxis 0.000000 1.000000 0.000000\n"
            "rotation freq 90.000000 phase 5.000000 current 0.000000\n");
  EXPECT_EQ(type("group wave rolling 1"), "*** rolling is not working!\n");
  EXPECT_EQ(type("group sea info"), "*** no group with name `sea'\n");
  type("unknot 5; unknot 5; group add sea 2");
  scenery_add_group_object({"scenery", "knot", "sea", "0", "5", "0"}, false);
  // The object stores the group's index, not its name: wave is 0 and sea is 1.
  EXPECT_EQ(scenery_objects.back().component_group, 1);
  EXPECT_TRUE(
      type("unknot 5; unknot 5; group add wave 2; group wave info").starts_with("Group wave (2)"));  // the newest
  EXPECT_EQ(type("group sea position 1 2"), "*** usage: group sea position NUMBER NUMBER NUMBER\n");
  type("unknot 20; group add single 2");  // one component has no second state
  // The refused command leaves its 20 beads in the link, and the next lines need them: with unknot
  // 7 added, the two would-be states differ in size.
  EXPECT_EQ(link.bead_count, 20);
  type("unknot 7");
  EXPECT_EQ(type("group add odd 2"), "*** number of beads (20) is not equal to (7)\n");
  type("group init; delete all; new = 1");
  // The object that showed group sea must not outlive the group.
  EXPECT_TRUE(scenery_objects.empty());
}

TEST_F(Rotors, PullAndCarryTheLink) {
  type("new = 0; delete all; rotor init; unknot 4; rotor period 4 add R; delete all; unknot 4; unknot 4");
  const Vector3 start = link.position[0];
  EXPECT_TRUE(type("rotor list")
                  .starts_with("R: period 4.00 phase 0.00 0.250000 colour 0.30 0.50 0.70 group 0 "
                               "enabled on show \n"));
  type("rotor let R move bead 5; elec = 0; hooke = 0; go 2");
  // Each step adds 1/4 of a turn for period 4, the 0.250000 listed above, so two steps give 0.50.
  EXPECT_TRUE(type("rotor list").find("phase 0.50") != std::string::npos);
  EXPECT_GT(vec_dist(link.position[5], start), 0.1);
  EXPECT_NE(type("rotor e R; rotor list").find("disabled on show move bead 5 "), std::string::npos);
  // The order counts: replace needs R to exist and the link to hold its 8 beads, and the last case
  // deletes R, which makes the list empty.
  const std::pair<const char*, const char*> cases[] = {
      {"rotor let S pull bead 1", "*** No rotor with name `S'\n"},
      {"rotor add", "*** Missing parameter\n"},
      {"rotor move bead", "*** Missing parameters\n"},
      {"rotor replace R", "*** rotor has 4 beads but replacement has 8 beads (must be the same)\n"},
      {"rotor period 0", "*** Can't have period of 0, setting period to default\n"},
      {"rotor delete R; rotor list", ""},
  };
  for (const auto& [line, answer] : cases) EXPECT_EQ(type(line), answer) << line;
  // Other strands stop what is carried, which keeps its shape.
  type("new = 1; load 6.3.2; rotor init; rotor add R; rotor let R0 move comp 1; go 60");
  // The same id after 60 steps means that no strand has passed through another.
  EXPECT_EQ(type("id"), "6.3.2\n");
  EXPECT_LT(component_edge_stats(1).ratio, 3);
  // A name may be used twice; the list keeps the order in which the rotors were added.
  const std::string twice = type("load 3.1; rotor init; rotor add R pull bead 5; rotor add R pull bead 7; rotor list");
  EXPECT_LT(twice.find("pull bead 5"), twice.find("pull bead 7"));
  type("rotor init; delete all; new = 1");
}

}  // namespace
}  // namespace vortikal
