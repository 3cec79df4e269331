/*
 * Keeps the colours and settings of what is drawn around the link, and serves the command `3dop`
 * that changes them. The first word behind the command leads to the colour table, to the
 * background image or to the option table. Most handlers write shared state such as
 * special_colours, special_options and line_style, which drawing code reads later; those for
 * points and lines also set GL state at once. use_special_greys swaps the whole palette for
 * anaglyph pictures and puts the user's colours back afterwards. The reset hooks fill in the start
 * values, and some colours have no others.
 */
#include "render/specials/special_options.h"

#include <algorithm>
#include <optional>

#include <GL/gl.h>

#include "app/shell/display.h"
#include "app/shell/windows.h"
#include "command/command.h"
#include "command/options.h"
#include "command/reset.h"
#include "core/files.h"
#include "core/output.h"
#include "core/parameters.h"
#include "core/program.h"
#include "core/strings.h"
#include "dynamics/relax/forces.h"
#include "render/draw/beads.h"
#include "render/draw/surface_modes.h"
#include "render/draw/tube_geometry.h"
#include "render/images/image_readers.h"
#include "render/specials/backdrop.h"
#include "render/specials/background_image.h"
#include "render/specials/markers.h"
#include "render/specials/special_items.h"

namespace vortikal {

SpecialColours special_colours;
SpecialOptions special_options;
Vector3 label_offset;

namespace {

// The entries point straight into the shared colours, so a new value is seen by the next drawing.
// Two of them stand out: `colp` belongs to line_style, and `labcol` is a second word for `colc`.
// Since `colg` and `colG`, or `cold` and `colD`, differ in case alone, the search must keep upper
// and lower case apart.
const OptionWord<PackedColour*> kColourOptions[] = {
    {"colx", &special_colours.colx},   {"coly", &special_colours.coly}, {"colz", &special_colours.colz},
    {"colg", &special_colours.colg},   {"colG", &special_colours.colG}, {"cole", &special_colours.cole},
    {"cols", &special_colours.cols},   {"colt", &special_colours.colt}, {"colp", &line_style.point_colour},
    {"cola", &special_colours.cola},   {"colb", &special_colours.colb}, {"colc", &special_colours.colc},
    {"cold", &special_colours.cold},   {"colD", &special_colours.colD}, {"colV", &special_colours.colV},
    {"colF", &special_colours.colF},   {"colo", &special_colours.colo}, {"colus", &special_colours.colus},
    {"labcol", &special_colours.colc},
};

PackedColour from_hue(double hue, double saturation, double value) {
  // The top byte is alpha; setting it to ff makes the colour opaque.
  return pack_colour(hsv_to_rgb_hook(hue, saturation, value)) | 0xff000000;
}

/// One colour specification, or hue, saturation and value.
void parse_special_colour(PackedColour& colour, const CommandWords& line) {
  // Two words are the option and a colour specification; otherwise three numbers are read from the
  // second word on.
  if (line.count() != 2) {
    colour = from_hue(line.real(2), line.real(3), line.real(4));
  } else if (const auto spec = parse_colour_spec(line.word(2))) {
    // An alpha in the specification is overridden by full opacity. A specification that cannot be
    // parsed leaves the old colour in place.
    colour = spec->packed | 0xff000000;
  }
}

void set_smoothing(GLenum what, const char* name, bool on) {
  output_textf("%s antialiasing %s\n", name, on ? "enabled" : "disabled");
  on ? glEnable(what) : glDisable(what);
}

// Point size and smoothing are GL state of a context and not kept in a variable here, so without
// graphics there is nothing to set, and with it the view's window is made current first.
void set_point_option(const CommandWords& line) {
  if (!program.graphics) return;
  const CurrentWindow view(windows[kViewWindow].id);
  const double value = line.real(3);
  if (line.count() == 3 && match_abbrev(line.word(2), "size")) {
    // Written as a negation so that a NaN is refused too. GL itself rejects sizes of 0 or less
    // with an error and keeps the old one.
    if (!(value > 0)) return report_messagef("!point size must be positive, not something like %f", value);
    glPointSize(float(value));
    output_textf("point size set to %f\n", value);
  } else if (line.count() == 3 && match_abbrev(line.word(2), "smooth")) {
    set_smoothing(GL_POINT_SMOOTH, "point", line.integer(3));
  } else {
    report_messagef("!unrecognized options `%s'", line.word(2).c_str());
  }
}

// Works like set_point_option, but the width is also stored in line_style, for code that has to
// know it without asking GL.
void set_line_option(const CommandWords& line) {
  if (!program.graphics) return;
  const CurrentWindow view(windows[kViewWindow].id);
  const double value = line.real(3);
  if (line.count() == 3 && line.word(2) == "width") {
    if (!(value > 0)) return report_messagef("!line width must be positive, not something like %f", value);
    line_style.line_width = value;
    glLineWidth(float(value));
    output_textf("line width set to %f\n", value);
  } else if (line.count() == 3 && line.word(2) == "smooth") {
    set_smoothing(GL_LINE_SMOOTH, "line", line.integer(3));
  } else {
    report_messagef("!unrecognized options `%s'", line.word(2).c_str());
  }
}

void set_axis_labels(const CommandWords& line) {
  if (line.count() != 4) return report_message("needs three labels");
  for (int i = 0; i < 3; ++i) special_options.axis_labels[i] = line.word(2 + i);
}

/// Without a value the number is shown.
void set_number(double& number, const CommandWords& line) {
  if (line.count() < 2) return output_textf("%f\n", number);
  number = line.real(2);
}
// Values below `least` are raised, not refused: `ostep 0` gives 1, as a step between arrows must
// move on, and `ostart -5` gives 0.
void set_count(int& count, int least, const CommandWords& line) {
  if (line.count() < 2) return output_textf("%d\n", count);
  count = std::max(line.integer(2), least);
}

// Three numbers set the direction; any other count shows the present one.
void set_gravity(const CommandWords& line) {
  if (line.count() == 4) {
    // Stored with length 1, so (0, 0, -2) becomes (0, 0, -1). A vector that yields no direction
    // comes back as the origin and leaves gravity unchanged.
    if (const Vector3 direction = vec_unit(line.vector(2)); direction != kOrigin) gravity_direction = direction;
    return;
  }
  const Vector3& g = gravity_direction;
  output_textf("gravity direction: (%f, %f, %f)\n", g.x, g.y, g.z);
}

const OptionWord<> kOptions[] = {
    {"axes", set_axis_labels},
    {"axis", set_axis_labels},
    {"font", [](const CommandWords& line) { special_options.font = line.integer(2); }},
    {"ascale", [](const CommandWords& line) { special_options.axis_length = line.real(2); }},
    {"oscale", [](const CommandWords& line) { set_number(special_options.arrow_scale, line); }},
    {"ostep", [](const CommandWords& line) { set_count(special_options.arrow_step, 1, line); }},
    {"ostart", [](const CommandWords& line) { set_count(special_options.arrow_start, 0, line); }},
    {"ooffset", [](const CommandWords& line) { set_number(special_options.arrow_offset, line); }},
    {"oshape",
     [](const CommandWords& line) {
       if (line.count() == 2) load_orientation_shape(add_extension(".txt", line.word(2)));
     }},
    {"anagtex",
     [](const CommandWords& line) {
       anaglyph_textures = line.count() > 1;
       output_text(line.count() > 1 ? "on\n" : "off\n");
     }},
    {"gravity", set_gravity},
    {"grav", set_gravity},
    {"ipos",
     [](const CommandWords& line) {
       // The third number, the depth, may be left out and is then 0.1, as in the start values.
       special_options.readout_position = {line.real(2), line.real(3), line.count() > 3 ? line.real(4) : 0.1};
     }},
    {"point", set_point_option},
    {"line", set_line_option},
    {"bead",
     [](const CommandWords& line) {
       if (program.graphics) set_bead_shape(line.integer(2), line.integer(3));
     }},
    {"maxnseg", [](const CommandWords& line) { init_tube_limits(line.integer(2)); }},
    {"maxncur", [](const CommandWords& line) { set_max_ncur(line.integer(2)); }},
    {"ochmax",
     [](const CommandWords& line) {
       open_hue_span = line.real(2);
       output_textf("open component hue maximum set to %f\n", line.real(2));
     }},
    {"shadow", [](const CommandWords& line) { line_style.shadow_component = line.integer(2); }},
    {"laboff", [](const CommandWords& line) { label_offset = line.vector(2); }},
};

void set_3d_option(const CommandWords& line) {
  const std::string& word = line.word(1);
  // Colours are looked up first, then `bgimage`, which hands the rest of the line to its own
  // parser, and last the general options. The message about an unknown word is reached when none
  // of the three has taken it.
  if (const auto* colour = find_option(kColourOptions, word, match_whole)) return parse_special_colour(**colour, line);
  if (match_abbrev(word, "bgimage")) {
    if (program.graphics) bgimage_option(line.behind(1));
    return;
  }
  if (!run_option(kOptions, line, match_whole)) report_messagef("!unknown option `%s'", word.c_str());
}

// Must run before reset_special_colours, because clearing line_style also wipes the point colour
// that is set there.
void reset_line_defaults() {
  reset_backdrop_colours();
  line_style = {};
  // The stored values are reset without graphics too; what follows needs the context of the view.
  if (!program.graphics) return;
  const CurrentWindow view(windows[kViewWindow].id);
  glLineWidth(1);
  glDisable(GL_LINE_SMOOTH);
}

/// The start values, in colours or in greys.
void reset_special_colours() {
  // use_special_greys sets this flag before it calls here, so the same function yields both
  // palettes.
  const bool anaglyph = anaglyph_greys;
  // Saturation 0 takes the hue out, so in greys the axes and the grid differ no longer by colour.
  const auto hue = [&](double h, double saturation) { return from_hue(h, anaglyph ? 0 : saturation, 1); };
  SpecialColours& c = special_colours;
  c.colx = hue(0, 0.5);
  c.coly = hue(60, 0.5);
  c.colz = hue(120, 0.5);
  c.colg = hue(33, 0.7);
  c.colG = hue(33, 0);
  c.cole = hue(33, 0.3);
  // The point colour is changed along with the special ones although it lives in line_style. This
  // is why Colours has to save it separately.
  c.cols = c.colt = line_style.point_colour = 0xffffffff;
  c.cola = c.colc = anaglyph ? 0xffcccccc : 0xffffcc99;
  c.colb = anaglyph ? 0xff666666 : 0xff336699;
  c.cold = anaglyph ? 0xffcccccc : 0xff99ccff;
  // Greys skip this member, and colV and colus are not touched in either palette.
  // use_special_greys relies on that when it brings the colours back.
  if (!anaglyph) c.colD = 0xffffffff;
  c.colF = anaglyph ? 0xff999999 : 0xffffff00;
  c.colo = 0xff000000;
}

/// What greys have replaced.
struct Colours {
  SpecialColours special;
  PackedColour points;
  BackdropColours backdrop;
};
// Has a value from the switch to greys until the colours return or a reset drops them.
std::optional<Colours> users_colours;

void reset_3d_options() {
  // Without this, leaving the greys after a reset would bring back the colours from before the
  // reset.
  users_colours.reset();
  // The empty value supplies colD, colV, colF and colus from their initialisers and zeros for the
  // rest, which the next call fills in. Leaving out that call would make the axes and texts
  // transparent black.
  special_colours = {};
  reset_special_colours();
  special_options = {};
  anaglyph_textures = false;
  open_hue_span = kOpenHueSpan;
  gravity_direction = {0, -1, 0};
}

}  // namespace

void use_special_greys(bool on) {
  // The test of the old flag matters when greys are switched on twice: the second call would
  // otherwise save the greys as the user's colours.
  if (on && !anaglyph_greys) users_colours = {special_colours, line_style.point_colour, backdrop_colours};
  // Taken before the reset below, which sets colD again on the way back to colours.
  const SpecialColours meanwhile = special_colours;
  anaglyph_greys = on;
  reset_special_colours();
  reset_backdrop_colours();
  // Switching off with nothing saved, as after a reset, ends here with the start colours.
  if (on || !users_colours) return;
  special_colours = users_colours->special;
  // The greys leave these alone, so the user may have changed them.
  special_colours.colD = meanwhile.colD, special_colours.colV = meanwhile.colV, special_colours.colus = meanwhile.colus;
  line_style.point_colour = users_colours->points;
  backdrop_colours = users_colours->backdrop;
  users_colours.reset();
}

Colour readable_colour(const Colour& colour) {
  constexpr double kLeastContrast = 0.25, kDark = 0.35;
  const auto brightness = [](const Colour& c) { return 0.3 * c.red + 0.59 * c.green + 0.11 * c.blue; };
  // Weighted sums of red, green and blue, as the eye finds green brightest and blue darkest.
  const double ground = brightness(unpack_colour(par.background)), text = brightness(colour);
  // Only a background of 0.6 or more counts as light. Text that is darker than it by over 0.25 is
  // left alone, as is any text before a backdrop, where the plain background says little about
  // what lies behind.
  if (ground < 0.6 || text < ground - kLeastContrast || special_modes & kSpecialBackdrop) return colour;
  // Here text is at least 0.6 - 0.25 = 0.35, so the division is by a positive number and the
  // factor is at most about 1. On white (1.0), a text of brightness 0.8 is scaled by 0.35 / 0.8 =
  // 0.4375, which keeps its hue.
  const double part = kDark / text;
  return {part * colour.red, part * colour.green, part * colour.blue, colour.alpha};
}
void gl_text_colour(PackedColour colour) {
  const Colour c = readable_colour(unpack_colour(colour));
  glColor4d(c.red, c.green, c.blue, c.alpha);
}

void draw_special_text(const std::string& text, const Vector3& at) {
  // Font 0 leaves the choice to draw_text.
  if (special_options.font)
    draw_text_font(special_options.font, text, at);
  else
    draw_text(text, at);
}

void register_special_options() {
  // Points coloured through this pointer are darkened on light backgrounds like the texts.
  gl_point_colour = gl_text_colour;
  register_command("3dop,3doptions,set", set_3d_option);
  add_reset_hook(ResetStep::Readouts, [] { label_offset = {}; });
  // The order counts: the second call sets the point colour that the first has cleared with
  // line_style.
  add_reset_hook(ResetStep::Specials, [] {
    reset_line_defaults();
    reset_3d_options();
  });
}

}  // namespace vortikal
