/*
 * Steers the fog of GL by the command `fog`. Mode, range, density and the switch live in the GL
 * context itself, and only a colour chosen by the user is kept here. The command and the reset
 * therefore make the view window current before they touch anything. The colour is handed to GL
 * before each scene with fog, so that without a chosen one it follows the background.
 * FogFromElsewhere moves range and density for a while and puts them back when it ends.
 */
#include "render/specials/fog.h"

#include <array>
#include <optional>
#include <utility>

#include <GL/gl.h>

#include "app/shell/display.h"
#include "app/shell/windows.h"
#include "command/command.h"
#include "command/options.h"
#include "command/reset.h"
#include "core/output.h"
#include "core/parameters.h"
#include "core/program.h"
#include "render/appearance/colour.h"

namespace vortikal {

namespace {

using Rgba = std::array<float, 4>;

const OptionWord<GLint> kFogModes[] = {{"linear", GL_LINEAR}, {"exp", GL_EXP}, {"exp2", GL_EXP2}};

std::optional<Rgba> own_colour;  ///< else that of the background

// Has to run again whenever the background or the chosen colour changes, since GL keeps a copy of
// the four numbers.
void use_fog_colour() {
  const Colour c = unpack_colour(par.background);
  const Rgba background{float(c.red), float(c.green), float(c.blue), float(c.alpha)};
  glFogfv(GL_FOG_COLOR, own_colour.value_or(background).data());
}

// Also serves for the fog mode: GL turns the enum into a float, which holds so small a whole
// number exactly, and print_fog casts it back.
float fog_number(GLenum name) {
  GLfloat found = 0;
  glGetFloatv(name, &found);
  return found;
}

/// GL's own start values would hide everything.
void use_start_values() {
  static bool first = true;
  // Works only at the first call, so later `fog` commands keep what the user has set.
  if (!std::exchange(first, false)) return;
  glFogi(GL_FOG_MODE, GL_LINEAR);
  glFogf(GL_FOG_START, 7);
  glFogf(GL_FOG_END, 10);
  glFogf(GL_FOG_DENSITY, 0.2f);
}

void print_fog() {
  const auto number = [](GLenum name) { return double(fog_number(name)); };
  // Brings the colour up to date first, else the one printed could be that of an earlier
  // background.
  use_fog_colour();
  Rgba c;
  glGetFloatv(GL_FOG_COLOR, c.data());
  output_textf("density = %f, start = %f, end = %f\ncolour = (%f, %f, %f, %f), mode = ", number(GL_FOG_DENSITY),
               number(GL_FOG_START), number(GL_FOG_END), double(c[0]), double(c[1]), double(c[2]), double(c[3]));
  for (const auto& [word, mode] : kFogModes)
    if (GLint(number(GL_FOG_MODE)) == mode) output_text(std::string(word) + "\n");
  output_textf("fog is currently %s\n", glIsEnabled(GL_FOG) ? "enabled" : "disabled");
}

void set_fog_mode(const CommandWords& line) {
  if (const GLint* mode = find_option(kFogModes, line.word(2))) return glFogi(GL_FOG_MODE, *mode);
  report_messagef("!unknown option `%s', choose from (linear, exp, exp2)", line.word(2).c_str());
}
// The word alone drops the chosen colour, and the background counts again. GL gets the change when
// the next scene is drawn.
void set_fog_colour(const CommandWords& line) {
  const auto channel = [&](int n) { return float(line.real(n)); };
  if (line.count() == 1)
    own_colour.reset();
  else
    own_colour = {channel(2), channel(3), channel(4), channel(5)};
}

const OptionWord<> kOptions[] = {
    {"on", [](const CommandWords&) { glEnable(GL_FOG); }},
    {"off", [](const CommandWords&) { glDisable(GL_FOG); }},
    {"mode", set_fog_mode},
    {"range",
     [](const CommandWords& line) {
       glFogf(GL_FOG_START, float(line.real(2)));
       glFogf(GL_FOG_END, float(line.real(3)));
     },
     "START END"},
    {"density",
     [](const CommandWords& line) {
       // GL takes a negative density for an error, so it is passed over here.
       if (line.real(2) >= 0) glFogf(GL_FOG_DENSITY, float(line.real(2)));
     },
     "DENSITY"},
    {"start", [](const CommandWords& line) { glFogf(GL_FOG_START, float(line.real(2))); }, "DISTANCE"},
    {"end", [](const CommandWords& line) { glFogf(GL_FOG_END, float(line.real(2))); }, "DISTANCE"},
    {"colour", set_fog_colour},
    {"color", set_fog_colour},
};

void fog_command(const CommandWords& line) {
  if (!program.graphics) return;
  const CurrentWindow view(windows[kViewWindow].id);
  // Comes after the window is made current, as the values go into its context, and before the
  // printing, which should show them.
  use_start_values();
  if (line.count() == 0) return print_fog();
  if (!run_option(kOptions, line)) return report_messagef("!unknown option `%s'", line.word(1).c_str());
}

// Only switches the fog off; its range, density, mode and colour stay for the next `fog on`.
void end_fog() {
  if (!program.graphics) return;
  const CurrentWindow view(windows[kViewWindow].id);
  glDisable(GL_FOG);
}

}  // namespace

FogFromElsewhere::FogFromElsewhere(double before, double now) : on_(glIsEnabled(GL_FOG)) {
  if (!on_) return;
  start_ = fog_number(GL_FOG_START), end_ = fog_number(GL_FOG_END), density_ = fog_number(GL_FOG_DENSITY);
  const float farther = float(now - before);
  glFogf(GL_FOG_START, start_ + farther);
  glFogf(GL_FOG_END, end_ + farther);
  // Skipped unless both distances are positive, which rules out a division by zero and a negative
  // density.
  if (before > 0 && now > 0) glFogf(GL_FOG_DENSITY, float(density_ * before / now));
}
// Must meet the same GL context as the constructor, because it writes back what was read there.
FogFromElsewhere::~FogFromElsewhere() {
  if (!on_) return;
  glFogf(GL_FOG_START, start_), glFogf(GL_FOG_END, end_), glFogf(GL_FOG_DENSITY, density_);
}

void register_fog() {
  register_command("fog", fog_command);
  on_draw(DrawStep::BeforeScene, [] {
    if (glIsEnabled(GL_FOG)) use_fog_colour();
  });
  add_reset_hook(ResetStep::DrawSwitches, end_fog);
}

}  // namespace vortikal
