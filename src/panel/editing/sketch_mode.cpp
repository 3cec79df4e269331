#include "panel/editing/sketch_mode.h"

#include <algorithm>
#include <cmath>
#include <optional>
#include <utility>

#include <GL/freeglut.h>

#include "app/shell/display.h"
#include "app/shell/modes.h"
#include "app/shell/windows.h"
#include "command/reset.h"
#include "command/trust.h"
#include "construct/shaping/transform.h"
#include "core/borrowing.h"
#include "core/kept_beads.h"
#include "core/link.h"
#include "core/numbers.h"
#include "core/program.h"
#include "knotio/objects/snapshots.h"
#include "knotio/objects/undo.h"
#include "panel/editing/sketch_strand.h"
#include "panel/toolkit/panel_window.h"
#include "render/appearance/gl_options.h"
#include "render/camera/camera.h"
#include "render/camera/rotate.h"
#include "render/camera/trackball.h"
#include "render/draw/beads.h"
#include "render/specials/special_items.h"
#include "render/view/draw_params.h"
#include "render/view/link_zoom.h"

namespace vortikal {

SketchSettings sketch_settings;

namespace {

constexpr double kCrossingHeight = 2;  // units of the link; more than a tube is thick
constexpr double kLongCylinder = 2;
constexpr double kBeadSpacing = 1;  // about what the forces make of it: a strand with closer beads crumples

bool sketching = false;
SpecialModes items_before = 0;
ViewState camera_before;

SketchStrand strand;                 // as it stands in the link, as its last component
int strand_index = 0;                // of that component
int first_drawn = 0;                 // components below were there before
std::optional<KeptComponent> drawn;  // the last strand, to know its link
int left_open = -1;                  // the last component when the user wants it to stay open
bool left_down = false, right_down = false;
bool above = true;           // of the stretch that is drawn, or was drawn last
int last_x = 0, last_y = 0;  // where the last bead was put
bool closes = false;         // a release here closes the strand
bool has_hidden = false;     // components, while drawing

double crossing_distance() {
  return par.alpha * kCrossingHeight;
}

/// The link seen from the front and without perspective, so that strands cross where they seem to.
void use_sketch_view() {
  if (view.projection_mode != kOrthographic) set_orthographic(4 * view.window_aspect, 4);
  rotate_view("identity");
  if (get_view_axes().w != kAxisZ) set_lookat();
}

/// The point of the drawing plane under the mouse.
Vector3 plane_point(int x, int y) {
  // A little off the pixel, so that no strand runs exactly through a bead of another one.
  static unsigned count = 0;
  ++count;
  const double dx = fmod_floor(count * 0.7548776662466927, 1) - 0.5,
               dy = fmod_floor(count * 0.5698402909980532, 1) - 0.5;
  refresh_view_matrices();
  Vector3 point = view_unproject({x + 0.1 * dx, windows[kViewWindow].height - y + 0.1 * dy, 0.5});
  point.z = 0;
  return point;
}
/// Pixels around the start in which a strand ends.
double closing_radius() {
  return std::max(sketch_settings.threshold, 10);
}
double pixels_between(const Vector3& a, const Vector3& b) {
  const Vector3 p = view_project({a.x, a.y, 0}), q = view_project({b.x, b.y, 0});
  return std::hypot(p.x - q.x, p.y - q.y);
}

/// Until the user chooses a threshold, it follows the size of the view.
void suggest_threshold() {
  static int suggested = SketchSettings().threshold;
  if (!program.graphics || sketch_settings.threshold != suggested) return;
  refresh_view_matrices();
  sketch_settings.threshold = suggested = std::clamp(round_to_int(pixels_between({}, kBeadSpacing * kAxisX)), 4, 80);
}

/// Puts the strand into the link in place of what was there of it.
void show_strand(bool closed) {
  const ManyChanges together;
  if (link.component_count > strand_index) remove_component(strand_index);
  if (!strand.beads.empty()) append_component(strand.beads, closed);
  drawn = KeptComponent(strand_index);
  knot_changed();
}

/// Where the strand goes on.
void remember_end() {
  const Vector3 end = view_project(strand.beads.back());
  last_x = round_to_int(end.x), last_y = windows[kViewWindow].height - round_to_int(end.y);
}

/// Finds the strand that isn't complete, since commands may have changed the link. False when there is none.
bool strand_in_progress() {
  // The link may have been deleted, or another one loaded, which isn't a drawing.
  if (!drawn || !drawn->of_present_link()) first_drawn = link.component_count;
  first_drawn = std::min(first_drawn, link.component_count);
  const int last = link.component_count - 1;
  if (last < first_drawn || last == left_open || link.component[last].closed) {
    strand.clear();
    strand_index = link.component_count;
    return false;
  }
  strand_index = last;
  const ComponentRecord& c = link.component[last];
  std::vector<Vector3> beads(link.position.begin() + c.first, link.position.begin() + c.last + 1);
  if (beads != strand.beads) {
    strand.adopt(std::move(beads));
    remember_end();
  }
  return true;
}
void complete_strand(bool closed) {
  if (closed) {
    // Beads beside the first one would only make a kink.
    while (strand.beads.size() > 3 && pixels_between(strand.beads.back(), strand.beads[0]) < 1.5 * closing_radius())
      strand.drop_last();
    strand.close(above, crossing_distance(), strand_index);
  }
  show_strand(closed);
  left_open = closed ? -1 : strand_index;
  strand.clear();
  closes = false;
}

void add_point(int x, int y) {
  strand.run_to(plane_point(x, y), above, crossing_distance(), strand_index);
  last_x = x, last_y = y;
  show_strand(false);
}

/// The mouse is back at the start of a strand that has gone somewhere.
bool is_back(int x, int y) {
  if (strand.beads.size() < 4) return false;
  const double near = closing_radius();
  const Vector3 start = strand.beads[0];
  const Vector3 first = view_project({start.x, start.y, 0});
  if (std::hypot(first.x - x, first.y - (windows[kViewWindow].height - y)) > near) return false;
  return std::ranges::any_of(strand.beads, [&](const Vector3& bead) { return pixels_between(bead, start) > 3 * near; });
}

void sketch_motion(int x, int y) {
  if (!left_down && !right_down) return trackball_motion(x, y);
  closes = is_back(x, y);
  if (!closes && std::hypot(x - last_x, y - last_y) >= sketch_settings.threshold) add_point(x, y);
}

/// The right button draws here, so the wheel zooms, about the middle of the view.
void zoom_by_wheel(bool up) {
  const double factor = up ? 1.1 : 1 / 1.1;
  for (double* value : {&par.vscale, &par.trx, &par.try_}) *value *= factor;
  if (!strand.beads.empty()) remember_end();
}

void sketch_mouse(int button, int state, int x, int y) {
  if (button > GLUT_RIGHT_BUTTON) {
    if (state == GLUT_DOWN && button <= 4) zoom_by_wheel(button == 3);
    return;
  }
  if (button != GLUT_LEFT_BUTTON && button != GLUT_RIGHT_BUTTON) return trackball_mouse_plain(button, state, x, y);
  const bool was_down = left_down || right_down;
  (button == GLUT_LEFT_BUTTON ? left_down : right_down) = state == GLUT_DOWN;
  if (left_down || right_down) above = !right_down;
  if (!was_down) {
    use_sketch_view();
    undo_checkpoint();
    const bool begins = !strand_in_progress();
    if (begins) suggest_threshold();
    closes = !begins && is_back(x, y);
    if (begins || (!closes && std::hypot(x - last_x, y - last_y) >= sketch_settings.threshold)) add_point(x, y);
  } else if (!left_down && !right_down && is_back(x, y)) {
    complete_strand(true);
  }
}

/// A ring around the start tells that the strand will be closed.
void draw_closing_mark() {
  if (!sketching || !closes || strand.beads.empty()) return;
  const Vector3 centre = strand.beads[0];
  const double radius = closing_radius() / std::max(pixels_between(centre, centre + kAxisX), 1e-9);
  glPushAttrib(GL_ENABLE_BIT | GL_LINE_BIT | GL_CURRENT_BIT);
  glDisable(GL_LIGHTING);
  glDisable(GL_DEPTH_TEST);
  glLineWidth(2);
  glColor3d(1, 0.9, 0.2);
  glBegin(GL_LINE_LOOP);
  for (int i = 0; i < 24; ++i) {
    const double angle = 2 * kPi * i / 24;
    glVertex3d(centre.x + radius * std::cos(angle), centre.y + radius * std::sin(angle), centre.z);
  }
  glEnd();
  glPopAttrib();
}

void show_hidden_components() {
  for (int i = 0; i < link.component_count; ++i) link.component[i].flags &= ~kHiddenFlag;
}

std::optional<SavedLook> look_before;
int number_before = 0;  // of the link
constexpr Borrower kSketch{.give_back = sketch_finish,
                           .after_reset = [] { set_panel_last_subpanel(int(panel_mask(kSketchPanel))); }};

}  // namespace

void sketch_start() {
  if (sketching) return;
  borrow_scene(kSketch);
  store_undo_step();
  look_before.emplace();
  number_before = link_number;
  items_before = special_modes;
  camera_before = view;
  special_modes &= kSpecialGrid;
  knot_drawing_mode = kCylinderLayer | kBeadLayer;
  par.cradius = 0.25, par.bradius = 0.35;  // it is well seen which strand passes over
  sketching = sketching_heights = true;
  strand.clear();
  drawn.reset();
  first_drawn = link.component_count;
  left_open = -1;
  left_down = right_down = closes = has_hidden = false;
  above = true;
  par.trx = par.try_ = par.trz = 0;
  use_sketch_view();
  suggest_threshold();
  set_interaction_mode(kSketching);
}

void sketch_finish() {
  if (!sketching) return;
  // It comes here again. The link's own settings come back only when all of this is over.
  if (scene_borrower() == &kSketch) return end_borrowing();
  const SameUndoStep of_sketch;
  if (strand_in_progress()) {
    if (strand.beads.size() < 3) strand.clear();
    complete_strand(true);
  }
  sketching = sketching_heights = false;
  const bool has_drawn = link.component_count > first_drawn;  // else the link stays as it is
  if (has_drawn || has_hidden) show_hidden_components();
  if (has_drawn) {
    if (sketch_settings.auto_split) split_long_cylinders(kLongCylinder);
    if (par.clas && link.bead_count > 0) centre_link();
  }
  const double between_hues = par.hincr;  // follows from the number of strands
  const double sketch_zoom = par.vscale;
  look_before->put_back();
  par.hincr = between_hues;
  const bool other_link = has_drawn || link_number != number_before;
  if (other_link && sketch_zoom < par.vscale) zoom_out_to_link();  // it was drawn or loaded at a wider view
  // A surface of the knot before would be seen in place of the new one.
  if (link.component_count > first_drawn && knot_drawing_mode == kFourDLayer) knot_drawing_mode = kTubeLayer;
  special_modes = items_before;
  restore_camera(camera_before);
  if (interaction_mode() == kSketching) set_interaction_mode(kViewing);
  if (current_panel() == panel_mask(kSketchPanel)) set_panel_last_subpanel(int(panel_mask(kMainPanel)));
  knot_changed();
}

void sketch_delete_all() {
  delete_all_components();
  first_drawn = 0;
  left_open = -1;
}

void sketch_delete_last_bead() {
  if (link.component_count == 0) return;
  undo_checkpoint();
  // A complete strand is taken up again.
  left_open = -1;
  drawn = KeptComponent(link.component_count - 1);
  first_drawn = std::min(first_drawn, link.component_count - 1);
  link.component[link.component_count - 1].closed = false;
  strand_in_progress();
  strand.drop_last();
  show_strand(false);
  if (!strand.beads.empty()) remember_end();
}

void sketch_close_component(bool closed) {
  if (strand_in_progress() && strand.beads.size() >= (closed ? 3 : 2)) complete_strand(closed);
}

void sketch_hide_toggle() {
  const int complete = strand_in_progress() ? strand_index : link.component_count;
  bool hidden = false;
  for (int i = 0; i < complete; ++i) hidden |= link.component[i].hidden();
  has_hidden = true;
  show_hidden_components();
  if (!hidden)
    for (int i = 0; i < complete; ++i) link.component[i].flags |= kHiddenFlag;
}

void register_sketch_mode() {
  register_interaction_mode(kSketching, {.leave = sketch_finish, .mouse = sketch_mouse, .motion = sketch_motion});
  on_draw(DrawStep::SceneObjects, draw_closing_mark);
  add_reset_hook(ResetStep::Sketch, [] { sketch_settings.auto_split = 0; });
}

}  // namespace vortikal
