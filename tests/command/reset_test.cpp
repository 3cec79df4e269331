// What a `reset all` that isn't the user's own leaves to him.

#include <filesystem>

#include "core/link.h"
#include "support/session.h"

namespace vortikal {
namespace {

class Reset : public Session {
 protected:
  // The body of a derived destructor runs before that of its base, so `type` still has its session
  // here.
  ~Reset() override { type("tfunc reset\nexhibit interrupt\nreset"); }
};

TEST_F(Reset, OnlyTheUsersOwnTakesHisThingsAway) {
  const std::string questions = "zoo list\nrmass save\nparam noclobber\nrotor list";
  for (const char* line : {"exhibit test", "tsolver 3drpath shortest 3 1 1 1"}) {
    // The user's things are made afresh for each line, so that what the first round loses can't
    // hide a loss in the second.
    type("torus 2 3 30\nsave |mine\nzoo new pets\nnoclobber = 1\nrmass save 1\nrotor add mine");
    const std::string answers = type(questions);
    type(line);
    EXPECT_EQ(type(questions), answers) << line;
    type("load |mine");
    EXPECT_EQ(link.bead_count, 30) << line;
  }
  type("reset all");
  // Typed by the user himself, the command does take them: four questions get three lines, since
  // an empty rotor list prints nothing.
  EXPECT_EQ(type(questions), "no zoos\nnot saving r-masses\nnoclobber = 0\n");
}

TEST_F(Reset, AGraphOfPathsGivesAllParametersBack) {
  std::filesystem::create_directory(".Vortikal");
  for (const std::string route : {"tsolver legacy 1\n", "tsolver legacy 0\n"}) {
    type(route + "torus 2 3 30\nbackground = white\nhooke = 2\nafflag = 1\nshow labels");
    const std::string before = type("param\nspecial .");
    type("tsolver 3drpath shortest 3 1 1 1\ncharge = 7\nundo");
    EXPECT_EQ(type("charge = 15\nparam\nspecial ."), before) << route;
  }
}

}  // namespace
}  // namespace vortikal
