/*
 * Makes tangle holders out of the link's open ends, by mouse clicks or from the list of sites. A
 * click takes the four nearest ends: if none is in a holder they make a new one, if all share one
 * it can be changed with the keys, and a mixture is refused. New holders go through the `tholder`
 * command, so they meet the same tests as typed ones. `tholderAutoSelectOld` sends its points
 * through `pick` like clicks, while `tholderAutoSelect` uses the ends that the sites name.
 */
#include "tangle/holders/holder_picking.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <optional>
#include <span>
#include <vector>

#include <GL/freeglut.h>

#include "app/shell/modes.h"
#include "app/shell/windows.h"
#include "command/command.h"
#include "construct/shaping/cutting.h"
#include "core/kept.h"
#include "core/link.h"
#include "core/numbers.h"
#include "core/output.h"
#include "render/camera/camera.h"
#include "render/camera/trackball.h"
#include "tangle/holders/holders.h"

namespace vortikal {

namespace {

bool picking = false;
bool quiet = false;  ///< holders are placed by the program

using FourBeads = std::array<int, 4>;

/// The free ends that lie nearest to a place of the window, hidden ones too, since a crossing needs all of its four;
/// nothing when there are fewer.
std::optional<FourBeads> nearestOpenEnds(double x, double y) {
  std::vector<std::pair<double, int>> ends;
  for (int bead = 0; bead < link.bead_count; ++bead) {
    if (!bead_is_open_end(bead)) continue;
    const Vector3 p = view_project(link.position[bead]);
    // The squares sort like the distances themselves, so no root is needed. At equal distances the
    // second part of the pair decides, and the lower bead comes first.
    ends.emplace_back((p.x - x) * (p.x - x) + (p.y - y) * (p.y - y), bead);
  }
  // The partial sort below needs four entries. `pick` takes the empty result as the end of the
  // selection.
  if (ends.size() < 4) return {};
  std::partial_sort(ends.begin(), ends.begin() + 4, ends.end());
  return FourBeads{ends[0].second, ends[1].second, ends[2].second, ends[3].second};
}

/// Counter-clockwise in the window, from the direction of x on.
void order_around_middle(FourBeads& beads) {
  Vector3 middle;
  for (int bead : beads) middle += view_project(link.position[bead]) / 4;
  const auto angle = [&](int bead) {
    const Vector3 p = view_project(link.position[bead]) - middle;
    const double a = std::atan2(p.y, p.x);
    // Moves the angles above 0 and up to a full turn. Ends at 45, 135, -135 and -45 degrees become
    // 45, 135, 225 and 315, so the north-east one is first, the order in which
    // `put_tangles_in_template` reads a holder's beads. An end exactly to the right counts as 360
    // degrees and comes last.
    return a <= 0 ? a + 2 * kPi : a;
  };
  std::ranges::sort(beads, {}, angle);
}

std::string holder_line(std::span<const int> beads) {
  return text_printf("tholder %d %d %d %d", beads[0], beads[1], beads[2], beads[3]);
}

void create_new_tangle_holder_by_selection(FourBeads beads) {
  order_around_middle(beads);
  const std::string line = holder_line(beads);
  if (!quiet) {
    output_textf("\n *** creating new tangle holder with beads %d %d %d %d\n", beads[0], beads[1], beads[2], beads[3]);
    output_text(line + "\n");
  }
  execute_command(line);
}

void change_holder(int holder, int modifiers) {
  const bool shift = modifiers & GLUT_ACTIVE_SHIFT, control = modifiers & GLUT_ACTIVE_CTRL;
  // A click without a key leaves a finished holder alone. `tholderAutoSelectOld` passes 0 for the
  // keys, so its points can't alter one either.
  if (!shift && !control) return;
  const std::string line = text_printf(shift && control ? "tholder flip %d"
                                       : shift          ? "tholder hand %d"
                                                        : "tholder shift %d 1",
                                       holder);
  execute_command(line);
  output_text(line + "\n");
}

/// x and y are pixels from the lower left corner.
void pick(double x, double y, int modifiers) {
  const std::optional<FourBeads> beads = nearestOpenEnds(x, y);
  if (!beads) return exit_tangle_holder_select();
  FourBeads holder;
  // Replaces each end by the number of its holder, negative when it is in none.
  std::ranges::transform(*beads, holder.begin(), tangle_holder_containing_bead);
  if (std::ranges::all_of(holder, [](int h) { return h < 0; })) {
    create_new_tangle_holder_by_selection(*beads);
  } else if (std::ranges::all_of(holder, [&](int h) { return h == holder[0]; })) {
    change_holder(holder[0], modifiers);
  } else {
    output_text("\nfour closest beads are in different tangle holders!\nignoring selection...\n");
  }
}

void mouse_tangle_holder_select(int button, int state, int x, int y) {
  // Acts when the button is let go, so a click counts once. Numbers above the right button, as
  // freeglut gives for the wheel, are ignored.
  if (state != GLUT_UP || button > GLUT_RIGHT_BUTTON) return;
  if (button != GLUT_LEFT_BUTTON) return exit_tangle_holder_select();
  // `pick` projects the beads into the window, so the matrices have to be up to date before it
  // runs.
  refresh_view_matrices();
  // GLUT counts y from the top: in a window 600 high, 100 becomes 500.
  pick(within_half(x), windows[kViewWindow].height - y, input_modifiers());
}

/// A red sphere at the point and a row of green ones along its angle.
void show_point(const TangleSite& point) {
  constexpr double kStep = 0.22;
  for (int k = 0; k <= 10; ++k) {
    // The spheres reach from the point itself at k = 0 to 2.2 away at k = 10.
    const Vector3 at = point.place + k * kStep * Vector3{std::cos(point.angle), std::sin(point.angle), 0};
    execute_commandf("scenery object eobj/%csphere %f %f %f", k == 0 ? 'r' : 'g', at.x, at.y, 0.0);
  }
}

}  // namespace

void tangle_holder_select() {
  // An open component has no more than two ends, so fewer than two components can't supply the
  // four of a holder.
  const auto open = std::count_if(link.component.begin(), link.component.begin() + link.component_count,
                                  [](const ComponentRecord& c) { return !c.closed; });
  if (open < 2) return report_message("!not enough open-ended components!");
  read_own_script("tholder_select.vxc");
  output_text(
      "\n\n *** Create tangle holders by left clicking the mouse near the locations where you want tangle "
      "holders.\n     Exit by right clicking.\n\n");
  set_interaction_mode(kTangleHolders);
  picking = true;
}

void exit_tangle_holder_select() {
  if (!picking) return report_message("!not selecting tangle holders");
  picking = false;
  set_interaction_mode(kViewing);
  output_text("tangle holder selection ended\n");
}

void tholderAutoSelectOld() {
  if (!windows_exist_for("tholder oauto")) return;
  const std::vector<TangleSite> sites = tholder_point_list();
  if (sites.empty()) return report_message("!no point list set");
  // Holds during the whole loop, so that `create_new_tangle_holder_by_selection` doesn't print its
  // lines.
  const Kept quietly(quiet, true);
  refresh_view_matrices();
  int number = 0;
  for (const TangleSite& point : sites) {
    if (par.verbose > 0)
      output_textf("%d: %.3f,%.3f  angle = %.0f\n", number, point.place.x, point.place.y, point.angle / kDegree);
    ++number;
    // The place is projected and then picked like a click, so the ends that are found depend on
    // the present view.
    const Vector3 at = view_project(point.place);
    pick(at.x, at.y, 0);
  }
}

void tholderAutoSelect() {
  const std::vector<TangleSite> sites = tholder_point_list();
  if (sites.empty()) return report_message("!no point list set");
  if (par.verbose >= 3) {
    for (const char* line : {"scenery init", "scenery on", "scenery dscale 0.1"}) execute_command(line);
    int number = 0;
    for (const TangleSite& site : sites) {
      output_textf("%d: %.3f,%.3f,%.3f  angle = %f, type = %d\n", number++, site.place.x, site.place.y, site.place.z,
                   site.angle, site.type);
      show_point(site);
    }
  }
  // Every site is counted as a new holder: 5 holders and 8 sites ask for 13. The limit is tested
  // again after the request, and if it is still too low, no holder is made at all.
  if (const int needed = int(tangle_holders.size() + sites.size()); needed > most_tangle_holders()) {
    tholder_alloc(needed);
    if (needed > most_tangle_holders()) return;
  }
  bool shared = false;
  for (const TangleSite& site : sites) {
    // The order of the beads doesn't matter: a holder with 2 3 4 1 stands for a site with 1 2 3 4.
    const auto stands_here = [&](const TangleHolder& h) { return std::ranges::is_permutation(h.bead, site.ends); };
    if (std::ranges::any_of(tangle_holders, stands_here)) continue;  // as after a second time
    // Asked before the command runs, since afterwards the ends would be found in the new holder
    // itself. A shared end doesn't stop the loop; it is reported once after it.
    shared |= std::ranges::any_of(site.ends, [](int bead) { return tangle_holder_containing_bead(bead) >= 0; });
    const std::string line = holder_line(site.ends);
    if (par.verbose >= 3) output_text(line + "\n");
    execute_command(line);
  }
  if (shared) report_message("!some tangle holders share ends: cut the crossings with a smaller radius");
}

void register_holder_picking() {
  register_interaction_mode(kTangleHolders, {.leave = [] { picking = false; },  // also by Escape
                                             .mouse = mouse_tangle_holder_select});
}

}  // namespace vortikal
