/*
 * Checks the reading of WAVE files and the `oal' command, which places sounds on beads or at fixed
 * points. The first test builds small files in memory and spoils one field at a time; the second
 * types into a running window, where the sources, the listener and their settings carry over from
 * one line to the next.
 */
#include "bridge/sound/sound_sources.h"

#include <cstdlib>
#include <string>

#include "core/bytes.h"
#include "core/output.h"
#include "support/screen.h"
#include "support/session.h"

namespace vortikal {
namespace {

// Makes a file with four bytes of sound, whatever `size' claims. Two of the arguments hold a pair
// of 16-bit fields, the first in the low half: 0x10001 is format 1 with 1 channel, and 0x100002 is
// 2 bytes per sample with 16 bits.
std::string wav_file(unsigned chunk, unsigned format_and_channels, unsigned align_and_bits, unsigned size) {
  ByteWriter file;
  file.text("RIFF"), file.write_int_le(40), file.text("WAVEfmt ");
  for (unsigned n : {chunk, format_and_channels, 8000u, 16000u, align_and_bits}) file.write_int_le(n);
  // A format chunk above 16 bytes gets two more bytes, which push the data tag back.
  if (chunk > 16) file.write_short_be(0);
  file.text("data"), file.write_int_le(size), file.text("abcd");
  return file.release();
}

class SoundSources : public Session {};

TEST_F(SoundSources, ReadsOnlySoundsThatItCanPlay) {
  const unsigned mono = 0x10001, bits16 = 0x100002;
  write_file("good.wav", wav_file(16, mono, bits16, 4));
  const auto sound = wav_read("good.wav");
  ASSERT_TRUE(sound);
  EXPECT_EQ(sound->samples, "abcd");
  EXPECT_EQ(sound->rate, 8000);
  const struct {
    std::string content, complaint;
  } cases[] = {{"RIFX", "is not a RIFF file"},
               {"RIFF", "is not a WAVE file"},
               {wav_file(18, mono, bits16, 4), "is missing data tag"},
               {wav_file(16, 0x20001, bits16, 4), "is format 1, 2-channel 16-bit"},
               {wav_file(16, mono, 0x80001, 4), "is format 1, 1-channel 8-bit"},
               {wav_file(15, mono, bits16, 4), "absurd value of `15'"},
               {wav_file(16, mono, bits16, 0xfffffff0), "is damaged"}};
  // wav_read() is called directly and prints its complaint itself, hence the capture in place of
  // an answer from type().
  for (const auto& [content, complaint] : cases) {
    write_file("bad.wav", content);
    const OutputCapture capture;
    EXPECT_FALSE(wav_read("bad.wav"));
    EXPECT_NE(capture.text().find(complaint), std::string::npos) << capture.text();
  }
  EXPECT_EQ(type("oal bogus"), "") << "there is no listener without windows";
}

TEST(SoundSourcesWindow, SoundsRideOnBeadsAndAreHeard) {
  ::setenv("ALSOFT_DRIVERS", "null", 1);
  // The window's program takes over the environment when it starts, so the null driver has to be
  // set before and can go afterwards.
  Screen screen;
  ::unsetenv("ALSOFT_DRIVERS");
  // Looks for the part in the answer to all the lines together, and names them when it fails.
  const auto expect = [&](const std::string& lines, const std::string& part) {
    const std::string answer = screen.type(lines);
    EXPECT_NE(answer.find(part), std::string::npos) << lines << "\n" << answer;
  };
  screen.type("torus 2 3 40");
  expect("oal on", "OpenAL not initialized");
  expect("oal init listener on", "listener is always on!");
  expect("oal source 3 on", "no sound file set for source 3");
  // Bead numbers wrap around the 40 beads: 41 - 40 = 1.
  expect("oal source 3 attach bead 41 wav sound/high on", "source 3 attached to bead 1 turned on");
  expect("oal source 0 position 1 2 3 wav sound/low on", "source 0 at position (1.000, 2.000, 3.000) turned on");
  // 1200 cents are an octave, a factor of 2; the relative 1.5 then makes it 2 * 1.5 = 3.
  expect("verbose = 1\noal pitch 3 cents 1200", "pitch source #3 set to 2.000000");
  expect("oal pitch 3 relative 1.5", "pitch source #3 set to 3.000000");
  expect("oal gain all r 2", "gain source #3 set to 1.000000");
  expect("oal gain 0 c 5", "cents option only makes sense");
  expect("oal pitch dup 3", "pitch source #3 set to 1.000000");
  // The velocity times 10 is far beyond the limit, so the limit itself is reported.
  expect("velocity 0 0 2\noal velmul 10 vmlimit 0.5\nago 1\noal vinfo", "source #3: velocity magnitude = 0.500000");
  expect("oal listener position 1 2 3 listener", "location = (1.00, 2.00, 3.00), at = (0.00, 0.00, -1.00)");
  expect("rotate y 90\noal screen\ndisp\noal listener", "fixed to screen");
  // Fixed to the screen, the listener no longer looks along -z of the link after the turn.
  EXPECT_EQ(screen.answer().find("at = (0.00, 0.00, -1.00)"), std::string::npos) << screen.answer();
  expect("oal source 64", "parameter 64 is invalid");
  expect("oal source 3 attach bead -1", "parameter -1 is invalid");
  expect("oal maxsources 9", "absurd value of `9' ignored");
  expect("oal velmul", "too few arguments, 1 more required");
  expect("oal error", "seems ok");
  expect("oal source 40 maxsources 10\noal init on", "parameter 40 is invalid");
  // `reset all' shuts OpenAL down, so the sources need a new `oal init'; the script below gets
  // them going again.
  expect("reset all\noal source 0 on", "OpenAL not initialized");
  screen.type("<sound/oal4.vxc");
  expect("oal vinfo", "source #2: velocity magnitude");
}

}  // namespace
}  // namespace vortikal
