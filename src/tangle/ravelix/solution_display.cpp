#include "tangle/ravelix/solution_display.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <string>
#include <utility>
#include <vector>

#include <GL/gl.h>

#include "app/shell/display.h"
#include "app/shell/modes.h"
#include "app/shell/windows.h"
#include "command/command.h"
#include "command/lending.h"
#include "command/parameters.h"
#include "command/reset.h"
#include "core/borrowing.h"
#include "core/kept.h"
#include "core/link.h"
#include "core/numbers.h"
#include "core/output.h"
#include "core/program.h"
#include "core/strings.h"
#include "dynamics/measures/shape_measures.h"
#include "dynamics/relax/integrators.h"
#include "knotio/collections/history.h"
#include "knotio/objects/snapshots.h"
#include "panel/toolkit/panel_window.h"
#include "render/camera/camera.h"
#include "render/camera/trackball.h"
#include "render/draw/draw_knot.h"
#include "render/specials/scene_strings.h"
#include "render/specials/special_items.h"
#include "render/specials/special_options.h"
#include "render/view/stereo.h"
#include "tangle/calculator/calculator.h"
#include "tangle/calculator/tangle.h"
#include "tangle/calculator/templates.h"
#include "tangle/ravelix/ravelix.h"
#include "tangle/ravelix/ravelix_panel.h"

namespace vortikal {

int ravelix_autoset_sphere_radius = 1;
double ravelix_autoset_sphere_radius_value = 2;

namespace {

/// What `cyl-rad` is set to; the pictures show it as their own `strand_radius`.
constexpr double tsolver_cyl_rad = 1.7;
constexpr double kStartScale = 0.35;  ///< at this zoom each picture fills its quarter
constexpr int kLineHeight = 20;

struct Quadrant {
  const char *word, *snapshot;
  LinkModel content{};
  double circle_radius = 1;
  Vector3 circle_centre{};
  Box extent{};  ///< of the strands and the ring
  double strand_radius = tsolver_cyl_rad;
};
std::array<Quadrant, 4> quadrants{{{"ul", ".ul"}, {"ur", ".ur"}, {"ll", ".ll"}, {"lr", ".lr"}}};

/// Texts stand below the upper edge, below the middle and above the lower edge.
struct Texts {
  int rows = 0;  ///< equation boxes so far
  std::array<int, 3> y{-kLineHeight, kLineHeight, kLineHeight};
  int strings = 0;
  /// The pixels that the lines of a row take.
  int height(std::size_t row) const { return std::abs(y[row]) - kLineHeight / 2; }
};
Texts texts;
double tangcalc_scale = kStartScale;
Vector3 pictures_shift;  ///< by the mouse, as that of a link in the whole window

/// All quarters are seen from the front, wherever the eye that sees the link has gone, and so the mouse turns them.
struct PictureCamera {
  static constexpr double kFov = 20;  ///< narrow, so that a tangle that is turned stays in its quarter
  const FrontView front{kFov};
};

void close_display() {
  if (interaction_mode() == kQuadrants) set_interaction_mode(kViewing);
}
/// The quarters, or a text that tells why there are none. On the page Export a picture is made of them.
constexpr Borrower kDisplay{.give_back = close_display,
                            .ends_at = kNewLink | kLinkEdited | kPageLeft,
                            .own_panels = panel_mask(kRavelixPanel) | panel_mask(kExportPanel),
                            .hides_link = true};

std::string row_place(int row) {
  const std::string y = std::to_string(texts.y[row]);
  return row == 0 ? y : row == 1 ? "cm+" + y : "+" + y;
}
void add_string(const std::string& x, int row, const std::string& text, const std::string& command = "") {
  std::vector<std::string> words{"nstring", x, row_place(row), text, std::to_string(texts.strings++)};
  if (!command.empty()) words.push_back(command);
  run_command(CommandWords(std::move(words)));
}

constexpr double kRingOuter = 20.0 / 19;

void build_tangle(const std::string& expression, Quadrant& quadrant, bool with_ring) {
  clear_link();  // a tangle that is refused has no picture
  {
    const Kept users_tangles(tangle_stack, {});  // or the operator `o' would combine them, too
    evaluate_own_expression(expression);
    while (!tangle_stack.empty()) remove_first_tangle();
  }
  quadrant.circle_radius = tsolver_circle_scale;
  quadrant.circle_centre = tsolver_circle_loc;
  // At a crossing the strands pass at the depth of the lower one. Thicker than this they would melt together.
  quadrant.strand_radius = std::min(tsolver_cyl_rad, 0.36 * std::min(std::abs(par.tgzlow), std::abs(par.tgspace)));
  Box& box = quadrant.extent = knot_bbox();
  for (int axis = 0; with_ring && axis < 2; ++axis) {
    const double middle = quadrant.circle_centre[axis], reach = kRingOuter * quadrant.circle_radius;
    box.low[axis] = std::min(box.low[axis], middle - reach), box.high[axis] = std::max(box.high[axis], middle + reach);
  }
  quadrant.content = link;
  snapshot_store(quadrant.snapshot);
}

/// The first holder of the solver's template gets mass 0 when its beads shall stay.
void tangle_template_set_masses() {
  TangleTemplate* pattern = sum_template();
  if (!pattern) return report_message("!tangle template `s' not installed");
  const int holders = int(pattern->holders.size());
  if (holders != 2) return report_messagef("!tangle template has wrong number (%d) of tangle holders", holders);
  pattern->holders[0].mass = tangle_solver.set_bead_masses ? 0 : 1;
}

void draw_ring(const Quadrant& quadrant) {
  constexpr int kSides = 33;
  glDisable(GL_LIGHTING);
  gl_text_colour(0xffffffff);  // white, or what is readable in its place
  glBegin(GL_QUAD_STRIP);
  for (int k = 0; k <= kSides; ++k) {
    const double angle = 2 * kPi * k / kSides;
    for (const double r : {1.0, kRingOuter}) {
      const Vector3 p =
          quadrant.circle_centre + quadrant.circle_radius * r * Vector3{std::cos(angle), std::sin(angle), 0};
      glVertex3d(p.x, p.y, p.z);
    }
  }
  glEnd();
  glEnable(GL_LIGHTING);
}

/// Brings the picture into what the texts leave free of a quarter of this size, turned and zoomed by the user.
void place_in_quarter(const Quadrant& quadrant, int width, int height, int text_above, int text_below) {
  constexpr double kFilled = 0.88;  // near strands look larger
  const double unit = drawn_pixels_per_unit(), free = std::max(height - text_above - text_below, height / 3);
  const Vector3 size = quadrant.extent.high - quadrant.extent.low + 2 * quadrant.strand_radius * Vector3{1, 1, 1};
  const double scale = kFilled * std::min(width / size.x, free / size.y) / unit * tangcalc_scale / kStartScale;
  const Vector3 middle = vec_midpoint(quadrant.extent.low, quadrant.extent.high);
  glTranslated(0, (text_below - text_above) / 2. / unit, 0);
  const ParameterValues start;  // whose view has twice the pixels of a quarter
  const Vector3 shift = 2 * std::tan(par.fov / 2 * kDegree) / std::tan(start.fov / 2 * kDegree) * pictures_shift;
  glTranslated(shift.x, shift.y, shift.z);
  glMultMatrixd(view.rotation_matrix.m.data());
  glScaled(scale, scale, scale);
  glTranslated(-middle.x, -middle.y, -middle.z);
}

/// The drawing functions know one link only, which is another one while this lives.
struct ShownLink {
  explicit ShownLink(LinkModel& content) : content(content) { std::swap(link, content); }
  ~ShownLink() { std::swap(link, content); }
  LinkModel& content;
};

void draw_quarters(int corner, int width, int height) {
  constexpr SpecialModes kOfUsersLink = kSpecialTangleHolders | kSpecialWorms | kSpecialLatticeSites | kSpecialSphere;
  const Kept items(special_modes, special_modes & ~kOfUsersLink);
  for (std::size_t k = 0; k < quadrants.size(); ++k) {
    Quadrant& quadrant = quadrants[k];
    const bool left = k % 2 == 0, upper = k < 2;
    glViewport(corner + (left ? 0 : width / 2), upper ? height / 2 : 0, width / 2, height / 2);
    if (quadrant.content.bead_count == 0) continue;
    glPushMatrix();
    place_in_quarter(quadrant, width / 2, height / 2, upper ? texts.height(0) : 0, texts.height(upper ? 1 : 2));
    const ShownLink shown(quadrant.content);
    {
      const double part = quadrant.strand_radius / tsolver_cyl_rad;
      const Kept sradius(par.sradius, part * par.sradius), cradius(par.cradius, part * par.cradius);
      draw_knot();
    }
    if (left) draw_ring(quadrant);
    draw_special_items();
    glPopMatrix();
  }
  glViewport(corner, 0, width, height);
  view.cache_state = kCacheStale;
  run_draw_steps(DrawStep::Texts, DrawStep::Texts);
}

void tangle_solution2_display_function() {
  const WindowRecord& window = windows[kViewWindow];
  const SilentScope silent;
  gl_clear_colour_packed(par.background);
  glClear(GL_COLOR_BUFFER_BIT | GL_DEPTH_BUFFER_BIT);
  // In stereo both eyes see the same, each in its half of the window if that is split.
  back_to_single_eye();
  const PictureCamera camera;
  const int width = std::max(window.mouse_width, 1);
  Matrix4 projection;
  glGetDoublev(GL_PROJECTION_MATRIX, projection.m.data());
  glMatrixMode(GL_PROJECTION);
  glPushMatrix();
  glLoadIdentity();
  glScaled(double(window.width) / width, 1, 1);
  glMultMatrixd(projection.m.data());
  glMatrixMode(GL_MODELVIEW);
  const bool fog = glIsEnabled(GL_FOG);
  glDisable(GL_FOG);          // which counts from the other eye
  glEnable(GL_SCISSOR_TEST);  // or letters would reach into the other half
  for (int corner = 0; corner + width <= window.width; corner += width) {
    glScissor(corner, 0, width, window.height);
    draw_quarters(corner, width, window.height);
  }
  glDisable(GL_SCISSOR_TEST);
  if (fog) glEnable(GL_FOG);
  glMatrixMode(GL_PROJECTION);
  glPopMatrix();
  glMatrixMode(GL_MODELVIEW);
  glViewport(0, 0, window.width, window.height);
  view.cache_state = kCacheStale;
  show_view_frame();
}

void press_pictures(int button, int state, int x, int y) {
  const PictureCamera camera;
  trackball_mouse(button, state, x, y);
}
void drag_pictures(int x, int y) {
  const PictureCamera camera;
  trackball_motion(x, y);
}
void enter_quadrants() {
  pictures_shift = {};
  trackball_bind_targets(&tangcalc_scale, &pictures_shift.x, &pictures_shift.y, &pictures_shift.z);
}
void leave_quadrants() {
  trackball_bind_targets(&par.vscale, &par.trx, &par.try_, &par.trz);
  end_borrowing(kDisplay);
}

}  // namespace

void zoom_out_for_link(double up, double across) {
  if (link.bead_count == 0) return;
  const Box box = knot_bbox();
  const Vector3 seen = usual_half_extents();
  const double needed =
      std::max(std::max(box.high.y, -box.low.y) / (up * seen.y), std::max(box.high.x, -box.low.x) / (across * seen.x));
  if (needed * par.vscale > 1) par.vscale = 1 / needed;
}

void forget_solution() {
  tangle_solver.num_solutions = 0;
  for (Quadrant& quadrant : quadrants) quadrant.content = {};
}

void end_solution_display(const CommandWords&) {
  borrow_scene(kDisplay);
  forget_solution();
  if (interaction_mode() != kQuadrants) set_interaction_mode(kQuadrants);
}

void start_solution_display(const CommandWords& line) {
  borrow_scene(kDisplay);
  const LinkSettings of_answer(LinesOf::Answer);  // also when the line is typed
  forget_solution();
  if (line.count() >= 5) {
    tangle_solver.num_solutions = line.integer(2);
    tangle_solver.num_free_params = line.integer(3);
    tangle_solver.name_i = line.word(4)[0];
    tangle_solver.name_j = line.word(5)[0];
    tangle_solver.can_browse = true;
    if (tangle_solver.num_free_params != 1 && tangle_solver.num_free_params != 2)
      report_messagef("!Bad value of %d for num free params.", tangle_solver.num_free_params);
    param_set("cyl-rad", tsolver_cyl_rad);
    if (interaction_mode() != kQuadrants) set_interaction_mode(kQuadrants);
  } else {
    report_message("!Needs four parameters.");
  }
  texts = {};
  for (const char* command : {"spec +vwt", "txt init", "nstring"}) execute_command(command);
  output_text("\n");
  tangle_template_set_masses();
}

void add_solution_text(const CommandWords& line) {
  if (texts.rows > 2) return;
  // The first formula of a row stands between the two buttons, or above them when it is too long.
  constexpr int kButtonsReach = 70;  // pixels from both sides
  int& y = texts.y[texts.rows];
  if (y == kLineHeight && program.graphics &&
      text_width_current(line.word(2)) > windows[kViewWindow].mouse_width - 2 * kButtonsReach)
    y += 3 * kLineHeight / 2;
  add_string("cm", texts.rows, line.word(2));
  y += texts.rows == 0 ? -kLineHeight : kLineHeight;
}

void add_equation_box(const CommandWords& line) {
  const int row = texts.rows++;
  if (row > 1) return;
  const TangleTemplate* sum = sum_template();
  TangleTemplate* users = find_tangle_template('s');
  if (!sum || !users) return;
  const Kept users_template(*users, *sum);
  const SilentScope silent;
  const LinkSetAside users_link;
  Quadrant &left = quadrants[2 * row], &right = quadrants[2 * row + 1];
  build_tangle(line.word(2), left, true);
  build_tangle(line.word(3), right, false);
  add_string("+30", row + 1, "Get", std::string("tsolver get ") + left.word);
  add_string("-50", row + 1, "Get", std::string("tsolver get ") + right.word);
}

void tsolver_get(const CommandWords& line) {
  const auto quadrant =
      std::ranges::find_if(quadrants, [&](const Quadrant& q) { return match_abbrev_nocase(line.word(2), q.word); });
  if (quadrant == quadrants.end()) {
    report_messagef("!unknown option `%s', choose from ul ur ll lr", line.word(2).c_str());
  } else if (tangle_solver.num_solutions == 0 || quadrant->content.bead_count == 0 ||
             !snapshot_exists(quadrant->snapshot)) {  // a reset has forgotten it
    report_message("!Nothing to get.");
  } else {
    const bool left = (quadrant - quadrants.begin()) % 2 == 0;
    const bool automatic = ravelix_autoset_sphere_radius || tangle_solver.mode == 2;
    const double sphere_radius = automatic ? quadrant->circle_radius : ravelix_autoset_sphere_radius_value;
    const auto show = [left, centre = quadrant->circle_centre, sphere_radius, tube = quadrant->strand_radius] {
      const LinkSettings of_tangle;
      if (left) utility_sphere = {centre, sphere_radius};
      param_set("cyl-rad", tube);
      zoom_out_for_link(0.87, 0.87);
      execute_command(left ? "sphere on" : "sphere off");
      for (const char* command : {"fixcofm=f", "spec -vwt", "txt init", "select init"}) execute_command(command);
    };
    end_borrowing();
    set_interaction_mode(kViewing);
    snapshot_restore(quadrant->snapshot);
    if (panel_ready()) set_panel(panel_mask(kRavelixPanel), 1u << 1);
    show();
    history_save_knot(show);
    constexpr int kHints = 4;
    static int gets = 0;
    if (gets++ < kHints) output_text("\n\nMore options to control the dynamics can be found on the `Dyna' panel.\n\n");
  }
  execute_command("glue init");
}

void register_solution_display() {
  add_reset_hook(ResetStep::Others, [] { tangcalc_scale = kStartScale; });
  register_interaction_mode(kQuadrants, {.enter = enter_quadrants,
                                         .leave = leave_quadrants,
                                         .display = tangle_solution2_display_function,
                                         .mouse = press_pictures,
                                         .motion = drag_pictures});
}

}  // namespace vortikal
