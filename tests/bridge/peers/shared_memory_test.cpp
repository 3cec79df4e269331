/*
 * Checks the memory block through which a parent process hands lines to its child. The first test
 * plays both parts in one process: shm_parent_line() stores lines and `shm update' runs them. The
 * other two start the real program and check that both halves end, after the end of input and
 * after the parent was killed.
 */
#include "bridge/peers/shared_memory.h"

#include <filesystem>

#include "platform/process.h"
#include "support/session.h"

namespace vortikal {
namespace {

class SharedMemory : public Session {};

TEST_F(SharedMemory, LinesOfTheParentRunAtTheNextUpdate) {
  EXPECT_EQ(type("shm write\nshm update\nshm status"), "") << "nothing is shared yet";
  // 1000 / 7 = 142.9 is rounded to 143ms, and 0 lifts the limit.
  EXPECT_EQ(type("shm frequency 7"), "update frequency limited to approximately 7Hz (minimum update interval 143ms)\n");
  EXPECT_EQ(type("shm f 0"), "update frequency not limited (minimum update interval 0ms)\n");
  EXPECT_EQ(type("shm po 1"), "shared memory update policy: explicit draw \n");
  shm_create_block();
  type("torus 2 3 40");
  for (const char* line : {"|torus 2 5 50", "$scale 2", "par3 0.5", "scale = 1.5", "cyl-rad = 0.25", "par4",
                           "nonsense 3", "", "/echo first", "@echo fifth"})
    EXPECT_TRUE(shm_parent_line(line)) << line;
  // True means that the parent goes on, not that the line was taken; the quit lines at the end
  // give false.
  EXPECT_TRUE(shm_parent_line("/" + std::string(200, 'x'))) << "too long, and refused";
  // Still the 40 beads of the typed torus, since stored lines wait for the update.
  EXPECT_EQ(parameter("nbeads"), 40);
  const std::string answer = type("shm update");
  EXPECT_LT(answer.find("first"), answer.find("fifth"));
  // Needed beside the comparison above, which would also hold if `fifth' were missing, as npos is
  // the largest value.
  EXPECT_NE(answer.find("fifth"), answer.npos);
  EXPECT_EQ(parameter("nbeads"), 50);
  EXPECT_EQ(parameter("par3"), 0.5);
  EXPECT_EQ(parameter("vscale"), 1.5);
  EXPECT_EQ(parameter("sradius"), 0.25);
  EXPECT_EQ(type("shm update"), "") << "a command runs once";
  for (const char* line : {"/quit", "#quit"}) EXPECT_FALSE(shm_parent_line(line));
}

TEST_F(SharedMemory, TheProgramSplitsInTwoThatBothEnd) {
  const auto program = std::filesystem::read_symlink("/proc/self/exe").parent_path() / "vortikal";
  // The pipe ends when both have.
  const char* script = "{ \"$0\" -nographics -sharedmemory; echo status $?; } | cat";
  // The word after the script becomes its $0, here the path of the program beside the test's own.
  const ProcessResult result = run_program({"sh", "-c", script, program}, "par3 0.5\n", {.seconds = 120});
  for (const char* part : {"correctly (1024 bytes)", "parent Vortikal (without graphics) reporting...",
                           "parent Vortikal closing...", "child Vortikal closing...", "status 102"})
    EXPECT_NE(result.output.find(part), std::string::npos) << part << "\n" << result.output;
}

TEST_F(SharedMemory, TheChildEndsWithAParentThatWasKilled) {
  const auto program = std::filesystem::read_symlink("/proc/self/exe").parent_path() / "vortikal";
  // `exec' keeps the process number that `echo $$' printed, so the reader kills the parent itself.
  // `yes' keeps the input from ending, which would be another reason to stop.
  const char* script =
      "yes | sh -c 'echo $$; exec \"$0\" -nographics -sharedmemory -command \"#2000000000 shm update\"' \"$0\" | "
      "{ read -r pid; while read -r line; do echo \"$line\"; case $line in *reporting*) kill -9 $pid;; esac; done; }";
  const ProcessResult result = run_program({"sh", "-c", script, program}, "", {.seconds = 120});
  EXPECT_NE(result.output.find("child Vortikal closing..."), std::string::npos) << result.output;
}

}  // namespace
}  // namespace vortikal
