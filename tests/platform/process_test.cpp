/*
 * Runs ordinary Unix programs through run_program() and checks their output, exit status, limits
 * and refusals.
 */
#include "platform/process.h"

#include <csignal>
#include <thread>

#include "command/trust.h"
#include "core/program.h"
#include "core/time.h"
#include "support/session.h"

namespace vortikal {
namespace {

using RunProgram = Session;

TEST_F(RunProgram, GivesAndTakesMuchText) {
  // Far more than a pipe holds: `cat` stops reading while its output is not taken, so writing and
  // reading have to go on side by side.
  const std::string text(10'000'000, 'x');
  const ProcessResult result = run_program({"cat"}, text);
  EXPECT_EQ(result.status, 0);
  EXPECT_EQ(result.output, text);
}

TEST_F(RunProgram, PassesArgumentsAsTheyAre) {
  // `printf` repeats its format for each argument, so the empty last one still adds a bar.
  EXPECT_EQ(run_program({"printf", "%s|", "a b", "$HOME;`ls`", "\"", ""}).output, "a b|$HOME;`ls`|\"||");
  EXPECT_EQ(run_program({"sh", "-c", "exit 3"}).status, 3);
}

TEST_F(RunProgram, StopsWithAllThatItStarted) {
  // The shell prints the process number of its background `sleep`, which must end together with
  // the shell.
  const ProcessResult late = run_program({"sh", "-c", "sleep 1000 & echo $!; wait"}, {}, {.seconds = 0.3});
  EXPECT_TRUE(late.interrupted);
  const int child = std::stoi(late.output);
  // It is gone, or waits only to be reaped.
  while (::kill(child, 0) == 0 &&
         read_file("/proc/" + std::to_string(child) + "/stat").find(") Z") == std::string::npos)
    std::this_thread::yield();

  EXPECT_TRUE(run_program({"yes"}, {}, {.bytes = 1'000'000}).interrupted);

  int lines = 0;
  // Returning false at the fifth line ends a program that would never stop by itself.
  run_program({"yes"}, {}, {}, [&](std::string_view line) { return line == "y" && ++lines < 5; });
  EXPECT_EQ(lines, 5);

  // Set before the start, and cleared so that later runs are not interrupted.
  request_user_interrupt();
  EXPECT_TRUE(run_program({"sleep", "1000"}).interrupted);
  clear_user_interrupt();
}

TEST_F(RunProgram, RefusesWhatMayNotOrCannotStart) {
  EXPECT_FALSE(run_program({"no-such-program"}).started);
  // Holds to the end of the test, so the three starts below are refused.
  const SecureScope secure(1);
  EXPECT_FALSE(run_program({"true"}).started);
  EXPECT_FALSE(start_program({"true"}));
  EXPECT_FALSE(open_with_desktop("https://example.org"));
}

}  // namespace
}  // namespace vortikal
