/*
 * Draws what a search for loops works with, in radii of a sphere: exit points, directions, cones,
 * fans and zones, chosen by the bits of a mask. ldna_draw runs after the scene and reads the
 * settings afresh, but cosines and the display list of the zones are derived, so their setters
 * must be called after a change. A mask can also wait: it stays stored without effect until
 * take_up_dna_mask applies it. Whether the link itself shows is decided when the mask changes, not
 * while drawing, and a hook lets the title follow the link.
 */
#include "models/dna/dna_view.h"

#include <algorithm>
#include <cmath>
#include <optional>
#include <string>
#include <utility>

#include <GL/gl.h>

#include "app/shell/display.h"
#include "app/shell/preferences.h"
#include "app/shell/text_switch.h"
#include "app/shell/windows.h"
#include "command/command.h"
#include "command/reset.h"
#include "command/trust.h"
#include "core/link.h"
#include "core/numbers.h"
#include "core/output.h"
#include "core/parameters.h"
#include "core/program.h"
#include "dynamics/relax/integrators.h"
#include "models/dna/base_shapes.h"
#include "models/dna/dna_loops.h"
#include "models/dna/dna_panel.h"
#include "models/dna/dna_search.h"
#include "panel/editing/select_overlay.h"
#include "platform/gl_objects.h"
#include "render/appearance/colour.h"
#include "render/appearance/gl_options.h"
#include "render/appearance/materials.h"
#include "render/draw/shapes.h"
#include "render/draw/tube_geometry.h"
#include "render/specials/special_items.h"
#include "render/specials/utility_sphere.h"

namespace vortikal {

DnaLook dna_look;

namespace {

// Keeps the shape of one zone, which serves for four points. It depends on `closest` alone, so
// dna_set_closest has to invalidate it.
WindowDisplayList zone_list;

struct NamedPoint {
  const ExitPoint& point;
  const char *place, *direction;
};
// The entries refer to the points in `dna` and don't copy them, so a new solution shows without
// filling the table again.
const NamedPoint kPoints[] = {{dna.t, "t_0", "t"}, {dna.u, "u_0", "u"}, {dna.v, "v_0", "v"}, {dna.w, "w_0", "w"}};

/// What is drawn next lies at a point, with the z axis along a direction.
void move_to(const Vector3& place, const Vector3& along) {
  Vector3 e1, e2;
  vec_unit_perp(e1, e2, along);
  glTranslated(place.x, place.y, place.z);
  gl_mult_frame(e1, e2, along);
}

/// Their tips lie at the exit points.
void draw_cones() {
  // Half of the full width counts: 60 degrees and a height of 1 give a base radius of tan 30°,
  // about 0.58.
  const double base = dna_look.cone_height * std::tan(dna_search.cone / 2 * kDegree);
  for (const ExitPoint* point : {&dna.t, &dna.v}) {
    glPushMatrix();
    // The z axis points at the centre of the sphere, so the step back by the height leads outwards
    // and the base lies outside.
    move_to(point->at, -point->at);
    glTranslated(0, 0, -dna_look.cone_height);
    draw_solid_cone(base, dna_look.cone_height, dna_look.cone_slices, dna_look.cone_stacks);
    glPopMatrix();
  }
}
void draw_fans() {
  const double half = dna_search.fan / 2 * kDegree;
  const std::pair<const ExitPoint&, const ExitPoint&> fans[] = {{dna.u, dna.v}, {dna.w, dna.t}};
  for (const auto& [point, other] : fans) {
    const Vector3 first = vec_perp_at_angle(other.direction, point.at, half),
                  last = vec_perp_at_angle(other.direction, point.at, -half), normal = vec_unit(other.direction);
    // A fan is flat and perpendicular to the other point's direction, so one normal serves for all
    // of it.
    glNormal3d(normal.x, normal.y, normal.z);
    draw_angle_arc(point.at, first, last, dna_look.fan_height);
  }
}
/// Points keep their distance while the zones around them don't overlap.
void draw_zones() {
  const Colour red = colour_for_both_eyes({1, 0, 0});
  glColor3d(red.red, red.green, red.blue);
  for (const NamedPoint& named : kPoints) {
    glPushMatrix();
    move_to(kOrigin, named.point.at);
    zone_list.draw([] {
      // The outermost ring lies at half the closest distance, so two zones touch when their points
      // are just that far apart. With 60 degrees there are 6 rings, 6 degrees apart, the last at
      // 30. At least 3 rings also keep the divisor above zero.
      const int rings = std::clamp(round_to_int(dna_search.closest / 10), 3, 36);  // more would go round again
      draw_lat_long_sphere(rings, 24, 0, dna_search.closest / 2 / (rings - 1), 0, 15);
    });
    glPopMatrix();
  }
}

void draw_labels(const UtilitySphere& protein) {
  // Labels are drawn after the scaled matrix is popped, so points on the unit sphere are brought
  // to the scene here.
  const auto place = [&protein](const Vector3& p) { return protein.centre + protein.radius * p; };
  const auto put = [](const char* text, const Vector3& at) {
    const char* font = dna_look.font == 1 ? "`H" : dna_look.font == 2 ? "`h" : dna_look.font == 4 ? "`T" : "`P";
    draw_label_3d(std::string(font) + text, at);
  };
  const double offset = dna_look.label_offset, size = dna_look.vector_scale;
  for (const NamedPoint& named : kPoints) {
    const Vector3 &p = named.point.at, &d = named.point.direction;
    if (dna_look.mask & kDrawPoints) {
      put(named.place, place(offset * p));
      // An offset of 0.7 gives a line from 0.9 to 1, one of 1.5 a line from 1.4 to 1. A label
      // closer to the point, as at 0.9, gets none.
      const double start = offset <= 1 ? offset + 0.2 : offset - 0.1;  // of a line from the label to the point
      if (offset <= 1 ? start <= 1 : start >= 1) {
        const Vector3 from = place(start * p), to = place(p);
        glBegin(GL_LINES);
        glVertex3d(from.x, from.y, from.z);
        glVertex3d(to.x, to.y, to.z);
        glEnd();
      }
    }
    if (dna_look.mask & kDrawVectors) put(named.direction, place(p) + (protein.radius * size * 1.1 + 0.4) * d);
  }
}

void ldna_write_guipref(std::string& lines) {
  if (dna_look.mask != kDrawArcs) lines += text_printf("ldna draw %d\n", dna_look.mask);
}

// While this is set, dna_look.mask is only remembered: the link stays visible, and points and
// title appear for loops alone.
bool mask_waits = false;
/// Loops keep their points and title on every page, as for a picture from the page "Export".
bool mask_holds() {
  return !mask_waits || dna.type;
}
std::optional<int> titled_type;  ///< nothing while there is no title
constexpr int kTitleFont = 4;
int users_font = 0;  ///< before there was a title

/// The title goes with the loops, also when they are undone.
void title_follows_link() {
  if (titled_type.value_or(0) != dna.type) run_with_own_rights(ldna_update_title);
}

void ldna_draw() {
  const int mask = dna_look.mask;
  // The link and the title are drawn elsewhere, so a mask with no other bits leaves nothing to do.
  if (!program.graphics || !mask_holds() || !(mask & ~(kDrawArcs | kDrawText))) return;
  glPushAttrib(GL_ENABLE_BIT | GL_LIGHTING_BIT | GL_CURRENT_BIT | GL_POINT_BIT | GL_POLYGON_BIT);
  glDisable(GL_CULL_FACE);
  glEnable(GL_LIGHTING);
  glLightModeli(GL_LIGHT_MODEL_TWO_SIDE, 1);
  use_material(kDnaMaterial);
  gl_matte();
  glPushMatrix();
  const UtilitySphere protein = dna_protein_holds() ? dna_protein() : utility_sphere;
  const Vector3& centre = protein.centre;
  const double r = protein.radius;
  glTranslated(centre.x, centre.y, centre.z);
  glScaled(r, r, r);
  if (mask & kDrawCones) draw_cones();
  if (mask & kDrawFans) draw_fans();
  if (mask & kDrawVectors) {
    use_material(kArrowMaterial);
    for (const NamedPoint& named : kPoints) draw_arrow(named.point.at, named.point.direction, dna_look.vector_scale);
  }
  glDisable(GL_LIGHTING);
  if (mask & kDrawZones) draw_zones();
  const double shade = (par.background >> 8 & 0xff) >= 128 ? 0 : 1;
  glColor3d(shade, shade, shade);
  if (dna.solution && mask & kDrawPoints) {
    glPointSize(float(5 * line_width_scale));
    glBegin(GL_POINTS);
    for (const NamedPoint& named : kPoints) glVertex3d(named.point.at.x, named.point.at.y, named.point.at.z);
    glEnd();
  }
  glPopMatrix();
  if (dna.solution) draw_labels(protein);
  glPopAttrib();
}

}  // namespace

void set_dna_draw_mask(int mask) {
  dna_look.mask = mask;
  mask_waits = restoring_preferences();
  // This must come after the mask is stored and marked as waiting, since take_up_dna_mask does
  // nothing without that mark.
  if (mask_waits && dna_page_is_open()) return take_up_dna_mask();  // the panel has opened where it was left
  if (mask_waits) return;
  knot_drawing_mode = mask & kDrawArcs ? DrawLayers(kTubeLayer) : 0;
  ldna_update_title();
}
void take_up_dna_mask() {
  if (!std::exchange(mask_waits, false)) return;
  if (!(dna_look.mask & kDrawArcs)) knot_drawing_mode = 0;
  ldna_update_title();
}
void put_dna_mask_aside() {
  if (dna_look.mask == kDrawArcs) return;
  mask_waits = true;
  // A mask without arcs has hidden the link, which would hide the next one too.
  if (knot_drawing_mode == 0) knot_drawing_mode = kTubeLayer;
  ldna_update_title();
}
void dna_set_closest() {
  dna_search.closest_cosine = std::cos(dna_search.closest * kDegree);
  zone_list.invalidate();
}
void dna_set_intangle_window() {
  // The cosine falls as the angle grows, so the ends change places: 0 to 60 degrees become 0.5 to
  // 1.
  dna_search.cosine = {std::cos(dna_search.inside.high * kDegree), std::cos(dna_search.inside.low * kDegree)};
}

void ldna_update_title() {
  if (!mask_holds() || !(dna_look.mask & kDrawText)) {
    if (!titled_type) return;
    execute_command("nstring 30 30 \"\"");
    // If the user has chosen another font since the title came, that choice stays.
    if (text_font() == kTitleFont) set_text_font(users_font);
    titled_type.reset();
    return;
  }
  // Only the first title may save the font; a later one would save the title's own.
  if (!titled_type) users_font = text_font();
  titled_type = dna.type;
  const int type = dna.type & kPairMask, figure = dna.type & kFigureMask;
  std::string title = type == kInverseLoops ? "Inverse " : type == kDirectLoops ? "Direct " : "No solution";
  title += figure == kHollidayJunction    ? "(Holliday Junction)"
           : figure == kPostRecombination ? "(Post)"
           : figure == kPreRecombination  ? "(Pre)"
                                          : "";
  set_text_font(kTitleFont);
  execute_commandf("nstring 30 30 \"%s\"", title.c_str());
}

void register_dna_view() {
  on_draw(DrawStep::AfterScene, ldna_draw);
  add_reset_hook(ResetStep::Models, [] {
    dna_look.mask = kDrawArcs;
    run_with_own_rights(ldna_update_title);  // else it would take away the user's next text in its place
  });
  knot_changed_hooks.add(KnotChangedStep::Motion, title_follows_link);
  register_interface_preference(
      {"ldna", [](const CommandWords& line) { set_dna_draw_mask(line.integer(2)); }, ldna_write_guipref});
}

}  // namespace vortikal
