/*
 * Puts a shell script named fluidsynth first in PATH and compares the notes it writes down with
 * those expected of the `play' command. The program talks to the script as to a real synthesiser,
 * so notes arrive some time after a line was typed; heard() therefore sends a closing note and
 * waits until it shows up in the file.
 */
#include <cstdlib>
#include <filesystem>

#include <poll.h>

#include "support/session.h"

namespace vortikal {

/// A synthesiser that writes down what it is told.
class Midi : public Session {
 protected:
  // The old PATH is kept before it is changed, for the destructor to put back.
  Midi() : path_(std::getenv("PATH")) {
    // Lines that begin with `echo' are answered on the output, and the others go to the file
    // `notes', each with a comma behind it.
    write_file("fluidsynth",
               "#!/bin/sh\nwhile read -r line; do\n"
               "case $line in echo*) echo ${line#echo };; *) printf '%s,' \"$line\" >> notes;; esac\ndone\n");
    std::filesystem::permissions("fluidsynth", std::filesystem::perms::owner_all);
    ::setenv("PATH", (std::filesystem::current_path().string() + ":" + path_).c_str(), 1);
  }
  ~Midi() override {
    // These settings and the running script would otherwise stay for the next test.
    type("play volume 127\nplay code method 1\nplay close");
    ::setenv("PATH", path_.c_str(), 1);
  }
  /// What the synthesiser hears of these lines.
  static std::string heard(const std::string& lines) {
    std::filesystem::remove("notes");
    // The note 1 with loudness 0 gives `noteoff 0 1,', which marks the end of what the lines
    // caused.
    type(lines + "\nplay 1 0");
    std::string notes;
    const std::string end = "noteoff 0 1,";
    // Gives up after 2000 waits of 5ms, about ten seconds, so a silent script can't hang the test.
    for (int i = 0; i < 2000 && !notes.ends_with(end); ++i) {
      ::poll(nullptr, 0, 5);
      notes = read_file("notes");
    }
    // Cuts the mark off. The minimum keeps the length from wrapping below zero when less than a
    // mark has come.
    return notes.substr(0, notes.size() - std::min(notes.size(), end.size()));
  }
  std::string path_;
};

TEST_F(Midi, PlaysNotes) {
  EXPECT_EQ(type("play p"), "not set\n");
  EXPECT_EQ(heard("play init"), "prog 0 0,");
  // A loudness of 0 only ends a note, one above 127 is lowered to 127, and instruments count from
  // 1 here but from 0 in the synthesiser.
  const struct {
    const char *line, *notes;
  } cases[] = {{"play 60 0", "noteoff 0 60,"},
               {"play 60", "noteoff 0 60,noteon 0 60 127,"},
               {"play c#5 100", "noteoff 0 73,noteon 0 73 100,"},
               {"play bb", "noteoff 0 70,noteon 0 70 127,"},
               {"play g9 300", "noteoff 0 114,noteon 0 114 127,"},
               {"play p 41", "prog 0 40,"},
               {"play e#", ""}};
  for (const auto& [line, notes] : cases) EXPECT_EQ(heard(line), notes) << line;
  for (const char* name : {"e#", "cb", "h", "c44"})
    EXPECT_NE(type("play " + std::string(name)).find("invalid note"), std::string::npos) << name;
  EXPECT_EQ(type("play p"), "41 Violin\n");
  EXPECT_EQ(type("play p 128"), "instrument set to 128 (Gunshot)\n");
  // Refused, and the synthesiser stays open until `play p 0' closes it.
  EXPECT_NE(type("play p 129").find("can't find instrument 129"), std::string::npos);
  EXPECT_EQ(type("play p 0"), "MIDI closed\n");
  EXPECT_EQ(type("play 60"), "");
}

TEST_F(Midi, PlaysKnots) {
  EXPECT_EQ(heard("play init"), "prog 0 0,");
  type("torus 2 3 60\nplay code method 2");
  const std::string code = type("dowker");
  const std::string melody = heard("play code");  // a1-b2-a3-b1-a2-b3-
  EXPECT_TRUE(melody.starts_with("noteoff 0 61,noteon 0 61 122,noteoff 0 62,noteon 0 62 117,")) << melody;
  EXPECT_EQ(type("dowker"), code) << "the kind of code stays";
  EXPECT_EQ(type("play xing"), "3 99\n");
  EXPECT_NE(type("play code 0.01").find("went over maximum time of 0.0 seconds"), std::string::npos);
  type("unknot 4");
  EXPECT_FALSE(heard("play along 0").empty());
  // Five steps after bead 0 are more than the four beads of the unknot, so stepping has to get
  // past the last one.
  EXPECT_FALSE(heard("play bead 0 0\nplay bead\nplay bead\nplay bead\nplay bead\nplay bead").empty());
  EXPECT_FALSE(heard("torus 2 3 60\nplay bead 50 0\nunknot 4\nplay bead").empty()) << "begins anew in another link";
  type("delete all");
  EXPECT_EQ(heard("play along"), "");
  EXPECT_NE(type("play bead").find("no bead"), std::string::npos);
  // A full reset also closes the synthesiser, and `play code' doesn't open one by itself.
  type("reset all");
  EXPECT_NE(type("play code").find("no synthesiser"), std::string::npos);
}

}  // namespace vortikal
