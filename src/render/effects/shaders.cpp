/*
 * Loads a pair of GLSL sources, chosen by name, and draws knots, scenery or both with them.
 * Building fills a ShaderState with sources, uniforms and flags. The drawing code then announces
 * each object through glsl_use_for, which compiles and feeds the program of the current window
 * when it is out of date, and sends colours of components and beads in between. Two counters,
 * `version` and `values`, tell each window whether its program or only its uniforms are stale.
 * Uploads go to `current`, so use_program has to come before them.
 */
#include "render/effects/shaders.h"

#include <cctype>
#include <map>
#include <optional>
#include <string>
#include <utility>
#include <vector>

#define GL_GLEXT_PROTOTYPES
#include <GL/freeglut.h>

#include "app/shell/display.h"
#include "app/shell/windows.h"
#include "command/command.h"
#include "command/language.h"
#include "command/options.h"
#include "command/reset.h"
#include "core/files.h"
#include "core/link.h"
#include "core/output.h"
#include "core/program.h"
#include "core/strings.h"
#include "platform/gl_objects.h"
#include "render/appearance/colour.h"
#include "render/appearance/gl_options.h"
#include "render/effects/noise.h"
#include "render/effects/orbs.h"

namespace vortikal {

namespace {

/// A value for the program. A single whole number is a sampler.
struct Uniform {
  // Up to three floats are sent as one value. For a sampler only the flag counts, and upload sends
  // texture unit 0.
  std::string name;
  std::vector<float> values;
  bool sampler = false;
};
Uniform vec3(const char* name, const Vector3& v) {
  return {name, {float(v.x), float(v.y), float(v.z)}};
}
Uniform noise_sampler(const char* name) {
  return {name, {0}, true};
}

/// A value that runs to and fro, one step in a frame.
struct Drift {
  // Each coordinate turns back on its own, and one with step 0 stays where it is.
  Vector3 at, step, low, high;
};
/// What "Offset" or the colour of each bead is.
enum class OrbMode { Same, ByPlace, ByScaledPlace, ByOrb };

struct ShaderState {
  std::string name, vertex_source, fragment_source;
  std::vector<Uniform> uniforms;
  std::optional<Drift> drift;
  OrbMode orb_mode = OrbMode::Same;
  bool component_colours = false;
  bool outlines = false;
  bool lies_along = false;     ///< it wants to know where on its tube a point is, as textures do
  bool tells_missing = false;  ///< uniforms that the sources lack are reported
};
std::optional<ShaderState> shader;
WindowTexture noise_texture(GL_TEXTURE_3D);

struct ShaderOptions {
  double moff = 1;
  enum { Knots = 1, Scenery = 2, All = 3 } target = Knots;
};
ShaderOptions options;

// Every window has programs of its own.

struct Program {
  // Here `version` and `values` are the counts at which this copy was last built and fed; a
  // difference from the global ones makes it stale.
  GLuint id = 0;
  int version = 0, values = 0;
  bool greys = false;  ///< what it was given last
};
std::map<int, Program> programs;  // by GLUT window
// Releasing a shader raises `version`, and this happens before a new one is set. A fresh Program
// with version 0 therefore never passes for a finished one.
int version = 0, values = 0;      // they count the changes of the shader, and of its uniforms
// Points into the map, whose elements keep their place when other windows are added. Null means
// that no program is in use.
Program* current = nullptr;

// Returns the id even after a failure; linking then fails as well and is reported by
// build_program. The message takes the name from `shader`, which therefore has to be set before.
GLuint compile(GLenum kind, const std::string& source) {
  const GLuint id = glCreateShader(kind);
  const char* text = source.c_str();
  glShaderSource(id, 1, &text, nullptr);
  glCompileShader(id);
  GLint good;
  glGetShaderiv(id, GL_COMPILE_STATUS, &good);
  if (!good) {
    std::string log(4096, '\0');
    GLsizei length;
    glGetShaderInfoLog(id, GLsizei(log.size()), &length, log.data());
    // Cuts off the unused rest of the buffer, as the length written by GL leaves out the final
    // zero.
    log.resize(std::size_t(length));
    report_messagef("!shader `%s' can't be compiled: %s", shader->name.c_str(), string_trim(log).c_str());
  }
  return id;
}

/// Through the filters of a stereo picture each eye sees only a part of the colours.
Uniform for_both_eyes(Uniform uniform) {
  std::vector<float>& v = uniform.values;
  // "Colo" finds both spellings, Color and Colour, while positions and sizes keep their values. An
  // orange of 1, 0.3, 0 becomes a grey of about 0.43, which both eyes can see.
  if (v.size() == 3 && uniform.name.find("Colo") != std::string::npos) v.assign(3, (v[0] + v[1] + v[2]) / 3);
  return uniform;
}

// Writes to the program in use, which must be that of `current`. A name the program lacks gives
// place -1, which GL passes over silently; hence the separate check_uniform.
void upload(const Uniform& coloured) {
  const Uniform uniform = anaglyph_greys ? for_both_eyes(coloured) : coloured;
  const GLint place = glGetUniformLocation(current->id, uniform.name.c_str());
  const float* values = uniform.values.data();
  // GL accepts a sampler only as an integer, so it cannot take the way of the floats.
  if (uniform.sampler) return glUniform1i(place, 0);
  if (uniform.values.size() == 1) glUniform1fv(place, 1, values);
  if (uniform.values.size() == 2) glUniform2fv(place, 1, values);
  if (uniform.values.size() == 3) glUniform3fv(place, 1, values);
}

void build_program(Program& made) {
  // Program ids belong to a window, so the old one is deleted here, when its own window is
  // current, and not at the release.
  if (made.id) glDeleteProgram(made.id);
  // The values count of -1 matches no real count and so forces a full upload. As the version is
  // entered before compiling, a faulty shader is reported once for a window and not in every
  // frame.
  made = {glCreateProgram(), version, -1};
  for (const GLuint part :
       {compile(GL_VERTEX_SHADER, shader->vertex_source), compile(GL_FRAGMENT_SHADER, shader->fragment_source)}) {
    glAttachShader(made.id, part);
    glDeleteShader(part);  // lives as long as the program
  }
  glLinkProgram(made.id);
  GLint good;
  glGetProgramiv(made.id, GL_LINK_STATUS, &good);
  if (!good) report_messagef("!shader `%s' can't be linked", shader->name.c_str());
}

void noise_texture_build() {
  // The noise repeats without a seam, so coordinates outside 0 to 1 may wrap around.
  for (const GLenum side : {GL_TEXTURE_WRAP_S, GL_TEXTURE_WRAP_T, GL_TEXTURE_WRAP_R})
    glTexParameteri(GL_TEXTURE_3D, side, GL_REPEAT);
  // Only level 0 is loaded. The default filter for shrinking expects smaller levels, and without
  // them the texture would be incomplete.
  for (const GLenum filter : {GL_TEXTURE_MAG_FILTER, GL_TEXTURE_MIN_FILTER})
    glTexParameteri(GL_TEXTURE_3D, filter, GL_LINEAR);
  glTexImage3D(GL_TEXTURE_3D, 0, GL_RGBA8, kNoiseEdge, kNoiseEdge, kNoiseEdge, 0, GL_RGBA, GL_UNSIGNED_BYTE,
               noise_texels().data());
}

// Brings the program of this window up to date in steps that depend on each other: build, put in
// use, then upload, as uniforms reach only the program in use. If nothing has changed, just the
// drift is sent.
void use_program() {
  Program& made = programs[glutGetWindow()];
  if (made.version != version) build_program(made);
  current = &made;
  glUseProgram(made.id);
  // Switching the greys on or off changes what colours look like to for_both_eyes, so all uniforms
  // have to be sent again.
  if (std::exchange(made.greys, anaglyph_greys) != anaglyph_greys) made.values = -1;
  if (std::exchange(made.values, values) != values)
    for (const Uniform& uniform : shader->uniforms) upload(uniform);
  noise_texture.bind(noise_texture_build);
  // The drift moves without raising `values`, so it is sent at each use.
  if (shader->drift) upload(vec3("Offset", shader->drift->at));
}
void use_no_program() {
  if (std::exchange(current, nullptr)) glUseProgram(0);
}

/// Says so when the program in use has no such uniform.
void check_uniform(const std::string& name) {
  if (!current || glGetUniformLocation(current->id, name.c_str()) < 0)
    report_messagef("no such uniform named `%s'", name.c_str());
}

// Replaces a uniform of the same name, so the list holds each name once. Raising the count makes
// every window send the list again at its next use. A shader must be set.
void set_uniform(const Uniform& uniform) {
  std::erase_if(shader->uniforms, [&](const Uniform& known) { return known.name == uniform.name; });
  shader->uniforms.push_back(uniform);
  ++values;
}

void glsl_animate_offset() {
  if (!shader || (!shader->drift && shader->orb_mode != OrbMode::ByOrb)) return;
  if (shader->drift) {
    Drift& drift = *shader->drift;
    drift.at += drift.step;
    // The step turns after a limit was passed, so the value goes slightly beyond it and comes back
    // in the next frame. With a step of 0.001 between -0.45 and 0.25, one way takes about 700
    // frames.
    for (int i = 0; i < 3; ++i)
      if (drift.at[i] < drift.low[i] || drift.at[i] > drift.high[i]) drift.step[i] = -drift.step[i];
  }
  // Orb colours change with time even without a drift, so both cases need further frames.
  draw_next_frame_soon();
}

// The programs of the installation, with what they want to know.

/// Behind the name of a program, "OPTION COLOUR" chooses a colour.
Vector3 glsl_colour_option(const CommandWords& line, std::string_view option, const Vector3& otherwise) {
  Vector3 result = otherwise;
  for (int i = 3; i < line.count(); ++i) {
    if (!match_abbrev_nocase(line.word(i), option)) continue;
    if (const auto spec = parse_colour_spec(line.word(i + 1)))
      result = {spec->colour.red, spec->colour.green, spec->colour.blue};
    break;
  }
  if (par.verbose >= 3)
    output_textf("setting %s to %f %f %f\n", std::string(option).c_str(), result.x, result.y, result.z);
  return result;
}

void add_gooch(ShaderState& s, const CommandWords& line) {
  constexpr Vector3 kWarm[] = {{0.6, 0.6, 0}, {1, 0.7, 0.1}, {0.5, 0.7, 0.2}, {1, 0, 0}},
                    kCool[] = {{0, 0, 0.6}, {0.3, 0.1, 0.5}, {0, 0, 0.5}, {0, 0, 1}};
  // The word behind the name picks a pair of warm and cool colours, and numbers outside 0 to 3
  // fall back to the first pair.
  const int row = line.integer(3) < 0 || line.integer(3) > 3 ? 0 : line.integer(3);
  s.uniforms = {
      vec3("WarmColor", kWarm[row]),     vec3("CoolColor", kCool[row]), vec3("SurfaceColor", {0.75, 0.75, 0.75}),
      vec3("LightPosition", {0, 10, 0}), {"DiffuseWarm", {0.4f}},       {"DiffuseCool", {0.4f}}};
  s.outlines = true;
}
void add_orb(ShaderState& s, const CommandWords&) {
  // This colour is for tubes; beads get their own through glsl_bead_uniforms.
  s.uniforms = {vec3("OrbColour", {1, 0.3, 0})};
  s.tells_missing = true;
  s.orb_mode = OrbMode::ByOrb;
}
void add_fire(ShaderState& s, const CommandWords& line) {
  s.uniforms = {vec3("LightPosition", {0, 0, 4}),
                {"NoiseScale", {1.2f}},
                {"Scale", {0.4f}},
                vec3("Color1", glsl_colour_option(line, "col1", {0.8, 0.7, 0})),
                vec3("Color2", glsl_colour_option(line, "col2", {0.6, 0.1, 0})),
                vec3("Offset", {}),
                {"Noise", {0}}};
  s.orb_mode = OrbMode::ByScaledPlace;
  s.tells_missing = true;
}
// Numbers behind the name set Scale and Extent, in this order.
void add_inferno(ShaderState& s, const CommandWords& line) {
  s.uniforms = {{"Scale", {line.count() >= 3 ? float(line.real(3)) : 0.6f}},
                {"Extent", {line.count() >= 4 ? float(line.real(4)) : 0.7f}},
                vec3("FireColor1", {0.8, 0.7, 0}),
                vec3("FireColor2", {0.6, 0.1, 0}),
                noise_sampler("sampler3d"),
                vec3("Offset", {})};
  // Moves along x only. At 0.01 a frame, the lower limit is reached after about a million frames.
  s.drift = Drift{{}, {-0.01, 0, 0}, {-10000, 0, 0}, {}};
  s.orb_mode = OrbMode::ByPlace;
}
void add_polkadot(ShaderState& s, const CommandWords&) {
  s.uniforms = {vec3("LightPosition", {2, 1, 4}),      {"SpecularContribution", {0.36f}},
                vec3("Spacing", {0.6, 0.6, 0.5}),      {"DotSize", {0.26f}},
                vec3("ModelColour", {0.75, 0.2, 0.1}), vec3("PolkaDotColour", {1, 1, 1})};
}
void add_eroded_orig(ShaderState& s, const CommandWords&) {
  s.uniforms = {vec3("LightPosition", {0, 0, 4}), {"Scale", {0.6f}}, vec3("Offset", {}), noise_sampler("sampler3d")};
  s.drift = Drift{{}, {0, 0.001, 0}, {0, -0.45, 0}, {0, 0.25, 0}};
}
void add_eroded(ShaderState& s, const CommandWords& line) {
  add_eroded_orig(s, line);
  s.uniforms.push_back(vec3("ComponentColour", {1, 1, 0}));
  // The yellow above holds until glsl_component_colour sends the colour of a component.
  s.component_colours = true;
}
void add_cloud(ShaderState& s, const CommandWords& line) {
  // The light position is read with the colour parser too, so it is given in the same notation as
  // a colour.
  s.uniforms = {vec3("LightPos", glsl_colour_option(line, "lightpos", {0, 0, 4})),
                {"Scale", {0.6f}},
                vec3("SkyColor", glsl_colour_option(line, "skycolour", {0, 0, 0.8})),
                vec3("CloudColor", glsl_colour_option(line, "cloudcolour", {0.8, 0.8, 0.8})),
                noise_sampler("Noise")};
}
void add_brick(ShaderState& s, const CommandWords&) {
  s.uniforms = {vec3("BrickColor", {1, 0.3, 0.3}),
                vec3("MortarColor", {0.85, 1, 0.84}),
                {"BrickSize", {0.6f, 0.3f}},
                {"BrickPct", {0.9f, 0.85f}},
                vec3("LightPosition", {5, 5, 10})};
  s.tells_missing = true;
}
void add_wood1(ShaderState& s, const CommandWords&) {
  s.uniforms = {{"GrainSizeRecip", {1}},
                {"Scale", {1}},
                vec3("LightPosition", {0, 0, 4}),
                vec3("DarkColor", {0.6, 0.3, 0.1}),
                vec3("spread", {0.15, 0.075, 0})};
}
void add_wood2(ShaderState& s, const CommandWords&) {
  s.uniforms = {vec3("LightPos", {0, 0, 4}),
                {"Scale", {2}},
                vec3("LightWoodColor", {0.6, 0.3, 0.1}),
                vec3("DarkWoodColor", {0.4, 0.2, 0.07}),
                {"RingFreq", {4}},
                vec3("NoiseScale", {0.5, 0.1, 0.1}),
                {"Noisiness", {3}},
                noise_sampler("Noise"),
                {"GrainThreshold", {0.5f}},
                {"LightGrains", {1}},
                {"GrainScale", {27}}};
}
void add_toon(ShaderState& s, const CommandWords&) {
  s.uniforms = {
      {"Edge", {0.5f}}, {"Phong", {0.98f}}, vec3("DiffuseColor", {0, 0.25, 1}), vec3("PhongColor", {0.75, 0.75, 1})};
}
void add_lattice(ShaderState& s, const CommandWords&) {
  s.uniforms = {vec3("LightPosition", {4, 4, 4}),       vec3("LightColor", {0.9, 0.8, 0.7}),
                vec3("EyePosition", {0, 0, 4}),         vec3("Specular", {0.2, 0.2, 0.2}),
                vec3("Ambient", {0.2, 0.2, 0.2}),       {"Kd", {0.8f}},
                vec3("SurfaceColor", {0.9, 0.7, 0.25}), {"Scale", {10, 10}},
                {"Threshold", {0.13f, 0.13f}}};
  s.lies_along = true;
}

// Each entry fills in a ShaderState before any source is loaded. A name that is not in the table
// can still be loaded from files, but has no uniforms or special flags.
constexpr OptionWord<void (*)(ShaderState&, const CommandWords&)> kPresets[] = {
    {"Gooch", add_gooch},     {"Orb", add_orb},           {"Fire", add_fire},
    {"Inferno", add_inferno}, {"Polkadot", add_polkadot}, {"Eroded-orig", add_eroded_orig},
    {"Eroded", add_eroded},   {"Cloud1", add_cloud},      {"Brick", add_brick},
    {"Wood1", add_wood1},     {"Wood2", add_wood2},       {"Toon", add_toon},
    {"Lattice", add_lattice}};

// The programs themselves remain until their windows build the next one; the raised version marks
// them as outdated. The silhouette is switched off only if a shader was set.
void glsl_release() {
  if (!program.graphics) return;
  if (shader) set_silhouette(false);
  shader.reset();
  ++version;
}

std::optional<std::string> glsl_load_source(const std::string& name, const char* extension) {
  const std::string path = find_file_or_complain("shaders/" + name + "." + extension);
  return path.empty() ? std::nullopt : read_whole_file(path);
}

// The old shader is released before the new sources are read, so after a failure none is in use.
// The new state is complete before it becomes `shader`, because compiling reads sources and name
// from there.
void glsl_build_shaders(const CommandWords& line) {
  std::string name = line.word(2);
  if (name == "none") return glsl_release();
  // The names in the table and the requested file names start with a capital, so `brick` finds
  // Brick.
  if (!name.empty()) name[0] = char(std::toupper(static_cast<unsigned char>(name[0])));
  ShaderState made;
  if (const auto* add = find_option(kPresets, name, match_whole)) (*add)(made, line);
  glsl_release();
  auto vertex = glsl_load_source(name, "vert"), fragment = glsl_load_source(name, "frag");
  if (!vertex || !fragment || vertex->empty() || fragment->empty())
    return report_message("!one or more shaders not found");
  made.name = name;
  made.vertex_source = std::move(*vertex), made.fragment_source = std::move(*fragment);
  shader = std::move(made);
  set_silhouette(shader->outlines);
  use_program();  // at once, so that its faults are seen
  // Needs the program in use, so it comes before use_no_program.
  if (shader->tells_missing)
    for (const Uniform& uniform : shader->uniforms) check_uniform(uniform.name);
  use_no_program();
  if (name == "Lattice") read_own_script("init-lattice-shader.vxc");
}

void choose_colour(const CommandWords& line) {
  if (line.count() < 2) return;
  const auto spec = parse_colour_spec(line.word(2));
  if (!spec) return;
  const Colour& c = spec->colour;
  output_textf("%s: %f %f %f\n", line.word(2).c_str(), c.red, c.green, c.blue);
  if (!shader) return;
  // From now on the chosen colour holds for all components, as glsl_component_colour does nothing
  // without this flag.
  shader->component_colours = false;
  set_uniform(vec3("ComponentColour", {c.red, c.green, c.blue}));
}

void choose_brick_colour(const CommandWords& line) {
  const Uniform colour = vec3("BrickColor", line.vector(2));
  if (shader) {
    set_uniform(colour);
    use_program();
  }
  // Without a shader no program was put in use above, and this reports the name as missing.
  check_uniform(colour.name);
  use_no_program();
}

void choose_target(const CommandWords& line) {
  constexpr OptionWord<decltype(ShaderOptions::target)> kTargets[] = {
      {"knots", ShaderOptions::Knots}, {"scenery", ShaderOptions::Scenery}, {"all", ShaderOptions::All}};
  // The targets are bits: All is 3, that is Knots and Scenery together, which lets glsl_use_for
  // test them with a mask.
  if (const auto* target = find_option(kTargets, line.word(2))) return void(options.target = *target);
  report_messagef("!unknown option `%s'", line.word(2).c_str());
}

void glsl_command(const CommandWords& line) {
  if (!program.graphics) return;
  const CurrentWindow view(windows[kViewWindow].id);
  constexpr OptionWord<> kOptions[] = {{"shader", glsl_build_shaders},
                                       {"colour", choose_colour},
                                       {"moff", [](const CommandWords& words) { options.moff = words.real(2); }},
                                       {"off", [](const CommandWords&) { glsl_release(); }},
                                       {"use", choose_target},
                                       {"brcl", choose_brick_colour}};
  if (!run_option(kOptions, line)) return report_messagef("!unknown option `%s'", line.word(1).c_str());
}

}  // namespace

// To be called before an object is drawn. Nothing gives the mask 0, which matches no target and so
// ends the use of a program. Objects drawn without lighting get none either.
void glsl_use_for(ShadedObject object) {
  if (!shader) return use_no_program();
  const int wanted = object == ShadedObject::Nothing   ? 0
                     : object == ShadedObject::Scenery ? ShaderOptions::Scenery
                                                       : ShaderOptions::Knots;
  if (options.target & wanted && glIsEnabled(GL_LIGHTING))
    use_program();
  else
    use_no_program();
}

bool glsl_lies_along() {
  return shader && shader->lies_along && options.target & ShaderOptions::Knots;
}

// Sends the colour straight to the program and leaves the stored list alone, so a change of
// component does not cause a full upload.
void glsl_component_colour(const Colour& colour) {
  if (!current || !shader->component_colours) return;
  const Colour seen = colour_for_both_eyes(colour);
  upload(vec3("ComponentColour", {seen.red, seen.green, seen.blue}));
}

void glsl_bead_uniforms(int bead) {
  if (!current || shader->orb_mode == OrbMode::Same) return;
  // The uniforms of this bead overwrite those of the list, so the next use_program has to send
  // them all again.
  current->values = -1;  // tubes have their own again
  if (shader->orb_mode == OrbMode::ByOrb) return upload(vec3("OrbColour", orb_colour(bead)));
  const double scale = shader->orb_mode == OrbMode::ByPlace ? 1 : options.moff;
  const Vector3 drift = shader->drift ? shader->drift->at : Vector3();
  // With moff 2, a bead at (1, 0, 0) gets the offset (2, 0, 0) plus the drift. Beads at different
  // places thus show different parts of the pattern.
  upload(vec3("Offset", scale * link.position[bead] + drift));
}

void register_shader_commands() {
  register_command("glsl", glsl_command);
  add_reset_hook(ResetStep::Textures, glsl_release);
  on_draw(DrawStep::Prepare, glsl_animate_offset);
}

}  // namespace vortikal
