/*
 * Checks that commands and panel pages have help, and that the examples in the help texts work.
 * The examples are typed into a real screen: their output is searched for error lines, and a Lua
 * script then projects the beads to see whether the link still lies in the window.
 */
#include "app/shell/help.h"

#include <fstream>
#include <set>

#include "command/command.h"
#include "core/strings.h"
#include "panel/pages/panel_pages.h"
#include "support/help_examples.h"
#include "support/screen.h"
#include "support/session.h"

namespace vortikal {
namespace {

using Help = Session;

TEST_F(Help, TellsAboutEveryCommand) {
  // Gathers the missing names, so that one failure shows them all.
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

TEST_F(Help, ExplainsEveryPageOfThePanel) {
  // Numbers without a page give an empty name and pass.
  for (int panel = 0; panel < 32; ++panel)
    EXPECT_TRUE(panel_name(panel).empty() || has_help_topic("page " + panel_name(panel))) << panel_name(panel);
  EXPECT_TRUE(type("help tcalc").starts_with("page TCalc"));
  EXPECT_TRUE(type("help dyn").starts_with("page Dyna"));
  // This word is both a command and a page, so the answer has to hold both texts.
  const std::string both = type("help cat");
  EXPECT_TRUE(both.starts_with("cat\n") && both.find("\npage Cat\n") != both.npos) << both;
}

/// Tells whether all beads lie in the view window, the first that was opened.
constexpr char kBeadsOutside[] = R"(
local width, height = captureVX('portal set 1'):match('(%d+)%D+(%d+)%D*$')
local width, height, outside = tonumber(width), tonumber(height), 0
for k = 0, paramVX('ncomps') - 1 do
  for _, p in ipairs(getComponentVX(k)) do
    local at = lcaptureVX(string.format('vpproject %f %f %f', p.x, p.y, p.z))
    local x, y, depth = tonumber(at[1]), tonumber(at[2]), tonumber(at[3])
    if x < 0 or x > width or y < 0 or y > height or depth < 0 or depth > 1 then outside = outside + 1 end
  end
end
print(outside == 0 and 'all are seen' or outside .. ' beads lie outside')
)";

/// Here the view shows a drawing board or a show of its own, or the camera flies through the link.
const std::set<std::string> kOtherViews = {"celtic", "page Celtic", "exhibit", "Fun", "fly"};

/// Notes that look like an error, and that the commands give whenever they work.
bool is_notice(const std::string& line) {
  // Parts of the text are enough, as the rest of such a line may vary.
  for (const char* notice :
       {"is deprecated", "NOTE: This outputs", "no longer supported", "Let the oracle run", "filling with zeros"})
    if (line.find(notice) != line.npos) return true;
  return false;
}

/// Each of these runs takes a part of the topics.
constexpr int kRuns = 48;
using HelpIsTrue = ::testing::TestWithParam<int>;

TEST_P(HelpIsTrue, ExamplesWorkAndLieInTheWindow) {
  const std::vector<HelpExamples> topics = help_examples();
  // Run 5 takes the topics 5, 53, 101 and so on, so the runs share the topics without overlap.
  for (std::size_t i = GetParam(); i < topics.size(); i += kRuns) {
    if (topics[i].lines.empty()) continue;
    // A new screen for each topic keeps its settings from reaching the next one, while the lines
    // within a topic build on each other.
    Screen screen({}, 640, 480);
    // Has to be in the screen's folder before the first example, as the script is loaded by its
    // bare name after the lines.
    std::ofstream(screen.folder() + "/outside.lua") << kBeadsOutside;
    screen.type("cheapo; torus 2 3; Debug = 1");
    for (const std::string& line : topics[i].lines) {
      SCOPED_TRACE("help " + topics[i].topic + ": " + line);
      // Errors start with three stars. Each line of the answer is tested alone, so a harmless
      // notice can't hide an error beside it.
      for (const std::string& said : string_split(screen.type(line), "\n"))
        EXPECT_TRUE(!said.starts_with("*** ") || is_notice(said)) << said;
      if (kOtherViews.contains(topics[i].topic)) continue;
      EXPECT_NE(screen.type("lua . dofile ('outside.lua')").find("all are seen"), std::string::npos) << screen.answer();
    }
  }
}
// The range leaves out its upper end, which matches the remainders from 0 to kRuns - 1.
INSTANTIATE_TEST_SUITE_P(Help, HelpIsTrue, ::testing::Range(0, kRuns));

}  // namespace
}  // namespace vortikal
