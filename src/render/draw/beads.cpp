/*
 * Draws a link's beads, direction arrows, points, plain lines and shadow. Bead surfaces and cones
 * are recorded once at a standard size in display lists and replayed with a place and a scale, so
 * a change of their shape must invalidate the list. Beads and arrows pass through the cut made by
 * `head`, whereas points, lines and the shadow use the full link. Without graphics nothing is
 * drawn, but the shadow still sends its cylinders on.
 */
#include "render/draw/beads.h"

#include <algorithm>
#include <tuple>
#include <utility>

#include <GL/gl.h>

#include "command/command.h"
#include "command/options.h"
#include "command/reset.h"
#include "command/trust.h"
#include "core/numbers.h"
#include "core/output.h"
#include "core/program.h"
#include "core/strings.h"
#include "core/time.h"
#include "platform/gl_objects.h"
#include "render/appearance/colour.h"
#include "render/appearance/component_colours.h"
#include "render/appearance/materials.h"
#include "render/draw/draw_knot.h"
#include "render/draw/kept_geometry.h"
#include "render/draw/line_pen.h"
#include "render/draw/shapes.h"
#include "render/draw/tube_geometry.h"
#include "render/effects/shaders.h"

namespace vortikal {

LineStyle line_style;
Slot<void(std::uint32_t)> gl_point_colour;
bool sketching_heights = false;

namespace {

struct BeadShape {
  int slices = 15, stacks = 15;  ///< 0 slices: a cube
};
BeadShape bead_shape;

// The sphere has radius 1 because the bead's real radius is applied when the list is replayed. A
// change of radius therefore needs no new recording.
void record_bead() {
  if (bead_shape.slices) return draw_solid_sphere(1, bead_shape.slices, bead_shape.stacks);
  draw_cube_sized(0.8564064606201971);
}
// A recorder and its list belong together: the list is handed this function each time it is drawn.
struct BeadSurface {
  void (*record)();
  WindowDisplayList list = {};
};
// Only the chosen surface depends on bead_shape. The other two have fixed shapes, so changing the
// shape never has to invalidate them.
BeadSurface chosen_surface{record_bead}, simple_surface{[] { draw_solid_sphere(1, 10, 8); }},
    coarse_surface{[] { draw_solid_sphere(1, 8, 6); }};

void resetBeadDlist() {
  bead_shape = {};
  chosen_surface.list.invalidate();
}
/// Hundreds of beads of a few pixels each need no fine surface, and thousands a coarse one only.
BeadSurface& surface_of_many() {
  // With 1000 beads of 4 pixels radius the simple surface is used, and from 2000 beads on the
  // coarse one. A cube, or a radius of 6 pixels or more, keeps the chosen surface at any count.
  if (link.bead_count < 200 || !bead_shape.slices || par.bradius * pixels_per_unit() >= 6) return chosen_surface;
  return link.bead_count < 2000 ? simple_surface : coarse_surface;
}

void place_bead(const Vector3& at, double radius, BeadSurface& surface) {
  // The count runs on across calls, so the check for an interruption comes at every 64th bead even
  // when each component is short.
  static unsigned placed = 0;
  if (++placed % 64 == 0) end_if_interrupted();
  draw_placed(at, radius, [&] { surface.list.draw(surface.record); });
}

/// The cones that `mode A` puts along the strands.
struct ArrowGlyph {
  double base = 0.1, base_by_radius = 2;  ///< the second of each pair is multiplied by the tube's radius
  double height = 0.2, height_by_radius = 4;
  double offset = -0.1, offset_by_radius = 0;  ///< of the base along the strand
  int slices = 12, stacks = 5;
  int beads = 30;  ///< from one to the next
  bool cap = false;
};
ArrowGlyph arrow;
WindowDisplayList arrow_list;

// The recorded cone has unit base and height, and its real size is applied by scaling. Only
// slices, stacks and cap change what is recorded.
void record_unit_cone() {
  draw_solid_cone(1, 1, arrow.slices, arrow.stacks, arrow.cap);
}

void reset_arrow_params() {
  arrow = {};
  arrow_list.invalidate();
}

// Taking the two members as template arguments lets one function serve the options base, height
// and offset.
template <double ArrowGlyph::*fixed, double ArrowGlyph::*by_radius>
void set_arrow_size(const CommandWords& line) {
  std::tie(arrow.*fixed, arrow.*by_radius) = std::pair(line.real(2), line.real(3));
}
// The lower limit of 1 for N matters: place_arrows() steps by it, and a step of 0 would never end.
const OptionWord<> kArrowOptions[] = {
    {"base", set_arrow_size<&ArrowGlyph::base, &ArrowGlyph::base_by_radius>},
    {"height", set_arrow_size<&ArrowGlyph::height, &ArrowGlyph::height_by_radius>},
    {"offset", set_arrow_size<&ArrowGlyph::offset, &ArrowGlyph::offset_by_radius>},
    {"slices", [](const CommandWords& line) { arrow.slices = std::clamp(line.integer(2), 2, 50); }},
    {"stacks", [](const CommandWords& line) { arrow.stacks = std::clamp(line.integer(2), 1, 20); }},
    {"N", [](const CommandWords& line) { arrow.beads = std::max(line.integer(2), 1); }},
    {"cap", [](const CommandWords& line) { arrow.cap = line.integer(2); }},
    {"reset", [](const CommandWords&) { reset_arrow_params(); }},
    {"init", [](const CommandWords&) { reset_arrow_params(); }},
};

void set_arrow_glyph(const CommandWords& line) {
  if (line.count() == 0)
    return output_textf(
        "b0 = %f, b1 = %f, h0 = %f, h1 = %f, o0 = %f, o1 = %f\nslices = %d, stacks = %d, N = %d cap = %s\n", arrow.base,
        arrow.base_by_radius, arrow.height, arrow.height_by_radius, arrow.offset, arrow.offset_by_radius, arrow.slices,
        arrow.stacks, arrow.beads, arrow.cap ? "true" : "false");
  // Any recognised option discards the cone, including those that only alter its scaling or
  // spacing, which costs no more than one new recording.
  if (run_option(kArrowOptions, line)) arrow_list.invalidate();
}

/// `head`: only the beginning of every component is shown, of a fixed length or growing with time.
struct HeadMode {
  bool on = false;
  int length = 0;                   ///< edges after the first bead
  double beads = 0, period = 10.8;  ///< beads in so many seconds
  double start = 0;
  StoredLine completion;
};
HeadMode head;

// A period that isn't positive keeps the earlier one, which also prevents a division by zero in
// grow_head(). Without a bead count the first component's is used, or 0 for an empty link.
void start_head_growth(const CommandWords& line) {
  if (line.real(3) > 0) head.period = line.real(3);
  head.beads = line.integer(2) != 0 ? line.real(2) : link.component_count ? link.component[0].beads() : 0;
  head.start = elapsed_seconds();
  head.length = 0;
  head.on = true;
  if (par.verbose >= 2) output_textf("drawing %.2f beads every %.2f seconds\n", head.beads, head.period);
  if (line.count() >= 4) head.completion = StoredLine(line.word(4));
}

// The length follows the clock and not the number of calls: 100 beads in 10 seconds give 25 after
// 2.5 seconds, however many frames were drawn. Growth goes on while at least one component has as
// many beads as the length.
void grow_head() {
  head.length = std::clamp(round_to_int(head.beads * (elapsed_seconds() - head.start) / head.period), 0, kMostBeads);
  for (int k = 0; k < link.component_count; ++k)
    if (link.component[k].beads() >= head.length) return;
  head.on = false;
  // The stored line is taken out before it runs, as it may itself start another growth with its
  // own completion. Clearing it afterwards would wipe that one out.
  const StoredLine line = std::exchange(head.completion, {});
  line.run();
}

void head_command(const CommandWords& line) {
  if (!program.graphics) return;
  const std::string& word = line.word(1);
  if (match_abbrev(word, "init") || match_abbrev(word, "off")) {
    head.on = false;
  } else if (match_abbrev(word, "tset")) {
    start_head_growth(line);
  } else if (match_abbrev(word, "tdraw")) {
    // Switched on first, because grow_head() switches it off again when the growth is complete.
    head.on = true;
    grow_head();
  } else {
    head.length = std::clamp(line.integer(1), 0, kMostBeads);
    head.on = true;
    if (par.verbose >= 2) output_textf("drawing only first %d beads of each component\n", head.length);
  }
}

void grid_command(const CommandWords& line) {
  line_style.grid_height = line.real(1);
}

}  // namespace

// Works on a copy, so the link keeps its full components. With first bead 20 and length 10 the cut
// ends at bead 31. A closed component that is cut exactly at its last bead still becomes open and
// loses its closing edge, while an open one would not change there and is returned as it is.
ComponentRecord shown_part(ComponentRecord component) {
  const int last = component.first + head.length + 1;
  if (head.on && last <= component.last && (component.closed || last < component.last)) {
    component.last = last;
    component.closed = false;
  }
  return component;
}

void draw_bead(const Vector3& at, double radius) {
  if (program.graphics) place_bead(at, radius, chosen_surface);
}

// Zero slices pass unclamped since they select the cube. Otherwise (3, 100) becomes 5 slices and
// 60 stacks.
void set_bead_shape(int slices, int stacks) {
  bead_shape = {slices ? std::clamp(slices, 5, 60) : 0, std::clamp(stacks, 6, 60)};
  chosen_surface.list.invalidate();
}

namespace {

constexpr double kMostNearness = 1.1;  // by which beads grow when they lie above the drawing plane

void place_beads(int component) {
  if (!valid_component(component)) return;
  const ComponentRecord shown = shown_part(link.component[component]);
  BeadSurface& surface = surface_of_many();
  Vector3 low = link.position[shown.first], high = low;
  for (int b = shown.first; b <= shown.last; ++b)
    low = vec_min(low, link.position[b]), high = vec_max(high, link.position[b]);
  // The box so far holds only bead centres. It is widened by the largest radius a bead can get
  // here, so that it encloses the surfaces too.
  const Vector3 reach = kMostNearness * par.bradius * Vector3{1, 1, 1};
  const bool one_side = surfaces_let_through() || inner_sides_hidden(low - reach, high + reach);
  // Back faces are skipped only if one of the two tests permits it, and culling is turned off
  // again below so that later drawing isn't affected.
  if (one_side) glEnable(GL_CULL_FACE);
  for (int b = shown.first; b <= shown.last; ++b) {
    glsl_bead_uniforms(b);
    // While sketching, a bead at height 0 counts as low: a radius of 1.1 becomes 1.21 above the
    // plane and 1 on or below it.
    const double nearness = !sketching_heights ? 1 : link.position[b].z > 0 ? kMostNearness : 1 / kMostNearness;
    place_bead(link.position[b], par.bradius * nearness, surface);
  }
  if (one_side) glDisable(GL_CULL_FACE);
}

/// On a tube of this radius.
void place_arrows(int component, double tube) {
  if (!valid_component(component)) return;
  const ComponentRecord& c = link.component[component];
  // With the default sizes, a tube of radius 0.2 gets a base of 0.1 + 2 * 0.2 = 0.5 and a height
  // of 0.2 + 4 * 0.2 = 1.
  const double base = arrow.base + arrow.base_by_radius * tube, height = arrow.height + arrow.height_by_radius * tube;
  if (base == 0 || height == 0) return;
  const int last_shown = shown_part(c).last;
  // Counting starts at the end of the whole component, not of the shown part, so arrows keep their
  // beads while the head grows. For beads 0 to 99 and a spacing of 30 they stand at 99, 69, 39 and
  // 9.
  for (int b = c.last; b >= c.first; b -= arrow.beads) {
    if (b > last_shown) continue;
    // The end of an open chain lacks a neighbour on one side. The bead itself takes its place, and
    // the direction comes from the single edge there.
    const bool at_start = !c.closed && b == c.first, at_end = !c.closed && b == c.last;
    const Vector3& from = link.position[at_start ? b : link.prev[b]];
    const Vector3& to = link.position[at_end ? b : link.next[b]];
    Vector3 u, v;
    const Vector3 along = vec_unit(to - from), &at = link.position[b];
    vec_unit_perp(u, v, along);
    // Column by column, this maps the cone's z axis to the strand and its origin to the bead.
    const double frame[] = {u.x, u.y, u.z, 0, v.x, v.y, v.z, 0, along.x, along.y, along.z, 0, at.x, at.y, at.z, 1};
    glPushMatrix();
    glMultMatrixd(frame);
    // The offset comes before the scaling, so it is measured in the link's units and not in
    // heights of the cone.
    glTranslated(0, 0, arrow.offset + arrow.offset_by_radius * tube);
    glScaled(base, base, height);
    arrow_list.draw(record_unit_cone);
    glPopMatrix();
  }
}

}  // namespace

void draw_component_beads(int component) {
  if (!program.graphics) return;
  use_material(kBeadMaterial);
  glsl_use_for(ShadedObject::Beads);
  if (valid_component(component)) glsl_component_colour(component_colour(component));
  draw_after_translucent_tubes([component] { place_beads(component); });
  glsl_use_for(ShadedObject::Nothing);
}

// The tube's radius is captured here, so the arrows fit the value at the time of this call.
void draw_component_arrows(int component) {
  if (program.graphics)
    draw_after_translucent_tubes([component, tube = par.sradius] { place_arrows(component, tube); });
}

void draw_knot_points() {
  if (!program.graphics) return;
  const LinePen pen;
  // Saving the attribute group puts lighting back as the caller had it, on or off.
  glPushAttrib(GL_LIGHTING_BIT);
  glDisable(GL_LIGHTING);
  gl_point_colour(line_style.point_colour);
  glBegin(GL_POINTS);
  for (int b = 0; b < link.bead_count; ++b) glVertex3d(link.position[b].x, link.position[b].y, link.position[b].z);
  glEnd();
  glPopAttrib();
}

void draw_knot_lines() {
  if (!program.graphics) return;
  glDisable(GL_LIGHTING);
  // The width follows the zoom, so lines thicken with the picture: width 2 at a zoom of 1.5 gives
  // 3.
  const LinePen pen(line_style.line_width * par.vscale);
  for (int k = 0; k < link.component_count; ++k) {
    const ComponentRecord& c = link.component[k];
    const Colour colour = colour_for_both_eyes(component_colour(k));
    glColor3d(colour.red, colour.green, colour.blue);
    glBegin(c.closed ? GL_LINE_LOOP : GL_LINE_STRIP);
    for (int b = c.first; b <= c.last; ++b) glVertex3d(link.position[b].x, link.position[b].y, link.position[b].z);
    glEnd();
  }
  glEnable(GL_LIGHTING);
}

void draw_shadow_component() {
  const int component = line_style.shadow_component.number();
  // A negative number means that there is no component to cast a shadow.
  if (component < 0) return;
  const ComponentRecord& c = link.component[component];
  tube_quad.component = component;
  if (program.graphics) {
    glDisable(GL_LIGHTING);
    glColor3d(0, 0, 0);
  }
  for (int b = c.first; b <= last_cylinder(c); ++b) {
    Vector3 from = link.position[b], to = link.position[link.next[b]];
    // Both ends get the grid's height, which projects the edge straight down or up onto the plane.
    // The copies keep the link itself unchanged.
    from.z = to.z = line_style.grid_height;
    draw_cylinder(from, to, par.cradius);
  }
  if (program.graphics) glEnable(GL_LIGHTING);
}

void register_beads() {
  register_command("arrow", set_arrow_glyph);
  register_command("head", head_command);
  register_command("grid", grid_command);
  add_reset_hook(ResetStep::DrawTables, reset_arrow_params);
  // Only the switch is cleared, so the last period remains for the next growth.
  add_reset_hook(ResetStep::DrawSwitches, [] { head.on = false; });
  add_reset_hook(ResetStep::Others, resetBeadDlist);
}

}  // namespace vortikal
