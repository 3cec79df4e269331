/*
 * Draws the scene in four dimensions as one layer, registered with the renderer by
 * register_4d_drawing. draw_4d_scene goes through the bits of display_bits_4d: first the surface
 * or suspension, then the cube, the polytope and the axes. What has four coordinates here passes
 * through project_4d_point before it becomes a line or a tube. `4doptions` only changes
 * display_bits_4d and the options below, which the next drawing reads.
 */
#include "construct/four_d/four_d_drawing.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <string>

#include <GL/gl.h>

#include "app/shell/windows.h"
#include "command/reset.h"
#include "construct/four_d/polytopes.h"
#include "construct/four_d/spun_drawing.h"
#include "construct/four_d/spun_surface.h"
#include "core/geometry.h"
#include "core/link.h"
#include "core/output.h"
#include "core/program.h"
#include "core/strings.h"
#include "render/appearance/materials.h"
#include "render/camera/camera.h"
#include "render/draw/beads.h"
#include "render/draw/draw_knot.h"
#include "render/draw/primitives.h"
#include "render/draw/tube_geometry.h"
#include "render/specials/special_items.h"

namespace vortikal {

int display_bits_4d = kSurface4d;

namespace {

constexpr double kAxisLength = 1.1;  ///< in units of `4dw`

struct {
  std::array<std::string, 4> labels{"x", "y", "z", "w"};
  int font = 4;
  int polytope = 4;
  int sine_segments = 0;
  double sine_step = 0.1;  ///< of the phase
} options;

void draw_triangle(const Vector3& normal, const Vector3& a, const Vector3& b, const Vector3& c) {
  pfun.begin_polygon();
  pfun.normal(normal);
  for (const Vector3& p : {a, b, c}) pfun.vertex(p);
  pfun.end_polygon();
}
/// Each triangle is there twice, so that it is lit from both sides; only the one that faces the eye may show.
void draw_suspended_segments() {
  // GL state is touched only when drawing to a window; the triangles themselves go through pfun in
  // either case.
  if (program.graphics) {
    glPushAttrib(GL_ENABLE_BIT);
    glEnable(GL_CULL_FACE);
  }
  const Suspension& s = suspension();
  for (const auto& [from, to] : s.edges)
    for (const Vector3& tip : {s.top, s.bottom}) {
      // The second copy swaps the first two corners, which reverses its winding, so it needs the
      // opposite normal to be lit as a front side.
      const Vector3 normal = triangle_normal(from, to, tip);
      draw_triangle(normal, from, to, tip);
      draw_triangle(-normal, to, from, tip);
    }
  if (program.graphics) glPopAttrib();
}

void draw_line(PackedColour colour, const Vector3& a, const Vector3& b) {
  gl_colour_packed(colour);
  emit_line(a, b);
}

/// The cube at w = h in blue, the one at -h in red, and in green what joins them.
void draw_4d_cube() {
  constexpr PackedColour kBlue = 0xFFFF0000, kRed = 0xFF0000FF, kGreen = 0xFF00FF00;
  emit_view_normal();
  // The bits 8, 4, 2 and 1 choose the signs of x, y, z and w. With h for par.p4dw, corner 9 = 8 +
  // 1 is (h, -h, -h, h).
  const auto corner = [](int bits) {
    const auto side = [&](int bit) { return bits & bit ? par.p4dw : -par.p4dw; };
    return project_4d_point({side(8), side(4), side(2), side(1)});
  };
  // Two corners are neighbours when they differ in one bit. An edge is drawn only from the end
  // where that bit is clear, so the 16 * 4 pairs give 32 edges, none of them twice.
  for (int from = 0; from < 16; ++from)
    for (int bit : {8, 4, 2, 1})
      if (!(from & bit)) draw_line(bit == 1 ? kGreen : from & 1 ? kBlue : kRed, corner(from), corner(from | bit));
}

void draw_4d_axes() {
  emit_view_normal();
  const double length = kAxisLength * par.p4dw;
  const Vector4 tips[] = {{length, 0, 0, 0}, {0, length, 0, 0}, {0, 0, length, 0}, {0, 0, 0, length}};
  for (int k = 0; k < 4; ++k) {
    const Vector3 tip = project_4d_point(tips[k]);
    // The hues are a quarter of the circle apart: 0 for x, 90 for y, 180 for z and 270 for w.
    draw_line(pack_colour(hsv_to_rgb_hook(90 * k, 0.7, 1)), kOrigin, tip);
    if (program.graphics) draw_text_font(options.font, options.labels[k], tip);
  }
}

void set_lighting(bool on) {
  if (program.graphics) on ? glEnable(GL_LIGHTING) : glDisable(GL_LIGHTING);
}

void draw_4d_scene() {
  const bool figure = surface_colour_mode() == 102;
  use_material(kFourDMaterial);
  if (display_bits_4d & kSurface4d) {
    if (view4d.shown == Shown4d::SpunKnot) draw_spun_surface();
    if (view4d.shown == Shown4d::Suspension) draw_suspended_segments();
  }
  // Must come after draw_spun_surface in the same pass, which collects the lines that are written
  // here. The style is left afterwards, whether or not a file was written.
  if (figure) {
    if (view4d.shown == Shown4d::SpunKnot) spun_wireframe_finish();
    leave_figure_style();
  }
  // The lines of the cube and axes carry their own colours, which GL would ignore under lighting.
  // The polytope's tubes need light, so it is switched on for them alone.
  set_lighting(false);
  if (display_bits_4d & kCube4d) draw_4d_cube();
  if (display_bits_4d & kPolytope4d) {
    use_material(kCylinderMaterial);
    set_lighting(true);
    draw_4d_polytope();
    set_lighting(false);
  }
  if (display_bits_4d & kAxes4d) draw_4d_axes();
  set_lighting(true);
}

/// "~" switches the letters' items over, "+" adds them, else they are all that is shown.
void set_4d_display_modes(const std::string& letters, const std::string& polytope, int number) {
  constexpr std::pair<char, int> kLetters[] = {{'s', kSurface4d}, {'c', kCube4d}, {'a', kAxes4d}, {'p', kPolytope4d}};
  // An empty word has neither sign nor letters, so it ends with no bits and hides everything.
  const char sign = letters.empty() ? 0 : letters[0];
  int bits = 0;
  for (char letter : letters.substr(sign == '~' || sign == '+')) {
    const auto* found = std::ranges::find(kLetters, letter, &std::pair<char, int>::first);
    if (found == std::end(kLetters)) {
      report_messagef("!Unknown drawing mode `%c', choose from (c a s p).", letter);
      continue;
    }
    bits |= found->second;
    // `p` without a further word keeps the polytope chosen before.
    if (letter == 'p' && !polytope.empty()) options.polytope = number;
  }
  // "~" treats its letters as a group: if one of them is shown, the whole group goes, else the
  // whole group comes. With surface and cube on (3), `~ca` has the bits 6 and leaves 1; given
  // again, it finds none of them and makes 7.
  if (sign == '+' || (sign == '~' && !(display_bits_4d & bits)))
    display_bits_4d |= bits;
  else if (sign == '~')
    display_bits_4d &= ~bits;
  else
    display_bits_4d = bits;
}

}  // namespace

void draw_4d_polytope() {
  load_4d_polytope(options.polytope);
}
void draw_4d_edge(const Vector4& a, const Vector4& b) {
  // The ends are projected first, so the tube is straight in space and equally thick at both ends,
  // whatever their w.
  draw_cylinder(project_4d_point(a), project_4d_point(b), par.cyl_rad);
}

void draw_sine_curve() {
  const auto [right, up, towards] = get_view_axes();
  Vector3 last;
  for (int k = 0; k < options.sine_segments; ++k) {
    // The height swings between 0 and 5: it starts at 2.5 for phase 0 and reaches 0 at a quarter
    // turn.
    const double phase = k * options.sine_step, height = 2.5 - 2.5 * std::sin(phase);
    const double hue = depth_hues.on ? depth_hues.hue(height) : par.p4dhue + par.p4dhmult * 4 * height;
    gl_colour_packed(pack_colour(hsv_to_rgb_hook(hue, par.p4dsat, 1)));
    // The place is given along the view axes and then turned into world coordinates, which cancels
    // the rotation of the view. The curve starts at -5 and runs to the left, in a strip from -5 to
    // -4 upwards.
    const Vector3 at = frame_to_world({-5 - 1.5 * phase, -5 + 0.2 * height, 0}, right, up, towards);
    // The first point has no predecessor and becomes a bead, so n segments give one bead and n - 1
    // tubes.
    k ? draw_cylinder(last, at, par.cyl_rad) : draw_bead(at, par.bradius);
    last = at;
  }
}

void set_4d_options(const CommandWords& line) {
  const std::string& word = line.word(1);
  if (match_abbrev(word, "axes") || match_abbrev(word, "axis")) {
    // The word `axes` counts too, hence five words for four labels.
    if (line.count() != 5) return report_message("Needs four labels.");
    for (int i = 0; i < 4; ++i) options.labels[i] = line.word(i + 2);
  } else if (match_abbrev(word, "font")) {
    options.font = line.integer(2);
  } else if (match_abbrev(word, "display")) {
    set_4d_display_modes(line.word(2), line.word(3), line.integer(3));
  } else if (match_abbrev(word, "mrg")) {
    // The number of points comes first in the command, the phase step second. Zero points, as at
    // the start, draw no curve.
    options.sine_step = line.real(3);
    options.sine_segments = line.integer(2);
    output_textf("# segments in sine curve = %d, phase incr = %f\n", options.sine_segments, options.sine_step);
  } else {
    return report_message("!Unknown option.");
  }
}

void register_4d_drawing() {
  register_draw_layer(kFourDLayer, draw_4d_scene);
  register_spun_surface();
  // Font, polytope and sine curve are not reset and keep their last values.
  add_reset_hook(ResetStep::FourD, [] {
    display_bits_4d = kSurface4d;
    options.labels = {"x", "y", "z", "w"};
  });
}

}  // namespace vortikal
