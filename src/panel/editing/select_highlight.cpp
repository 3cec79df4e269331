/*
 * Draws the marks that answer the mouse in the view: component handles, the highlighted component
 * and its label, the pair chosen in the proximity map, and the handles of the sphere. Marks that
 * need a fixed distance on the screen are placed in window coordinates and turned back into space
 * with `view_unproject`. Each function returns early or draws nothing when its subject is absent,
 * and those that change OpenGL switches or line widths put them back by a push and pop of
 * attributes.
 */
#include "panel/editing/select_highlight.h"

#include <utility>

#include <GL/gl.h>

#include "app/shell/windows.h"
#include "core/geometry.h"
#include "core/kept.h"
#include "core/link.h"
#include "dynamics/relax/integrators.h"
#include "dynamics/watch/proximity_map.h"
#include "panel/editing/select_command.h"
#include "panel/editing/select_marks.h"
#include "panel/editing/select_picking.h"
#include "render/appearance/component_colours.h"
#include "render/appearance/gl_options.h"
#include "render/camera/camera.h"
#include "render/draw/beads.h"
#include "render/draw/component_letters.h"
#include "render/draw/draw_knot.h"
#include "render/draw/primitives.h"
#include "render/draw/tube_geometry.h"
#include "render/specials/special_items.h"
#include "render/specials/special_options.h"

namespace vortikal {

void draw_component_handles() {
  double depth = 0;
  for (int k = 0; k < link.component_count; ++k)
    depth += view_project(link.position[link.component[k].first]).z / link.component_count;
  // Sizes go against the scale: doubling `vscale` halves them in space.
  const double unit = 0.35 / par.vscale;
  for (int k = 0; k < link.component_count; ++k) {
    const ComponentRecord& c = link.component[k];
    if (c.hidden()) continue;
    const Vector3 at = view_unproject(component_handle_point(k, depth));
    const double size = unit * (c.selected() ? 0.3 : 0.4);
    const Tint tint = c.selected() ? Tint{1, 0.7, 0.4} : Tint{0.4, 0.5, 0.6};
    draw_shape(at, size, {0, 0, 0}, c.selected() ? draw_wire_dodecahedron : draw_wire_octahedron);
    // The solid is a little smaller than the black wire frame around it, so that its faces don't
    // cover the edges.
    draw_shape(at, 0.94 * size, tint, c.selected() ? draw_solid_dodecahedron : draw_solid_octahedron);
    draw_marked_line(at, vec_midpoint(link.position[c.first], link.position[link.next[c.first]]));
  }
}

void draw_component_highlight(int component) {
  // Any other number must be that of an existing component, as it is used as an index unchecked.
  if (component < 0) return;
  const ComponentRecord& c = link.component[component];
  glPushAttrib(GL_ENABLE_BIT | GL_POLYGON_BIT);
  // With culling off and polygons drawn as lines the tube becomes a net that also shows its far
  // side.
  glDisable(GL_CULL_FACE);
  glPolygonMode(GL_FRONT_AND_BACK, GL_LINE);
  gl_colour_packed(special_colours.cols);
  ensure_draw_tables();
  const Kept way(pfun, default_primitives());
  for (int b = c.first; b <= last_cylinder(c); ++b) {
    const int next = link.next[b];
    // A segment needs the points before and behind it. At the ends of an open component the end
    // bead stands in for the missing one: with beads 0 to 4, cylinder 0 gets 0 as `before` and
    // cylinder 3 gets 4 as `after`.
    const int before = !c.closed && b == c.first ? b : link.prev[b];
    const int after = !c.closed && next == c.last ? next : link.next[next];
    // The factor 1.3 puts the net outside the tube, which would hide it otherwise.
    draw_tube_segment(link.position[before], link.position[b], link.position[next], link.position[after],
                      1.3 * drawn_radius(c, b));
  }
  glPopAttrib();
}

void draw_selection_label() {
  const SelectionLabel& label = selection_label();
  if (label.text.empty()) return;
  constexpr int kFont = 2, kPad = 4, kLetterHeight = 16;
  // Centres the text above the mouse. At x = 300 a text 80 wide starts at 260 and its box reaches
  // from 256 to 344; y is turned to count from the bottom.
  const double width = text_width(kFont, label.text), left = label.x - width / 2,
               bottom = windows[kViewWindow].height - label.y + 10.2;
  auto corner = [&](double x, double y) { gl_vertex(view_unproject({x, y, 0.05})); };
  glPushAttrib(GL_ENABLE_BIT | GL_COLOR_BUFFER_BIT);
  // Without the depth test the order of drawing decides: the label covers the link, and the text
  // must follow its box.
  glDisable(GL_DEPTH_TEST);
  glEnable(GL_BLEND);
  glBlendFunc(GL_SRC_ALPHA, GL_ONE_MINUS_SRC_ALPHA);
  glColor4d(1, 1, 1, 0.7);
  glBegin(GL_QUADS);
  corner(left - kPad, bottom - kPad), corner(left + width + kPad, bottom - kPad);
  corner(left + width + kPad, bottom + kLetterHeight), corner(left - kPad, bottom + kLetterHeight);
  glEnd();
  glColor3d(0, 0, 0);
  draw_text_font(kFont, label.text, view_unproject({left, bottom, 0.05}));
  glPopAttrib();
}

void draw_proximity_pair() {
  const ProximityMap& map = proximity_map;
  // A map made for another number of beads no longer fits the link, and its indices could mean
  // other beads.
  if (!map.selected || map.n != link.bead_count || !valid_bead(map.cx) || !valid_bead(map.cy)) return;
  constexpr Tint kGreen{0, 1, 0};
  const bool cylinders = map.mode == kMapEdges;
  const auto& p = link.position;
  Vector3 a = p[map.cx], b = p[map.cy];
  // For edges the two beads are replaced by the points between which the distance is measured, so
  // the red line joins these.
  if (cylinders) segment_distance(p[map.cx], p[map_edge_end(map.cx)], p[map.cy], p[map_edge_end(map.cy)], &a, &b);
  for (const auto& [item, at] : {std::pair{map.cx, a}, {map.cy, b}}) {
    // An item that is its own edge end has no cylinder to mark and gets a point mark instead.
    if (cylinders && map_edge_end(item) != item)
      draw_cylinder_mark(item, 1.2 * par.cradius, kGreen);
    else
      draw_mark(item, at, 1.2 * par.bradius, kGreen,
                map.mode == kMapLattice ? draw_wire_dodecahedron : draw_wire_icosahedron);
  }
  if (map.mode == kMapLattice) return;
  use_tint({1, 0, 0});
  glPushAttrib(GL_LINE_BIT);
  glLineWidth(float(2 * line_style.line_width * line_width_scale));
  draw_marked_line(a, b);
  glPopAttrib();
}

void draw_sphere_handles() {
  if (!(special_modes & kSpecialSphere)) return;
  constexpr double kDistance = 30;  // pixels beside the rim
  const auto [right, up, towards] = get_view_axes();
  const auto& [centre, radius] = utility_sphere;
  for (const auto& [direction, shift] : {std::pair{right, kAxisX}, {up, kAxisY}}) {
    // The shift is added after projecting, so the distance from the rim stays 30 pixels at every
    // zoom: a rim point at (400, 300) puts the right handle at (430, 300).
    const Vector3 at = view_unproject(view_project(centre + radius * direction) + kDistance * shift);
    draw_shape(at, 0.133 / par.vscale, {1, 1, 1}, draw_wire_icosahedron);
    // The line starts on the sphere's surface, on the side towards the handle, and not at its
    // centre.
    draw_marked_line(centre + radius * vec_unit(at - centre), at);
  }
}

}  // namespace vortikal
