/*
 * Chooses what a frame paints and how frames are cleared, paced and put on the screen. `dfunc`
 * stores a scene function in the settings, and the Scene step of a frame calls it; most scenes
 * call draw_knot, some of them many times under changed matrices, radii or blending. The
 * Silhouette step runs the same scene again as lines. The Clear step reads the buffer flags, which
 * `clrfun`, the trackball and request_full_clear set. Entering or leaving the glowing scene also
 * changes the background, culling, depth test and blending, so scenes have to be changed through
 * choose_scene.
 */
#include "render/draw/display_functions.h"

#include <array>
#include <cctype>
#include <cmath>
#include <cstdio>
#include <string>

#define GL_GLEXT_PROTOTYPES
#include <GL/gl.h>
#include <GL/glext.h>

#include "app/shell/display.h"
#include "app/shell/windows.h"
#include "command/command.h"
#include "command/options.h"
#include "command/reset.h"
#include "core/kept.h"
#include "core/link.h"
#include "core/numbers.h"
#include "core/output.h"
#include "core/parameters.h"
#include "core/program.h"
#include "core/strings.h"
#include "core/time.h"
#include "render/appearance/colour.h"
#include "render/appearance/gl_options.h"
#include "render/camera/camera.h"
#include "render/camera/trackball.h"
#include "render/draw/component_letters.h"
#include "render/draw/draw_knot.h"
#include "render/draw/kept_geometry.h"

namespace vortikal {

Slot<void()> celtic_display_hook;

namespace {

// The defaults given here are also the state after a reset, which assigns an empty value.
struct DisplaySettings {
  void (*scene)() = draw_knot;
  // At 0 no count has been chosen yet, and `dfunc symmetry` without a number is refused.
  int symmetry_count = 0;   ///< of the symmetric scene
  int symmetry_mirror = 0;  ///< 1 each copy also mirrored in x, 2 also turned about y
  int glow_count = 22;
  decltype(par.background) background_before_glow = 0;
  bool clear_colour = true, clear_depth = true;
  bool clear_after_trackball = false, clear_once_request = false;
};
DisplaySettings settings;

// A scale with one negative factor, as (-1, 1, 1), swaps front and back faces, so
// follow_handedness is called while the scale is in force and again once it is gone. With two, as
// (-1, 1, -1), it is half a turn about y and swaps nothing.
void draw_scaled(double x, double y, double z) {
  glPushMatrix();
  glScaled(x, y, z);
  follow_handedness();
  draw_knot();
  glPopMatrix();
  follow_handedness();
}

// A count of 3 turns the copies by 0, 120 and 240 degrees about z. With mirror 1 or 2 a second
// drawing goes with each, 6 in all. The scale is applied inside the turn, so the partner turns
// along with its copy.
void draw_symmetric_copies() {
  for (int i = 0; i < settings.symmetry_count; ++i) {
    glPushMatrix();
    glRotated(i * 360.0 / settings.symmetry_count, 0, 0, 1);
    draw_knot();
    if (settings.symmetry_mirror == 1) draw_scaled(-1, 1, 1);
    if (settings.symmetry_mirror == 2) draw_scaled(-1, 1, -1);
    glPopMatrix();
  }
}

void draw_flattened() {
  // All of it faces the eye: highlights would wash its colours out.
  constexpr float kNone[] = {0, 0, 0, 1};
  // Saves the lights and the light model together, so the pop at the end brings the highlights and
  // the one-sided setting back.
  glPushAttrib(GL_LIGHTING_BIT);
  for (GLenum light = GL_LIGHT0; light <= GL_LIGHT7; ++light) glLightfv(light, GL_SPECULAR, kNone);
  glLightModeli(GL_LIGHT_MODEL_TWO_SIDE, 1);  // else the gaps between cylinders are black
  // Not quite flat, so that surfaces keep their normals and strands their order.
  draw_scaled(1, 1, 0.001);
  glPopAttrib();
}

/// Many tubes in one another, from thin to thick. Each adds a part of its light, so that only the core is bright.
void draw_glowing() {
  // With 22 tubes a part is 4 / 22, about 0.18. Where all of them overlap the parts add up to 4
  // and the colour is cut off at full brightness; where only the widest lies, a single part is
  // left.
  const float part = 4.0f / float(settings.glow_count);
  glPushAttrib(GL_COLOR_BUFFER_BIT);
  // The blend colour is the weight of what is drawn, and GL_ONE keeps what is there. Blending
  // itself is switched on by set_glowing.
  glBlendColor(part, part, part, part);
  glBlendFunc(GL_CONSTANT_COLOR, GL_ONE);
  const Kept factor(tube_radius_factor);
  for (int i = 0; i < settings.glow_count; ++i) {
    // The factors grow by a constant ratio from 0.06 to 3: with 22 tubes each is about 1.2 times
    // the one before. The division needs at least 2 tubes, which choose_glowing ensures.
    tube_radius_factor = 0.06 * std::pow(3 / 0.06, double(i) / (settings.glow_count - 1));
    draw_knot();
  }
  glPopAttrib();
}

// Compares with the scene still in force, so it must run before settings.scene changes. Choosing
// the glow while it is on doesn't save the black sky over the old background.
void set_glowing(bool on) {
  // A halo needs a black sky. The old one comes back unless the user has chosen another meanwhile.
  if (on && settings.scene != draw_glowing) settings.background_before_glow = par.background;
  if (on || par.background == 0) par.background = on ? 0 : settings.background_before_glow;
  set_backface_culling(on);
  // Without the depth test the tubes inside others still add their light, whatever the order of
  // drawing.
  set_depth_test(!on);
  on ? set_blend_function("one", "one") : set_blend_function("off");
}

// The link as the drawing of a flat figure: what lies in the frame is stretched to a square.

struct AffineFrame {
  // A corner of a parallelogram and the two edges that leave it.
  Vector3 origin, a, b;
};
AffineFrame affine_frame;

// Takes the frame from a knot of 4 beads: bead 0 is the corner, beads 1 and 3 end the edges. Bead
// 2 is flattened with the others but doesn't enter the frame.
void define_affine_frame() {
  if (link.bead_count != 4) return report_message("!expecting a knot with 4 beads");
  undo_checkpoint();
  for (int i = 0; i < 4; ++i) link.position[i].z = 0;
  knot_moved();
  affine_frame = {link.position[0], link.position[1] - link.position[0], link.position[3] - link.position[0]};
}

// Writes each bead as origin + u * a + v * b and moves it to x = 20u - 10, y = 20v - 10. The
// origin of the frame lands at (-10, -10), the end of a at (10, -10) and the end of b at (-10,
// 10). The z of the beads stays.
void apply_affine_frame() {
  const auto& [origin, a, b] = affine_frame;
  const double det = a.x * b.y - b.x * a.y;
  // The determinant is the product of both lengths and the sine of the angle between them.
  // Weighing it against that product finds edges that are nearly parallel, whatever the size of
  // the frame.
  if (negligible(det, vec_length(a) * vec_length(b))) return report_message("!can't do it");
  undo_checkpoint();
  for (int i = 0; i < link.bead_count; ++i) {
    const Vector3 d = link.position[i] - origin;
    link.position[i].x = 20 * (b.y * d.x - b.x * d.y) / det - 10;
    link.position[i].y = 20 * (a.x * d.y - a.y * d.x) / det - 10;
  }
  knot_moved();
  // With a negative determinant x and y change their sense while z keeps its own, which mirrors
  // the link in space.
  if (det < 0) output_text("the link is now its mirror image\n");
}

// The glow is switched on or off first, while settings.scene still names the old scene, since
// set_glowing looks at it.
void choose_scene(void (*scene)()) {
  if (scene == draw_glowing || settings.scene == draw_glowing) set_glowing(scene == draw_glowing);
  settings.scene = scene;
}

void choose_glowing(const CommandWords& line) {
  if (line.count() >= 2) settings.glow_count = std::clamp(line.integer(2), 2, 222);
  choose_scene(draw_glowing);
}
// The count is checked before anything is stored, so a refused call changes neither count nor
// mirror. Without a number the last count is used again.
void choose_symmetry(const CommandWords& line) {
  const int count = line.count() >= 2 ? line.integer(2) : settings.symmetry_count;
  if (count < 1 || count > 108) return report_messagef("!bad value (%d) for parameter", count);
  if (line.count() >= 3) settings.symmetry_mirror = line.integer(3);
  settings.symmetry_count = count;
  choose_scene(draw_symmetric_copies);
}
// `dfunc affine 0` takes the frame; another number applies it to the link then shown.
void affine_map(const CommandWords& line) {
  line.integer(2) == 0 ? define_affine_frame() : apply_affine_frame();
}
const OptionWord<> kDisplayFunctions[] = {
    {"normal", [](const CommandWords&) { choose_scene(draw_knot); }},
    {"reset", [](const CommandWords&) { choose_scene(draw_knot); }},
    {"glowing", choose_glowing},
    {"symmetry", choose_symmetry},
    {"flatten", [](const CommandWords&) { choose_scene(draw_flattened); }},
    {"new", [](const CommandWords&) { choose_scene(draw_scene_by_letters); }},
    {"affine", affine_map},
};

void set_display_function(const CommandWords& line) {
  if (!run_option(kDisplayFunctions, line)) report_messagef("!unknown option `%s'", line.word(1).c_str());
}

/// Draws the scene once more: the edges of its back faces as thick black lines, which stand out only around the
/// outline.
void draw_silhouette_pass() {
  if (!silhouette_on()) return;
  finish_translucent_surfaces();
  // The groups saved here cover what is changed below, so the pop gives back colour, line,
  // polygon, blend, depth mask and enable states.
  glPushAttrib(GL_CURRENT_BIT | GL_LINE_BIT | GL_POLYGON_BIT | GL_COLOR_BUFFER_BIT | GL_DEPTH_BUFFER_BIT |
               GL_ENABLE_BIT);
  glLineWidth(float(4 * line_width_scale));
  glDisable(GL_LIGHTING);
  glColor3f(0, 0, 0);
  glDepthMask(GL_FALSE);  // the soft ends of lines would keep the next line away
  // With the front faces dropped, the edges of the back faces remain. About half the width of a
  // line reaches past the outline, 2 pixels of the 4 at a scale of 1.
  glCullFace(GL_FRONT);
  glEnable(GL_CULL_FACE);
  glEnable(GL_LINE_SMOOTH);
  glBlendFunc(GL_SRC_ALPHA, GL_ONE_MINUS_SRC_ALPHA);
  glEnable(GL_BLEND);
  glPolygonMode(GL_FRONT_AND_BACK, GL_LINE);
  draw_scene();
  glPopAttrib();
}

// Buffers.

void clear_buffers() {
  gl_clear_colour_packed(par.background);
  // Reads the request and takes it back in one step, so it holds for a single frame.
  const bool all = std::exchange(settings.clear_once_request, false);
  const GLbitfield mask = (all || settings.clear_colour ? GL_COLOR_BUFFER_BIT : 0) |
                          (all || settings.clear_depth ? GL_DEPTH_BUFFER_BIT : 0);
  if (mask) glClear(mask);
}

/// The buffers that a frame clears, as letters: c or f colour, d or z depth, n none, t both after the trackball has
/// moved.
void set_clear_buffers(std::string_view letters) {
  // Works on a copy, so an unknown letter leaves the settings untouched even after good ones.
  // Letters add up from left to right: `cd` clears both, `cn` neither and `nc` the colour. `A`
  // drops the letters before it and asks for one full clear.
  DisplaySettings wanted = settings;
  wanted.clear_colour = wanted.clear_depth = wanted.clear_after_trackball = false;
  for (char letter : letters) {
    if (letter == 'c' || letter == 'f')
      wanted.clear_colour = true;
    else if (letter == 'd' || letter == 'z')
      wanted.clear_depth = true;
    else if (letter == 'n')
      wanted.clear_colour = wanted.clear_depth = false;
    else if (letter == 't')
      wanted.clear_after_trackball = true;
    else if (letter == 'A')
      return request_full_clear();
    else
      return report_message("!Unknown option.");
  }
  settings = wanted;
}

void clrfun_command(const CommandWords& line) {
  if (!program.graphics) return;
  if (line.count() == 0)
    return output_textf("Clearing these buffers: %s%s\n", settings.clear_colour ? "colour buffer  " : "",
                        settings.clear_depth ? "depth buffer" : "");
  // The cast is needed because isalpha is undefined for negative values, which a plain char may
  // have.
  if (std::isalpha((unsigned char)line.word(1)[0])) return set_clear_buffers(line.word(1));
  const int number = line.integer(1);
  if (number < 0 || number > 3) return;
  // 0 clears both buffers, 1 the depth, 2 the colour and 3 neither.
  settings.clear_colour = number == 0 || number == 2;
  settings.clear_depth = number <= 1;
}

void set_double_buffering(bool on) {
  if (!program.graphics) return;
  // The draw buffer belongs to the current GL context, so the view window has to be current first.
  const CurrentWindow view_window(windows[kViewWindow].id);
  double_buffered = on;
  glDrawBuffer(on ? GL_BACK : GL_FRONT);
  if (par.Debug) std::fputs(on ? "Set to doublebuffering.\n" : "Set to singlebuffering.\n", stderr);
}

/// Frames on demand, for scripts.
struct FrameTiming {
  // The intervals form a ring of the last 30, and `next` is the slot to be overwritten. A slot
  // that is still 0 has not been filled.
  double least_interval = -1;  ///< in seconds; below 0: none
  double last = -1;
  std::array<double, 30> intervals{};
  int next = 0;
  int refreshes = 0;
};
FrameTiming timing;

// Waits for the rest of the least interval. With `disp limit 10` the interval is 0.1 s; if the
// last call ended at 5.00 s and it is now 5.03 s, 0.07 s remain. The clock is read again after the
// wait, so the recorded interval includes it.
void pace_frame() {
  const double wait = timing.last + timing.least_interval - elapsed_seconds();
  if (timing.least_interval > 0 && timing.last >= 0) delay_seconds(wait);
  const double now = elapsed_seconds();
  timing.intervals[timing.next] = now - timing.last;
  timing.next = (timing.next + 1) % int(timing.intervals.size());
  timing.last = now;
}

/// Who stops the frame hears of it.
void draw_frame() {
  display_view();
  end_if_interrupted();
}
void draw_frame_at_once() {
  const Kept drawing(par.Drawing, 1);
  draw_frame();
}

// Prints the slots in the order of the ring, not by age, six to a line. Unfilled slots show as 0,
// which also avoids dividing by zero.
void print_frame_rates() {
  for (int i = 0; i < int(timing.intervals.size()); ++i)
    output_textf("%.3f %s", timing.intervals[i] > 0 ? 1 / timing.intervals[i] : 0, i % 6 == 5 ? "\n" : "");
}

void display_command(const CommandWords& line) {
  if (!program.graphics) return;
  const std::string& word = line.word(1);
  // Stands before the words are looked at, so `query`, `limit` and `refresh` are paced and
  // recorded as well.
  pace_frame();
  if (line.count() == 0) return draw_frame();
  if (line.count() == 1) {
    if (match_abbrev(word, "query")) {
      print_frame_rates();
      return draw_frame();
    }
    if (match_abbrev(word, "celtic")) return celtic_display_hook();
    if (match_abbrev(word, "aug6")) {
      output_text("august 6\n");
      par.locdirty = 1;
      return redisplay_view();
    }
    return draw_frame_at_once();
  }
  // `limit` takes frames per second, and 0 or less lifts the limit. `refresh 3` redisplays at
  // calls 1, 4, 7 and so on; the counter moves only for `refresh` with a positive number.
  if (match_abbrev(word, "limit"))
    timing.least_interval = line.real(2) > 0 ? 1 / line.real(2) : -1;
  else if (match_abbrev(word, "refresh") && line.integer(2) > 0 && timing.refreshes++ % line.integer(2) == 0)
    redisplay_view();
}

void set_nonprop_scale(const CommandWords& line) {
  if (line.count() == 0)
    return output_textf("Current non-proportional scaling: (%.3f, %.3f, %.3f).\n", view.nonprop_scale.x,
                        view.nonprop_scale.y, view.nonprop_scale.z);
  if (!line.numeric(1, 3)) return report_message("!usage: nonprop X Y Z");
  view.nonprop_scale = line.vector(1);
}

// Reached without `=`, it prints the colour. Red lies in the lowest byte, then green, then blue,
// so a packed 255 is pure red: 1 0 0 as fractions.
void background_command(const CommandWords& line) {
  if (line.count()) return report_messagef("!the `=' is missing: background = %s", line.word(1).c_str());
  const PackedColour c = par.background;
  const int red = c & 255, green = c >> 8 & 255, blue = c >> 16 & 255;
  const double r = red / 255.0, g = green / 255.0, b = blue / 255.0;
  output_textf("%f %f %f\nrgb:%.03f/%.03f/%0.3f\nrgbi:%d/%d/%d\n", r, g, b, r, g, b, red, green, blue);
}

void reset_display() {
  settings = {};
  timing.least_interval = -1;
  set_double_buffering(true);
  view.nonprop_scale = {1, 1, 1};
}

}  // namespace

void draw_scene() {
  program.graphics ? settings.scene() : draw_knot();
}

// A single copy without mirror is the link itself and doesn't count. Mirror values other than 1
// and 2 draw no partner, so they are left out too.
bool scene_has_copies() {
  return program.graphics && settings.scene == draw_symmetric_copies &&
         (settings.symmetry_count > 1 || settings.symmetry_mirror == 1 || settings.symmetry_mirror == 2);
}
bool scene_goes_by_letters() {
  return program.graphics && settings.scene == draw_scene_by_letters;
}
// The flattened scene is also replaced by the plain link here; only drawing by letters is kept.
void draw_scene_once() {
  scene_goes_by_letters() ? draw_scene_by_letters() : draw_knot();
}

void request_full_clear() {
  settings.clear_once_request = true;
}

void register_display_functions() {
  register_command("sbuffer,sbuff", [](const CommandWords&) { set_double_buffering(false); });
  register_command("dbuffer,dbuff", [](const CommandWords&) { set_double_buffering(true); });
  register_command("disp,display", display_command, [](const CommandWords& line) { return line.count() < 2; });
  register_command("dfunc", set_display_function);
  register_command("clrfun,clrf", clrfun_command);
  register_command("nonprop", set_nonprop_scale);
  register_command("background", background_command);
  add_reset_hook(ResetStep::DisplayFunction, reset_display);
  on_draw(DrawStep::Clear, clear_buffers);
  on_draw(DrawStep::Scene, draw_scene);
  on_draw(DrawStep::Silhouette, draw_silhouette_pass);
  // Or-ing keeps a request that is already waiting. The flag then lasts until the next Clear step,
  // however many moves come before it.
  trackball_hooks.add(TrackballStep::Moved, [] { settings.clear_once_request |= settings.clear_after_trackball; });
}

}  // namespace vortikal
