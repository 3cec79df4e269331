/*
 * Checks how the names given to `save` and `load` are read: as files, as copies in memory, as
 * references to earlier saves and loads, or as patterns with a number or letters. The fixture puts
 * one small square into the shared `link`, and the cases then compare messages, files in the
 * working directory and the link. The order of the typed lines matters, because the list of saves,
 * the index, the letters and the last file loaded carry over from one line to the next.
 */
#include <filesystem>

#include "core/link.h"
#include "core/strings.h"
#include "core/time.h"
#include "knotio/objects/snapshots.h"
#include "support/session.h"

namespace vortikal {
namespace {

namespace fs = std::filesystem;

class FileNames : public Session {
 protected:
  FileNames() { square(); }
  static void square(double size = 1) {
    // One corner is raised to z = 1, so that a reflection in z shows in bead 2. The call adds a
    // component to what is there and doesn't replace it.
    append_component({{0, 0, 0}, {size, 0, 0}, {size, size, 1}, {0, size, 0}}, true);
    link.name.clear();
  }
};

TEST_F(FileNames, SomeNamesMeanCopiesInMemory) {
  type("save .x;save -canonical;save |bar;save -a");
  for (const char* name : {"x", "canonical", "bar", "a"}) EXPECT_TRUE(snapshot_exists(name)) << name;
  EXPECT_TRUE(fs::is_empty("."));
  // A doubled mark leads to a real file: two dots are both kept, while of two dashes one is
  // dropped.
  type("save ..x;save --a");
  EXPECT_TRUE(fs::exists("..x"));
  EXPECT_TRUE(fs::exists("-a"));
  EXPECT_EQ(type("save ./p.k;load ./p.k;name foo;save .name"),
            "knot saved to `./p.k'\nknot loaded from `./p.k'\nknot saved to `foo.k'\n");
  type("delete all");
  EXPECT_EQ(type("load .nothing"), "*** `nothing' not found (M)\n");
  // Each copy holds one square, so combining them gives two components. The later `undo` has to
  // bring back this pair.
  type("load \\x;load combine .a");
  EXPECT_EQ(link.component_count, 2);
  type("load .x\nundo");
  EXPECT_EQ(link.component_count, 2);

  // With copies in memory disabled, a leading dot is an ordinary part of a file name.
  EXPECT_EQ(type("load internal 0"), "saving / loading internal is disabled\n");
  type("save .file");
  EXPECT_TRUE(fs::exists(".file"));
  EXPECT_EQ(type("save internal 1"), "saving / loading internal is enabled\n");
}

TEST_F(FileNames, LoadKnowsWhatWasSavedAndLoaded) {
  EXPECT_EQ(type("save a.k;delete all;load *s"), "knot saved to `a.k'\nknot loaded from `a.k'\n");
  square();
  type("save b.k");
  EXPECT_EQ(type("load *s1"), "knot loaded from `a.k'\n");
  EXPECT_EQ(type("load *"), "knot loaded from `a.k'\n");
  EXPECT_EQ(type("load a.k*"), "knot loaded from `a.k*' (actually, `a.k' reflected in z-direction)\n");
  EXPECT_EQ(link.position[2].z, -1);
  EXPECT_EQ(type("save *"), "knot saved to `a.k'\n");
  EXPECT_EQ(type("load *sx"), "*** bad usage\n");
  // A failed load also clears the name that `load *` would use, though the link itself stays.
  EXPECT_EQ(type("load nobody\nload *"), "*** can't open file `nobody'\n*** no last file loaded\n");
  EXPECT_EQ(link.component_count, 1);
  for (int i = 0; i < 8; ++i) type("save c.k");
  // Repeated names keep their own entries. Counting back from the latest save as 0, the eight
  // saves of `c.k` are 0 to 7, the `save *` to `a.k` is 8 and `b.k` is 9. It holds two squares,
  // hence "link" instead of "knot".
  EXPECT_EQ(type("load *s9"), "link loaded from `b.k'\n");
}

TEST_F(FileNames, SavesCanBeNumbered) {
  EXPECT_EQ(type("save *i 7\nsave *f \"run%03d.k\""),
            "index set to 7\nnext save will be to file `7.k'\nnext save will be to file `run007.k'\n");
  // The `++` counts up after the save, so index 7 is used first and 8 next. The second save leaves
  // the index at 8, from which `*--` returns to 7.
  type("save *f++;save *f");
  EXPECT_TRUE(fs::exists("run007.k"));
  EXPECT_TRUE(fs::exists("run008.k"));
  for (const char* bad : {"%s", "plain", "%d%d"})
    EXPECT_NE(type("save *f \"" + std::string(bad) + "\"").find("bad name format"), std::string::npos);
  EXPECT_EQ(type("save *--\nsave *x"), "next save will be to file `run007.k'\n*** unknown option\n");
  // This is the largest value of a 32-bit int, which could not be counted up any further.
  EXPECT_TRUE(type("save *i 2147483647").starts_with("*** the index must be"));
  // Puts back the pattern that the first message above shows to be in force at the start.
  type("save *f \"%d.k\"\nsave *i 0");
}

TEST_F(FileNames, SavesOfADayGetLetters) {
  const std::vector<std::string> date = string_split(local_date_string(), " ");
  type("save /");
  // The label is the day of the month, the month and the last two digits of the year, in lower
  // case.
  const std::string day = string_to_lower(date[2] + date[1] + date[4].substr(2));
  EXPECT_TRUE(fs::exists(day + "a.k")) << day;
  // `/y` only sets the letters used last, so the three saves after it get z, aa and ab.
  type("save /.run\nsave /y\nsave /\nsave /\nsave /");
  for (const char* name : {"runz.k", "runaa.k", "runab.k"}) EXPECT_TRUE(fs::exists(name)) << name;
  EXPECT_EQ(type("save /?"), "runab\n");
  EXPECT_NE(read_file("runab.k").find("CreationDate"), std::string::npos);
  EXPECT_EQ(type("load /"), "knot loaded from `runab.k'\n");
  EXPECT_EQ(type("load /z"), "knot loaded from `runz.k'\n");
  // Never over an old one.
  write_file("rune.k", "mine");
  EXPECT_EQ(type("save /d\nsave /"), "*** file `rune.k' already exists, ignoring save...\n");
  EXPECT_EQ(read_file("rune.k"), "mine");
  type("save " + fs::current_path().string().substr(0, 4) + "/x.k");  // a path, however short
  EXPECT_EQ(type("save /abc"), "unknown usage `/abc'\n");
}

TEST_F(FileNames, MarksInNamesAndEndings) {
  // Both marks turn into 4, the number of beads of the square. The ending `.txt` selects plain
  // coordinates.
  type("save n!.k;save m\\#.txt;save q??.k");
  EXPECT_TRUE(fs::exists("n4.k"));
  EXPECT_EQ(read_file("m4.txt").substr(0, 6), "0 0 0\n");
  EXPECT_EQ(type("save x nonsense"), "*** unknown option, nothing saved\n");
  EXPECT_EQ(type("save x 99"), "*** bad value (99) for save format\n");
  EXPECT_FALSE(fs::exists("x"));
  // `-a` followed by a file name appends to the file, whereas on its own it names a copy in
  // memory.
  type("save x.k;save -a x.k char");
  const std::string both = read_file("x.k");
  EXPECT_LT(both.find("LOCF"), both.find("LOCC"));
  type("save &pref.k;load &pref.k");
  EXPECT_EQ(type("savlow=10;save few.k"), "number of beads (4) outside of range [10, 1000000000], not saving\n");
  EXPECT_EQ(type("delete all;save x"), "*** nothing to save\n");
}

TEST_F(FileNames, RawImages) {
  // The number in the pattern comes from `iteration`, so 12 with `%04d` gives `f0012.raw`.
  type("osave a;sview=1;iteration=12;osave \"f%04d.raw\"");
  EXPECT_EQ(read_file("a").size(), 4u + 8 + 4 + 2 * 16 + 96);
  EXPECT_EQ(read_file("f0012.raw").size(), read_file("a").size() + 8 + 128);
  EXPECT_TRUE(read_file("f0012.raw").starts_with("View-M"));
  EXPECT_EQ(type("osave \"%s\""), "*** bad name pattern `%s', it needs one number like %d\n");
}

}  // namespace
}  // namespace vortikal
