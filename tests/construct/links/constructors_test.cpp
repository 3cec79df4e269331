/*
 * Runs external constructors: programs named VX-cons- and a name, found on PATH, whose output
 * lines are obeyed as commands. The fixture puts the current folder first on PATH and starts with
 * a ring of 12 beads, the tests write their scripts there, and the destructor sets PATH back. A
 * script gets a base name for temporary files, the number of the run counted from 0, and then the
 * user's arguments. Twelve beads at the end mean that the first ring is in place again or was
 * never replaced.
 */
#include "construct/links/constructors.h"

#include <cstdlib>
#include <filesystem>

#include "command/trust.h"
#include "core/link.h"
#include "core/program.h"
#include "support/session.h"

namespace vortikal {
namespace {

/// Constructors are shell scripts in the test's folder.
class Constructors : public Session {
 protected:
  Constructors() : path_(std::getenv("PATH")) {
    ::setenv("PATH", (std::filesystem::current_path().string() + ":" + path_).c_str(), 1);
    type("unknot 12 3");
  }
  ~Constructors() override { ::setenv("PATH", path_.c_str(), 1); }

  static void write_constructor(const std::string& name, const std::string& script) {
    write_file("VX-cons-" + name, "#!/bin/sh\n" + script);
    std::filesystem::permissions("VX-cons-" + name, std::filesystem::perms::owner_all);
  }

 private:
  std::string path_;
};

TEST_F(Constructors, LinesAreObeyedAndCommentsAreNot) {
  // The first line marks the output as meant for the program; the torus in the second is a comment
  // and isn't built.
  write_constructor("ring",
                    "echo '% Vortikal 1'\necho '% torus 2 3'\necho \"unknot $3 5\"\necho 'no such line'\necho mbead 0");
  EXPECT_EQ(type("construct ring 20"), "*** unknown command: `no'\nbead 0 at 5.000000 0.000000 0.000000\n");
  EXPECT_EQ(link.bead_count, 20);
  // One undo takes back the whole run, though it had several commands.
  type("undo");
  EXPECT_EQ(link.bead_count, 12);
}

TEST_F(Constructors, ArgumentsArriveAsTheyAre) {
  write_constructor("words", "echo '% Vortikal'\nprintf '%s|' \"$@\" > words\n");
  type("construct -basename scratch");
  EXPECT_EQ(type("construct words \"a b\" $HOME `ls`"), "*** not removing temporary files\n");
  EXPECT_EQ(read_file("words"), "scratch|0|a b|$HOME|`ls`|");
  type("construct -basename \"\"");
}

TEST_F(Constructors, RunsAgainAndCleansUp) {
  // $2 is 0, 1 and 2 in turn, as the first two runs ask for another. The third copies the list
  // out, because the file named after the base is removed at the end.
  write_constructor(
      "twice",
      "echo '% Vortikal'\necho \"$2\" >> \"$1.runs\"\nif [ $2 = 2 ]; then cp \"$1.runs\" runs; echo $1 > base\n"
      "else echo '% run again'; fi");
  type("construct twice");
  EXPECT_EQ(read_file("runs"), "0\n1\n2\n");
  std::string base = read_file("base");
  base.pop_back();
  EXPECT_FALSE(std::filesystem::exists(base + ".runs"));
}

TEST_F(Constructors, BadOnesGiveAMessageAndTheLinkSurvives) {
  // yes never stops printing, so the run has to end at a wrong line.
  write_constructor("nonsense", "yes nonsense");
  write_constructor("silent", "");
  write_constructor("dies", "echo '% Vortikal'\nkill -9 $$");
  write_constructor("hangs", "echo '% Vortikal'\necho translate 1 1 1\nsleep 1000");
  EXPECT_EQ(type("construct nonsense"), "*** constructor failed, returning: nonsense\n");
  EXPECT_EQ(type("construct silent"), "*** constructor failed, returning: \n");
  EXPECT_EQ(type("construct dies"), "*** constructor `dies' ended with an error\n");
  EXPECT_EQ(type("construct missing"), "*** constructor `VX-cons-missing' not found in path\n");
  // Asked for before the start, so that the sleep of 1000 seconds is cut short; cleared afterwards
  // so that later commands don't find it.
  request_user_interrupt();
  EXPECT_FALSE(run_constructor("hangs", {}));
  clear_user_interrupt();
  {
    const SecureScope secure(1);
    EXPECT_EQ(type("construct dies").substr(0, 3), "***");
  }
  EXPECT_EQ(link.bead_count, 12);
}

TEST_F(Constructors, AreFoundOnThePath) {
  write_constructor("ring", "");
  const std::string here = std::filesystem::current_path();
  const std::string answer = type("construct -whereis ring");
  EXPECT_EQ(answer.substr(0, answer.find('\n')), "Constructor `ring' executable is `" + here + "/VX-cons-ring'");
  EXPECT_NE(answer.find("Standard location is"), std::string::npos);
  EXPECT_EQ(type("whereis VX-cons-ring"), "VX-cons-ring\n");
}

}  // namespace
}  // namespace vortikal
