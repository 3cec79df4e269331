/*
 * Writes numbers of beads and components into the scene. draw_labels chooses between plain numbers
 * at the beads, numbers beside the strand with a line to their bead, and large rimmed numbers in
 * front of the tube. The rimmed ones are placed in window coordinates, get a depth that the tube
 * does not hide, and are turned back into a place in the scene. They are drawn several times over,
 * with number_depth telling each pass how far back it lies.
 */
#include "render/specials/labels.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include <GL/gl.h>

#include "app/shell/text_scale.h"
#include "app/shell/windows.h"
#include "core/kept.h"
#include "core/link.h"
#include "core/numbers.h"
#include "core/output.h"
#include "render/camera/camera.h"
#include "render/draw/component_letters.h"
#include "render/draw/draw_knot.h"
#include "render/draw/line_pen.h"
#include "render/draw/primitives.h"
#include "render/specials/special_items.h"
#include "render/specials/special_options.h"

namespace vortikal {

namespace {

constexpr int kSmallFont = 0, kLargeFont = 2;  // 8 x 13 and Helvetica 18

/// Values of `label-mode`.
enum LabelMode { kBeads = 0, kMasses = 1, kBeadsAndMasses = 2, kComponentEnds = 3, kIndices = 4, kComponents = 5 };

std::string bead_text(int bead) {
  // In hundredths: a mass of 1.25 at bead 7 gives `125`, or `7:125` when both are shown.
  const int mass = round_to_int(100 * link.rmass[bead]);
  if (par.label_mode == kMasses) return std::to_string(mass);
  if (par.label_mode == kBeadsAndMasses) return text_printf("%d:%d", bead, mass);
  return std::to_string(bead);
}

/// Stands beside the strand, away from the middle of the scene.
Vector3 place_beside(int bead, double radius) {
  const auto [right, up, towards] = get_view_axes();
  const Vector3 &at = link.position[bead], along = link.position[link.next[bead]] - at;
  const double distance = radius + 1.022, room_for_text = 0.6;
  // A strand that runs more across the screen than up has its label above or below, any other to
  // the right or left. On the left the text needs room, as it runs back towards the strand: with a
  // radius of 0.5 the distances are 1.522 to the right and 2.122 to the left.
  if (std::abs(vec_dot(along, right)) > std::abs(vec_dot(along, up)))
    return at + (vec_dot(at, up) > 0 ? distance : -distance) * up;
  return at + (vec_dot(at, right) > 0 ? distance : -distance - room_for_text) * right;
}

void draw_component_marker(int component, int bead, double radius) {
  const Vector3 &at = link.position[bead], along = link.position[link.next[bead]] - at;
  // The cross product is at right angles to the strand, so the line leaves it sideways by 3.5
  // radii while it goes on by the length of one cylinder.
  const Vector3 aside = vec_unit(vec_cross(vec_perp(along), along)), end = at + along + 3.5 * radius * aside;
  const std::string& name = link.component[component].name;
  gl_text_colour(special_colours.cold);
  emit_line(at, end);
  draw_text_font(kSmallFont,
                 name.empty() ? text_printf(" Comp #%d", component) : text_printf("%s (%d)", name.c_str(), component),
                 end);
}

void draw_bead_labels(int component) {
  constexpr int kBeadsPerMarker = 15;
  const ComponentRecord& c = link.component[component];
  for (int b = c.first; b <= c.last; ++b) {
    // The thicker of bead and cylinder counts, so that the label clears both.
    const double radius = std::max(par.cyl_rad, drawn_radius(c, b));
    const Vector3 place = place_beside(b, radius);
    // Both colours are set again for each bead, because a component marker changes them.
    gl_colour_packed(special_colours.colb);
    emit_line(link.position[b], place);
    gl_text_colour(special_colours.colc);
    draw_text_font(kSmallFont, bead_text(b), place);
    // Counted from the first bead of the component: one of 40 beads gets markers at its beads 0,
    // 15 and 30.
    if ((b - c.first) % kBeadsPerMarker == 0) draw_component_marker(component, b, radius);
  }
}

/// How far numbers lie behind their place, in the depth of the window: the letters lie before their rim.
double number_depth = 0;

/// Over a place at or near a bead.
void write_number(const std::string& text, const Vector3& at, int bead) {
  constexpr double kHalfHeight = 9;  // pixels
  // Half the size of the text is taken off in pixels, which centres it on the place at any zoom.
  Vector3 corner = view_project(at) - Vector3{double(text_width(kLargeFont, text) / 2), kHalfHeight, 0};
  corner.z = depth_before_tube(at, bead) + number_depth;
  draw_text_font(kLargeFont, text, view_unproject(corner + label_offset));
}

/// A closed component has its number at its seam, an open one at the first end, or with both at each end.
void draw_component_numbers(int component, bool both) {
  const ComponentRecord& c = link.component[component];
  const Vector3 &first = link.position[c.first], &last = link.position[c.last];
  const std::string number = std::to_string(component);
  if (c.closed) return write_number(number, vec_midpoint(first, last), c.first);
  write_number(both ? "f" + number : number, first, c.first);
  if (both) write_number("l" + number, last, c.last);
}

void draw_component_bead_indices(int component) {
  const ComponentRecord& c = link.component[component];
  const auto middle = [](int a, int b) { return vec_midpoint(link.position[a], link.position[b]); };
  // Stands between the first bead and the next, so it also shows which way the component runs.
  write_number("F " + std::to_string(component), middle(c.first, link.next[c.first]), c.first);
  if (c.beads() > 3)
    write_number("L " + std::to_string(component), middle(c.last, c.closed ? c.first : link.prev[c.last]), c.last);
  for (int b = c.first; b <= c.last; ++b) write_number(std::to_string(b), link.position[b], b);
}

void draw_numbers_in_front(double depth) {
  const Kept behind(number_depth, depth);
  for (int k = 0; k < link.component_count; ++k) {
    // An empty component has no first bead whose position could be read.
    if (link.component[k].hidden() || link.component[k].beads() < 1) continue;
    if (par.label_mode == kIndices)
      draw_component_bead_indices(k);
    else
      draw_component_numbers(k, par.label_mode == kComponentEnds);
  }
}
/// With a dark rim, so that they can be read on any colour.
void draw_rimmed_numbers() {
  // The same numbers are drawn in black four times, each time with the viewport moved by one step
  // of text_scale to one side, and then once in colour at the old place. The black ones lie 1e-5
  // deeper, so they do not cover the letters.
  glPushAttrib(GL_VIEWPORT_BIT);
  glColor3d(0, 0, 0);
  GLint at[4];  // only a part of the window for an eye or a tile
  glGetIntegerv(GL_VIEWPORT, at);
  for (const auto& [dx, dy] : {std::pair{-1, 0}, {1, 0}, {0, -1}, {0, 1}}) {
    glViewport(at[0] + dx * text_scale, at[1] + dy * text_scale, at[2], at[3]);
    draw_numbers_in_front(1e-5);
  }
  glPopAttrib();
  gl_colour_packed(special_colours.colc);
  draw_numbers_in_front(0);
}

// par.HVA goes before any label mode. A mode outside 3 to 5 ends in the labels beside the strand,
// where bead_text falls back to the bead number.
void draw_labels() {
  if (par.HVA) {
    gl_text_colour(special_colours.cola);
    for (int b = 0; b < link.bead_count; ++b) draw_text_font(kSmallFont, "  " + std::to_string(b), link.position[b]);
    return;
  }
  if (par.label_mode >= kComponentEnds && par.label_mode <= kComponents) return draw_rimmed_numbers();
  const LinePen pen;
  for (int k = 0; k < link.component_count; ++k)
    if (!link.component[k].hidden()) draw_bead_labels(k);
}

}  // namespace

double depth_before_tube(const Vector3& place, int bead) {
  constexpr double kNearest = 1e-6;
  // For a radius of 0.5 the text comes 1.25 units nearer to the viewer than its place.
  const double distance = 1.5 * drawn_radius(link.component[component_of_bead(bead)], bead) + 0.5;
  const double depth = view_project(place + distance * get_view_axes().w).z;
  // A nearer point has a smaller depth. The lower bound keeps text just inside the near plane,
  // where it would otherwise be cut off.
  return depth < view_project(place).z ? std::max(depth, kNearest) : kNearest;  // else it lies behind the viewer
}

void register_labels() {
  register_special_item(kSpecialLabels, ItemLight::Flat, draw_labels);
}

}  // namespace vortikal
