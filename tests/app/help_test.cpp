/*
 * Checks through a session that the help knows each command and answers for commands, parameters
 * and unknown words.
 */
#include "app/help.h"

#include "command/command.h"
#include "support/session.h"

namespace vortikal {
namespace {

using Help = Session;

TEST_F(Help, TellsAboutEveryCommand) {
  // Collects the names first, so one failure lists all the commands that lack a text.
  std::string missing;
  for (const std::string& name : command_names())
    if (!has_help_topic(name)) missing += name + " ";
  EXPECT_EQ(missing, "") << "these need a text in home/help";
}

TEST_F(Help, FindsSubjects) {
  EXPECT_TRUE(type("help quit").starts_with("exit, quit\n"));
  EXPECT_EQ(type("help hooke"), "Parameter hooke\nspring constant\n    hooke = 1.000000\n\n");
  EXPECT_NE(type("help wheel").find("help"), std::string::npos);
  EXPECT_EQ(type("help xyzzy"), "*** no help on `xyzzy'\n");
}

}  // namespace
}  // namespace vortikal
