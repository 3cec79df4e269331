/*
 * Colours, moves or replaces the quads of a tube as they are emitted, with a set of hooks for each
 * way of drawing. register_surface_modes makes such a set from the screen's hooks by exchanging
 * the beginning, the end or the vertex call, and registers it under a name. The hooks learn where
 * they are from shared state: par.par_Npoly is the running number of the quad, and tube_quad holds
 * its corners, normals, bead and component. Both must be set before a quad begins. Ways that
 * colour by ring set the colour at the ring's first quad and let it last.
 */
#include "render/draw/surface_modes.h"

#include <algorithm>
#include <cmath>

#include <GL/gl.h>

#include "app/shell/windows.h"
#include "command/command.h"
#include "core/link.h"
#include "core/numbers.h"
#include "core/output.h"
#include "core/program.h"
#include "dynamics/relax/forces.h"
#include "render/appearance/colour.h"
#include "render/appearance/materials.h"
#include "render/draw/breakup.h"
#include "render/draw/draw_function.h"
#include "render/draw/kept_geometry.h"
#include "render/draw/tube_geometry.h"

namespace vortikal {

double open_hue_span = kOpenHueSpan;

namespace {

// The hooks below hand on to these rather than to `pfun`, where they may be installed themselves
// and would call themselves without end.
const PrimitiveTable& screen = default_primitives();

// Where the quad in hand lies. Colours change from ring to ring only.

bool ring_starts() {
  // Quads are counted around a ring first and then along the tube. With 12 segments, quads 0, 12
  // and 24 start rings, and quad 30 is in ring 2, column 6.
  return par.par_Npoly % par.nsegments == 0;
}
int ring_number() {
  return par.par_Npoly / par.nsegments;
}
/// From 0 to 1 along the component.
double ring_fraction() {
  // The last of 50 rings gives 0.98, not 1, so a full circle of hues does not show its first hue
  // twice. The max keeps a mesh without rings from dividing by zero.
  return double(ring_number()) / std::max(tube_quad.rings, 1);
}
const ComponentRecord& component_in_hand() {
  return link.component[tube_quad.component];
}

// Colours. They last until the next material.

/// Within the range of a material, and as translucent as the one that is current.
Colour surface_shade(const Colour& colour) {
  float old[4];
  glGetMaterialfv(GL_FRONT, GL_DIFFUSE, old);
  return {clamp01(colour.red), clamp01(colour.green), clamp01(colour.blue), old[3]};
}
}  // namespace

void colour_surface(const Colour& colour) {
  if (!program.graphics) return;
  screen_batch ? screen_batch->colour(pack_colour(surface_shade(colour))) : light_with_colour(surface_shade(colour));
}

namespace {

void let_surface_glow(const Colour& colour) {
  if (!program.graphics) return;
  const auto [red, green, blue, alpha] = surface_shade(colour);
  const float channels[] = {float(red), float(green), float(blue), float(alpha)};
  glMaterialfv(GL_FRONT_AND_BACK, GL_EMISSION, channels);
}
void colour_by_hue(double hue) {
  colour_surface(hsv_to_rgb_hook(hue, par.saturation, par.value));
}

/// Colours each ring before its first quad.
void begin_coloured_quad(void (*colour_ring)()) {
  if (ring_starts()) colour_ring();
  screen.begin_quad();
}
void broken_begin_polygon() {
  // Done before the quad begins, since between glBegin and glEnd OpenGL accepts little besides
  // vertex data.
  break_up_stuff();
  screen.begin_quad();
}
void begin_coloured_loose_quad(void (*colour_ring)()) {
  if (ring_starts()) colour_ring();
  broken_begin_polygon();
}

/// A rainbow along each component.
void b_begin_polygon() {
  // A closed component comes back to the hue it started with. An open one covers open_hue_span
  // only.
  begin_coloured_quad([] { colour_by_hue((component_in_hand().closed ? 360 : open_hue_span) * ring_fraction()); });
}
void colour_full_circle() {
  colour_by_hue(360 * ring_fraction());
}
void c_begin_polygon() {
  begin_coloured_quad(colour_full_circle);
}
void sbroken_begin_polygon() {
  begin_coloured_loose_quad(colour_full_circle);
}
/// The circle of hues, scattered a little.
void new_broken_begin_polygon() {
  begin_coloured_loose_quad([] { colour_by_hue(random_real_range(-20, 20) + 360 * ring_fraction()); });
}
/// The place is the colour.
void r_begin_polygon() {
  begin_coloured_quad([] {
    // The offset is added before scaling: with an offset of 5 and a scale of 0.1, coordinates from
    // -5 to 5 fill the range from 0 to 1. What lies beyond is clamped by surface_shade.
    const Vector3 c = par.rnscale * (tube_quad.centre + par.rnoffset * Vector3{1, 1, 1});
    colour_surface(colour_for_both_eyes({c.x, c.y, c.z}));
  });
}
/// By the distance from the origin.
void s_begin_polygon() {
  // 36 degrees for each unit of length, so the hues repeat every 10 units.
  begin_coloured_quad([] { colour_by_hue(36 * vec_length(tube_quad.centre)); });
}
/// By the angle about the z axis, and the distance.
void e_begin_polygon() {
  begin_coloured_quad([] {
    const Vector3& c = tube_quad.centre;
    // The angle jumps by 360 degrees at the negative x axis. The hues meet there if par1 is a
    // whole number.
    colour_by_hue(par.par2 + par.par1 * std::atan2(c.y, c.x) / kDegree + par.par0 * vec_length(c));
  });
}
/// Strands that turn to the left about the z axis in one colour, the others in its opposite.
void circ_begin_polygon() {
  begin_coloured_quad([] {
    const int bead = std::min(tube_quad.bead, last_cylinder(component_in_hand()));  // an open end has no way on
    const Vector3 &at = link.position[bead], next = link.position[link.next[bead]];
    // A strand at (1, 0, 0) that goes on to (1, 1, 0) has a cross product with z = 1 and takes
    // hstart.
    colour_by_hue(vec_cross(at, next - at).z > 0 ? par.hstart : par.hstart + 180);
  });
}

/// A ring of a smooth tube lies about a bead or between it and the next one.
struct RingPlace {
  int bead, step;
};
// Finds the bead a ring belongs to and how many rings it lies beyond the start of that bead's
// share. The count is shifted by half a share so that the rings lie around their bead and not
// behind it. In a closed component of 100 beads and 400 rings, each bead has 4: ring 1 is step 0
// of the first bead, and ring 0 gives m = -1, which wraps to 399, step 3 of the last bead.
RingPlace ring_place() {
  const ComponentRecord& c = component_in_hand();
  const int rings = std::max(tube_quad.rings, 1);
  // Rounded up: 37 rings on 10 beads count as 4 for each.
  const int per_bead = (rings + c.beads() - 1) / c.beads();  // an open mesh lacks some of the last bead's
  if (!c.closed && (tube_quad.bead == c.last || (tube_quad.bead == c.first && per_bead == 1)))
    return {tube_quad.bead, 0};
  int m = ring_number() - per_bead / 2 + 1;
  m = c.closed ? ((m % rings) + rings) % rings : std::max(m, 0);
  return {std::min(c.first + m / per_bead, c.last), m % per_bead};
}

void measure_largest_force() {
  // Zero stands for not yet measured. Another value is kept, so the colours keep their scale from
  // frame to frame.
  if (par.fmax != 0) return;
  for (int b = 0; b < link.bead_count; ++b) par.fmax = std::max(par.fmax, vec_length(link.force[b]));
}
/// Glows like metal in the fire, from black over red and yellow to white.
void forces_begin_polygon() {
  if (par.par_Npoly == 0) {
    refresh_shown_forces();
    measure_largest_force();  // this way of drawing may have been chosen before any force
  }
  begin_coloured_quad([] {
    const RingPlace place = ring_place();
    // The step as a part of the way to the next bead. With 4 rings to a bead, step 1 gives t =
    // 0.25, and forces of 2 here and 6 there give 0.75 * 2 + 0.25 * 6 = 3. If fmax is 6, then f =
    // 0.5, which means hue 22 at half saturation and half value.
    const double t = place.step * double(component_in_hand().beads()) / std::max(tube_quad.rings, 1);
    const double here = vec_length(link.force[place.bead]), next = vec_length(link.force[link.next[place.bead]]);
    const double f = par.fmax > 0 ? clamp01(((1 - t) * here + t * next) / par.fmax) : 0;
    let_surface_glow(hsv_to_rgb_hook(44 * f, 1 - f, f));
  });
}

// Flat shading.

void begin_flat_quad() {
  const auto& corner = tube_quad.vertex;
  const Vector3 n = vec_cross(corner[1] - corner[0], corner[3] - corner[0]);
  // The smooth normals tell which side is outside. A folded quad turns its corners the other way
  // round, and its computed normal is reversed to agree with them.
  const bool folded = vec_dot(n, tube_quad.normal[0] + tube_quad.normal[2]) < 0;  // at the inside of a sharp bend
  tube_quad.normal.fill(folded ? -n : n);
  screen.begin_quad();
}
/// Round along the strand, flat around it.
void begin_half_flat_quad() {
  const auto n = tube_quad.normal;
  // Corners 0 and 1 lie on one ring, 2 and 3 on the next. Averaging within each pair removes the
  // change around the tube and leaves the change along it.
  const Vector3 old = vec_midpoint(n[0], n[1]), next = vec_midpoint(n[2], n[3]);
  tube_quad.normal = {old, old, next, next};
  screen.begin_quad();
}

// Edges, arrows and gaps.

void d_begin_polygon() {
  if (program.graphics) {
    glDisable(GL_LIGHTING);
    const Colour c = colour_for_both_eyes({0x44 / 255.0, 0x99 / 255.0, 1});
    glColor3d(c.red, c.green, c.blue);
  }
  pfun.begin_closedline();
}
void d_end_polygon() {
  pfun.end_closedline();
  if (!program.graphics) return;
  if (par.Debug && ring_starts()) {
    Vector3 middle;
    for (const Vector3& corner : tube_quad.vertex) middle += corner / 4;
    const RingPlace place = ring_place();
    draw_text_font(0, text_printf("%d %d", place.bead, place.step), middle);
  }
  // Light comes back only after the line loop has ended, because glEnable is not allowed inside
  // it.
  glEnable(GL_LIGHTING);
}
void a_end_polygon() {
  screen.end_quad();
  // One arrow for each ring, after the quad has ended. A zero normal has no direction to show.
  if (ring_starts() && tube_quad.normal[0] != kOrigin) draw_arrow(tube_quad.vertex[0], tube_quad.normal[0], par.nscale);
}

void keep_period_positive() {
  if (par.i + par.j + par.k > 0) return;
  report_message("!i + j + k must be greater than zero.");
  par.k = 102;
}
void skipping_begin_polygon() {
  // Of each period the first i quads are hidden, the next k shown and the last j hidden: i = 1, k
  // = 2, j = 1 shows quads 1 and 2 of every four. The period is kept above zero here too, since
  // the parameters can change after the way was chosen.
  const int period = std::max(par.i + par.j + par.k, 1), m = par.par_Npoly % period;
  // A beginning hook cannot call the quad off, as its vertices and its end still follow. With all
  // corners in one point it has no area.
  if (m < par.i || m >= par.i + par.k) tube_quad.vertex.fill(tube_quad.vertex[0]);  // nothing is left to see
  screen.begin_quad();
}

// Textures. The picture repeats as its component says.

int texture_corner = 0;

void texture_begin_polygon() {
  texture_corner = 0;
  screen.begin_quad();
}
void texture_broken_begin_polygon() {
  texture_corner = 0;
  broken_begin_polygon();
}
void texture_vertex(const Vector3& v) {
  if (program.graphics) {
    const ComponentRecord& c = component_in_hand();
    // Corners 1 and 2 lie one column further, corners 2 and 3 one row further. In the last of 12
    // columns that makes 12 / 12 = 1, so the picture ends at the seam with a whole repeat. The
    // coordinate must be set before the vertex it belongs to.
    const int column = par.par_Npoly % par.nsegments + (texture_corner == 1 || texture_corner == 2),
              row = ring_number() + (texture_corner >= 2);
    glTexCoord2d(c.u_repeat * column / par.nsegments, c.v_repeat * row / std::max(tube_quad.rings, 1));
    texture_corner = (texture_corner + 1) % 4;
  }
  screen.vertex(v);
}

// Light that comes from the beads.

struct BeadLight {
  double SE_linear = 0, SE_quadratic = 1, SE_ambient = 0;
  bool SE_clamp = false;
  double greatest_distance = 1000;
};
BeadLight bead_light;

// Adds up the light of every bead of the link at one corner, so the work grows with corners times
// beads. Nothing throws a shadow. The normal is taken to have length 1.
Colour SE_get_colour(const Vector3& normal, const Vector3& point) {
  const ComponentRecord& own = component_in_hand();
  Vector3 sum = bead_light.SE_ambient * Vector3{own.red, own.green, own.blue};
  for (int k = 0; k < link.component_count; ++k) {
    const ComponentRecord& c = link.component[k];
    double light = 0;
    for (int b = c.first; b <= c.last; ++b) {
      const Vector3 d = link.position[b] - point;
      const double in_front = vec_dot(d, normal);
      // Beads behind the surface give no light. A bead exactly at the point has a product of 0 and
      // ends here too, before the division by r.
      if (in_front <= 0) continue;
      const double r2 = vec_length2(d), r = std::sqrt(r2);
      // in_front / r is the cosine of the angle at which the light arrives. A bead straight ahead
      // at distance 2, with both factors 1, adds 0.5 / 2 + 1 / 4 = 0.5.
      light += in_front / r * (bead_light.SE_linear * 0.5 / r + bead_light.SE_quadratic / r2);
    }
    sum += par.value * light * Vector3{c.red, c.green, c.blue};
  }
  if (bead_light.SE_clamp) sum = vec_min(sum, {1, 1, 1});
  return {sum.x, sum.y, sum.z};
}
// The whole quad is drawn at its end, from the corners and normals in tube_quad, because each
// corner needs a colour computed for it. GL's lighting is off meanwhile, as these colours already
// contain the light.
void SE_end_polygon() {
  if (!program.graphics) return;
  glDisable(GL_LIGHTING);
  glBegin(GL_QUADS);
  for (int i = 0; i < 4; ++i) {
    const Colour c = colour_for_both_eyes(SE_get_colour(tube_quad.normal[i], tube_quad.vertex[i]));
    glColor3d(c.red, c.green, c.blue);
    glVertex3dv(&tube_quad.vertex[i].x);
  }
  glEnd();
  glEnable(GL_LIGHTING);
}
void set_SE_parameters(const CommandWords& line) {
  const int n = line.count() - 1;
  // The values are collected in a copy and taken over together, so that a command that ends early
  // changes nothing.
  BeadLight wanted = bead_light;
  double* const factors[] = {&wanted.SE_linear, &wanted.SE_quadratic, &wanted.SE_ambient};
  for (int i = 0; i < std::min(n, 3); ++i)
    if (line.real(i + 2) >= 0) *factors[i] = line.real(i + 2);
  if (n >= 4) wanted.SE_clamp = line.integer(5);
  if (n >= 5) wanted.greatest_distance = std::fabs(line.real(6));
  bead_light = wanted;
  output_textf(
      "Rendering parameters set to:\nlinear = %f, quadratic = %f, ambient = %f,\nclamp = %d, maxdist = %.2f (not "
      "used)\n",
      bead_light.SE_linear, bead_light.SE_quadratic, bead_light.SE_ambient, bead_light.SE_clamp,
      bead_light.greatest_distance);
}

void cmask_command(const CommandWords& line) {
  if (!program.graphics) return;
  // The colour mask belongs to a GL context, so the view's window has to be the current one.
  const CurrentWindow view(windows[kViewWindow].id);
  const auto shown = [&](int i) -> GLboolean {
    // Without words all channels are shown, and with three of them alpha is. Only the low 8 bits
    // of a number count: 255 shows a channel, 0 and 256 hide it.
    return line.count() == 0 || (i == 4 && line.count() == 3) || (line.integer(i) & 255) != 0;
  };
  glColorMask(shown(1), shown(2), shown(3), shown(4));
}

/// The hooks of the screen with another beginning for quads.
PrimitiveTable screen_with(void (*begin_quad)()) {
  PrimitiveTable hooks = screen;
  hooks.begin_quad = begin_quad;
  return hooks;
}
PrimitiveTable textured(void (*begin_quad)()) {
  PrimitiveTable hooks = screen_with(begin_quad);
  hooks.vertex = texture_vertex;
  return hooks;
}

}  // namespace

bool way_shows_end_caps() {
  // There are no caps where vertices are dropped or only edges are drawn. The edges are recognised
  // by their end hook, so another way that used d_end_polygon would lose its caps as well.
  if (pfun.vertex == do_nothing_with_vect || pfun.end_quad == d_end_polygon) return false;
  return !(drawing_function_is_broken() && draws_chosen_way() && breakup_leaves_tube());
}
const PrimitiveTable& textured_primitives() {
  static const PrimitiveTable hooks = textured(texture_begin_polygon);
  return hooks;
}

void register_surface_modes() {
  // These ways differ from the screen only in how a quad begins. Those that need other hooks too,
  // or something done when they are chosen, are registered one by one below. `bnormal` and
  // `spectrum` are two names for the same way.
  const struct {
    std::string_view name;
    void (*begin_quad)();
    bool broken = false;
  } kWays[] = {{"bnormal", b_begin_polygon},
               {"spectrum", b_begin_polygon},
               {"cnormal", c_begin_polygon},
               {"rnormal", r_begin_polygon},
               {"snormal", s_begin_polygon},
               {"enormal", e_begin_polygon},
               {"circ", circ_begin_polygon},
               {"flat", begin_flat_quad},
               {"hflat", begin_half_flat_quad},
               {"broken", broken_begin_polygon, true},
               {"sbroken", sbroken_begin_polygon, true},
               {"newbroken", new_broken_begin_polygon, true}};
  for (const auto& way : kWays)
    register_draw_function({.name = way.name,
                            .hooks = screen_with(way.begin_quad),
                            .broken = way.broken,
                            .kept = way.broken ? KeptSurface::Loose : KeptSurface::Whole});

  register_draw_function(
      {.name = "forces", .hooks = screen_with(forces_begin_polygon), .on_select = measure_largest_force});
  register_draw_function({.name = "skipping",
                          .hooks = screen_with(skipping_begin_polygon),
                          .kept = KeptSurface::Loose,
                          .on_select = keep_period_positive});
  register_draw_function({.name = "texture", .hooks = textured_primitives(), .on_select = [] { set_breakup_mode(1); }});
  register_draw_function({.name = "tbroken", .hooks = textured(texture_broken_begin_polygon), .broken = true});
  register_draw_function(
      {.name = "t2broken", .hooks = textured(texture_broken_begin_polygon), .broken = true, .on_select = [] {
         set_breakup_mode(2);
       }});

  PrimitiveTable edges = screen_with(d_begin_polygon), arrows = screen;
  // The line loop that d_begin_polygon opens needs its own end, which also brings the light back.
  edges.end_quad = d_end_polygon;
  arrows.end_quad = a_end_polygon;
  register_draw_function({.name = "dnormal", .hooks = edges});
  register_draw_function({.name = "anormal", .hooks = arrows});
  register_draw_function({.name = "SE",
                          .hooks = quad_hooks(SE_end_polygon),
                          .on_select = [] { par.background = 0; },
                          .options = set_SE_parameters});
  register_command("cmask", cmask_command);
}

}  // namespace vortikal
