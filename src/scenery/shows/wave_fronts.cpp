/*
 * Draws rings that grow from successive beads of the link. Each picture with a new time adds one
 * ring at the current bead, steps on to the next source and then draws all stored rings with a
 * radius that follows from their age. The rings live in a ring buffer whose size the user sets; a
 * size of 0 turns the layer off. Options change the shared settings, which the next picture reads,
 * and changes to the shape of the circle must also invalidate its display list. While rings are
 * shown, each picture asks for the next one.
 */
#include "scenery/shows/wave_fronts.h"

#include <algorithm>
#include <cmath>
#include <string>
#include <vector>

#include <GL/gl.h>

#include "app/shell/display.h"
#include "command/command.h"
#include "command/options.h"
#include "command/reset.h"
#include "core/link.h"
#include "core/numbers.h"
#include "core/output.h"
#include "core/program.h"
#include "core/strings.h"
#include "core/time.h"
#include "platform/gl_objects.h"
#include "render/appearance/colour.h"
#include "render/camera/camera.h"
#include "render/draw/draw_knot.h"
#include "render/draw/shapes.h"
#include "render/specials/special_items.h"

namespace vortikal {

namespace {

struct WaveSettings {
  int segments = 102;
  double start_angle = 90;  ///< degrees
  double speed = 5;         ///< growth of the radius by second
  int skip = 1;             ///< beads from one source to the next
  int first_bead = 0;
  int facing = 1;  ///< rings are turned to the viewer
  Colour colour{1, 0.5, 0};
  bool blending = false;
  int mode = 0;                        ///< 1: the hue changes with time
  double cycle[4] = {33.33, 1, 1, 0};  ///< unused, saturation, value, degrees of hue by second
};
WaveSettings settings;

struct WaveFront {
  Vector3 centre;
  Colour colour;
  double birth = 0;  ///< on the clock of the program, in seconds
};
/// The rings that are shown: at most `slots`, of which the next one to be born replaces the oldest.
struct Waves {
  std::vector<WaveFront> fronts;
  // Never exceeds the size of `fronts`, which grows by one at a time up to `slots`.
  std::size_t next = 0;
  int slots = 0;
  int bead = 0;             ///< where the next ring starts
  int beads_at_start = -1;  ///< -1: to start anew
  double last_birth = -1;
};
Waves waves;
WindowDisplayList circle;

void restart_waves() {
  // Only marks the start as due; the old rings are cleared when the next one is emitted.
  waves.beads_at_start = -1;
}

int wrapped_bead(long bead) {
  // Negative numbers wrap, too: with 100 beads, -1 becomes 99. The link must have beads.
  return int(fmod_floor(double(bead), link.bead_count));
}

// Needs at least one slot and one bead, which the drawing checks before the call.
void wavefront_emit(double t) {
  // A changed number of beads starts the rings anew, since the stored bead could lie beyond the
  // end of the new link.
  if (waves.beads_at_start != link.bead_count) {
    waves.fronts.clear();
    waves.next = 0;
    waves.bead = wrapped_bead(settings.first_bead);
    waves.beads_at_start = link.bead_count;
  }
  if (settings.mode == 1)
    settings.colour = hsv_to_rgb(fmod_floor(t * settings.cycle[3], 360), settings.cycle[1], settings.cycle[2]);
  // The list grows until it has all its slots; then the index has wrapped and old rings are
  // overwritten. With three slots the places are 0, 1, 2, 0.
  if (waves.next == waves.fronts.size()) waves.fronts.emplace_back();
  waves.fronts[waves.next] = {link.position[waves.bead], settings.colour, t};
  waves.last_birth = t;
  waves.next = (waves.next + 1) % std::size_t(waves.slots);
  waves.bead = wrapped_bead(long(waves.bead) + settings.skip);
}

// A circle of radius 1 about the origin, which the drawing scales and moves. As it is compiled
// into a display list, a new number of segments or start angle shows only after the list is
// invalidated.
void wavefront_build_circle() {
  glBegin(GL_LINE_LOOP);
  for (int i = 0; i < settings.segments; ++i) {
    const double angle = settings.start_angle * kDegree + 2 * kPi * i / settings.segments;
    glVertex3d(std::cos(angle), std::sin(angle), 0);
  }
  glEnd();
}

void wavefront_draw() {
  // Checked here and not when the option is set. The bad value is replaced, so the message appears
  // once for each bad choice.
  if (settings.segments < 3 || settings.segments > 1022) {
    report_messagef("!hilarious choice of %d for number of segments is being ignored", settings.segments);
    settings.segments = 102;
  }
  if (waves.slots == 0 || link.bead_count == 0) return;
  const double t = picture_seconds();
  // Drawing the same moment twice must not give birth to a second ring.
  if (t != waves.last_birth) wavefront_emit(t);
  if (!program.graphics) return;

  const auto [right, up, towards] = get_view_axes();
  Vector3 u, v;
  // Two unit vectors across the line of sight span the plane in which the facing rings lie.
  vec_unit_perp(u, v, towards);
  glPushAttrib(GL_ENABLE_BIT | GL_CURRENT_BIT | GL_COLOR_BUFFER_BIT);
  glDisable(GL_LIGHTING);
  glDisable(GL_TEXTURE_2D);
  if (settings.blending) {
    glEnable(GL_BLEND);
    // Colours add up where rings cross, so the order of the rings doesn't matter for the blending.
    glBlendFunc(GL_ONE, GL_ONE);
  }
  for (const WaveFront& front : waves.fronts)
    draw_placed(front.centre, settings.speed * (t - front.birth), [&] {
      if (settings.facing) gl_mult_frame(u, v, towards);
      const Colour seen = colour_for_both_eyes(front.colour);
      glColor3d(seen.red, seen.green, seen.blue);
      circle.draw(wavefront_build_circle);
    });
  glPopAttrib();
  draw_next_frame_soon();
}

void wavefront_reset() {
  settings = {};
  circle.invalidate();
  restart_waves();
}

// The command.

void wavefront_set_count(const CommandWords& line) {
  if (line.count() < 2) return output_textf("current number of soundwaves is %d\n", waves.slots);
  // Anything below 1 means 222, so the count can't become 0 here.
  const int count = line.integer(2) < 1 ? 222 : line.integer(2);
  // Starting from an empty state keeps the next index within the new number of slots.
  waves = {};
  waves.slots = count;
}

void set_segments(const CommandWords& line) {
  if (line.count() >= 3) settings.start_angle = line.real(3);
  settings.segments = line.integer(2);
  circle.invalidate();
}

void set_blending(const CommandWords& line) {
  if (line.count() >= 2)
    settings.blending = match_abbrev_min(line.word(2), "toggle", 3) ? !settings.blending : line.integer(2) != 0;
  if (par.verbose >= 1) output_textf("blending is %s\n", settings.blending ? "on" : "off");
}

void set_colour(const CommandWords& line) {
  // A colour that can't be parsed leaves the present one.
  if (const auto spec = parse_colour_spec(line.word(2))) settings.colour = spec->colour;
}

void set_cycle(const CommandWords& line) {
  double(&c)[4] = settings.cycle;
  for (int i = 0; i < 4; ++i)
    if (line.count() >= i + 2 && line.word(i + 2) != "-") c[i] = line.real(i + 2);
  output_textf("wave cmod %f %f %f %f\n", c[0], c[1], c[2], c[3]);
}

void print_info(const CommandWords&) {
  const WaveSettings& s = settings;
  // The lines have the form of the options below.
  output_textf("wavefront rotate %d\nwavefront nsegments %d %f\nwavefront start %d\nwavefront skip %d\n", s.facing,
               s.segments, s.start_angle, s.first_bead, s.skip);
  output_textf("wavefront c %f\nwavefront nwaves %d\nwavefront rgb %f %f %f\n", s.speed, waves.slots, s.colour.red,
               s.colour.green, s.colour.blue);
  output_textf("wavefront cmode %f %f %f %f\nwavefront mode %d\n", s.cycle[0], s.cycle[1], s.cycle[2], s.cycle[3],
               s.mode);
}

void complain_unknown(const std::string& word) {
  // Counts over the whole run of the program, so the longer note comes with the first five
  // mistakes only.
  static int notes = 0;
  report_messagef("!unknown option `%s'", word.c_str());
  if (++notes <= 5)
    report_message(
        "Note: the old `wavefront' command has been repurposed.\n"
        "     Use `objout' if you want to export Alias|Wavefront OBJ files.");
}

using Line = const CommandWords&;
// A new start bead is read only when the rings start anew, for instance after `init`, whereas a
// new skip counts from the next ring on.
const OptionWord<> kOptions[] = {{"nwaves", wavefront_set_count},
                                 {"nsegments", set_segments, "SEGMENTS"},
                                 {"c", [](Line line) { settings.speed = line.real(2); }, "SPEED"},
                                 {"skip", [](Line line) { settings.skip = line.integer(2); }},
                                 {"start", [](Line line) { settings.first_bead = line.integer(2); }},
                                 {"init", [](Line) { restart_waves(); }},
                                 {"blending", set_blending},
                                 {"rgb",
                                  [](Line line) {
                                    settings.colour = {line.real(2), line.real(3), line.real(4)};
                                  },
                                  "RED GREEN BLUE"},
                                 {"colour", set_colour},
                                 {"rotate", [](Line line) { settings.facing = line.integer(2); }},
                                 {"info", print_info},
                                 {"mode", [](Line line) { settings.mode = line.integer(2); }},
                                 {"cmode", set_cycle}};

void wavefront_command(const CommandWords& line) {
  if (!run_option(kOptions, line)) return complain_unknown(line.word(1));
}

}  // namespace

void register_wavefront_commands() {
  register_command("wavefront,wave", wavefront_command);
  register_draw_layer(kWavefrontLayer, wavefront_draw);
  add_reset_hook(ResetStep::Models, wavefront_reset);
}

}  // namespace vortikal
