/*
 * Keeps the plane about which a knot is spun. Its sources are two kept beads and par.p4dspangle;
 * position_plane derives the frame from them, and is run again when the plane is drawn or asked
 * for, because the beads may have moved. The command `splane` and dragging with the mouse change
 * those sources and then position the plane anew.
 */
#include "construct/four_d/spin_plane.h"

#include <cmath>
#include <utility>

#include <GL/freeglut.h>

#include "app/shell/modes.h"
#include "app/shell/shell_options.h"
#include "command/command.h"
#include "construct/four_d/spun_surface.h"
#include "core/geometry.h"
#include "core/kept_beads.h"
#include "core/link.h"
#include "core/numbers.h"
#include "core/output.h"
#include "render/appearance/gl_options.h"
#include "render/appearance/materials.h"
#include "render/camera/trackball.h"
#include "render/draw/primitives.h"
#include "render/draw/tube_geometry.h"
#include "render/specials/special_items.h"

namespace vortikal {

namespace {

SpinPlane plane;
KeptBead beads[2] = {0, 1};

// The state when the button went down. Movements are measured from here and not from the last
// event, so the rounding to whole beads doesn't add up.
struct {
  int button = 0, x = 0, a = 0, b = 0;
  double angle = 0;
} drag;

// Wraps a number around the link, negative ones too: with 100 beads, -3 becomes 97 and 205 becomes
// 5. The link must not be empty, or this divides by zero; the callers test that first.
int in_link(int bead) {
  return (bead % link.bead_count + link.bead_count) % link.bead_count;
}

/// Two numbers of the link's beads.
std::pair<int, int> plane_beads() {
  const auto number = [](const KeptBead& bead) {
    // A negative number means that the bead can't be followed any more; then the number first
    // given is used, wrapped into the present link.
    const int now = bead.number();
    return now < 0 ? in_link(bead.given()) : now;
  };
  const int a = number(beads[0]), b = number(beads[1]);
  // Two equal beads would leave no line between them, so the second moves on by one.
  return {a, a == b ? in_link(a + 1) : b};
}

void position_plane() {
  const auto [bead_a, bead_b] = plane_beads();
  const Vector3 &a = link.position[bead_a], &b = link.position[bead_b];
  // p and q are both perpendicular to the chord and to each other, so the angle turns the normal
  // around the chord: 0 gives p, 90 degrees give q. Both beads therefore stay in the plane at any
  // angle.
  const Vector3 chord = a - b, p = vec_unit(vec_perp(chord)), q = vec_unit(vec_cross(p, chord));
  const double angle = par.p4dspangle * kDegree;
  plane.e2 = vec_unit(chord);
  plane.e3 = std::cos(angle) * p + std::sin(angle) * q;
  plane.e1 = vec_cross(plane.e2, plane.e3);
  plane.origin = vec_midpoint(a, b);
  // The plane goes through both beads, so the side on which the successor of bead_a lies tells
  // which of the two arcs starts out above it.
  const bool forth = vec_dot(link.position[link.next[bead_a]] - plane.origin, plane.e3) > 0;
  plane.first = forth ? bead_a : bead_b;
  plane.last = forth ? bead_b : bead_a;
  plane.positioned = true;
}

/// Not while a surface hides the link.
void draw_spin_plane() {
  if (link.bead_count == 0 || knot_drawing_mode == kFourDLayer) return;
  position_plane();
  spun_surface.from_file = false;
  // In an exhibit the plane is still positioned, just not drawn.
  if (shell_options.exhibit) return;
  use_material(kBeadMaterial);
  pfun.begin_polygon();
  pfun.normal(plane.e3);
  for (const Vector3& corner : plane.corners()) pfun.vertex(corner);
  pfun.end_polygon();
  for (const Vector3& axis : {plane.e3, plane.e1, plane.e2})
    draw_arrow(plane.origin, 0.3 * par.p4dw * axis, 1, 26, 77, 122, 45);
}

void set_spin_plane(const CommandWords& line) {
  if (line.count() < 2 || link.bead_count == 0) {
    // Without a link the given numbers are printed as they are, since they can't be wrapped.
    const auto [a, b] = link.bead_count ? plane_beads() : std::pair(beads[0].given(), beads[1].given());
    return output_textf("Current spin plane beads: %d %d   angle: %.2f\n", a, b, par.p4dspangle);
  }
  const int a = in_link(line.integer(1)), b = in_link(line.integer(2));
  if (line.count() == 3) par.p4dspangle = line.real(3);
  set_special_mode("+spin");
  // Equal beads are set two apart here. In a link of two beads that wraps back to the same one,
  // and plane_beads then takes the next.
  beads[0] = a, beads[1] = a == b ? in_link(a + 2) : b;
  spun_surface.from_file = false;
  position_plane();
}

void drag_plane(int x, int) {
  if (link.bead_count == 0) return;
  // Four pixels move a bead by one place, with the rest cut off: 10 pixels make 2 beads. The angle
  // turns by one degree for each pixel.
  const int dx = x - drag.x, slide = dx / 4;
  if (drag.button == 0) beads[0] = in_link(drag.a + slide);
  if (drag.button < 2) beads[1] = in_link(drag.b + slide);
  if (drag.button == 2) par.p4dspangle = drag.angle + dx;
  position_plane();
}

/// Starts to move the plane with the mouse while it is shown: with button 0 both beads slide, with 1 the second one,
/// with 2 the plane turns. False when there is nothing to move.
bool spin_plane_drag_start(int button, int x) {
  if (!(special_modes & kSpecialSpinPlane) || link.bead_count == 0 || knot_drawing_mode == kFourDLayer) return false;
  // The plane is a single polygon, which culling could hide while it is turned with its back to
  // the viewer.
  set_backface_culling(false);
  const auto [a, b] = plane_beads();
  drag = {button, x, a, b, par.p4dspangle};
  spun_surface.from_file = false;
  set_interaction_mode(kSpinPlane);
  return true;
}

}  // namespace

Vector3 SpinPlane::to_local(const Vector3& p) const {
  return frame_to_local(p - origin, e1, e2, e3);
}
Vector3 SpinPlane::to_world(const Vector3& local) const {
  return origin + frame_to_world(local, e1, e2, e3);
}
// The corners lie on the axes e1 and e2, so the square has its diagonals along them, one of which
// is the line through the two beads. They run counterclockwise about e3.
std::array<Vector3, 4> SpinPlane::corners() const {
  const double size = par.p4dw;
  return {origin + size * e1, origin + size * e2, origin - size * e1, origin - size * e2};
}

const SpinPlane& spin_plane() {
  // Until the beads have positioned the plane, callers get the default frame along the coordinate
  // axes.
  if (plane.positioned && link.bead_count) position_plane();
  return plane;
}

std::optional<std::array<Vector3, 4>> shown_spin_plane_corners() {
  if (!(special_modes & kSpecialSpinPlane) || link.bead_count == 0) return {};
  // Unlike spin_plane, this positions the plane even if that was never done before.
  position_plane();
  return plane.corners();
}

void forget_spin_plane() {
  // The beads and the angle stay, so the same plane can be positioned again from them.
  plane = {};
}

void register_spin_plane() {
  trackball_press_hook = spin_plane_drag_start;
  register_command("splane", set_spin_plane);
  register_special_item(kSpecialSpinPlane, ItemLight::Lit, draw_spin_plane);
  InteractionModeRecord mode;
  mode.mouse = [](int, int state, int, int) {
    if (state == GLUT_UP) set_interaction_mode(kViewing);
  };
  mode.motion = drag_plane;
  register_interaction_mode(kSpinPlane, mode);
}

}  // namespace vortikal
