/*
 * Tests the longer shows: Fun, its oracle, the exhibit and the particles. The Shows tests run
 * inside the test program with an interrupt already requested, so that nothing waits. The last
 * test needs a real window, because an exhibit reacts to the motion of the mouse. Shows change the
 * link, parameters and key bindings, and much of the testing is about what they give back.
 */
#include <cstdlib>
#include <sstream>

#include "command/command.h"
#include "core/link.h"
#include "core/numbers.h"
#include "core/output.h"
#include "core/program.h"
#include "core/strings.h"
#include "support/screen.h"
#include "support/session.h"

namespace vortikal {
namespace {

/// An interrupt ends all waiting at once.
class Shows : public Session {
 protected:
  ~Shows() override {
    clear_user_interrupt();
    type("idle; reset all; delete all");
  }
  // The interrupt is requested before the command starts, so its first wait already finds it. It
  // is cleared afterwards, or it would cut short the next command as well.
  static std::string run_without_waiting(const std::string& line) {
    const OutputCapture capture;
    request_user_interrupt();
    execute_command(line);
    clear_user_interrupt();
    return capture.text();
  }
};

TEST_F(Shows, FunAlwaysLeavesALink) {
  for (int seed = 1; seed <= 200; ++seed) {
    type("delete all; unknot 12");
    // A fixed seed for each round makes a failure repeatable; the message names it.
    seed_random(seed);
    // The requested interrupt is itself reported with three stars, so it is removed before looking
    // for real errors.
    const std::string said = string_replace_all(run_without_waiting("Fun"), "*** interrupted\n", "");
    EXPECT_GE(link.bead_count, 12) << seed;
    EXPECT_EQ(said.find("***"), std::string::npos) << seed << said;
  }
  type("delete all; unknot 12; vcn = 3; Fun nothing");
  EXPECT_EQ(parameter("vcn"), 3);
  run_without_waiting("Fun a b c");
  EXPECT_EQ(parameter("vcn"), 0);
  EXPECT_EQ(parameter("vcA"), 0);
}

TEST_F(Shows, OracleChoosesSixNumbers) {
  const std::string path = ::getenv("PATH");
  ::setenv("PATH", "", 1);  // it speaks and plays notes where programs for that are installed
  // Nothing has been set up to pick from yet; the same answer after a pick shows that the oracle
  // is over by then.
  EXPECT_EQ(type("Fun oracle pick"), "*** something is wrong\n");
  // The oracle replaces the link and the key bindings, so a binding and a saved link are put in
  // place to be compared at the end.
  type("bindkey m info; unknot 9; save |tmp; Fun oracle");
  EXPECT_EQ(link.component_count, 49);
  run_without_waiting("test 649");
  const std::string said = run_without_waiting("Fun oracle pick");
  EXPECT_NE(said.find("oracle was consulted 1 times"), std::string::npos) << said;
  // Skips the 10 characters of the searched text, so reading starts at the first number and stops
  // at the first word.
  std::istringstream numbers(said.substr(said.find("might be: ") + 10));
  int count = 0, last = 0;
  // Starting from 0 and always rising, the numbers lie from 1 to 49 and none comes twice.
  for (int n = 0; numbers >> n; ++count, last = n) EXPECT_TRUE(n > last && n <= 49) << said;
  EXPECT_EQ(count, 6) << said;
  ::setenv("PATH", path.c_str(), 1);
  EXPECT_EQ(type("Fun oracle pick"), "*** something is wrong\n");
  EXPECT_EQ(type("load |tmp; bindkey; bindkey m"), "m  info\n");  // the user's again
  EXPECT_EQ(link.bead_count, 9);
}

TEST_F(Shows, ExhibitKeepsItsLines) {
  // The cases share one state: the delay of 2.5 from the second is still there in the third, which
  // gives only a new action.
  const std::pair<const char*, const char*> cases[] = {
      {"exhibit interrupt \"tfunc reset\"", "Exhibit interrupt action set to `tfunc reset'.\n"},
      {"exhibit restart knot 0 2.5", "Exhibit restart action set to `knot', after a delay of 2.5 seconds.\n"},
      {"exhibit interrupt; exhibit restart \"\"", "Exhibit restart action set to `', after a delay of 2.5 seconds.\n"},
      {"abcd", "0 0\n"}};
  for (const auto& [line, answer] : cases) EXPECT_EQ(type(line), answer) << line;
}

TEST(ShowsOnTheScreen, MarkEndsAndHeedVisitors) {
  Screen screen({"-nopanels"});
  screen.type("unknot 12");
  const Picture empty = screen.picture();
  screen.type("particles ends");
  EXPECT_GT(different_pixels(empty, screen.picture()), 5);
  screen.type("particles init");
  EXPECT_EQ(different_pixels(empty, screen.picture()), 0);

  screen.type("par1 = 0; exhibit interrupt \"par1 = 7\"");
  // Every move goes to a new place, since a pointer that stays where it is reports no motion.
  screen.move("Vortikal", 100, 100);
  screen.move("Vortikal", 120, 100);
  EXPECT_EQ(screen.parameter("par1"), 7);
  screen.hold_button(true);
  // The restart has a long delay, so only the interrupt action can set par1 here.
  screen.type("par1 = 0; exhibit restart knot 0 1000");
  screen.move("Vortikal", 140, 100);
  EXPECT_EQ(screen.parameter("par1"), 7) << "a visitor who drags moves the mouse, too";
  screen.hold_button(false);
  screen.type("par1 = 0; exhibit interrupt; exhibit restart \"par1 = 5\" 0 0");
  screen.move("Vortikal", 160, 100);
  EXPECT_EQ(screen.parameter("par1"), 5);
  screen.type("par1 = 0; exhibit interrupt");
  screen.move("Vortikal", 180, 100);
  EXPECT_EQ(screen.parameter("par1"), 0) << "an exhibit that has ended doesn't come back";
}

}  // namespace
}  // namespace vortikal
