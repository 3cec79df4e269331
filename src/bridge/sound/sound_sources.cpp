/*
 * Plays looping sounds through OpenAL, each at a fixed place or riding on a bead of the link. The
 * command `oal` reads a line as a row of options that act on the selected source or the listener:
 * a file and a place are set first, then `on` loads the file, builds the OpenAL objects and starts
 * the sound. Afterwards oal_update_sources moves the attached sources with the link, while a timer
 * raises the gain of those that fade in. The functions share the one state `oal`, whose sources
 * keep their files and places when the connection is closed.
 */
#include "bridge/sound/sound_sources.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdio>
#include <utility>
#include <vector>

#include <AL/al.h>
#include <AL/alc.h>

#include "app/shell/display.h"
#include "app/shell/timers.h"
#include "command/command.h"
#include "command/options.h"
#include "command/reset.h"
#include "core/bytes.h"
#include "core/files.h"
#include "core/kept_beads.h"
#include "core/link.h"
#include "core/numbers.h"
#include "core/output.h"
#include "core/program.h"
#include "core/strings.h"
#include "core/time.h"
#include "dynamics/relax/relax.h"
#include "render/camera/camera.h"

namespace vortikal {

namespace {

// Lies outside the indices of the sources, so every use of `selected` as an index has to rule it
// out first.
constexpr int kListener = -1;
constexpr double kFadeInterval = 0.03;  // seconds
constexpr int kFewestSources = 10, kMostSources = 256;

enum class OalAttachKind { Bead, FirstOfComponent, LastOfComponent };

// A record outlives its sound: release clears only the OpenAL names and `on`, so file, place and
// attachment serve for the next start. The position is the one given by the user; a source on a
// bead sends the bead's place to OpenAL without storing it here.
struct OalSource {
  bool on = false;
  bool attached = false;  // rides on a bead
  OalAttachKind attach_kind = OalAttachKind::Bead;
  KeptNumber at = KeptBead();  // the bead or component; beyond the last one it starts again at 0
  double start_time = 0, fade_end = 0;
  std::string file;
  Vector3 position, velocity;
  float pitch = 1, gain = 1;
  float applied_gain = -1;  // what OpenAL has, while the sound fades in
  ALuint source = 0, buffer = 0;
};

// oal_init puts these back to their defaults, so values given before `init` are lost.
struct Settings {
  double fade_in = -108, start_delay = 0;              // seconds; a negative time: no fade
  double velocity_factor = 1, velocity_limit = -1.08;  // not above 0: no limit
};

using Orientation = std::array<float, 6>;  // where the listener looks, and what is up
constexpr Orientation kAhead{0, 0, -1, 0, 1, 0};

struct OalModuleState {
  ALCdevice* device = nullptr;
  ALCcontext* context = nullptr;
  bool open() const { return context != nullptr; }
  std::vector<OalSource> sources = std::vector<OalSource>(64);
  int selected = 0;              // a source or kListener
  // Set by `attach` and cleared when a source or the listener is selected, so `attach` has to
  // follow `source` and come before `on`.
  bool attach_at_start = false;  // what the next `on` does
  Orientation orientation = kAhead;
  bool turns_with_view = false, mirrored = false, persistent = false;
  // True while a call of fade_on is pending, which keeps turn_on from starting a second chain of
  // timers.
  bool fading = false;  // some source; the next step is due
  int started = 0;      // sources turned on since all were off
  Settings settings;
} oal;

std::array<float, 3> floats(const Vector3& v) {
  return {float(v.x), float(v.y), float(v.z)};
}

bool check_open() {
  if (!oal.open()) report_message("!OpenAL not initialized, use the command `oal init'");
  return oal.open();
}
/// Null for the listener, and after a message for a number that `maxsources` has left behind.
OalSource* selected_source() {
  if (oal.selected == kListener) return nullptr;
  if (oal.selected < std::ssize(oal.sources)) return &oal.sources[oal.selected];
  report_messagef("!parameter %d is invalid", oal.selected);
  return nullptr;
}

// Sources.

int bead_of(const OalSource& source) {
  const bool bead = source.attach_kind == OalAttachKind::Bead;
  int at = source.at.number();
  // A bead or component that is gone gives a negative number; the number first asked for then
  // wraps around: 130 on a link of 100 beads means bead 30. The lower bound of 1 avoids a
  // remainder by zero.
  if (at < 0) at = source.at.given() % std::max(bead ? link.bead_count : link.component_count, 1);
  if (bead) return at;
  const ComponentRecord& component = link.component[at];
  return source.attach_kind == OalAttachKind::FirstOfComponent ? component.first : component.last;
}

void place_at_bead(OalSource& source) {
  const int bead = bead_of(source);
  if (!valid_bead(bead)) return;
  const Vector3 position = oal.mirrored ? -link.position[bead] : link.position[bead];
  Vector3 velocity = oal.settings.velocity_factor * link.velocity[bead];
  const double speed = vec_length(velocity), limit = oal.settings.velocity_limit;
  // Shortened without a change of direction, after the factor was applied: a speed of 5 under a
  // limit of 2 is scaled by 0.4.
  if (limit > 0 && speed > limit) velocity = limit / speed * velocity;
  source.velocity = velocity;
  alSourcefv(source.source, AL_POSITION, floats(position).data());
  alSourcefv(source.source, AL_VELOCITY, floats(velocity).data());
}

void oal_apply_fade(OalSource& source, double now) {
  float gain = source.gain;
  // From a start at 10 to an end at 12 seconds, the time 10.5 gives a quarter of the gain. Before
  // the start the quotient is negative, so the sound is silent; with no fade it is minus infinity
  // until the start, and the bound of 0 holds as well.
  if (now < source.fade_end)
    gain *= float(std::max(0.0, (now - source.start_time) / (source.fade_end - source.start_time)));
  if (gain == source.applied_gain) return;
  source.applied_gain = gain;
  alSourcef(source.source, AL_GAIN, gain);
}

/// Runs as long as a sound fades in, whether or not the link moves.
void fade_on() {
  const double now = elapsed_seconds();
  // Cleared first and set again by any source still fading, so the timer stops by itself once none
  // is left or all are off.
  oal.fading = false;
  for (OalSource& source : oal.sources) {
    if (!source.on) continue;
    oal_apply_fade(source, now);
    oal.fading |= now < source.fade_end;
  }
  if (oal.fading) after_delay(kFadeInterval, fade_on);
}

/// Takes what there is of it out of OpenAL.
void release(OalSource& source) {
  // The source goes first, since OpenAL refuses to delete a buffer that a source still uses. Names
  // of 0 mean that nothing is held, so a second call does no harm.
  if (source.source) {
    alSourceStop(source.source);
    alDeleteSources(1, &source.source);
  }
  if (source.buffer) alDeleteBuffers(1, &source.buffer);
  source.source = source.buffer = 0;
  source.on = false;
}

bool fill_buffer(OalSource& source) {
  const std::optional<WavSound> sound = wav_read(source.file);
  if (!sound) return false;
  // Clears an older error, which would otherwise be blamed on the calls below.
  alGetError();
  alGenBuffers(1, &source.buffer);
  if (alGetError() != AL_NO_ERROR) return false;
  alBufferData(source.buffer, AL_FORMAT_MONO16, sound->samples.data(), ALsizei(sound->samples.size()), sound->rate);
  if (alGetError() == AL_NO_ERROR) return true;
  return report_failure(text_printf("!OpenAL can't play `%s'", source.file.c_str()));
}

bool play(OalSource& source) {
  if (!fill_buffer(source)) return false;
  alGenSources(1, &source.source);
  if (alGetError() != AL_NO_ERROR) return report_failure("!alGenSources() failed");
  const double now = elapsed_seconds();
  alSourcei(source.source, AL_BUFFER, ALint(source.buffer));
  alSourcef(source.source, AL_PITCH, 1);
  // Each start returns pitch and gain to 1, whatever was set before.
  source.pitch = source.gain = 1;
  // No gain is negative, so the first call of oal_apply_fade is sure to send its value.
  source.applied_gain = -1;
  // The sound itself starts at once; the delay only holds its gain at 0.
  source.start_time = now + oal.settings.start_delay;
  source.fade_end = source.start_time + std::max(oal.settings.fade_in, 0.0);
  oal_apply_fade(source, now);
  alSourcefv(source.source, AL_POSITION, floats(source.position).data());
  alSourcefv(source.source, AL_VELOCITY, floats(source.velocity).data());
  alSourcei(source.source, AL_LOOPING, AL_TRUE);
  // Has to follow the lines that send the stored place, as it replaces that with the bead's.
  if (source.attached) place_at_bead(source);
  // One test serves all the calls above, because OpenAL holds on to the first error until it is
  // read.
  if (alGetError() != AL_NO_ERROR) return report_failure("!failed to set source properties");
  alSourcePlay(source.source);
  if (alGetError() != AL_NO_ERROR) return report_failure("!sumthin' bad happned!");
  return true;
}

bool turn_on() {
  if (!check_open()) return false;
  if (oal.selected == kListener) return report_failure("!listener is always on!");
  OalSource* source = selected_source();
  if (!source) return false;
  // A source that is already on is taken down and started afresh from the beginning of its file.
  release(*source);
  if (source->file.empty()) return report_failure(text_printf("!no sound file set for source %d", oal.selected));
  source->attached = oal.attach_at_start;
  source->velocity = {};  // that of a bead it rode on
  if (!play(*source)) {
    release(*source);
    return false;
  }
  source->on = true;
  ++oal.started;
  if (!oal.fading) fade_on();
  const Vector3& p = source->position;
  if (source->attached)
    output_textf("source %d attached to bead %d turned on\n", oal.selected, bead_of(*source));
  else
    output_textf("source %d at position (%.3f, %.3f, %.3f) turned on\n", oal.selected, p.x, p.y, p.z);
  return true;
}

void turn_off() {
  if (!check_open()) return;
  if (oal.selected == kListener) return report_message("!listener is always on!");
  if (OalSource* source = selected_source(); source && source->on) release(*source);
}

void oal_all_off() {
  if (!check_open()) return;
  for (OalSource& source : oal.sources) release(source);
  oal.started = 0;
}

// Listener.

void set_orientation(const Orientation& orientation) {
  if (orientation == oal.orientation) return;
  oal.orientation = orientation;
  if (oal.open()) alListenerfv(AL_ORIENTATION, orientation.data());
}

/// After every relaxation step that was shown, and with every frame, since the link and the view move without one too.
void oal_update_sources() {
  if (!oal.open()) return;
  if (oal.turns_with_view) {
    const auto [right, up, towards] = get_view_axes();
    // The third axis points at the viewer, so its negative is the direction of the look.
    const auto at = floats(-towards), top = floats(up);
    set_orientation({at[0], at[1], at[2], top[0], top[1], top[2]});
  }
  for (OalSource& source : oal.sources)
    if (source.on && source.attached) place_at_bead(source);
}

void print_listener() {
  oal_update_sources();  // the view may have turned since the last frame
  float p[3] = {}, o[6] = {};
  alGetListenerfv(AL_POSITION, p);
  alGetListenerfv(AL_ORIENTATION, o);
  output_textf("location = (%.2f, %.2f, %.2f), ", p[0], p[1], p[2]);
  output_textf("at = (%.2f, %.2f, %.2f), up = (%.2f, %.2f, %.2f), fixed to %s\n", o[0], o[1], o[2], o[3], o[4], o[5],
               oal.turns_with_view ? "screen" : "space");
}

// The connection.

void oal_init() {
  if (oal.open()) return;
  oal.device = alcOpenDevice(nullptr);
  oal.context = oal.device ? alcCreateContext(oal.device, nullptr) : nullptr;
  // A context that can't be made current is dropped again, so open() means a context that is ready
  // for calls.
  if (oal.context && !alcMakeContextCurrent(oal.context)) alcDestroyContext(std::exchange(oal.context, nullptr));
  if (!oal.context) {
    if (oal.device) alcCloseDevice(std::exchange(oal.device, nullptr));
    return report_message("!there is no sound device");
  }
  // The selected source, the files and the attachments are left as they were, so they may be set
  // before `init`.
  oal.orientation = kAhead;
  oal.turns_with_view = false;
  oal.settings = {};
  alListener3f(AL_POSITION, 0, 0, 0);
  alListener3f(AL_VELOCITY, 0, 0, 0);
  alListenerfv(AL_ORIENTATION, kAhead.data());
  // A factor of 0 switches the Doppler effect off until `doppler` sets another.
  alDopplerFactor(0);
  alDopplerVelocity(1);
}

void disconnect() {
  if (!oal.open()) return;
  // The order matters: sources and buffers are deleted while the context is current, the context
  // is released before it is destroyed, and the device is closed last.
  oal_all_off();
  alcMakeContextCurrent(nullptr);
  alcDestroyContext(std::exchange(oal.context, nullptr));
  alcCloseDevice(std::exchange(oal.device, nullptr));
}

void oal_close() {
  // Only this way of closing heeds the switch; disconnect, used at exit and by `maxsources`, does
  // not.
  if (oal.open() && oal.persistent) return report_message("!persistent is on, use `oal persistent off' to turn off");
  disconnect();
}

// Pitch and gain.

void set_pitch(int i, double pitch) {
  OalSource& source = oal.sources[i];
  // A source that is off is passed over, since the next start sets the pitch to 1 anyway.
  if (!source.on) return;
  source.pitch = float(pitch);
  alSourcef(source.source, AL_PITCH, source.pitch);
  print_verbose(text_printf("pitch source #%d set to %f\n", i, pitch));
}
void set_gain(int i, double gain) {
  OalSource& source = oal.sources[i];
  if (!source.on) return;
  source.gain = float(clamp01(gain));
  // Goes through the fade, so a change during the fade-in is scaled by how far that has come.
  oal_apply_fade(source, elapsed_seconds());
  print_verbose(text_printf("gain source #%d set to %f\n", i, source.gain));
}

/// WHICH VALUE, WHICH relative FACTOR, WHICH cents NUMBER, or dup NUMBER: the first ones are repeated for the others.
void oal_set_pitch_gain(const CommandWords& line, float OalSource::*member, void (*set)(int, double)) {
  const std::string &which = line.word(1), &how = line.word(2);
  const int count = int(oal.sources.size());
  if (match_abbrev(which, "dup")) {
    const int n = round_to_int(line.real(2));
    if (n < 1) return report_messagef("!ridiculous value of `%d' supplied", n);
    // With n = 2, source 2 takes from 0, 3 from 1, 4 from 0 again.
    for (int i = n; i < count; ++i) set(i, oal.sources[i % n].*member);
    return;
  }
  // Word 2 is an option if it holds an r or a c, otherwise it is the value itself; with both
  // letters the cents make a factor on the present pitch.
  const bool pitch = member == &OalSource::pitch, relative = how.find('r') != how.npos,
             cents = how.find('c') != how.npos;
  double value = line.real(relative || cents ? 3 : 2);
  if (cents) {
    if (!pitch) return report_message("!cents option only makes sense for adjusting pitch");
    // 1200 cents are an octave and give 2; 700 give about 1.498.
    value = std::exp2(line.real(3) / 1200);
    print_verbose(text_printf("%f cents equivalent to pitch multiplier of %f\n", line.real(3), value));
  }
  if (pitch && !(value > 0)) return report_messagef("!ridiculous value of `%g' supplied", value);
  const bool all = match_abbrev(which, "all"), by_lot = match_abbrev(which, "random");
  // -1 fits no source: `all` does not need an index, and a random choice finds nothing before the
  // first start.
  const int index = all || (by_lot && oal.started == 0) ? -1
                    : by_lot                            ? random_int_range(0, oal.started)
                                                        : line.integer(1);
  for (int i = 0; i < count; ++i)
    if (all || i == index) set(i, relative ? value * oal.sources[i].*member : value);
}

void oal_shuffle_pitches() {
  for (int round = 0; round < 108; ++round) {
    OalSource &a = oal.sources[random_int_range(0, 10)], &b = oal.sources[random_int_range(0, 10)];
    // Pitches trade places only among sources that are on, and OpenAL hears of the result once,
    // after the last swap.
    if (a.on && b.on) std::swap(a.pitch, b.pitch);
  }
  for (const OalSource& source : oal.sources)
    if (source.on) alSourcef(source.source, AL_PITCH, source.pitch);
}

// Options. Each gets the line from its own word on and gives the number of values that it has used, or kEnd.

constexpr int kEnd = -1;

int persistent_option(const CommandWords& line) {
  set_bool_switch(oal.persistent, line, 1, "persistent");
  if (oal.persistent) report_message("!warning: OpenAL will remain on!");
  return kEnd;
}

int listener_option(const CommandWords& line) {
  oal.selected = kListener;
  oal.attach_at_start = false;
  if (line.count() == 0 && oal.open()) print_listener();
  return 0;
}

int source_option(const CommandWords& line) {
  const int i = line.integer(1);
  if (i < 0 || i >= std::ssize(oal.sources)) {
    report_messagef("!parameter %d is invalid", i);
    return kEnd;
  }
  oal.selected = i;
  oal.attach_at_start = false;
  return 1;
}

int orientation_option(const CommandWords& line) {
  Orientation orientation;
  for (int i = 0; i < 6; ++i) orientation[i] = float(line.real(i + 1));
  set_orientation(orientation);
  return 6;
}

int position_option(const CommandWords& line) {
  const Vector3 position = line.vector(1);
  if (oal.selected == kListener) {
    if (oal.open()) alListenerfv(AL_POSITION, floats(position).data());
  } else if (OalSource* source = selected_source()) {
    // Only stored here; OpenAL gets it from play when the source is next turned on.
    source->position = position;
  }
  return 3;
}

int attach_option(const CommandWords& line) {
  OalSource* source = selected_source();
  // Still counts its two values as used, so the rest of the line is read on.
  if (!source) return 2;
  if (line.integer(2) < 0) {
    report_messagef("!parameter %d is invalid", line.integer(2));
    return kEnd;
  }
  source->attach_kind = match_abbrev(line.word(1), "bcomp")   ? OalAttachKind::FirstOfComponent
                        : match_abbrev(line.word(1), "ecomp") ? OalAttachKind::LastOfComponent
                                                              : OalAttachKind::Bead;
  const int index = line.integer(2);
  source->at = source->attach_kind == OalAttachKind::Bead ? KeptNumber(KeptBead(index)) : KeptComponent(index);
  oal.attach_at_start = true;
  return 2;
}

int oal_set_source_file(const CommandWords& line) {
  if (oal.selected == kListener) {
    report_message("!the listener has no sound file, choose a source");
    return kEnd;
  }
  OalSource* source = selected_source();
  const std::string name = add_extension(".wav", line.word(1));
  // An unknown file leaves the earlier one in place. The content is read only at `on`, so that is
  // where a wrong format shows.
  if (!source || find_file_or_complain(name).empty()) return 1;
  source->file = name;
  output_textf("sound file for source %d set to `%s'\n", oal.selected, name.c_str());
  return 1;
}

int maxsources_option(const CommandWords& line) {
  if (const int n = line.integer(1); line.count() > 0) {
    if (n < kFewestSources || n > kMostSources) {
      report_messagef("!absurd value of `%d' ignored", n);
      return kEnd;
    }
    if (n != std::ssize(oal.sources)) {
      // A new length discards all sources with their files and attachments; the connection is
      // closed first, even a persistent one, so that no OpenAL object is left without its record.
      // `selected` may now lie beyond the end.
      oal.persistent = false;
      disconnect();
      oal.sources.assign(n, {});
    }
  }
  output_textf("maximum number of sources is %d\n", int(oal.sources.size()));
  return kEnd;
}

int doppler_option(const CommandWords& line) {
  if (line.real(1) < 0 || !(line.real(2) > 0)) {
    report_message("!absurd values for doppler effect");
    return kEnd;
  }
  if (oal.open()) {
    alDopplerFactor(float(line.real(1)));
    alDopplerVelocity(float(line.real(2)));
  }
  return 2;
}

int reverse_option(const CommandWords& line) {
  if (line.count() > 0) oal.mirrored = line.integer(1) != 0;
  output_textf("reverse is o%s", oal.mirrored ? "n\n" : "ff\n");
  return kEnd;
}

int vmlimit_option(const CommandWords& line) {
  if (line.count() > 0) oal.settings.velocity_limit = line.real(1);
  if (line.count() <= 1 || par.verbose)
    output_textf("limiting magnitudes of velocities to %f\n", oal.settings.velocity_limit);
  return line.count() > 0 ? 1 : kEnd;
}

int set_velocity_factor(const CommandWords& line, bool divide) {
  const double value = line.real(1);
  if (line.count() == 0)
    report_messagef("!too few arguments, %d more required", 1);
  else if (divide && value == 0) {
    report_messagef("!hideous value of %f for velocity divider!", value);
    return kEnd;
  } else
    oal.settings.velocity_factor = divide ? 1 / value : value;
  // `veldiv 4` sets 0.25; without a value the factor in force is shown.
  output_textf("velocity multiplier set to %f\n", oal.settings.velocity_factor);
  return line.count() == 0 ? kEnd : 1;
}

int on_option(const CommandWords&) {
  if (turn_on()) return 0;
  report_message("!operation `on' failed for some reason");
  return kEnd;
}

int oal_print_velocities(const CommandWords&) {
  for (int i = 0; i < std::ssize(oal.sources); ++i)
    if (oal.sources[i].on)
      output_textf("source #%d: velocity magnitude = %f\n", i, vec_length(oal.sources[i].velocity));
  return kEnd;
}

int oal_randomize_beads(const CommandWords&) {
  if (!oal.open() || link.bead_count == 0) return 0;
  // Sources fixed to an end of a component stay there. The sounds move at the next update.
  for (OalSource& source : oal.sources)
    if (source.attached && source.attach_kind == OalAttachKind::Bead)
      source.at = KeptBead(random_int_range(0, link.bead_count));
  return 0;
}

int error_option(const CommandWords&) {
  output_text("checkin' fer errors....\n");
  if (!oal.open() || alGetError() == AL_NO_ERROR)
    output_text("seems ok\n");
  else
    report_message("!yep, sumthin' happened!");
  return 0;
}

using Words = const CommandWords&;
// oal_command tests the count of values before run is called; options with optional ones state 0
// and look for themselves.
struct Action {
  int values;  // that must follow
  int (*run)(Words line);
};
const OptionWord<Action> kOptions[] = {
    {"init", {0, [](Words) { return oal_init(), 0; }}},
    {"close", {0, [](Words) { return oal_close(), 0; }}},
    {"persistent", {0, persistent_option}},
    {"listener", {0, listener_option}},
    {"fadein", {1, [](Words line) { return oal.settings.fade_in = line.real(1), 1; }}},
    {"start", {1, [](Words line) { return oal.settings.start_delay = line.real(1), 1; }}},
    {"pitch", {2, [](Words line) { return oal_set_pitch_gain(line, &OalSource::pitch, set_pitch), kEnd; }}},
    {"gain", {2, [](Words line) { return oal_set_pitch_gain(line, &OalSource::gain, set_gain), kEnd; }}},
    {"orientation", {6, orientation_option}},
    {"position", {3, position_option}},
    {"location", {3, position_option}},
    {"attach", {2, attach_option}},
    {"demo", {0, [](Words) { return schedule_own_script("sound/oal4.vxc", 0.1), kEnd; }}},
    {"shuffle", {0, [](Words) { return oal_shuffle_pitches(), kEnd; }}},
    {"alloff", {0, [](Words) { return oal_all_off(), kEnd; }}},
    {"vinfo", {0, oal_print_velocities}},
    {"maxsources", {0, maxsources_option}},
    {"doppler", {2, doppler_option}},
    {"reverse", {0, reverse_option}},
    {"screen", {0, [](Words) { return oal.turns_with_view = true, 0; }}},
    {"space", {0, [](Words) { return oal.turns_with_view = false, 0; }}},
    {"vmlimit", {0, vmlimit_option}},
    {"source", {1, source_option}},
    {"velmul", {0, [](Words line) { return set_velocity_factor(line, false); }}},
    {"veldiv", {0, [](Words line) { return set_velocity_factor(line, true); }}},
    {"on", {0, on_option}},
    {"off", {0, [](Words) { return turn_off(), 0; }}},
    {"wav", {1, oal_set_source_file}},
    {"random", {0, oal_randomize_beads}},
    {"error", {0, error_option}},
};

void oal_command(const CommandWords& line) {
  if (!program.graphics) return;
  for (int i = 1; i <= line.count(); ++i) {
    const Action* option = find_option(kOptions, line.word(i));
    if (!option) {
      report_messagef("!unknown option `%s'", line.word(i).c_str());
      continue;
    }
    const CommandWords rest = line.behind(i);
    if (rest.count() < option->values) return report_messagef("!too few arguments, %d more required", option->values);
    const int used = option->run(rest);
    if (used == kEnd) return;
    // In `source 3 wav drum on`, word 1 uses one value, so i goes from 1 to 2 and the loop to 3,
    // `wav`, which uses one as well and leads to 5, `on`.
    i += used;
  }
}

}  // namespace

std::optional<WavSound> wav_read(const std::string& name) {
  const auto content = read_whole_file(find_file_or_complain(name));
  if (!content) {
    report_message("!impossible situation #7237645");
    return std::nullopt;
  }
  const char* shown = name.c_str();
  const auto refuse = [&](const char* reason) {
    report_messagef("!`%s' %s", shown, reason);
    return std::nullopt;
  };
  // Whether the reads ran past the end is asked once, by ok() before the samples are taken; until
  // then a tag that is cut off simply fails to match.
  ByteReader reader(*content);
  if (reader.take(4) != "RIFF") return refuse("is not a RIFF file");
  const unsigned file_size = reader.read_int_le();
  if (par.Debug) std::printf("%s, fsize is %u\n", shown, file_size);
  if (reader.take(4) != "WAVE") return refuse("is not a WAVE file");
  if (reader.take(4) != "fmt ") return refuse("is missing fmt tag");
  // As a signed number, a length of 2^31 or more turns negative and is refused too.
  const int chunk = int(reader.read_int_le());
  if (chunk < 16 || chunk > 100000000) {
    report_messagef("!absurd value of `%d' for chunk length", chunk);
    return std::nullopt;
  }
  const auto pair = [&] {  // of 16-bit numbers
    // The first number of the two is the low half: 0x00100002 gives 2 bytes a frame and 16 bits.
    const unsigned both = reader.read_int_le();
    return std::pair(int(both & 0xffff), int(both >> 16));
  };
  const auto [format, channels] = pair();
  const unsigned rate = reader.read_int_le(), byte_rate = reader.read_int_le();
  const auto [align, bits] = pair();
  if (par.Debug) std::printf("freak = %u, rate = %u, align = %d\n", rate, byte_rate, align);
  if (format != 1 || channels != 1 || bits != 16) {
    report_messagef("!can only read format 1, 1-channel, 16-bit PCM, `%s' is format %d, %d-channel %d-bit\n", shown,
                    format, channels, bits);
    return std::nullopt;
  }
  if (par.Debug)
    output_textf("chunk %d, form %d, chann %d, freq %u, rate %u, align %d, nbits %d\n", chunk, format, channels, rate,
                 byte_rate, align, bits);
  if (reader.take(4) != "data") return refuse("is missing data tag");
  const unsigned size = reader.read_int_le();
  if (!reader.ok() || size > reader.left() || rate == 0 || rate > 1000000) return refuse("is damaged");
  if (par.Debug)
    std::printf("%u size, fsize - size %lld, %f seconds\n\n", size, (long long)file_size - size, size / 2.0 / rate);
  // An odd last byte is half a sample and is dropped: 7 bytes become 6.
  return WavSound{std::string(reader.take(size & ~1u)), int(rate)};
}

void register_oal_commands() {
  register_command("oal", oal_command);
  on_relax_step(RelaxStep::Sound, oal_update_sources);
  on_draw(DrawStep::Prepare, oal_update_sources);
  // Reset goes through oal_close, which a persistent connection survives; at exit disconnect
  // closes it in any case.
  add_reset_hook(ResetStep::Others, oal_close);
  on_exit(disconnect);
}

}  // namespace vortikal
