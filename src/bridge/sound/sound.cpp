/*
 * Turns a knot into a periodic tone: one trip around the knot is one cycle of the wave, and the x
 * and y of the point reached give the two channels. The command `sound` either changes a setting
 * or calls sound_write, which rounds the cycle to whole samples, checks the size, gathers all
 * samples in memory through trace_cycles and writes header and data only at the end. Between
 * cycles a stored command may run and reshape the knot, so the tone can change as it goes on.
 */
#include "bridge/sound/sound.h"

#include <algorithm>
#include <cmath>

#include "command/command.h"
#include "command/options.h"
#include "command/trust.h"
#include "core/bytes.h"
#include "core/files.h"
#include "core/kept.h"
#include "core/link.h"
#include "core/numbers.h"
#include "core/output.h"
#include "core/program.h"
#include "core/strings.h"
#include "render/camera/camera.h"

namespace vortikal {

namespace {

constexpr int kRate = 44100;  // samples per second
constexpr double kLowestBase = 20, kHighestBase = 8000, kMegabyte = 1e6;

enum class Format { Short, Float, Wave };
struct FormatRecord {
  Format format;
  int frame_bytes;
  const char* description;
};
// The settings begin with entry 1, so the order matters.
const OptionWord<FormatRecord> kFormats[] = {{"float", {Format::Float, 8, "32-bit floats.\n"}},
                                             {"short", {Format::Short, 4, "16-bit shorts.\n"}},
                                             {"wav1", {Format::Wave, 2, "16-bit shorts (mono).\n"}}};

struct SoundSettings {
  const FormatRecord* format = &kFormats[1].meaning;
  double base = 261.63;  // Hz
  double most_megabytes = 30;
  StoredLine cycle_command;  // runs between the cycles
  int interval = 1;          // after every so many of them
} settings;

struct Signal {
  double left, right;
};
/// Without windows: where a point of the knot is in space.
Signal sound_sample_flat(const Vector3& p) {
  // Coordinates beyond 10 exceed the range from -1 to 1, which sample16 cuts off and the float
  // format keeps.
  return {0.1 * p.x, 0.1 * p.y};
}
/// Where it is in the view window, whose edges are -1 and 1.
Signal sound_sample_projected(const Vector3& p) {
  const Vector3 seen = view_project(p);
  const auto [x, y, width, height] = view.cached_viewport;
  // In a view 200 wide that starts at 0, a point at 150 gives 2 * 150 / 200 - 1 = 0.5; the lower
  // bound of 1 prevents a division by zero.
  return {2 * (seen.x - x) / std::max(width, 1) - 1, 2 * (seen.y - y) / std::max(height, 1) - 1};
}
Signal signal_at(double t) {
  Vector3 p;
  knot_point_at(p, t);
  return program.graphics ? sound_sample_projected(p) : sound_sample_flat(p);
}

std::uint16_t sample16(double signal) {
  // Without the clamp a larger signal would wrap around to the opposite sign; -1 becomes -32766,
  // stored as 32770.
  return std::uint16_t(std::int16_t(round_to_int(32766 * std::clamp(signal, -1.0, 1.0))));
}

void write_frame(ByteWriter& data, const Signal& signal, Format format) {
  switch (format) {
    case Format::Short:
      data.write_short_be(sample16(signal.left));
      data.write_short_be(sample16(signal.right));
      break;
    case Format::Float:
      data.write_float_be(float(signal.left));
      data.write_float_be(float(signal.right));
      break;
    case Format::Wave: {
      // The mono format keeps the right signal alone and has its low byte first, unlike the
      // big-endian .au formats.
      const std::uint16_t sample = sample16(signal.right);
      data.write_byte(std::uint8_t(sample));
      data.write_byte(std::uint8_t(sample >> 8));
    }
  }
}

std::string file_header(std::size_t data_size, Format format) {
  ByteWriter header;
  if (format == Format::Wave) {
    header.text("RIFF");
    // The size counts what follows these first 8 bytes: the other 36 of the 44 byte header and the
    // data.
    header.write_int_le(std::uint32_t(36 + data_size));
    header.text("WAVEfmt ");
    header.write_int_le(16);
    // The length is given because the text holds zero bytes, which would end it early.
    header.text(std::string_view("\1\0\1\0", 4));  // PCM, one channel
    header.write_int_le(kRate);
    header.write_int_le(2 * kRate);
    header.text(std::string_view("\2\0\20\0", 4));  // bytes a frame, bits a sample
    header.text("data");
    header.write_int_le(std::uint32_t(data_size));
  } else {
    header.text(".snd");
    header.write_unsigned_be(24);
    header.write_unsigned_be(std::uint32_t(data_size));
    header.write_unsigned_be(format == Format::Float ? 6 : 3);
    header.write_unsigned_be(kRate);
    header.write_unsigned_be(2);
  }
  return header.release();
}

/// The samples of so many cycles; fewer when the command between them has emptied the link. False after a message when
/// the user interrupts or the command fails.
bool trace_cycles(ByteWriter& data, long cycles, int samples, Format format) {
  const StoredLine command = settings.cycle_command;  // which may choose another one
  const ErrorWatch errors;
  for (long cycle = 0; cycle < cycles && link.bead_count > 0; ++cycle) {
    if (user_interrupt_requested()) return report_failure("!interrupted, no sound was written");
    if (errors.failed()) return report_failure("!the command between the cycles fails, no sound was written");
    // Reckoned anew for each cycle, as the command may have changed the number of beads; 338 beads
    // over 169 samples make steps of 2.
    const double step = double(link.bead_count) / samples;
    for (int i = 0; i < samples; ++i) write_frame(data, signal_at(i * step), format);
    // An interval of 3 runs it after cycles 2, 5 and 8, counted from 0; an interval of 0 or less
    // never does.
    if (settings.interval > 0 && cycle % settings.interval == settings.interval - 1) command.run();
  }
  return true;
}

/// Traces the knot once for every cycle of the tone and writes the two signals as a sound file.
void sound_write(const std::string& name, double seconds) {
  // The command between the cycles may itself be `sound`, which this turns away.
  static bool writing = false;
  if (writing) return report_message("!a sound is being written already");
  if (link.component_count != 1) return report_message("!can only sound proper knots");
  // At the base of 261.63 Hz, 168.56 samples become 169, which sounds at 260.95 Hz, 4.5 cents
  // flat. The limits of the base keep this count at 6 or more.
  const int samples = round_to_int(kRate / settings.base);
  const double frequency = double(kRate) / samples;
  output_textf("%.2fHz base, %d samples per cycle, %.2fHz effective freq (%.1f cents error)\n", settings.base, samples,
               frequency, 1200 * std::log2(frequency / settings.base));

  const int frame = settings.format->format == Format::Float ? 8 : 4;  // the limits count a mono file as stereo
  const double wanted = seconds * kRate;
  if (wanted * frame > 2e9) return report_message("!File size would exceed 2 Gbyte, aborting...");
  // Whole cycles only: one second at 169 samples is 260.95 cycles, rounded to 261. The negated
  // test below also turns away a value that is not a number.
  const double cycles = std::round(wanted / samples);
  if (!(cycles >= 1)) return report_messagef("!%g seconds are too short for a sound", seconds);
  const double size = cycles * samples * frame;
  output_textf("%.0f cycles, %.3f seconds, %.2f megabytes (%.2f).\n", cycles, cycles * samples / kRate,
               (size + 24) / kMegabyte, wanted * frame / kMegabyte);
  if (settings.most_megabytes * kMegabyte < size) {
    report_messagef("!File size would exceed %.1f megabytes, aborting...", settings.most_megabytes);
    return output_text(
        "You can increase maximum file size with command `sound maxmegs <N>' where <N> is the maximum file size in "
        "megabytes.\n");
  }

  // The entry is held for the whole sound, even if the command between the cycles chooses another
  // format.
  const FormatRecord& format = *settings.format;
  OutputFile file(add_extension(format.format == Format::Wave ? ".wav" : ".au", name));
  if (!file) return;
  ByteWriter data;
  data.reserve(std::size_t(cycles) * samples * format.frame_bytes);
  const Kept busy(writing, true);
  if (!trace_cycles(data, long(cycles), samples, format.format)) return;
  // The header takes the size that was really traced, which is smaller than planned if the link
  // was emptied on the way.
  file.write(file_header(data.bytes().size(), format.format));
  file.write(data.bytes());
  if (file.commit()) output_textf("Sound data written to file `%s' as %s", file.path().c_str(), format.description);
}

void set_base(const CommandWords& line) {
  const double base = line.real(2);
  if (!(base >= kLowestBase && base <= kHighestBase))
    return report_messagef("!Frequency of %.2fHz is outside of acceptable range (from %.0f to %.0f Hz).", base,
                           kLowestBase, kHighestBase);
  settings.base = base;
  output_textf("Base frequency set to %.2fHz.\n", base);
}

void set_cycle_command(const CommandWords& line) {
  if (line.count() > 2) settings.interval = line.integer(3);
  settings.cycle_command = match_abbrev(line.word(2), "none") ? StoredLine() : StoredLine(line.word(2));
}

void set_format(const CommandWords& line) {
  if (const FormatRecord* format = find_option(kFormats, line.word(2)))
    settings.format = format;
  else
    report_messagef("!Unknown format `%s', choose from (float | short | wav).\n", line.word(2).c_str());
}

void sound_command(const CommandWords& line) {
  if (line.count() == 0) {
    if (settings.cycle_command.empty()) return output_text("sound command none\n");
    return output_textf("sound command \"%s\" %d\n", settings.cycle_command.text().c_str(), settings.interval);
  }
  if (line.count() != 2 && line.count() != 3)
    return report_message("!usage: sound FILE SECONDS, or sound (base | command | format | maxmegs) VALUE");
  const std::string& word = line.word(1);
  // Settings are tried before file names, so a name that is `base` or begins with `comm`, `form`
  // or `maxm` never becomes a file.
  if (word == "base") return set_base(line);
  if (word.starts_with("comm")) return set_cycle_command(line);
  if (word.starts_with("form")) return set_format(line);
  if (word.starts_with("maxm")) {
    settings.most_megabytes = line.real(2);
    return;
  }
  sound_write(word, line.real(2));
}

}  // namespace

void register_sound_commands() {
  register_command("sound", sound_command);
}

}  // namespace vortikal
