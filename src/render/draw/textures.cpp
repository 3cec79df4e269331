/*
 * Lays a picture over drawn tubes with OpenGL texturing and handles the `texture` and `teximage`
 * commands. A picture that is read, grabbed, generated or painted passes through `texture_bind`
 * into `shown`, and the GL texture is made from it later, when a `TexturedSurfaces` object is
 * constructed. That object has to live as long as the drawing, since its constructor pushes GL
 * state and its destructor pops it. The commands change `settings`, which the constructor reads,
 * so a new mode takes effect at the next drawing.
 */
#include "render/draw/textures.h"

#include <algorithm>
#include <array>
#include <cstdio>
#include <tuple>
#include <utility>

#include <GL/gl.h>

#include "app/shell/display.h"
#include "app/shell/windows.h"
#include "command/command.h"
#include "command/options.h"
#include "command/reset.h"
#include "core/files.h"
#include "core/link.h"
#include "core/numbers.h"
#include "core/output.h"
#include "core/program.h"
#include "dynamics/measures/shape_measures.h"
#include "platform/gl_objects.h"
#include "platform/picture_encoder.h"
#include "render/appearance/colour.h"
#include "render/draw/draw_function.h"
#include "render/draw/draw_knot.h"
#include "render/draw/primitives.h"
#include "render/draw/surface_modes.h"
#include "render/effects/shaders.h"
#include "render/images/image_output.h"
#include "render/images/image_readers.h"

namespace vortikal {

// Loading a picture doesn't set this; `texture on` does.
bool texture_on = false;

namespace {

// Bounds the checkerboard: at 8192 x 8192 x 3 it takes 201,326,592 bytes, which still fits an int.
constexpr int kLargestSide = 8192;

/// The picture is laid around and along the tubes; the other ways are those in which GL makes coordinates.
constexpr GLint kLaidAlong = 0;

struct TextureSettings {
  bool save_pictures = false;
  // Either `kLaidAlong` or a GL generation mode. The GL modes are nonzero, so 0 can stand for the
  // way without generated coordinates.
  GLint coordinates = GL_EYE_LINEAR;
  GLint application = GL_MODULATE;
  // Read only while a `.pam` file is loaded, so a change leaves the present picture as it is.
  double alpha_scale = 1;
  int u_repeat = 0, v_repeat = 0;
};
TextureSettings settings;
Image shown;  ///< rows from the bottom
WindowTexture texture;

// The picture that `teximage` paints, row 0 at the bottom.
Image painted;
// Set by the first successful `row`; until then `apply` does nothing.
bool was_painted = false;

// Call it between the push and pop of `TexturedSurfaces`, which put the generation switches back.
// When the picture is laid along, generation stays off, because it would override the coordinates
// given with the vertices.
void texture_apply_modes() {
  glTexEnvi(GL_TEXTURE_ENV, GL_TEXTURE_ENV_MODE, settings.application);
  if (settings.coordinates == kLaidAlong) return;
  for (const auto& [coordinate, feature] : {std::pair(GL_S, GL_TEXTURE_GEN_S), {GL_T, GL_TEXTURE_GEN_T}}) {
    glTexGeni(coordinate, GL_TEXTURE_GEN_MODE, settings.coordinates);
    glEnable(feature);
  }
}

/// How often the picture repeats around and along every component. -1: once for each side or path point; 0: around four
/// times, along so that it isn't stretched.
void texture_set_repeats(int around, int along) {
  for (int k = 0; k < link.component_count; ++k) {
    ComponentRecord& c = link.component[k];
    const ComponentSettings own(c);
    const double u = around == -1 ? par.nsegments : around == 0 ? 4 : around;
    c.u_repeat = u;
    // With 4 repeats around, a length of 10 and a `cyl_rad` of 0.5, this gives 4 * 10 / 3.14 =
    // 12.7, so 13. A whole number lets the picture meet itself where a closed component joins up.
    c.v_repeat = along == -1  ? double(c.beads()) * par.ncurve
                 : along == 0 ? round_to_int(u * component_edge_stats(k).total / (2 * kPi * par.cyl_rad))
                              : along;
    if (par.Debug) output_textf("Component #%d: u_repeat = %f, v_repeat = %f\n", k, c.u_repeat, c.v_repeat);
  }
}

// An empty picture is refused and the old one stays. `invalidate` has to follow each change of
// `shown`, as the GL texture is otherwise not known to be out of date.
void texture_bind(Image picture) {
  if (picture.width == 0) return report_message("!Attempt to bind null texture!");
  output_textf("%d %d\n", picture.width, picture.height);
  shown = std::move(picture);
  texture.invalidate();
  if (settings.coordinates == kLaidAlong) texture_set_repeats(settings.u_repeat, settings.v_repeat);
}

void texture_load_image(const std::string& name) {
  // The extension picks the reader, and names with neither of these two are read as PPM. If the
  // reader yields nothing, the old picture stays.
  auto picture = has_extension(".pix", name)   ? pix_read_rgb(name)
                 : has_extension(".pam", name) ? load_pam(name, false, settings.alpha_scale)
                                               : read_raw_pnm(add_extension(".ppm", name));
  if (picture) texture_bind(std::move(*picture));
}

// The options of `texture`.

void make_checkerboard(const CommandWords& line) {
  int width = 128, height = 128;
  if (line.count() == 2) width = height = line.integer(2);
  if (line.count() == 3) width = line.integer(2), height = line.integer(3);
  if (std::min(width, height) < 1 || std::max(width, height) > kLargestSide)
    return report_messagef("Values of %d for width and/or %d for height are absurd.", width, height);
  if (par.verbose) output_textf("Making a checkerboard texture of size %dx%d pixels.\n", width, height);
  Image board(width, height, 3);
  // Bit 3 of x ^ y changes every 8 pixels, which gives squares of 8 by 8. At (3, 9) it is 3 ^ 9 =
  // 10, bit set, white; at (9, 9) it is 0, black.
  for (int y = 0; y < height; ++y)
    for (int x = 0; x < width; ++x) std::fill_n(board.pixel(x, y), 3, (x ^ y) & 8 ? 255 : 0);
  texture_bind(std::move(board));
}

void take_view(const CommandWords&) {
  Image picture = grab_view();
  // `shown` keeps its rows from the bottom, hence the turn before binding.
  turn_rows(picture);
  texture_bind(std::move(picture));
}

// The picture, the repeats and the alpha scale stay.
void reset_texture(const CommandWords&) {
  texture_on = false;
  settings.coordinates = GL_EYE_LINEAR;
  settings.application = GL_MODULATE;
}

void toggle_saving(const CommandWords&) {
  settings.save_pictures = !settings.save_pictures;
  output_text(settings.save_pictures ? "Will save PPM file.\n" : "Will not save PPM file.\n");
}

constexpr OptionWord<GLint> kApplications[] = {
    {"decal", GL_DECAL}, {"modulate", GL_MODULATE}, {"blend", GL_BLEND}, {"replace", GL_REPLACE}};
void choose_application(const CommandWords& line) {
  if (const GLint* way = find_option(kApplications, line.word(2))) return void(settings.application = *way);
  report_messagef("!unknown texture application mode `%s'", line.word(2).c_str());
  output_text("choose from: decal modulate blend replace\n");
}

constexpr OptionWord<GLint> kCoordinates[] = {
    {"environment", GL_EYE_LINEAR}, {"normal", kLaidAlong}, {"eye", GL_SPHERE_MAP}, {"object", GL_OBJECT_LINEAR}};
// Returns whether the name was known, so that `texture_command` loads no file after a mistyped
// mode. The mode is kept even if the file then can't be read.
bool choose_coordinates(const std::string& name) {
  if (const GLint* way = find_option(kCoordinates, name)) {
    settings.coordinates = *way;
    if (*way == kLaidAlong) texture_set_repeats(settings.u_repeat, settings.v_repeat);
    return true;
  }
  report_messagef("!unknown texture mode `%s'", name.c_str());
  output_text("choose from: environment normal eye object\n");
  return false;
}

void set_repeats(const CommandWords& line) {
  std::tie(settings.u_repeat, settings.v_repeat) = std::pair(line.integer(2), line.integer(3));
  texture_set_repeats(settings.u_repeat, settings.v_repeat);
}

constexpr OptionWord<> kOptions[] = {
    {"checker", make_checkerboard},
    {"view", take_view},
    {"off", [](const CommandWords&) { texture_on = false; }},
    {"on", [](const CommandWords&) { texture_on = true; }},
    {"reset", reset_texture},
    {"write", toggle_saving},
    {"appmode", choose_application},
    {"mode", [](const CommandWords& words) { choose_coordinates(words.word(2)); }},
    {"repeat", set_repeats},
    {"alpha", [](const CommandWords& words) { settings.alpha_scale = words.real(2); }, "SCALE"}};

void texture_command(const CommandWords& line) {
  if (!program.graphics) return;
  // `view` grabs its picture from the current window, so this has to come before the options run.
  const CurrentWindow view(windows[kViewWindow].id);
  // Options go first: a single word that is an option is not taken as a file name.
  if (run_option(kOptions, line)) return;
  if (line.count() == 1) return texture_load_image(line.word(1));
  if (line.count() != 2) return report_message("!inappropriate use of `texture' command!");
  if (choose_coordinates(line.word(1))) texture_load_image(line.word(2));
}

// `teximage`.

void new_painting(const CommandWords& line) {
  if (line.count() != 3) return;
  const int width = line.integer(2), height = line.integer(3);
  // The product is taken in double, since 100000 x 100000 would overflow an int before the
  // comparison.
  if (width < 5 || height < 5 || double(width) * height > 10'000'000) return report_message("!one or more bad values!");
  painted = Image(width, height, 3);
  if (par.verbose >= 3) output_textf("`texi' texture image set to size %dx%d\n", width, height);
}

/// row R [R2] COLOUR, row R [R2] RED GREEN BLUE
void paint_rows(const CommandWords& line) {
  const int words = line.count() - 1;  // behind "row"
  if (words < 2 || words > 5) return;
  // An odd count means a second row number: 3 words are R R2 COLOUR, 5 are R R2 RED GREEN BLUE.
  const bool range = words == 3 || words == 5;
  // The rows may come in either order. The braces matter: the list form of `minmax` returns
  // values, while the form with two arguments would return references to temporaries that are gone
  // after this line.
  const auto [low, high] = std::minmax({line.integer(2), line.integer(range ? 3 : 2)});
  std::array<std::uint8_t, 3> colour{};
  const int first = range ? 4 : 3;
  if (words >= 4) {
    for (int i = 0; i < 3; ++i) colour[i] = std::uint8_t(line.integer(first + i));
  } else {
    const auto spec = parse_colour_spec(line.word(first));
    if (!spec) return;
    colour = {std::uint8_t(spec->red), std::uint8_t(spec->green), std::uint8_t(spec->blue)};
  }
  // Checked before a pixel is written, so a bad range paints nothing. While the painting has
  // height 0, every row is refused.
  if (low < 0 || high >= painted.height)
    return report_messagef("!a bad value found (%d) for row number", low < 0 ? low : high);
  if (par.verbose >= 3)
    output_textf("setting row %d to %d to colour (%d, %d, %d)\n", low, high, colour[0], colour[1], colour[2]);
  for (int y = low; y <= high; ++y)
    for (int x = 0; x < painted.width; ++x) std::copy_n(colour.data(), 3, painted.pixel(x, y));
  was_painted = true;
}

void apply_painting() {
  if (!was_painted || !program.graphics) return;
  // Mode and repeats are set before the bind, which works out the components' repeats from them.
  // The bind gets a copy, so painting can go on afterwards.
  settings.coordinates = kLaidAlong;
  settings.u_repeat = settings.v_repeat = 1;
  texture_bind(painted);
}

void teximage_command(const CommandWords& line) {
  const std::string& word = line.word(1);
  if (word == "new") return new_painting(line);
  if (word == "row") return paint_rows(line);
  if (word == "apply") return apply_painting();
  if (word == "write" && painted.width > 0) write_whole_file("a.ppm", encode_picture(painted, ImageFormat::Ppm));
}

void report_end_of_painting() {
  const char* name = painted.width > 0 ? "texi" : "not set";
  if (par.verbose >= 3)
    std::printf("texture image `%s' of size %dx%d destroyed\ndestroying %s\n", name, painted.width, painted.height,
                name);
}

}  // namespace

// The texture needs graphics, the switch and a picture, but the hooks may be installed without it,
// for a shader that lies along the tube. Only the default hooks are replaced for the texture's
// sake, so that a way of `draw` with its own hooks keeps them.
TexturedSurfaces::TexturedSurfaces() : on_(program.graphics && texture_on && shown.width > 0) {
  const bool along = settings.coordinates == kLaidAlong;
  if ((on_ && along && pfun == default_primitives()) || (glsl_lies_along() && draws_chosen_way()))
    hooks_.emplace(pfun, textured_primitives());
  // A way of `draw` may ask for the repeats too.
  const bool has_repeats = pfun.vertex == textured_primitives().vertex;
  // `texture_set_repeats` turns a request of 0 around into 4, so a 0 here marks a component it
  // hasn't reached yet.
  const auto is_new = [](const ComponentRecord& c) { return c.u_repeat == 0; };
  if (has_repeats && std::any_of(link.component.begin(), link.component.begin() + link.component_count, is_new))
    texture_set_repeats(settings.u_repeat, settings.v_repeat);
  // A picture laid along needs hooks that give coordinates. With other hooks the tubes are drawn
  // plain; generated coordinates work with either.
  on_ = on_ && (has_repeats || !along);
  if (!on_) return;
  glPushAttrib(GL_TEXTURE_BIT | GL_ENABLE_BIT);
  texture.bind([] { make_texture(shown); });
  // Set after the bind, because the parameters belong to the bound texture. Repeats take
  // coordinates beyond 1, where GL_REPEAT starts the picture again.
  for (const GLenum side : {GL_TEXTURE_WRAP_S, GL_TEXTURE_WRAP_T}) glTexParameteri(GL_TEXTURE_2D, side, GL_REPEAT);
  texture_apply_modes();
  glEnable(GL_TEXTURE_2D);
}
TexturedSurfaces::~TexturedSurfaces() {
  // Pops only what the constructor pushed; it returns before the push when the texture is off.
  if (on_) glPopAttrib();
}
// For shapes that give no coordinates of their own: with the picture laid along they would all
// take the colour at the last coordinate set. Generated coordinates need no such pause.
void TexturedSurfaces::draw_without_length(void (*draw)()) const {
  const bool bare = on_ && settings.coordinates == kLaidAlong;
  if (bare) glDisable(GL_TEXTURE_2D);
  draw();
  if (bare) glEnable(GL_TEXTURE_2D);
}

void register_textures() {
  register_command("teximage", teximage_command);
  register_command("texture,tex", texture_command);
  on_exit(report_end_of_painting);
  // Unlike `texture reset`, this restores the alpha scale and leaves the coordinate and
  // application modes alone.
  add_reset_hook(ResetStep::Textures, [] {
    settings.alpha_scale = 1;
    texture_on = false;
  });
}

}  // namespace vortikal
