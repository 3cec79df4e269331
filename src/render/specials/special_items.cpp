/*
 * Keeps the set of special items that are on as bits of one number and draws them. Commands turn
 * words into bits through set_special_mode(), and modules enter a drawing function for their item.
 * In each frame the drawers whose bit is set run in two passes, first with lighting as it stands
 * and then without it. The file also supplies the local frames in which markers are placed on a
 * strand.
 */
#include "render/specials/special_items.h"

#include <string>
#include <vector>

#include <GL/gl.h>

#include "app/shell/display.h"
#include "app/shell/windows.h"
#include "command/command.h"
#include "command/options.h"
#include "command/reset.h"
#include "command/trust.h"
#include "core/link.h"
#include "core/numbers.h"
#include "core/output.h"
#include "core/program.h"
#include "panel/toolkit/panel_drawing.h"
#include "panel/toolkit/panel_window.h"
#include "render/camera/camera.h"
#include "render/draw/primitives.h"
#include "render/specials/axes_and_grid.h"
#include "render/specials/background_image.h"

namespace vortikal {

SpecialModes special_modes = 0;

namespace {

// Marks a word that is known but no longer has an item. It has all bits set, so it must be sorted
// out before the value is used as a mask.
constexpr SpecialModes kRemovedItem = ~0u;
/// An abbreviation stands for the first word that it begins.
const OptionWord<SpecialModes> kKeywords[] = {
    {"spin", kSpecialSpinPlane},
    {"labels", kSpecialLabels},
    {"faxes", kSpecialFrameAxes},
    {"command", kRemovedItem},
    {"attitude", kSpecialAttitude},
    {"xings", 1u << 4},
    {"monitor", 1u << 23},
    {"worms", kSpecialWorms},
    {"axes", kSpecialAxes},
    {"backdrop", kSpecialBackdrop},
    {"vwts", 0},
    {"splines", kSpecialSplines},
    {"sphere", kSpecialSphere},
    {"grid", kSpecialGrid},
    {"bgimage", kSpecialImage},
    {"rotors", kSpecialRotors},
    {"bfacf", kSpecialLatticeSites},
    {"energy", kSpecialEnergy},
    {"euler", kSpecialEuler},
    {"lenrat", kSpecialLengthRatio},
    {"tholders", kSpecialTangleHolders},
    {"rog", kSpecialRog},
    {"cofmass", kSpecialCentre},
    {"frames", kSpecialFrameRate},
    {"fps", kSpecialFrameRate},
    {"iters", kSpecialStepRate},
    {"ips", kSpecialStepRate},
    {"cpanel", kSpecialPanel},
    {"orientation", kSpecialOrientation},
    {"swrithe", kSpecialCrossings},
    {"acn", kSpecialCrossings},
    {"skybox", kSpecialSkybox},
    {"clipplane", kSpecialClipPlane},
};

struct ItemDrawer {
  SpecialItem item;
  ItemLight light;
  void (*draw)();
};
// Within one kind of light, items are drawn in the order of this list.
std::vector<ItemDrawer> item_drawers;

void draw_items(ItemLight light) {
  for (const ItemDrawer& drawer : item_drawers)
    if (drawer.light == light && special_modes & drawer.item) drawer.draw();
}

/// The control panel stands in the middle of the scene and turns with it.
void draw_panel_in_scene() {
  constexpr double kUnit = 0.05;  // of the panel, in units of the link
  const WindowRecord& window = windows[kPanelWindow];
  glPushAttrib(GL_DEPTH_BUFFER_BIT);
  glDepthFunc(GL_LEQUAL);  // all its parts lie in one plane
  glPushMatrix();
  glScaled(kUnit, kUnit, kUnit);
  // Moves the middle of the panel to the origin. It follows the scaling, so the shift is in the
  // panel's own units.
  glTranslated(-window.max_x / 2, -window.max_y / 2, 0);
  draw_panel_objects(current_panel(), {});
  glPopMatrix();
  glPopAttrib();
}

// Changes made by commands pass through here, so that the control panel is updated, but only when
// the set really differs.
void use_modes(SpecialModes modes) {
  if (modes == special_modes) return;
  special_modes = modes;
  update_control_panel();
}

/// Each is lent by itself.
struct Items {
  SpecialModes modes;
  bool operator==(const Items&) const = default;
};
// Bits that differ between now and before come from now, the rest from other. With before 0011,
// now 0101 and other 1010, the changed bits are 0110 and the result is 1100.
Items merged(const Items& now, const Items& before, const Items& other) {
  const SpecialModes changed = now.modes ^ before.modes;
  return {(now.modes & changed) | (other.modes & ~changed)};
}

// Holds one set only: a second push replaces the first, and a pop leaves it in place for the next.
SpecialModes pushed = 0;

void show_command(const CommandWords& line) {
  const std::string& first = line.word(1);
  if (line.count() == 0)
    return output_text(
        "\nUsage:\n  show -push | -pop\n  show MODE1 MODE2 MODE3 ...\n"
        "  where the modes can be one or more of the following:\n"
        "  labels axes backdrop sphere grid bfacf energy euler\n"
        "  rog cofmass fps ips orientation acn vpo clipplane\n"
        "  abbreviations are allowed, prepend ~ or ! to toggle that mode\n"
        "  or + or - to turn that mode on / off\n");
  if (first == "-push") {
    pushed = special_modes;
  } else if (first == "-pop") {
    // Without an earlier push this turns all items off.
    use_modes(pushed);
  } else if (first.starts_with("-p")) {
    report_messagef("unknown option `%s'", first.c_str());
  } else if (first == "set" && line.count() == 2 && line.kind(2) == kInteger) {
    use_modes(SpecialModes(line.integer(2)));  // what another running copy shows
  } else {
    // The first word goes through as it is, so without a sign it replaces the whole set. Later
    // words without a sign get a +, or each would undo the one before: `show axes grid` sets axes
    // and then adds grid.
    set_special_mode(first, line.count());
    for (int n = 2; n <= line.count(); ++n) {
      const std::string& word = line.word(n);
      // Setting bit 32 maps capitals to small letters, so the test holds for letters only. Words
      // that begin with a sign or a dot stay unchanged.
      const bool plain = !word.empty() && ((word[0] | 32) >= 'a' && (word[0] | 32) <= 'z');
      set_special_mode(plain ? "+" + word : word, line.count());
    }
  }
}

void special_command(const CommandWords& line) {
  // Only `grz` with exactly one value sets the height; any other first word is taken as an item,
  // and further words are not used.
  if (line.count() != 2 || line.word(1) != "grz") return set_special_mode(line.word(1), line.count());
  grid_raise = line.real(2);
  output_textf("grz set to %f\n", grid_raise);
}

void gl_mult_tangent_frame(int bead, const Vector3& reference) {
  const ComponentRecord& c = link.component[component_of_bead(bead)];
  // The direction runs from the bead before to the bead after. At an end of an open component the
  // bead itself replaces the missing neighbour.
  const int before = c.closed || bead != c.first ? link.prev[bead] : bead;
  const int after = c.closed || bead != c.last ? link.next[bead] : bead;
  const Vector3 along = vec_unit(link.position[after] - link.position[before]);
  // For a reference of length 1 this vector is as long as the sine of the angle to the strand, so
  // it vanishes when the two are parallel and gives no direction to scale up.
  const Vector3 side = vec_cross(along, reference);
  // What stands on a strand that points at the reference isn't squashed.
  const Vector3 across = vec_unit(negligible(vec_length(side), 1) ? vec_perp(along) : side);
  // Local y runs along the strand, and local z is the part of the reference at right angles to it.
  // With the strand along y and the reference along z, the frame is just x, y, z.
  gl_mult_frame(across, along, vec_cross(across, along));
}

}  // namespace

void set_special_mode(std::string_view word, int arguments) {
  if (par.Debug) output_textf(">%s< %d\n", std::string(word).c_str(), arguments);
  // Prints the set as a number, the form that `show set` takes.
  if (word.starts_with('.')) return output_textf("%d\n", int(special_modes));
  const char sign = !word.empty() && std::string_view("+-~!").find(word[0]) != std::string_view::npos ? word[0] : '\0';
  const std::string_view name = sign ? word.substr(1) : word;
  const SpecialModes* found = find_option(kKeywords, name);
  const bool removed = found && *found == kRemovedItem;
  if (removed) output_text("option `command' has been removed\n");
  // An unknown or removed word becomes an empty mask. With a sign it changes nothing, but without
  // one it turns all items off.
  SpecialModes item = found && !removed ? *found : 0;
  // Unless it is being turned off with -, the skybox must load first. If it can't, `+skybox`
  // leaves the set as it was.
  if (item == kSpecialSkybox && sign != '-' && !load_skybox()) item = 0;
  // With set 6 and item 2, + gives 6, - gives 4, ~ or ! gives 4, and no sign gives 2.
  use_modes(sign == '+'   ? special_modes | item
            : sign == '-' ? special_modes & ~item
            : sign        ? special_modes ^ item
                          : item);
  if (par.Debug && !removed) output_textf("special mode: 0x%x.\n", special_modes);
}

// The item is not checked against earlier entries, so a second entry for it adds a drawer and
// replaces none.
void register_special_item(SpecialItem item, ItemLight light, void (*draw)()) {
  item_drawers.push_back({item, light, draw});
}

void draw_special_items() {
  if (!program.graphics || special_modes == 0) return;
  // Drawers may change state of these groups freely, as it is restored at the end. What lies
  // outside them, such as the depth function, a drawer must save itself.
  glPushAttrib(GL_ENABLE_BIT | GL_CURRENT_BIT | GL_LINE_BIT | GL_LIGHTING_BIT | GL_POLYGON_BIT);
  draw_items(ItemLight::Lit);
  glDisable(GL_LIGHTING);
  draw_items(ItemLight::Flat);
  glPopAttrib();
}

void gl_mult_frame(const Vector3& u, const Vector3& v, const Vector3& w) {
  // OpenGL reads matrices by columns, so u, v and w are where the local x, y and z axes go.
  const double frame[] = {u.x, u.y, u.z, 0, v.x, v.y, v.z, 0, w.x, w.y, w.z, 0, 0, 0, 0, 1};
  glMultMatrixd(frame);
}

// Turns local z as far towards the viewer as the strand allows, so flat markers show their face
// from any side.
void gl_mult_tangent_frame_eye(int bead) {
  gl_mult_tangent_frame(bead, get_view_axes().w);
}
void gl_mult_tangent_frame_up(int bead) {
  gl_mult_tangent_frame(bead, get_view_axes().v);
}
void gl_mult_tangent_frame_z(int bead) {
  gl_mult_tangent_frame(bead, kAxisZ);
}

void emit_view_normal() {
  pfun.normal(get_view_axes().w);
}

void register_specials_commands() {
  register_command("special,spec,spe", special_command, kHarmless);
  register_command("show", show_command, kHarmless);
  // Items gives the modes a type of their own, for which merged() works bit by bit. The pushed set
  // and the grid's height are lent as plain values.
  lend_with_link([] { return Items{special_modes}; }, [](const Items& items) { special_modes = items.modes; });
  lend_with_link(pushed);
  lend_with_link(grid_raise);
  add_reset_hook(ResetStep::Specials, [] {
    set_special_mode({});
    grid_raise = 0;
  });
  on_draw(DrawStep::SpecialItems, draw_special_items);
  register_special_item(kSpecialPanel, ItemLight::Flat, draw_panel_in_scene);
}

}  // namespace vortikal
