/*
 * Checks the commands that turn a knot into sound files, those that speak words and some small
 * ones. Sound files are read back byte by byte, since their sizes and samples follow from the
 * knot, the base frequency and the format. Speech goes to a shell script that stands first in PATH
 * and writes down its arguments.
 */
#include <cmath>
#include <cstdlib>
#include <filesystem>

#include <unistd.h>

#include "bridge/peers/small_commands.h"
#include "core/bytes.h"
#include "support/session.h"

namespace vortikal {

class Sound : public Session {
 protected:
  // Puts the sound settings back to what the other tests count on, even when a test stops early.
  ~Sound() override { type("sound base 261.63\nsound command none 1\nsound format short\nsound maxmegs 30"); }
};

TEST_F(Sound, WritesSunFilesThatFollowTheKnot) {
  type("torus 2 3 100");
  // 44100 / 261.63 = 168.6 is rounded to 169 samples, which gives 44100 / 169 = 260.95Hz. Two
  // seconds of that are 521.9 cycles, rounded to 522 whole ones.
  EXPECT_EQ(type("sound knot 2"),
            "261.63Hz base, 169 samples per cycle, 260.95Hz effective freq (-4.5 cents error)\n"
            "522 cycles, 2.000 seconds, 0.35 megabytes (0.35).\n"
            "Sound data written to file `knot.au' as 16-bit shorts.\n");
  const std::string file = read_file("knot.au");
  // A header of 24 bytes, then two channels of 2 bytes for each sample.
  ASSERT_EQ(file.size(), 24 + 522 * 169 * 4u);
  ByteReader reader(file);
  EXPECT_EQ(reader.take(4), ".snd");
  // Big-endian fields: length of the header, length of the data, encoding, rate and channels.
  for (unsigned field : {24u, 522 * 169 * 4u, 3u, 44100u, 2u}) EXPECT_EQ(reader.read_unsigned_be(), field);
  EXPECT_EQ(file.substr(24, 169 * 4), file.substr(24 + 169 * 4, 169 * 4)) << "every cycle sounds the same";

  // Signals of a point at (5, -20, 0): a tenth of the place, and what lies beyond 1 is clipped.
  type("unknot 4\nscale 0\ntranslate 5 -20 0\nsound format float\nsound one 0.1\nsound format short\nsound two 0.1");
  const std::string one = read_file("one.au"), two = read_file("two.au");
  ByteReader floats(one), shorts(two);
  floats.take(24), shorts.take(24);
  // 5 * 0.1 = 0.5 and -20 * 0.1 = -2. Floats keep the -2, while shorts clip it to -1 and multiply
  // by 32766, which gives 16383 and -32766.
  EXPECT_FLOAT_EQ(floats.read_float_be(), 0.5);
  EXPECT_FLOAT_EQ(floats.read_float_be(), -2);
  EXPECT_EQ(std::int16_t(shorts.read_short_be()), 16383);
  EXPECT_EQ(std::int16_t(shorts.read_short_be()), -32766);
}

TEST_F(Sound, WritesWaveFilesAndRunsACommandBetweenCycles) {
  type("torus 2 3 100\nscale 0.5\nsound base 441\nsound format w\nsound command \"scale 0.5\" 2");
  EXPECT_EQ(type("sound"), "sound command \"scale 0.5\" 2\n");
  type("sound a.WAV 0.01");  // 4 cycles of 100 samples
  const std::string file = read_file("a.WAV");
  // One channel of 2 bytes: 4 * 100 * 2 = 800 bytes after the header of 44.
  ASSERT_EQ(file.size(), 44 + 800u);
  EXPECT_EQ(file.substr(0, 4) + file.substr(8, 8) + file.substr(36, 4), "RIFFWAVEfmt data");
  const auto number = [&](std::size_t at) { return ByteReader(std::string_view(file).substr(at)).read_int_le(); };
  // The RIFF size leaves out the first 8 bytes: 844 - 8 = 836.
  EXPECT_EQ(number(4), 836u);
  EXPECT_EQ(number(24), 44100u);
  EXPECT_EQ(number(28), 88200u);
  EXPECT_EQ(number(40), 800u);
  const auto loudest = [&](int cycle) {
    int most = 0;
    // number() reads four bytes and the mask keeps the first sample of the two. For i = 99 it
    // steps back one sample, since in the last cycle it would otherwise read past the end of the
    // file.
    for (int i = 0; i < 100; ++i)
      most = std::max(most, std::abs(int(std::int16_t(number(44 + 200 * cycle + 2 * i - (i == 99 ? 2 : 0)) & 0xffff))));
    return most;
  };
  // The command runs after two cycles, so the first two are equally loud and the third has half
  // the size, give or take the rounding.
  EXPECT_EQ(loudest(0), loudest(1));
  EXPECT_NEAR(loudest(2), loudest(1) / 2, 2);

  // Four cycles are due, but the link is gone after the first, so 100 samples of 2 bytes are
  // written.
  type("sound command \"delete all\" 1\nsound gone 0.01");
  EXPECT_EQ(read_file("gone.wav").size(), 44 + 200u) << "ends with the link";
}

TEST_F(Sound, RefusesWhatCannotBeWritten) {
  type("torus 2 3 100\nsound format float");
  // Two channels of 4-byte floats take 44100 * 8 bytes a second: 100 seconds are about 35
  // megabytes, and 10000 seconds about 3.5 Gbyte.
  EXPECT_NE(type("sound x 100").find("File size would exceed 30.0 megabytes"), std::string::npos);
  EXPECT_NE(type("sound x 10000").find("File size would exceed 2 Gbyte"), std::string::npos);
  EXPECT_NE(type("sound x -2").find("too short"), std::string::npos);
  EXPECT_NE(type("sound format short\nsound command nosuch 1\nsound x 1").find("no sound was written"),
            std::string::npos);
  EXPECT_NE(type("sound base 19").find("Frequency of 19.00Hz is outside"), std::string::npos);
  EXPECT_NE(type("sound format mp3").find("Unknown format `mp3'"), std::string::npos);
  // A torus link 2 4 has two components.
  type("torus 2 4 100");
  EXPECT_NE(type("sound x 1").find("can only sound proper knots"), std::string::npos);
  EXPECT_TRUE(std::filesystem::is_empty(".") || read_file("x.au").empty());
}

class Speech : public Session {
 protected:
  Speech() : path_(std::getenv("PATH")) {
    // printf repeats its format for each argument, so the brackets show where one word ends and
    // the next begins.
    write_file("say", "#!/bin/sh\nprintf '<%s>' \"$@\" >> spoken\n");
    std::filesystem::permissions("say", std::filesystem::perms::owner_all);
    ::setenv("PATH", (std::filesystem::current_path().string() + ":" + path_).c_str(), 1);
  }
  ~Speech() override {
    type("say -voice \"\"\nreset all");
    ::setenv("PATH", path_.c_str(), 1);
  }
  std::string path_;
};

TEST_F(Speech, SpeaksWordsAsTheyAre) {
  // Nothing is spoken before `-on'. Underscores and backquotes turn into blanks, and $HOME stays
  // as typed because no shell gets to expand it.
  type("say nothing\nsay -on\nsay hello_world \"$HOME; `id`\"");
  EXPECT_EQ(read_file("spoken"), "<hello world $HOME;  id >");
  // The blank from the underscore keeps `-f' from being an option of the speaker. Both `-off' and
  // `reset all' silence what follows.
  type("say -voice Ada\nsay _-f x\nsay -off\nsay no\nsay -on\nreset all\nsay no");
  EXPECT_EQ(read_file("spoken"), "<hello world $HOME;  id ><-v><Ada>< -f x>");
}

class SmallCommands : public Session {};

TEST_F(SmallCommands, Answer) {
  // `cheapo' takes its number of segments from `chnseg', whereas `luxo' below sets 40.
  type("chnseg = 5\ncheapo");
  EXPECT_EQ(parameter("nsegments"), 5);
  EXPECT_EQ(parameter("ncurve"), 1);
  type("luxo");
  EXPECT_EQ(parameter("nsegments"), 40);
  EXPECT_EQ(parameter("ncurve"), 10);
  EXPECT_EQ(type("VXpid"), std::to_string(::getpid()) + "\n");
  EXPECT_EQ(type("joy\nwand 1\nFFmpeg\nffmpeg x"), "no joy found\nSeren!\nSeren!\n");
  EXPECT_NE(type("video close").find("nuthin' to see here!"), std::string::npos);
  EXPECT_NE(type("python print").find("Python support not available (yet)"), std::string::npos);
  ::testing::internal::CaptureStderr();
  EXPECT_GT(dump_process_info().major, 0);
  const std::string names = ::testing::internal::GetCapturedStderr();
  EXPECT_NE(names.find("PATH\n"), std::string::npos);
  // An equals sign would mean that values of the environment were printed with the names.
  EXPECT_EQ(names.find('='), std::string::npos) << "no values";
}

TEST_F(SmallCommands, TemplatePutsHoldersAroundTheCrossings) {
  type("torus 2 3 60\ntemplate Auto");
  // The upper-case word isn't taken for `auto', so no three holders appear.
  EXPECT_FALSE(type("tholder").starts_with("3 tangle holders"));
  // The same knot at scale 30 checks that the holders don't depend on the size of the link.
  for (const auto& [knot, crossings] :
       {std::pair("torus 2 3 60", "3"), {"torus 2 3 60;scale 30", "3"}, {"load ms/4.1", "4"}}) {
    type(std::string(knot) + "\ntemplate auto");
    EXPECT_TRUE(type("tholder").starts_with(crossings + std::string(" tangle holders"))) << knot;
  }
}

}  // namespace vortikal
