/*
 * Keeps a record of the GL lights and carries out the commands `light` and `glop`. `light_command`
 * makes the view window current, and `run_option` hands the line to the function beside the
 * matching word in `kLightOptions`. The setters change the record at `current_light`, and
 * `hand_to_gl` copies a record to GL while its light is on; a light that is off gets its values
 * when `set_light_enabled` turns it on. `reset_lights` must have run with graphics before a record
 * is indexed, since it gives the table its size; the hook at graphics start sees to that.
 */
#include "render/appearance/lights.h"

#include <array>
#include <cstdio>
#include <utility>
#include <vector>

#include <GL/freeglut.h>

#include "app/shell/display.h"
#include "app/shell/windows.h"
#include "command/command.h"
#include "command/options.h"
#include "command/reset.h"
#include "core/files.h"
#include "core/numbers.h"
#include "core/output.h"
#include "core/parameters.h"
#include "core/program.h"
#include "core/strings.h"
#include "render/appearance/colour.h"
#include "render/appearance/gl_options.h"

namespace vortikal {

namespace {

using Four = std::array<float, 4>;
// In GL itself the lights other than 0 start black; with these defaults any of them shines white
// as soon as it is switched on.
struct LightRecord {
  Four ambient{0, 0, 0, 1}, diffuse{1, 1, 1, 1}, specular{1, 1, 1, 1};
  Four position{0, 0, 1, 0};  ///< x y z w; w = 0: a direction
  bool on = false;
  bool operator==(const LightRecord&) const = default;
};
// The index is the offset from GL_LIGHT0. `reset_lights` sizes the table once and afterwards just
// refills it.
std::vector<LightRecord> lights;  ///< as many as GL has; none without windows
int current_light = 0;            ///< the one that the commands change
// GL promises at least 8 lights, so an index that `define_light` accepts lies inside `lights` once
// that has its size.
constexpr int kLightsToDefine = 8;

// GL multiplies the position by the modelview matrix of this moment and keeps the result. A call
// under another matrix would put the same numbers elsewhere in the scene; the callers here load no
// matrix themselves.
void hand_to_gl(int i) {
  const GLenum name = GLenum(GL_LIGHT0 + i);
  glLightfv(name, GL_DIFFUSE, lights[i].diffuse.data());
  glLightfv(name, GL_POSITION, lights[i].position.data());
  glLightfv(name, GL_AMBIENT, lights[i].ambient.data());
  glLightfv(name, GL_SPECULAR, lights[i].specular.data());
}

// Turning a light on hands over its values even if it was on already. Turning off one that is off
// returns without a call of GL. An index outside the table is reported and changes nothing.
void set_light_enabled(int i, bool on) {
  if (i < 0 || i >= std::ssize(lights))
    return report_messagef("!Odious value of %d for parameter (should be from 0 to %d)", i, int(lights.size()) - 1);
  if (!on && !lights[i].on) return;
  if (on) hand_to_gl(i);
  (on ? glEnable : glDisable)(GLenum(GL_LIGHT0 + i));
  lights[i].on = on;
}

/// The user's choice for graphics cards that light back faces wrongly: a file that holds one number.
bool read_lighting_prefs() {
  const char* name = "twosided-lighting.txt";
  const std::string path = find_file_path(name);
  const File file(path.empty() ? nullptr : std::fopen(path.c_str(), "r"));
  int number = 0;
  // A missing file, text that is no number and a 0 give false; a 1 gives true. `file` is tested
  // first, so fscanf never gets a null pointer.
  const bool two_sided = file && std::fscanf(file.get(), "%d", &number) == 1 && number != 0;
  if (par.Debug) {
    output_textf("Looking for lighting preferences in file `%s'.\n", path.empty() ? name : path.c_str());
    output_text(file ? "Reading lighting preferences.\n" : "File not found, using default.\n");
    output_text(two_sided ? " *** Enabling twosided lighting to get around rendering bug!\n"
                          : " *** Not using twosided lighting.\n");
  }
  return two_sided;
}

// Brings the table and GL to the starting state: light 0 on with the default values, the others
// off.
void reset_lights() {
  if (!program.graphics) return;
  const CurrentWindow current(windows[kViewWindow].id);
  if (lights.empty()) {
    GLint count = 0;
    glGetIntegerv(GL_MAX_LIGHTS, &count);
    lights.resize(count);
  }
  for (LightRecord& light : lights) light = {};
  // Done directly, because the records have just been cleared: `set_light_enabled(i, false)` would
  // see a light that is off and return early, while GL still had it on.
  for (int i = 0; i < std::ssize(lights); ++i) glDisable(GLenum(GL_LIGHT0 + i));
  glEnable(GL_LIGHTING);
  // Static, so the file is read in the first run that has graphics; later resets use the same
  // answer, and an edited file counts from the next start of the program.
  static const bool twosided_preference = read_lighting_prefs();
  glLightModeli(GL_LIGHT_MODEL_TWO_SIDE, twosided_preference);
  glLightModeli(GL_LIGHT_MODEL_LOCAL_VIEWER, 0);
  set_light_enabled(0, true);
}

// The words of `light`. Without numbers they tell the present ones.

struct LightPart {
  const char* word;
  // Picks the field of the record, so that one printer and one setter serve all four kinds of
  // values.
  Four LightRecord::*values;
  const char* comment;
};
constexpr LightPart kAmbient{"ambient", &LightRecord::ambient, "R G B A"};
constexpr LightPart kColour{"colour", &LightRecord::diffuse, "R G B A"};
constexpr LightPart kSpecular{"specular", &LightRecord::specular, "R G B A"};
constexpr LightPart kPosition{"position", &LightRecord::position, "x y z w"};

// The printed line is itself a `light` command, so the output can be run again. Two decimals are
// kept: 0.333 comes back as 0.33.
void print_light_part(int i, const LightPart& part) {
  const Four& v = lights[i].*part.values;
  output_textf("light %s %.2f %.2f %.2f %.2f  %% %s\n", part.word, v[0], v[1], v[2], v[3], part.comment);
}

// The part is a template argument, so each instance is a function of the plain form that
// `kLightOptions` holds. Word 1 names the part and the numbers are words 2 to 5; a count of 1 is
// therefore a question.
template <const LightPart& part>
void set_light_values(const CommandWords& line) {
  if (line.count() == 1) return print_light_part(current_light, part);
  lights[current_light].*
      part.values = {float(line.real(2)), float(line.real(3)), float(line.real(4)), float(line.real(5))};
  if (lights[current_light].on) hand_to_gl(current_light);
}

// Replaces the diffuse colour and sets its alpha to 1. A question is answered in RGB, since hue,
// saturation and value aren't stored.
void set_light_hue(const CommandWords& line) {
  if (line.count() == 1) return print_light_part(current_light, kColour);
  const Colour c = hsv_to_rgb_hook(line.real(2), line.real(3), line.real(4));
  lights[current_light].diffuse = {float(c.red), float(c.green), float(c.blue), 1};
  if (lights[current_light].on) hand_to_gl(current_light);
}
// Three numbers give w = 1, a place in the scene. `light position 0 0 1 0` gives a direction, as a
// new record has.
void set_light_position(const CommandWords& line) {
  if (line.count() == 1) return print_light_part(current_light, kPosition);
  lights[current_light].position = {float(line.real(2)), float(line.real(3)), float(line.real(4)),
                                    line.count() >= 5 ? float(line.real(5)) : 1};
  if (lights[current_light].on) hand_to_gl(current_light);
}

// The `define` line goes first: when the output is run, it makes light i the current one, to which
// the lines after it apply.
void print_light_definition(int i) {
  output_textf("light define %d %% currently %s\n", i, lights[i].on ? "on" : "off");
  for (const LightPart& part : {kAmbient, kColour, kSpecular, kPosition}) print_light_part(i, part);
}
/// A script that brings the lights back.
void print_lights(const CommandWords&) {
  // Lights that are off are left out below, so the script first turns everything off.
  output_text("light off all\n");
  for (int i = 0; i < std::ssize(lights); ++i) {
    if (!lights[i].on) continue;
    print_light_definition(i);
    output_textf("light on %d\n", i);
  }
  for (const auto& [setting, word] :
       {std::pair{GL_LIGHT_MODEL_LOCAL_VIEWER, "local"}, {GL_LIGHT_MODEL_TWO_SIDE, "twosided"}}) {
    GLint on = 0;
    glGetIntegerv(setting, &on);
    if (on) output_textf("light model %s\n", word);
  }
}

// Chooses the record that later words act on; the light itself is neither changed nor switched on.
void define_light(const CommandWords& line) {
  const int i = line.integer(2);
  if (i < 0 || i >= kLightsToDefine) return report_message("!Out of range error for parameter.");
  current_light = i;
  if (par.verbose >= 2) output_textf("defining light %d\n", i);
}

// `light on` takes the current light, `light on 3` light 3 and `light on all` the whole table.
void switch_lights(const CommandWords& line, bool on) {
  if (line.count() == 1) return set_light_enabled(current_light, on);
  if (!match_abbrev(line.word(2), "all")) return set_light_enabled(line.integer(2), on);
  for (int i = 0; i < std::ssize(lights); ++i) set_light_enabled(i, on);
}
void lights_off(const CommandWords& line) {
  switch_lights(line, false);
}
// The light is the third word: `light bind X 2` turns on light 2, and the word before the number
// isn't looked at. A bare `light bind` does nothing.
void bind_light(const CommandWords& line) {
  if (line.count() == 3) return set_light_enabled(line.integer(3), true);
  if (line.count() != 1) report_messagef("!wrong number (%d) of parameters", line.count());
}

// The mean goes to all three channels: 0.9 0.6 0 becomes 0.5 0.5 0.5. Lights that are off keep
// their colour.
void unsaturate_lights(const CommandWords&) {
  for (int i = 0; i < std::ssize(lights); ++i) {
    if (!lights[i].on) continue;
    Four& c = lights[i].diffuse;
    c[0] = c[1] = c[2] = (c[0] + c[1] + c[2]) / 3;
    hand_to_gl(i);
  }
}
void brighten_lights(const CommandWords& line) {
  for (int i = 0; i < std::ssize(lights); ++i) {
    if (!lights[i].on) continue;
    // A negative amount darkens. The limit can't be undone: 0.9 plus 0.2 stops at 1, and taking
    // 0.2 away again gives 0.8.
    for (int j = 0; j < 3; ++j) lights[i].diffuse[j] = float(clamp01(lights[i].diffuse[j] + line.real(2)));
    hand_to_gl(i);
  }
}

struct LightModel {
  GLenum setting;
  int value;
  const char* answer;
};
const OptionWord<LightModel> kLightModels[] = {{"local", {GL_LIGHT_MODEL_LOCAL_VIEWER, 1, "local viewer"}},
                                               {"infinite", {GL_LIGHT_MODEL_LOCAL_VIEWER, 0, "infinite viewer"}},
                                               {"twosided", {GL_LIGHT_MODEL_TWO_SIDE, 1, "twosided"}},
                                               {"onesided", {GL_LIGHT_MODEL_TWO_SIDE, 0, "onesided"}}};
// The choice is kept in GL and not in `lights`, which is why `print_lights` asks GL for it.
void set_light_model(const CommandWords& line) {
  const LightModel* model = find_option(kLightModels, line.word(2));
  if (!model)
    return output_textf("Unknown option: `%s' (choose from: local infinite twosided onesided)\n", line.word(2).c_str());
  glLightModeli(model->setting, model->value);
  output_textf("Lighting model set to %s.\n", model->answer);
}

void not_implemented(const CommandWords&) {
  report_message("!Not implemented yet.");
}

/// Tried in this order, so "l" or "s" choose the first word that they begin.
const OptionWord<> kLightOptions[] = {
    {"ambient", set_light_values<kAmbient>},
    {"info", print_lights},
    {"colour", set_light_values<kColour>},
    {"color", set_light_values<kColour>},
    {"diffuse", set_light_values<kColour>},
    {"specular", set_light_values<kSpecular>},
    {"hcolour", set_light_hue},
    {"hcolor", set_light_hue},
    {"position", set_light_position},
    {"attenuation", not_implemented},
    {"spotlight", not_implemented},
    {"spotdirection", not_implemented},
    {"model", set_light_model},
    {"define", define_light},
    {"on", [](const CommandWords& line) { switch_lights(line, true); }},
    {"bind", bind_light},
    {"off", lights_off},
    {"unbind", lights_off},
    {"unsat", unsaturate_lights},
    {"brighten", brighten_lights},
    {"reset", [](const CommandWords&) { reset_lights(); }},
};

// The lights belong to a GL context, so the view window has to be current before an option runs.
void light_command(const CommandWords& line) {
  if (!program.graphics) return;
  const CurrentWindow current(windows[kViewWindow].id);
  if (line.count() == 0) return print_light_definition(current_light);
  run_option(kLightOptions, line);
}

// The words of `glop`.

void set_polygon_mode(const CommandWords& line) {
  // The first letter decides; another letter or a missing word leaves the mode as it is.
  const char letter = line.word(2).empty() ? '\0' : line.word(2)[0];
  if (letter == 'f') glPolygonMode(GL_FRONT_AND_BACK, GL_FILL);
  if (letter == 'l') glPolygonMode(GL_FRONT_AND_BACK, GL_LINE);
  if (letter == 'p') glPolygonMode(GL_FRONT_AND_BACK, GL_POINT);
}
// Without a second word the shading becomes smooth; an unknown word changes nothing.
void set_shade_model(const CommandWords& line) {
  const std::string& word = line.word(2);
  if (line.count() < 2 || match_abbrev(word, "gouraud") || match_abbrev(word, "smooth"))
    set_flat_shading(false);
  else if (match_abbrev(word, "flat"))
    set_flat_shading(true);
}
// Culling and the silhouette keep their settings.
void reset_glop(const CommandWords&) {
  glPolygonMode(GL_FRONT_AND_BACK, GL_FILL);
  set_flat_shading(false);
}

const OptionWord<> kGlopOptions[] = {
    {"polygonmode", set_polygon_mode},
    {"shademodel", set_shade_model},
    {"reset", reset_glop},
    {"backface", [](const CommandWords& line) { set_backface_culling(line.integer(2)); }},
    {"swapbuffers", [](const CommandWords&) { glutSwapBuffers(); }},
    {"silhouette", [](const CommandWords& line) { set_silhouette(line.integer(2)); }},
    {"tess",
     [](const CommandWords& line) {
       run_command({"tess", std::to_string(line.integer(2))});
     }},
};

void glop_command(const CommandWords& line) {
  if (!program.graphics) return;
  const CurrentWindow current(windows[kViewWindow].id);
  if (!run_option(kGlopOptions, line))
    return report_message("!Unknown option, choose from: polygonmode  shademodel  backface\nsilhouette  tess  reset");
}

}  // namespace

void register_lighting_commands() {
  register_command("light", light_command);
  register_command("glop,gloption", glop_command);
  add_reset_hook(ResetStep::Lights, [] {
    // Goes through `glop_command` and not straight to `reset_glop`, because the command makes the
    // view window current first.
    if (program.graphics) glop_command({"glop", "reset"});
    reset_lights();
  });
  // This is where `lights` gets its size; before graphics starts `reset_lights` returns at once.
  on_graphics_start(reset_lights);
}

}  // namespace vortikal
