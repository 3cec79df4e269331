#include <set>

#include "command/command.h"
#include "core/link.h"
#include "support/session.h"

namespace vortikal {
namespace {

/// They end the program, wait, or do as much as they are told, however long it takes.
const std::set<std::string> kLeftOut = {
    "exit", "quit", "nap", "go", "ago", "until", "snaff", "mangle", "mang", "refine", "split",
};

bool link_is_whole() {
  int beads = 0;
  for (int k = 0; k < link.component_count; ++k) {
    if (link.component[k].first != beads) return false;
    beads = link.component[k].last + 1;
  }
  return beads == link.bead_count;
}

using EveryCommand = Session;

TEST_F(EveryCommand, AnswersOddArguments) {
  const SecureScope nothing_is_started(1);
  write_file("one.txt", "0 0 0\n");
  for (const std::string& name : command_names()) {
    if (kLeftOut.contains(name)) continue;
    type("reset");
    for (const char* link : {"delete all", "load one.txt", "torus 3 3 30"})
      for (const char* arguments : {"", "foo", "2 -3", "1e30 1e30 1e30"}) {
        const std::string lines = std::string(link) + "\n" + name + " " + arguments;
        SCOPED_TRACE(lines);
        type(lines);
        ASSERT_TRUE(link_is_whole());
      }
  }
  ASSERT_EQ(type("echo on"), "on\n");
}

}  // namespace
}  // namespace vortikal
