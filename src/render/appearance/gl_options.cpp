/*
 * Keeps the set of layers that are drawn and the GL switches for blending, depth, culling and
 * shading, with the commands that change them. `mode` edits `knot_drawing_mode` or, when
 * components are named, the letters in their records. The GL setters make the view window current
 * first and do nothing to GL while there are no graphics; `settings` remembers what was set last.
 * `reset_gl_options` therefore runs at the start of the graphics as well as at a reset.
 */
#include "render/appearance/gl_options.h"

#include <algorithm>

#include <GL/gl.h>

#include "app/shell/display.h"
#include "app/shell/windows.h"
#include "command/arguments.h"
#include "command/command.h"
#include "command/options.h"
#include "command/reset.h"
#include "command/trust.h"
#include "core/link.h"
#include "core/output.h"
#include "core/program.h"
#include "core/strings.h"

namespace vortikal {

// A set of bits, one or more for the layers on show; combine with `|` and `^`.
DrawLayers knot_drawing_mode = kTubeLayer;
double line_width_scale = 1;

namespace {

// Some layers have two letters: 'b' and 'B' are the same, as are 't' and 'z'. Otherwise case
// matters: 'c' and 'C' are different layers.
const OptionWord<DrawLayers> kLayerLetters[] = {
    {"s", kTubeLayer},     {"c", kCylinderLayer}, {"V", kMitredLayer},    {"l", kLineLayer},
    {"b", kBeadLayer},     {"B", kBeadLayer},     {"p", kPointLayer},     {"f", kForceLayer},
    {"C", kClusterLayer},  {"t", kShapeLayer},    {"z", kShapeLayer},     {"h", kFourDLayer},
    {"a", kAnchorLayer},   {"L", kLightLayer},    {"q", kBrushLayer},     {"E", kTessellatedLayer},
    {"A", kArrowLayer},    {"F", kFieldLayer},    {"w", kWavefrontLayer}, {"k", kEndLayer},
    {"T", kTriadLayer},    {"x", kTubeMeshLayer}, {"u", kBrushListLayer}, {"n", kWorkbenchLayer},
    {"D", kDelaunayLayer}, {"S", kShadowLayer}};

/// 0 for a letter that names none.
DrawLayers layer_of(char letter) {
  // Makes a text of length one from the letter, which has no terminating zero behind it. The 0 for
  // an unknown letter changes nothing when it is added or toggled.
  const DrawLayers* layer = find_option(kLayerLetters, {&letter, 1}, match_whole);
  return layer ? *layer : 0;
}

/// The first letter replaces the layers, the others add to them; '+' makes the first one add too, '~' toggles all that
/// follow.
void read_layer_letters(std::string_view word) {
  // "sb" shows tubes and beads alone, "+b" adds beads to what is there, and "s~b" shows tubes and
  // then toggles beads, which the first letter has just removed, so they come on.
  bool replace = true, toggle = false;
  for (char c : word) {
    if (c == '+') {
      replace = false;
      continue;
    }
    if (c == '~') {
      toggle = true;
      continue;
    }
    const DrawLayers layer = layer_of(c);
    // '-' names no layer but is accepted: as the first letter it replaces the set by nothing, so
    // `mode -` clears the picture. An unknown letter is reported and the rest of the word is still
    // read.
    if (!layer && c != '-') report_messagef("!unrecognized option `%c'", c);
    if (toggle) {
      knot_drawing_mode ^= layer;
      continue;
    }
    if (par.Debug) output_textf("mode = %d.\n", int(layer));
    // Drops the letters before it, but later ones add again: "sh" leaves 'h' alone, "hs" gives
    // both. After '~' this isn't reached, and 'h' just toggles.
    if (c == 'h') replace = true;  // the four-dimensional view stands alone
    knot_drawing_mode = (replace ? 0 : knot_drawing_mode) | layer;
    replace = false;
  }
}

/// Gives components their own letters.
void set_component_letters(const CommandWords& line) {
  const bool all = line.count() == 2 && match_abbrev(line.word(2), "all");
  // `mode s 2` names one component and `mode s 2 4` a range, which ends at word 3.
  const auto range = all ? all_components() : read_component_range(line, 2, line.count() == 3 ? 3 : 2);
  if (!range) return;
  // Refuses numbers outside the link instead of clipping them, so the loop below can index the
  // records directly.
  if (!range->in_link()) return report_message("!Improper component numbers!");
  const auto [low, high] = range->ordered();
  output_textf("%d %d\n", low, high);
  // At most seven letters are kept; longer words are cut without a message.
  for (int k = low; k <= high; ++k) link.component[k].draw_letters = line.word(1).substr(0, 7);
  run_command({"dfunc", "new"});
}

void set_knot_drawing_mode(const CommandWords& line) {
  const std::string& word = line.word(1);
  if (par.Debug)
    output_textf("---> value = %d, what = %s, type = %d, npar = %d\nstrlen (what) = %d.\n", parse_value(word).integer,
                 word.c_str(), int(line.kind(1)), line.count(), int(word.size()));
  if (line.count() == 0 || word == "?") return output_text("mode " + format_knot_drawing_mode() + "\n");
  // A word is read as letters and a whole number as the bits themselves, replacing the set. A
  // number of another kind leaves the mode as it was.
  if (line.kind(1) == kWord)
    read_layer_letters(word);
  else if (line.kind(1) == kInteger)
    knot_drawing_mode = DrawLayers(line.integer(1));
  if (par.Debug) output_textf("knot_drawing_mode set to %d\n", int(knot_drawing_mode));
}

void mode_command(const CommandWords& line) {
  if (line.count() > 3) return report_message("!Improper usage of command!");
  if (line.count() > 1) return set_component_letters(line);
  set_knot_drawing_mode(line);
}

// GL state.

struct BlendFactor {
  GLenum factor;
  bool source, destination;  ///< where it is allowed
};
// The flags say on which side a factor may stand: "dc" only as source, "sc" only as destination.
// Hyphens and underscores both work in "min-sa-mda".
const OptionWord<BlendFactor> kBlendFactors[] = {
    {"zero", {GL_ZERO, true, true}},
    {"one", {GL_ONE, true, true}},
    {"dc", {GL_DST_COLOR, true, false}},
    {"mdc", {GL_ONE_MINUS_DST_COLOR, true, false}},
    {"sa", {GL_SRC_ALPHA, true, true}},
    {"msa", {GL_ONE_MINUS_SRC_ALPHA, true, true}},
    {"da", {GL_DST_ALPHA, true, true}},
    {"mda", {GL_ONE_MINUS_DST_ALPHA, true, true}},
    {"min-sa-mda", {GL_SRC_ALPHA_SATURATE, true, false}},
    {"min_sa_mda", {GL_SRC_ALPHA_SATURATE, true, false}},
    {"sc", {GL_SRC_COLOR, false, true}},
    {"msc", {GL_ONE_MINUS_SRC_COLOR, false, true}},
};

const OptionWord<GLenum> kDepthFunctions[] = {{"less", GL_LESS},       {"lequal", GL_LEQUAL},     {"equal", GL_EQUAL},
                                              {"greater", GL_GREATER}, {"notequal", GL_NOTEQUAL}, {"gequal", GL_GEQUAL},
                                              {"never", GL_NEVER},     {"always", GL_ALWAYS}};

// What this file last told GL. A setter that changes GL must change this too, since
// `set_blend_function` and `set_flat_shading` skip calls that seem to repeat it.
struct GlSettings {
  GLenum blend_source = GL_SRC_ALPHA, blend_destination = GL_ONE_MINUS_SRC_ALPHA;
  bool blending_on = false, flat_shading = false, silhouette = false;
  int culling_choices = 0;
} settings;

// Expects the view window to be current already and leaves the remembered factors as they are.
void end_blending() {
  glDisable(GL_BLEND);
  settings.blending_on = false;
}

void enable(GLenum capability, bool on) {
  if (!program.graphics) return;
  // GL switches belong to the context of a window, so the view window has to be current for the
  // call.
  const CurrentWindow current(windows[kViewWindow].id);
  (on ? glEnable : glDisable)(capability);
}

void blend_command(const CommandWords& line) {
  if (!program.graphics) return;
  if (line.count() != 2 && !match_abbrev(line.word(1), "off")) return report_message("!needs two parameters");
  set_blend_function(line.word(1), line.word(2));
}

void set_depth_function(const CommandWords& line) {
  if (!program.graphics) return;
  // Without a parameter the function goes back to "less", the one that a reset sets.
  const GLenum* function = find_option(kDepthFunctions, line.count() ? line.word(1) : "less");
  if (!function) return report_messagef("unknown option `%s'", line.word(1).c_str());
  const CurrentWindow current(windows[kViewWindow].id);
  glDepthFunc(*function);
}

// The setters test for graphics themselves; the bare GL calls at the end need the test and the
// current window here.
void reset_gl_options() {
  set_silhouette(false);
  set_blend_function("off");
  set_backface_culling(false);
  set_depth_test(true);
  if (!program.graphics) return;
  const CurrentWindow current(windows[kViewWindow].id);
  glDepthFunc(GL_LESS);
  glColorMask(true, true, true, true);
}

}  // namespace

std::string format_knot_drawing_mode() {
  std::string letters;
  // Lists one letter for each layer it covers, so beads don't appear as both 'b' and 'B'. Tubes
  // with beads give "sb" in this order, however they were typed.
  for (char letter : std::string_view("scbplCDSEq"))
    if (knot_drawing_mode & layer_of(letter)) letters += letter;
  return letters;
}

void set_blend_function(std::string_view source, std::string_view destination) {
  if (!program.graphics) return;
  const CurrentWindow current(windows[kViewWindow].id);
  if (match_abbrev(source, "off")) {
    end_blending();
    // The usual factors are restored along with the switch, so that the remembered pair and GL
    // agree again.
    settings.blend_source = GL_SRC_ALPHA, settings.blend_destination = GL_ONE_MINUS_SRC_ALPHA;
    glBlendFunc(settings.blend_source, settings.blend_destination);
    return;
  }
  const BlendFactor *from = find_option(kBlendFactors, source, match_whole),
                    *to = find_option(kBlendFactors, destination, match_whole);
  if (!from || !to) return report_message("!unknown blending functions");
  // A known factor on the wrong side, such as "sc" as source, also ends blending, while an unknown
  // name above leaves it running.
  if (!from->source || !to->destination) {
    end_blending();
    return report_message("!illegal blending function");
  }
  // `blending_on` belongs to the test: after blending has been ended the factors can still be the
  // same, yet it has to be enabled again.
  if (settings.blending_on && from->factor == settings.blend_source && to->factor == settings.blend_destination) return;
  settings.blend_source = from->factor, settings.blend_destination = to->factor;
  if (par.verbose >= 2)
    output_textf("blending functions set to %u, %u\n", settings.blend_source, settings.blend_destination);
  glBlendFunc(settings.blend_source, settings.blend_destination);
  glEnable(GL_BLEND);
  settings.blending_on = true;
}

void set_depth_test(bool on) {
  enable(GL_DEPTH_TEST, on);
}
void set_backface_culling(bool on) {
  enable(GL_CULL_FACE, on);
  // Counts the calls, not the changes, and also without graphics. Whoever compares two counts can
  // tell whether culling was set in between, even to the same value; a reset counts as well.
  ++settings.culling_choices;
}
int culling_choices() {
  return settings.culling_choices;
}

// Just remembers the choice; the drawing code has to ask `silhouette_on`.
void set_silhouette(bool on) {
  settings.silhouette = on;
}

bool silhouette_on() {
  return settings.silhouette;
}
void set_flat_shading(bool on) {
  // Without graphics the flag stays untouched, so the same request still takes effect once they
  // have started.
  if (!program.graphics || settings.flat_shading == on) return;
  const CurrentWindow current(windows[kViewWindow].id);
  glShadeModel(on ? GL_FLAT : GL_SMOOTH);
  settings.flat_shading = on;
}

// The layers are lent with the link and go back to tubes at a reset. The GL options have their own
// reset step, which doubles as the setup when graphics start, because without graphics it could
// not reach GL.
void register_render_state_commands() {
  register_command("blendfunction,blend", blend_command);
  register_command("backface", [](const CommandWords& line) { set_backface_culling(line.integer(1)); });
  register_command("mode", mode_command, [](const CommandWords& line) { return line.count() < 2; });
  register_command("zfunction,zfunc", set_depth_function);
  register_command("zbuffer,zbuff", [](const CommandWords& line) { set_depth_test(line.integer(1)); });
  lend_with_link(knot_drawing_mode);
  add_reset_hook(ResetStep::DrawingMode, [] { knot_drawing_mode = kTubeLayer; });
  add_reset_hook(ResetStep::Materials, reset_gl_options);
  on_graphics_start(reset_gl_options);
  add_reset_hook(ResetStep::ShadeModel, [] { set_flat_shading(false); });
}

}  // namespace vortikal
