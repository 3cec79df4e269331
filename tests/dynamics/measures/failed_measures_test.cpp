// A failure is never taken for an answer.

#include <filesystem>

#include "core/program.h"
#include "support/session.h"

namespace vortikal {
namespace {

using FailedMeasures = Session;

// Each case first measures a sound trefoil, then types a line after which the same measure has to
// fail. Failing means three things together: the measure prints something, `panic` becomes 1, and
// its data fields turn to nan instead of keeping the trefoil's numbers.
TEST_F(FailedMeasures, ClearTheirFields) {
  const char *const too_large = "torus 19 20 2000", *const empty = "delete all";
  const struct {
    const char *measure, *fields, *refused;
  } cases[] = {
      {"writhe", "/w", too_large},
      {"dowker", "/d", too_large},
      {"dowker", "/d", "dowker maxxings 2"},
      {"homfly", "/h", too_large},
      {"homfly", "/h", empty},
      {"abn 5", "/b", too_large},
      {"det;alex -2", "/D:/E", "open 0"},
      {"det", "/D", "scale 1 1 0"},  // now its strands meet
      {"det", "/D", "scale 1e200"},
      {"homfly", "/h", "scale 1 1 0"},
      {"dowker", "/d", "scale 1 1 0"},
      {"lnknum", "/L:/U:/w", "scale 1 1 0"},
      {"thickness", "/t", "unknot 3"},
      {"eqmeasure", "/q", "unknot 3"},
      {"length", "/l", empty},
      {"rog", "/g", empty},
      {"info", "/V:/R", empty},
      {"energy model athickness", "/e", "unknot 3"},
      {"measure", "/a:/W", "alias measure \"acn sgauss 0\""},
      {"lnknum", "/L:/U:/w", "open 0"},
      {"clk moves", "/T:/B", "clk init"},
  };
  for (const auto& [measure, fields, refused] : cases) {
    SCOPED_TRACE(std::string(measure) + " after " + refused);
    // One case measures through this alias and then redefines it as `acn sgauss 0`, so it has to
    // be set anew on every pass.
    type("alias measure acn");
    type("alias measure acn");
    // The limit of 1000 crossings undoes the `dowker maxxings 2` of an earlier case, which would
    // refuse even the trefoil's three.
    type("dowker maxxings 1000;clk news NNEESSWW;torus 2 3 40;data open d;data format \"" + std::string(fields) + '"');
    type(measure);
    // Without this check a field that is nan from the start would pass the rest of the test.
    EXPECT_EQ(type("data").find("nan"), std::string::npos);
    // The line that spoils the state may raise panic itself, so panic is cleared after it. The 1
    // expected below then comes from the measure.
    type(std::string(refused) + "\npanic = 0");
    EXPECT_NE(type(measure), "");
    EXPECT_EQ(parameter("panic"), 1);
    const std::string row = type("data");
    EXPECT_EQ(row.substr(0, 3), "nan");
    // Only the letters of nan and separators may occur, so one digit left in any field of a row
    // such as `/L:/U:/w` fails.
    EXPECT_EQ(row.find_first_not_of("nan:, \n"), row.npos) << row;
  }
}

// The determinants of these torus knots and links are 3, 4 and 5, with mean 4. The second `data +`
// in a row has nothing newly measured to add; taking the 5 again would give 17 / 4 = 4.25.
TEST_F(FailedMeasures, AreLeftOutOfAMean) {
  type("data open d;data format /D;data average 1");
  type("torus 2 3;det;data +;torus 2 4;det;data +;torus 2 5;det;det;data +;data +");
  EXPECT_EQ(type("data"), "4.000000\n");
  type("det;data +;data average 0");
  EXPECT_EQ(type("data"), "5\n");
}

// The fields fall into two groups: the name and the knot type /n and /f, which outlive a mere
// change of shape, and the measures, which are all dropped as soon as the link changes.
TEST_F(FailedMeasures, ARowHoldsWhatWasMeasuredForItsLink) {
  const std::string measures =
      "acn;abn 5;ted;length;thickness;rog;energy;eqmeasure;info;writhe;lnknum;dowker;homfly;det;alex -2;stats pierce 5";
  // The format puts only blanks between fields, so the comma belongs to the last field, /E, which
  // prints two values.
  const std::string nothing = "nan nan nan nan nan nan nan nan nan nan nan nan nan nan nan nan nan nan nan nan, nan";
  type("data open d;data format \"/n /f /a /W /b /= /l /t /g /e /q /V /R /w /L /U /F /d /h /D /P /E\"");
  type("load 3.1;name A;" + measures);
  const std::string measured = type("data");
  EXPECT_EQ(measured.find("nan"), std::string::npos) << measured;
  type("scale 3;undo");
  EXPECT_EQ(type("data"), measured) << "it is the same link again";
  // Running or scaling keeps name and type. Loading 4.1 loses the name A, and `torus` sets a name
  // but leaves the type unknown.
  for (const auto& [change, row] : {std::pair{"ago 2", "A 3.1 "},
                                    {"scale 2", "A 3.1 "},
                                    {"load 4.1", "? 4.1 "},
                                    {"torus 2 5", "torus knot (2, 5) ? "}}) {
    type(change);
    EXPECT_EQ(type("data"), row + nothing + "\n") << change;
  }
  type("length;lnknum ?;lnknum 0 0;acn bf 10");  // the refused one leaves the writhe alone
  EXPECT_EQ(type("data format \"/W /L /w\";data"), "current data format is `/W /L /w'\nnan nan -5\n");
  // Scaling by 0 brings all beads to one point, so `lnknum` fails and the -5 must go too.
  type("scale 0;lnknum");  // now nobody knows it
  EXPECT_EQ(type("data"), "nan nan nan\n");
}

// A condition on a failed measure counts as not met, whichever way it compares. `knotted = 0` and
// `tight = 0` would come true if a failure were read as zero, and `closest > 1` if it were read as
// a huge distance.
TEST_F(FailedMeasures, MakeNoConditionTrue) {
  const std::pair<const char*, const char*> cases[] = {
      {"torus 19 20 2000", "knotted"}, {"delete all", "knotted = 0"}, {"torus 2 3;open 0", "knotted"},
      {"unknot 3", "closest > 1"},     {"clk init", "tight = 0"},     {"unknot 3;energy model athickness", "energy"}};
  for (const auto& [state, condition] : cases) {
    type(state);
    const std::string answer = type("if " + std::string(condition) + " \"echo taken\"");
    EXPECT_EQ(answer.find("taken"), answer.npos) << state << ", " << condition;
  }
  // On the empty link `knotted` has no answer, so the loop goes on and runs its body. The trefoil
  // made there ends it after one round.
  EXPECT_TRUE(type("delete all;until knotted \"torus 2 3;echo once\"").ends_with("(2, 3)\nonce\n"));
}

// At -2 the Alexander polynomial of torus knot 2 n gives 2^n - 1 in size: 7 for the trefoil. For n
// = 65 the value no longer fits in 64 bits, yet all its digits must reach both the row and the
// file.
TEST_F(FailedMeasures, AnswersAreRecordedWholeAndInSilence) {
  type("data open d;data format /h:/D;torus 2 3;silent = 1;homfly;alex -2;silent = 0");
  EXPECT_EQ(type("data"), "- 2L^2 - L^4 + M^2L^2 :7\n");
  type("silent = 1;torus 2 65 800;alex -2;alex id f;silent = 0");
  EXPECT_EQ(type("data"), "nan:36893488147419103231\n");  // 2^65 - 1
  EXPECT_EQ(read_file("f"), "65 36893488147419103231 1\n");
}

TEST_F(FailedMeasures, HelpersThatFailRaisePanic) {
  // The script ends by a signal, not by an exit code, as a crashing helper would.
  write_file("homfly", "#!/bin/sh\nkill -SEGV $$\n");
  std::filesystem::create_directories(program.preferences);
  std::filesystem::rename("homfly", program.preferences + "/homfly");
  std::filesystem::permissions(program.preferences + "/homfly", std::filesystem::perms::owner_all);
  for (const char* line : {"homfly", "id", "diagram 4 4 4", "lsystem 1", "entangling -random 100"}) {
    // Panic is cleared on each pass, or the first failure would answer for all the later lines.
    type("torus 2 3 30;panic = 0");
    // Declarators are initialized from left to right, so the coordinates are read before the line
    // runs. A failed command must leave them as they were.
    const std::string before = type("coords"), answer = type(line);
    EXPECT_NE(answer.find("*** "), answer.npos) << line;
    EXPECT_EQ(parameter("panic"), 1) << line;
    EXPECT_EQ(type("coords"), before) << line;
  }
  EXPECT_EQ(type("tsolver 5 1 1 1").find("went wrong"), std::string::npos);  // there is no solution, which is an answer
}

// On Linux every write to /dev/full fails for want of space. Output is usually buffered, so the
// loss may show only when the file is closed, and the complaint is therefore expected at the very
// end.
TEST_F(FailedMeasures, LostRecordsAreNotCounted) {
  EXPECT_TRUE(type("data open /dev/full;data format /N;data;data close")
                  .ends_with("*** some data records have not reached the file `/dev/full'\n"));
}

}  // namespace
}  // namespace vortikal
