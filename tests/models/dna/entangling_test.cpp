/*
 * Checks the `entangling` command by its answers, by the beads it makes and by the file it writes.
 * Its settings, its count of trials and its pass phrase outlast a single call, so commands typed
 * earlier in a test decide what later ones answer, and the fixture starts a new run of trials at
 * the end.
 */
#include <string>

#include <sys/stat.h>

#include "command/secrets.h"
#include "core/link.h"
#include "dynamics/measures/shape_measures.h"
#include "support/session.h"

namespace vortikal {
namespace {

class Entangling : public Session {
 protected:
  ~Entangling() override { type("Debug = 0\nentangling -init\ndelete all"); }
};

TEST_F(Entangling, SpecialWordsStandForValues) {
  // With `Debug` on, the answer starts with the line that is sent, which the table below compares.
  type("Debug = 1\nentangling -nvalid 10\nentangling -thin 0.2\nentangling -tmax 102.2\nentangling .first");
  const struct {
    const char *words, *sent;
  } cases[] = {{".step -1 x", "10 x"},         {".step 1", "1"},         {".step 25", "6"},
               {".first .tmax", "1 tmax 102"}, {".nvalid", "nvalid 10"}, {".buttons", "buttons 0.200000"}};
  for (const auto& [words, sent] : cases) {
    const std::string said = type(std::string("entangling ") + words);
    const std::string line = said.substr(0, said.find('\n'));
    EXPECT_TRUE(line.starts_with("construct carc ")) << line;
    // The first 24 characters are the head of the line; behind them come the replaced words. A
    // fraction is dropped from tmax (102.2 becomes 102), while the value of `.buttons` keeps six
    // decimals.
    EXPECT_EQ(line.substr(24), sent);
  }
  EXPECT_EQ(type("entangling .fist"), "*** Unknown option `.fist'\n");
  EXPECT_EQ(type("entangling -nvalid 0\nentangling .step 1"),
            "Number of valid segmentations is 0\n"
            "*** Absurd value of `0' for number of valid segmentations.\n");
}

TEST_F(Entangling, CountsTrials) {
  EXPECT_EQ(type("entangling -init\nentangling -average"), "Starting new trial run.\n*** No trials have been run.\n");
  // Without a number the last value counts once more: (3 + 6 + 6) / 3 = 5.
  type("entangling -nvalid 3\nentangling -nvalid 6\nentangling -nvalid");
  EXPECT_EQ(type("entangling -average"), "Average is 5.000000 after 3 trials\n");
  EXPECT_EQ(type("entangling -entstrength v"), "Default entangling strength set to `very strong'.\n");
  type("entangling -random 1");
  EXPECT_EQ(link.bead_count, 102);
  type("entangling -random -3");
  EXPECT_EQ(link.bead_count, 45);
  const Box extent = knot_bbox();
  EXPECT_GT(extent.high.z - extent.low.z, 1) << "a short loop is shaken, too";
}

TEST_F(Entangling, ThePhraseGoesOnlyIntoFilesOfItsOwner) {
  EXPECT_EQ(type("entangling -password \"much secret\""), "A pass phrase is set.\n");
  // The refused phrase must leave the earlier one in place, as the file below shows.
  EXPECT_EQ(type("entangling -password more secret"), "*** a pass phrase with blanks needs quotes\n");
  type("entangling -pinfo info");
  EXPECT_EQ(read_file("info"), "0 0\nmuch secret\n");
  struct stat facts {};
  ASSERT_EQ(::stat("info", &facts), 0);
  // The mask strips the file type from the mode; 0600 lets the owner read and write and gives
  // others nothing.
  EXPECT_EQ(facts.st_mode & 0777, 0600u);
  // Everything after the option is cut off, even the next command, and the shortened `-pass` is
  // recognised. `-pinfo` starts alike but keeps its file name.
  EXPECT_EQ(without_secrets("go; entangling -pass \"much secret\"; go"), "go; entangling -pass ...");
  EXPECT_EQ(without_secrets("entangling -pinfo info"), "entangling -pinfo info");
}

}  // namespace
}  // namespace vortikal
