/*
 * Plays notes through a fluidsynth process that listens to text commands, and serves the command
 * `play`. The note functions each build one line and pass it to send, which does nothing while the
 * process is not running, so callers may sound notes without asking first. `play init` starts the
 * process and `play close` stops it; the settings outlive both. On top of midi_note stand the
 * turns of the link along the axes, its Gauss code, its number of crossings and single notes by
 * name. The longer melodies run in the foreground, pausing between notes and looking out for an
 * interrupt.
 */
#include "bridge/sound/midi.h"

#include <algorithm>
#include <array>
#include <cctype>
#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "command/command.h"
#include "command/options.h"
#include "command/reset.h"
#include "core/files.h"
#include "core/kept_beads.h"
#include "core/link.h"
#include "core/numbers.h"
#include "core/output.h"
#include "core/program.h"
#include "core/strings.h"
#include "core/time.h"
#include "dynamics/measures/crossings.h"
#include "dynamics/measures/knot_codes.h"
#include "platform/process.h"
#include "scenery/objects/scenery.h"

namespace vortikal {

namespace {

constexpr int kHighestNote = 114, kLoudest = 127;
constexpr double kNoteDuration = 0.15, kLongestNote = 5, kLongestMelody = 10.8;  // seconds
constexpr double kLongestStart = 10;

struct MidiState {
  int instrument = 0;  // General MIDI program from 1; 0: none chosen
  int volume = 127;
  int success_note = 88;
  int code_method = 1;  // 2: every sign of a code makes its notes louder or softer
} settings;

// The place of `play bead` between one command and the next; `play along` shares the direction, so
// each of the two changes what counts as a turn for the other.
struct {
  KeptBead bead;
  int direction = 0;    // that sounded last
  double duration = 0;  // seconds for a step
} walk;

/// Understands lines like "noteon CHANNEL NOTE VELOCITY".
const std::vector<std::string> kSynthesiser{"fluidsynth", "-q", "-n"};
ListeningProgram synthesiser;

void report_its_end() {
  report_message("!the synthesiser has ended; is there a sound device?");
}
// The pending output is thrown away before every line, so an answer has to be read before the next
// send. A failed write stops the program, after which running() is false and later calls return at
// once.
void send(ListeningProgram& program, const std::string& line) {
  if (!program.running()) return;
  program.take_lines();  // its prompts, which would fill the pipe
  if (program.tell(line + "\n")) return;
  program.stop();
  report_its_end();
}
/// It loads its instruments first; notes that wait so long would sound all at once.
void wait_until_ready(ListeningProgram& program) {
  send(program, "echo ready");
  // Ends in one of four ways: the answer, an interrupt, the end of the program, or 10 seconds
  // without an answer; in the last case it returns without a message and the program goes on
  // running.
  for (const Stopwatch watch; program.running() && watch.seconds() < kLongestStart; delay_seconds(0.02)) {
    if (std::ranges::count(program.take_lines(), "ready") > 0 || user_interrupt_requested()) return;
    if (!program.running()) report_its_end();
  }
}
// Counts from 0, whereas the settings and the list of names count from 1; a caller with such a
// number takes 1 off.
void choose_instrument(ListeningProgram& program, int channel, int number) {
  send(program, text_printf("prog %d %d", channel, number));
}
void note_off(ListeningProgram& program, int channel, int note) {
  send(program, text_printf("noteoff %d %d", channel, note));
}
void note_on(ListeningProgram& program, int channel, int note, int velocity) {
  send(program, text_printf("noteon %d %d %d", channel, note, velocity));
}

using MidiInstrumentMap = std::map<int, std::string>;  // names by General MIDI program from 1

/// A line of the list holds two numbers from 0, k and k + 64, each with its name.
const MidiInstrumentMap& midi_read_instruments() {
  // Read once, at the first call; when the file can't be read, the map stays empty for the rest of
  // the run and no instrument number is accepted.
  static const MidiInstrumentMap names = [] {
    MidiInstrumentMap found;
    const auto content = read_whole_file(find_file_or_complain("doc/midi.txt"));
    int k = 0, number = 0;
    for (const std::string& line : string_split(content.value_or(""), "\n", false)) {
      for (const std::string& word : string_split(line, " \t\r\f\v")) {
        // With k = 3, the word 3 sends the words behind it to entry 4 and the word 67 sends them
        // to entry 68. Other numbers count as part of a name, since they fit neither.
        if (word == std::to_string(k) || word == std::to_string(k + 64)) {
          number = std::stoi(word);
        } else {
          std::string& name = found[number + 1];
          name += (name.empty() ? "" : " ") + word;
        }
      }
      ++k;
    }
    return found;
  }();
  return names;
}

/// c is 60, a4 69, bb 70; nothing for a word that names no note.
std::optional<int> note_by_name(std::string_view word) {
  // Chosen for c to begin an octave: in octave 4, c is 48 + 12 = 60 and a is 48 + 21 = 69, above
  // it. The highest name, g#9, gives 128, which midi_note lowers to its limit.
  constexpr int kBases[] = {21, 23, 12, 14, 16, 17, 19};  // a to g
  if (word.empty()) return {};
  const char letter = char(std::tolower(static_cast<unsigned char>(word[0])));
  if (letter < 'a' || letter > 'g') return {};
  int note = kBases[letter - 'a'], octave = 4;
  word.remove_prefix(1);
  // A sharp after b or e, or a flat after c or f, is left in the word, which the test for
  // leftovers then refuses.
  if (word.starts_with('#') && letter != 'b' && letter != 'e') {
    ++note, word.remove_prefix(1);
  } else if (word.starts_with('b') && letter != 'c' && letter != 'f') {
    --note, word.remove_prefix(1);
  }
  if (word.size() == 1 && word[0] >= '0' && word[0] <= '9') octave = word[0] - '0', word.remove_prefix(1);
  if (!word.empty()) return {};
  return 12 * octave + note;
}

// Walks: a change between the six directions of the axes sounds.

int direction_index(const Vector3& step) {
  // The largest of the six components wins, and of equal ones the first: the step (0, -1, 0) gives
  // the list 0, -1, 0, 0, 1, 0 and so index 4.
  const double along[] = {step.x, step.y, step.z, -step.x, -step.y, -step.z};
  return int(std::max_element(std::begin(along), std::end(along)) - std::begin(along));
}
// Directions 0 to 5 are the notes a to f, so the name is always a valid one; going straight on is
// silent.
void sound_direction(int direction) {
  if (direction != walk.direction) midi_note(*note_by_name(std::string(1, char('a' + direction))), kLoudest);
  walk.direction = direction;
}

bool midi_on() {
  return synthesiser.running();
}

void midi_play_cylinders(const CommandWords& line) {
  if (link.bead_count < 3) return;
  const double duration = line.count() < 2 ? 0.05 : line.real(2);
  // Starts from the cylinder that leads into bead 0, so that the first note sounds only if the
  // link turns there.
  walk.direction = direction_index(link.position[0] - link.position[link.prev[0]]);
  for (int k = 0; k < link.component_count; ++k)
    for (int b = link.component[k].first; b <= last_cylinder(link.component[k]); ++b) {
      if (user_interrupt_requested() || !midi_on()) return;
      sound_direction(direction_index(link.position[link.next[b]] - link.position[b]));
      delay_seconds(duration);
      if (!valid_component(k)) return;  // what the windows did meanwhile
    }
}

void midi_play_walk_step(const CommandWords& line) {
  if (line.count() > 1) {
    const int bead = line.integer(2);
    if (!valid_bead(bead)) return report_messagef("!no bead %d", bead);
    // Direction 0 is that of x, so a first step that way makes no sound; without a third word the
    // duration stays as it was.
    walk = {.bead = bead, .direction = 0, .duration = line.count() > 2 ? line.real(3) : walk.duration};
    return;
  }
  const int bead = std::max(walk.bead.number(), 0);  // anew when its bead is gone
  if (!valid_bead(bead)) return report_messagef("!no bead %d", bead);
  const int next = link.next[bead];
  sound_direction(direction_index(link.position[next] - link.position[bead]));
  walk.bead = next;
  delay_seconds(walk.duration);
  scenery_set_attached_bead(next);
}

// Melodies.

/// Numbers are notes that sound at their sign, "a" and "b" make them shorter and longer, "|" ends a component.
void play_code_text(const std::string& code, double longest) {
  const Stopwatch watch;
  double duration = kNoteDuration;
  int velocity = settings.volume, number = 0, bars = 0;
  for (char c : code) {
    if (user_interrupt_requested()) return;
    if (c >= '0' && c <= '9') {
      // The cap keeps a long row of digits from overflowing; the signs `12-` sound note 60 + 12 =
      // 72.
      number = std::min(10 * number + (c - '0'), 1000);
    } else if (c == '+' || c == '-') {
      if (settings.code_method == 2) velocity = std::clamp(velocity + (c == '+' ? 5 : -5), 60, kLoudest);
      midi_note(60 + number, velocity);
      delay_seconds(std::min(duration, kLongestNote));
      number = 0;
      if (watch.seconds() > longest) {
        report_messagef("!code playing went over maximum time of %.1f seconds", longest);
        output_text(
            "     enter `play code MAXTIME' where MAXTIME is the maximum number of seconds a knot is allowed to "
            "play\n");
        break;
      }
    } else if (c == '|') {
      midi_note(40 + bars, velocity);
      delay_seconds(std::min(duration, kLongestNote));
      bars += 2;
    } else if (c == 'b') {
      duration *= 1.5;
    } else if (c == 'a') {
      duration /= 1.5;
    } else {
      return;
    }
  }
  print_verbose(text_printf("knot took %.1f seconds to play\n", watch.seconds()));
}

void midi_play_code(const CommandWords& line) {
  if (match_abbrev(line.word(2), "method")) {
    if (line.count() > 2) settings.code_method = line.integer(3);
    return output_textf("play code method set to %d\n", settings.code_method);
  }
  if (!midi_on()) return report_message("!no synthesiser is running, enter `play init'");
  // Trimmed, because a blank or line break at the start would end the melody before its first
  // note.
  play_code_text(string_trim(gauss_code_string()), line.count() < 2 ? kLongestMelody : line.real(2));
}

void play_crossings(const CommandWords&) {
  const int n = count_crossings(kAxisZ);
  // Fewer crossings sound higher: none gives 102, 30 give 67, and 71 or more give 20.
  const int note = round_to_int(20 + (1 - std::min(n / 71.0, 1.0)) * 82.2);
  output_textf("%d %d\n", n, note);
  midi_note(note, settings.volume);
}

void midi_test_pattern(const CommandWords&) {
  for (int i = 0; i < 108 && midi_on() && !user_interrupt_requested(); ++i) {
    const int r = i % (i % 5 + 13);
    const int note = std::array{60 + r, 80 - r, 60 - r, 80 + r}[i % 4];
    note_on(synthesiser, 0, note, settings.volume);
    delay_seconds(0.108);
    note_off(synthesiser, 0, note);
  }
}

/// Three instruments in turn, first on three channels of one synthesiser, then on three synthesisers.
void play_trio(const CommandWords&) {
  constexpr int kInstruments[] = {40, 9, 104};
  constexpr int kNote = 60, kVelocity = 80;
  std::array<ListeningProgram, 3> players;
  for (ListeningProgram& player : players)
    if (!player.start(kSynthesiser, true)) return;
  for (ListeningProgram& player : players) {
    wait_until_ready(player);
    if (!player.running()) return;
  }
  const auto sound = [](ListeningProgram& player, int channel) {
    note_on(player, channel, kNote, kVelocity);
    delay_seconds(1);
    note_off(player, channel, kNote);
  };
  // These numbers go out as they stand and count from 0, so 40 here is 41 in `play p`.
  for (int i = 0; i < 3; ++i) choose_instrument(players[0], i, kInstruments[i]);
  for (int i = 0; i < 3 && !user_interrupt_requested(); ++i) sound(players[0], i);
  for (int i = 0; i < 3; ++i) choose_instrument(players[i], 0, kInstruments[i]);
  for (int i = 0; i < 3 && !user_interrupt_requested(); ++i) sound(players[i], 0);
}

// Settings.

void play_instrument(const CommandWords& line) {
  const auto name = [](int number) {
    const auto found = midi_read_instruments().find(number);
    return found == midi_read_instruments().end() ? std::string() : found->second;
  };
  if (line.count() < 2) {
    if (settings.instrument == 0) return output_text("not set\n");
    return output_textf("%d %s\n", settings.instrument, name(settings.instrument).c_str());
  }
  const int number = line.integer(2);
  if (number <= 0) {
    midi_close();
    return output_text("MIDI closed\n");
  }
  // An unknown number also clears the earlier choice. Without a synthesiser a good one is kept
  // silently until midi_init sends it.
  settings.instrument = name(number).empty() ? 0 : number;
  if (settings.instrument == 0) return report_messagef("!can't find instrument %d", number);
  if (!midi_on()) return;
  output_textf("instrument set to %d (%s)\n", number, name(number).c_str());
  choose_instrument(synthesiser, 0, number - 1);
}

void play_volume(const CommandWords& line) {
  if (line.count() > 1) settings.volume = std::clamp(line.integer(2), 0, kLoudest);
  output_textf("play volume is %d\n", settings.volume);
}

/// play NOTE [VELOCITY], with the note as a number or a name; alone, the middle c.
void midi_play_note_name(const CommandWords& line) {
  if (!midi_on()) return;
  const std::string& word = line.word(1);
  std::optional<int> note = 60;
  if (line.count() > 0) note = line.numeric(1) ? line.integer(1) : note_by_name(word);
  if (!note) return report_messagef("!invalid note `%s'", word.c_str());
  midi_note(*note, line.count() < 2 ? settings.volume : line.integer(2));
}

void play_off(const CommandWords&) {
  midi_close();
}

constexpr OptionWord<> kOptions[] = {
    {"init", [](const CommandWords&) { midi_init(); }},
    {"test", midi_test_pattern},
    {"close", play_off},
    {"off", play_off},
    {"-off", play_off},
    {"toggle", [](const CommandWords&) { midi_on() ? midi_close() : midi_init(); }},
    {"trio", play_trio},
    {"xing", play_crossings},
    {"success", [](const CommandWords& words) { settings.success_note = words.integer(2); }, "NOTE"},
    {"wiki",
     [](const CommandWords&) {
       run_command({"help", "instruments"});
     }},
    {"p", play_instrument},
    {"code", midi_play_code},
    {"volume", play_volume},
    {"along", midi_play_cylinders},
    {"load", [](const CommandWords&) { midi_read_instruments(); }},
    {"bead", midi_play_walk_step}};

void play_command(const CommandWords& line) {
  // Whole words only, so that note names such as c and b are not taken for the beginnings of
  // options like `close` and `bead`.
  if (!run_option(kOptions, line, match_whole)) midi_play_note_name(line);
}

}  // namespace

void midi_init() {
  if (!synthesiser.start(kSynthesiser, true)) return;
  wait_until_ready(synthesiser);
  choose_instrument(synthesiser, 0, std::max(settings.instrument - 1, 0));
}
void midi_close() {
  synthesiser.stop();
}

void midi_note(int note, int velocity) {
  note = std::clamp(note, 0, kHighestNote);
  // The note is ended first, so that a repeated note is struck anew instead of adding to the one
  // still sounding; a velocity of 0 stops there.
  note_off(synthesiser, 0, note);
  if (velocity > 0) note_on(synthesiser, 0, note, std::min(velocity, kLoudest));
}
void midi_note_default() {
  midi_note(settings.success_note, 122);
}

void register_play_commands() {
  register_command("play", play_command);
  add_reset_hook(ResetStep::Others, midi_close);
}

}  // namespace vortikal
