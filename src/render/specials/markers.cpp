/*
 * Draws two kinds of arrows on the link: small ones along the strands that show a component's
 * direction, and one at the centroid of a component that shows how it lies. The small arrow is a
 * set of polygons read from a text file, at the first drawing unless a file was loaded before. It
 * is recorded once in a display list and replayed at each chosen bead, so a new shape must also
 * invalidate the list.
 */
#include "render/specials/markers.h"

#include <cstdio>
#include <sstream>
#include <utility>
#include <vector>

#include <GL/gl.h>

#include "core/files.h"
#include "core/link.h"
#include "core/output.h"
#include "core/program.h"
#include "dynamics/measures/principal_axes.h"
#include "dynamics/measures/shape_measures.h"
#include "platform/gl_objects.h"
#include "render/appearance/gl_options.h"
#include "render/appearance/materials.h"
#include "render/draw/component_letters.h"
#include "render/draw/draw_knot.h"
#include "render/draw/tube_geometry.h"
#include "render/specials/special_items.h"
#include "render/specials/special_options.h"

namespace vortikal {

namespace {

using Polygon = std::vector<Vector3>;
std::vector<Polygon> orientation_shape;
// Set before the first attempt to load, so a default file that can't be read isn't looked for
// again in every frame.
bool shape_was_loaded = false;
WindowDisplayList arrow_list;

void record_arrow() {
  for (const Polygon& polygon : orientation_shape) {
    glBegin(GL_POLYGON);
    for (const Vector3& corner : polygon) glVertex3d(corner.x / 10, corner.y / 10, corner.z / 10);
    glEnd();
  }
}

// The lift along the local z axis comes after the turn, so it leads off the strand towards the
// viewer, and before the scaling, so a larger arrow keeps its distance from the tube.
void draw_arrow_at(const ComponentRecord& c, int bead) {
  const Vector3& at = link.position[bead];
  const double scale = special_options.arrow_scale;
  glPushMatrix();
  glTranslated(at.x, at.y, at.z);
  gl_mult_tangent_frame_eye(bead);
  glTranslated(0, 0, 1.2 * drawn_radius(c, bead) + special_options.arrow_offset);
  glScaled(scale, scale, scale);
  arrow_list.draw(record_arrow);
  glPopMatrix();
}

void draw_orientation_arrows() {
  if (!std::exchange(shape_was_loaded, true)) load_orientation_shape("orientation_arrow.txt");
  for (int k = 0; k < link.component_count; ++k) {
    component_draw_hook(1, k);
    if (!valid_component(k)) return;
    const ComponentRecord& c = link.component[k];
    // Open components get no arrow on their two end beads. With beads 10 to 20, start 0 and step
    // 4, the arrows stand at 11, 15 and 19. The step must be positive for the loop to end.
    const int inner = c.closed ? 0 : 1;
    gl_colour_packed(special_colours.colo);
    const long first = long(c.first) + inner + special_options.arrow_start;
    for (long b = first; b <= c.last - inner; b += special_options.arrow_step) draw_arrow_at(c, int(b));
  }
}

/// For a nearly flat component, an arrow that stands on its plane.
void draw_attitude_arrow(int component) {
  const ComponentRecord& c = link.component[component];
  // Two beads or fewer fix no plane.
  if (c.beads() <= 2) return;
  const Vector3 centre = component_centroid(component);
  draw_arrow(centre, principal_axes_of_range(c.first, c.last, centre).largest, par.fscale);
}
void draw_attitude_arrows() {
  use_material(kArrowMaterial);
  for (int k = 0; k < link.component_count; ++k) draw_attitude_arrow(k);
}

}  // namespace

void load_orientation_shape(const std::string& file) {
  if (!program.graphics) return;
  const auto text = read_whole_file(find_file_or_complain(file));
  if (!text) return;
  std::vector<Polygon> shape(1);
  int corners = 0;
  std::istringstream lines(*text);
  for (std::string line; std::getline(lines, line);) {
    Vector3 corner;
    if (std::sscanf(line.c_str(), "%lf%lf%lf", &corner.x, &corner.y, &corner.z) == 3) {
      shape.back().push_back(corner);
      ++corners;
    } else if (!shape.back().empty()) {
      // Only a polygon with corners is closed, so several separating lines in a row count as one.
      shape.emplace_back();
    }
  }
  // The limit holds for the corners of all polygons together. A bad count leaves an empty shape
  // and so no arrows, while a file that can't be read leaves the old shape in place.
  if (corners < 3 || corners > 102) {
    report_messagef("bad number of vertices (%d)!", corners);
    shape.clear();
  }
  orientation_shape = std::move(shape);
  shape_was_loaded = true;
  arrow_list.invalidate();
}

void register_markers() {
  register_special_item(kSpecialAttitude, ItemLight::Lit, draw_attitude_arrows);
  register_special_item(kSpecialOrientation, ItemLight::Flat, draw_orientation_arrows);
}

}  // namespace vortikal
