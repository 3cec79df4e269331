/*
 * Tests messages between running copies of the program. This process listens under the name here,
 * and hear() starts a second copy that sends lines and ends. What arrives runs as commands of this
 * process, so the tests look at its output, its link and its parameters. The messages pass through
 * a folder of the user, whose access rights are tested too.
 */
#include <filesystem>
#include <fstream>

#include <sys/stat.h>

#include "app/shell/timers.h"
#include "core/link.h"
#include "core/output.h"
#include "core/program.h"
#include "platform/process.h"
#include "support/session.h"

namespace vortikal {

/// This program listens, and another copy speaks.
class Notify : public Session {
 protected:
  Notify() { type("notify name here\nnotify listen on"); }
  ~Notify() override { type("notify listen off"); }
  // Returns what this process prints when it runs the lines sent. The other copy has finished
  // before the wait begins, so its messages are already there when the scheduled look comes due.
  static std::string hear(const std::string& lines) {
    run_program({"vortikal", "-nographics"}, lines);
    const OutputCapture capture;
    // A look at what has come is due some moments later.
    while (seconds_to_next_command() > 0) run_program({"sleep", std::to_string(seconds_to_next_command())});
    run_due_commands();
    return capture.text();
  }
};

TEST_F(Notify, RunsLinesOfOtherCopies) {
  EXPECT_EQ(type("notify listen"), "listening for notifications\n");
  EXPECT_EQ(hear("notify all \"torus 2 3 40; echo two words\"\n"), "Constructing torus knot (2, 3)\ntwo words\n\t");
  EXPECT_EQ(link.bead_count, 40);
  type("torus 2 3 44");
  hear("notify all torus 2 3 50\n");
  // If the message had been joined to the step before, undo would go back to 40 beads instead of
  // 44.
  type("undo");
  EXPECT_EQ(link.bead_count, 44) << "what the other copy did is a step of its own";
  // Only the line for here is heard, and its two spaces survive.
  EXPECT_EQ(hear("notify there echo no\nnotify here echo \"yes;  no\"\n"), "yes;  no\n\t");
  // A sender that bears the same name isn't heard.
  EXPECT_EQ(hear("notify name here\nnotify all echo from my own name\n"), "");
  hear("vscale = 7e-9\nbradius = 0.33\nnotify view\n");
  EXPECT_EQ(parameter("vscale"), 7e-9) << "of a huge link";
  EXPECT_EQ(parameter("bradius"), 0.33);

  std::ofstream lines("lines.txt");
  for (int i = 0; i < 100; ++i) lines << "echo " << i << "\n";
  lines.close();
  EXPECT_TRUE(hear("notify file lines.txt\n").ends_with("98\n99\n\t"));
  type("verbose = 2");
  EXPECT_TRUE(hear("notify all \"echo a > b\"\n").starts_with(">>>echo a > b"));
  type("notify listen off");
  hear("notify all torus 2 3 50\n");
  EXPECT_EQ(link.bead_count, 44);
}

TEST_F(Notify, IsOnlyForTheSameUser) {
  const std::string folder = program.preferences + "/messages";
  struct stat facts;
  ASSERT_EQ(::stat(folder.c_str(), &facts), 0);
  // Only the owner may read, write or enter.
  EXPECT_EQ(facts.st_mode & 0777, 0700u);
  type("notify listen off");
  // Ending the listening leaves nothing behind.
  EXPECT_TRUE(std::filesystem::is_empty(folder));
  ::chmod(folder.c_str(), 0755);
  EXPECT_NE(type("notify listen on").find("others may enter"), std::string::npos);
  ::chmod(folder.c_str(), 0700);
}

}  // namespace vortikal
