/*
 * Shows a sphere at a chosen place as a cage of circles, a net of triangles or a lit solid, and
 * serves the command `sphere` and its objects on the control panel. The shapes are made for a unit
 * sphere and kept in three display lists; centre and radius are applied when they are drawn.
 * Moving or resizing therefore needs no new lists, but whoever changes the numbers in `look` that
 * shape a list must invalidate it. Whether the sphere is visible is a bit of special_modes, and
 * the style decides whether the lit or the flat drawing function does the work.
 */
#include "render/specials/utility_sphere.h"

#include <algorithm>
#include <utility>

#include <GL/gl.h>

#include "app/shell/display.h"
#include "command/command.h"
#include "command/options.h"
#include "command/reset.h"
#include "command/trust.h"
#include "core/bounds.h"
#include "core/files.h"
#include "core/numbers.h"
#include "core/output.h"
#include "core/parameters.h"
#include "dynamics/relax/integrators.h"
#include "panel/toolkit/panel_objects.h"
#include "panel/toolkit/panel_window.h"
#include "platform/gl_objects.h"
#include "render/appearance/colour.h"
#include "render/appearance/materials.h"
#include "render/draw/draw_knot.h"
#include "render/draw/kept_geometry.h"
#include "render/draw/line_pen.h"
#include "render/draw/shapes.h"
#include "render/specials/icosphere.h"
#include "render/specials/special_items.h"
#include "render/specials/special_options.h"

namespace vortikal {

namespace {

/// Bits, as a group of the control panel wants them.
enum SphereStyle { kLuxo = 1, kCheapo = 2, kIcos = 4 };

// The style is a plain int because the radio buttons of the panel write to it through a pointer.
// It may thus hold a value that no drawing function knows, and then nothing is drawn.
struct SphereLook {
  int style = kCheapo;
  int refinement = 2;  ///< of the icosahedron, 0 to 7
  int parallels = 9, meridians = 20;
  double first_parallel = 10;  ///< degrees from the pole
};
SphereLook look;
WindowDisplayList cage, wire, solid;
constexpr int kFinest = 7;
bool file_wanted = false;  ///< the next triangles of `icos` also go to a file
int shown = 0;             ///< for the control panel

// For changes that may concern any style. The commands invalidate just the lists that depend on
// what they set.
void lists_changed() {
  for (WindowDisplayList* list : {&cage, &wire, &solid}) list->invalidate();
}

// Restores size, place and look. The colour belongs to special_colours and visibility to
// special_modes, so `sphere reset` leaves both as they are.
void reset_utility_sphere() {
  utility_sphere = {};
  look = {};
  lists_changed();
}

/// One triangle a line.
void write_triangles() {
  // The name is fixed. In each line the corners are separated by bars and their coordinates by
  // spaces, on the unit sphere without the centre and radius in use.
  const char* name = "__icos-tmp.txt";
  OutputFile file(name);
  if (!file) return;
  icosphere_subdivide(look.refinement, [&](const Vector3& a, const Vector3& b, const Vector3& c) {
    file.printf("%f %f %f|%f %f %f|%f %f %f\n", a.x, a.y, a.z, b.x, b.y, b.z, c.x, c.y, c.z);
  });
  // Success is reported only once the commit has worked.
  if (file.commit()) output_textf("vertices written to file `%s'\n", name);
}

void draw_sphere_icos_wire() {
  glPushAttrib(GL_POLYGON_BIT);
  // Filled triangles become outlines, so the same generator serves net and solid. The attribute
  // stack brings back the former mode for whatever is drawn next.
  glPolygonMode(GL_FRONT_AND_BACK, GL_LINE);
  wire.draw([] {
    icosphere_triangles(look.refinement, false);
    // Runs when the list is built, not in every frame, so a request by `sphere eobj` waits for the
    // next rebuild; `sphere icos` causes one. Clearing the flag in the same step limits a request
    // to one file.
    if (std::exchange(file_wanted, false)) write_triangles();
  });
  glPopAttrib();
}

void draw_sphere_solid() {
  glPushAttrib(GL_ENABLE_BIT);
  // Triangles turned away from the viewer are left out; on a closed ball seen from outside, the
  // near side covers them.
  glEnable(GL_CULL_FACE);
  solid.draw([] { icosphere_triangles(look.refinement, true); });
  glPopAttrib();
}

// What is passed in must draw a unit sphere around the origin.
void draw_in_place(void (*draw)()) {
  draw_placed(utility_sphere.centre, utility_sphere.radius, draw);
}
void draw_lit_sphere() {
  // Both drawing functions are called while the item is shown, and each returns without drawing
  // when the style belongs to the other.
  if (look.style != kLuxo) return;
  anaglyph_greys ? use_material(kSphereMaterial, colour_for_both_eyes(material_colour(kSphereMaterial)))
                 : use_material(kSphereMaterial);
  draw_after_translucent_tubes([] { draw_in_place(draw_sphere_solid); });
}
void draw_sphere_lines() {
  const LinePen pen;
  // The switch to greys leaves colus alone, so a fixed grey stands in for it here. gl_text_colour
  // may darken either one on a light background.
  gl_text_colour(anaglyph_greys ? 0xff999999 : special_colours.colus);
  if (look.style == kCheapo) draw_in_place(draw_sphere_latlong);
  if (look.style == kIcos) draw_in_place(draw_sphere_icos_wire);
}

// The command.

void set_cage(const CommandWords& line) {
  constexpr int kMostCircles = 1000;
  // A number that is left out keeps its value: `sphere cheapo 5` gives 5 parallels and leaves the
  // meridians. Values below 1 become 1.
  const int parallels = line.count() >= 2 ? std::max(line.integer(2), 1) : look.parallels;
  const int meridians = line.count() >= 3 ? std::max(line.integer(3), 1) : look.meridians;
  // Both are at least 1 by now, so testing the larger is enough. It comes before the first
  // assignment, so a refused line changes nothing.
  if (!count_in_bounds("the number of circles", std::max(parallels, meridians), 1, kMostCircles)) return;
  if (line.count() >= 4) look.first_parallel = line.real(4);
  look.style = kCheapo;
  look.parallels = parallels;
  look.meridians = meridians;
  // Without numbers only the style changes, and the kept list still fits.
  if (line.count() >= 2) cage.invalidate();
}
// Net and solid share the refinement, so both lists go whichever style is chosen. A number out of
// range is moved to the nearer end: 9 becomes 7.
void set_triangles(SphereStyle style, const CommandWords& line) {
  if (line.count() >= 2) look.refinement = std::clamp(line.integer(2), 0, kFinest);
  look.style = style;
  // Done even without a new number, which lets `sphere icos` write the file that `sphere eobj`
  // asked for.
  wire.invalidate();
  solid.invalidate();
}
void set_sphere_colour(const CommandWords& line) {
  if (const auto spec = parse_colour_spec(line.word(2))) {
    const unsigned alpha = line.count() > 2 ? unsigned(round_to_int(clamp01(line.real(3)) * 255)) : 255;
    // The specification's own alpha is masked out and the given one put in the top byte: 0.2
    // becomes 51, or 0x33. Without a number the lines are opaque.
    special_colours.colus = (spec->packed & 0xffffff) | alpha << 24;
  }
}

const OptionWord<> kOptions[] = {
    {"on", [](const CommandWords&) { set_special_mode("+sphere"); }},
    {"off", [](const CommandWords&) { set_special_mode("-sphere"); }},
    {"toggle", [](const CommandWords&) { set_special_mode("~sphere"); }},
    {"cheapo", set_cage},
    {"icos", [](const CommandWords& line) { set_triangles(kIcos, line); }},
    {"luxo", [](const CommandWords& line) { set_triangles(kLuxo, line); }},
    {"reset", [](const CommandWords&) { reset_utility_sphere(); }},
    {"init", [](const CommandWords&) { reset_utility_sphere(); }},
    {"colour", set_sphere_colour},
    {"color", set_sphere_colour},
};

/// RADIUS, X Y, X Y Z, or RADIUS X Y Z.
void set_size_and_place(const CommandWords& line) {
  const int n = line.count();
  const bool sized = n == 1 || n == 4;
  // Checked before anything is stored, so a bad radius leaves the centre alone as well.
  if (sized && !(line.real(1) > 0)) return report_message("!the radius must be above 0");
  if (sized) utility_sphere.radius = line.real(1);
  // With four numbers the radius comes first and the centre starts at the second: `sphere 2 1 0 0`
  // means radius 2 around (1, 0, 0), while `sphere 1 0 0` moves the centre and keeps the radius.
  if (n >= 2 && n <= 4) utility_sphere.centre = line.vector(n == 4 ? 2 : 1);
}

void sphere_set(const CommandWords& line) {
  const std::string& word = line.word(1);
  if (word == "eobj") {
    file_wanted = true;
    return output_text("will write vertices\n");
  }
  // Option words are tried first, and a line of numbers is taken as size and place. Either way the
  // state is reported and the panel updated, since both may have changed.
  if (!run_option(kOptions, line)) {
    if (!line.numeric(1, line.count())) return report_messagef("!unknown option `%s'", word.c_str());
    set_size_and_place(line);
  }
  // The names are bound in the order in which the members are declared, so the centre has to stay
  // the first of the two.
  const auto& [c, radius] = utility_sphere;
  if (par.verbose > 1)
    output_textf("Utility sphere of radius %.2f at (%.2f, %.2f, %.2f) %s\n", radius, c.x, c.y, c.z,
                 special_modes & kSpecialSphere ? "on" : "off");
  update_control_panel();
}

/// Lets the box of the control panel follow the special item.
void sphere_panel_changed() {
  // The item can also be switched by commands that know nothing of this panel. Comparing before
  // each drawing catches that, and the panel is updated only when the state differs.
  const bool on = special_modes & kSpecialSphere;
  if (on != bool(std::exchange(shown, on))) update_control_panel();
}
void sphere_panel_apply() {
  // The slider writes into `look` directly, so the range is enforced again before the lists are
  // rebuilt from it.
  look.refinement = std::clamp(look.refinement, 0, kFinest);
  lists_changed();
}

}  // namespace

void draw_lat_long_sphere(int parallels, int meridians, double colatitude, double colatitude_step, double longitude,
                          double longitude_step) {
  const auto vertex = [&](int parallel, int meridian) {
    const Vector3 p = vec_from_spherical(1, (colatitude + parallel * colatitude_step) * kDegree,
                                         (longitude + meridian * longitude_step) * kDegree);
    glVertex3d(p.x, p.y, p.z);
  };
  // Lines of longitude run from the first parallel to the last and stay open, which leaves the
  // caps around the poles free.
  for (int j = 0; j < meridians; ++j) {
    glBegin(GL_LINE_STRIP);
    for (int i = 0; i < parallels; ++i) vertex(i, j);
    glEnd();
  }
  for (int i = 0; i < parallels; ++i) {
    // The loop joins the last meridian to the first, so the longitude steps should add up to 360
    // degrees for an even circle.
    glBegin(GL_LINE_LOOP);
    for (int j = 0; j < meridians; ++j) vertex(i, j);
    glEnd();
  }
}

void draw_sphere_latlong() {
  cage.draw([] {
    // The parallels lie symmetrically between the poles. With the start values the step is (180 -
    // 20) / 8 = 20, giving circles at 10, 30 and so on to 170 degrees. A single parallel would
    // divide by 0, hence the lower bound of 1.
    const double step = (180 - 2 * look.first_parallel) / std::max(look.parallels - 1, 1);
    const double longitude_step = 360.0 / look.meridians;
    if (par.verbose >= 2)
      output_textf("colatitude / longitude increment = %f / %f, colatitude start = %f\n", step, longitude_step,
                   look.first_parallel);
    draw_lat_long_sphere(look.parallels, look.meridians, look.first_parallel, step, 0, longitude_step);
  });
}

void build_utility_sphere_panel(unsigned panels, unsigned subpanels, double x, double y, double width, double height) {
  new_label("Utility sphere", panels, x, y, 60, 10, subpanels);
  new_radio(
      1, &shown, " show", [](int, int* mask) { set_special_mode(*mask ? "+sphere" : "-sphere"); }, panels, x + 35,
      y + 1, 30, 6, subpanels);
  // Needs no callback, since the radius is not part of any list.
  new_slider(kExponential | kHorizontal | kUnbounded, &utility_sphere.radius, nullptr, " radius", nullptr, panels, x,
             y - 12, height, width, 0.2, 5, subpanels);
  new_slider(kLinear | kHorizontal | kUnbounded, nullptr, &look.refinement, " refine", sphere_panel_apply, panels, x,
             y - 24, height, width, 0, 5, subpanels)
      ->bound_count(0, kFinest);
  new_radio(
      0, &look.style, " luxo| cheapo| icos| other", [](int, int*) { sphere_panel_apply(); }, panels, x + 8, y - 50, 30,
      24, subpanels);
}

void register_utility_sphere() {
  register_command("sphere", sphere_set);
  lend_with_link(utility_sphere);  // `bend' moves it
  add_reset_hook(ResetStep::Specials, reset_utility_sphere);
  on_draw(DrawStep::Prepare, sphere_panel_changed);
  // Registered for both kinds of light because the style can change at any time while the item is
  // shown.
  register_special_item(kSpecialSphere, ItemLight::Lit, draw_lit_sphere);
  register_special_item(kSpecialSphere, ItemLight::Flat, draw_sphere_lines);
}

}  // namespace vortikal
