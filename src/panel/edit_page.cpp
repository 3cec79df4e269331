/*
 * Builds the Edit page of the control panel and hands the mouse in the view window over to editing
 * while the page is shown. The build functions bind the controls directly to `edit_settings`,
 * `par` and a few variables of this page, so a changed value needs no copying; callbacks serve
 * where something must follow, such as a redraw or another edit action. `edit_panel_enter` and
 * `edit_panel_leave` form a pair around `mode_before`, the interaction mode to go back to.
 */
#include "panel/edit_page.h"

#include "app/modes.h"
#include "core/output.h"
#include "core/parameters.h"
#include "core/program.h"
#include "dynamics/relax/relax.h"
#include "panel/edit_mode.h"
#include "panel/edit_movement.h"
#include "panel/edit_settings.h"
#include "panel/main_panel.h"
#include "panel/panel_window.h"
#include "panel/select_command.h"
#include "render/specials/special_items.h"

namespace vortikal {

// `build_display` reads this pointer once, when the page is built; set later, it leaves the
// scenery slider disabled.
double* scenery_scale = nullptr;

namespace {

constexpr unsigned kEdit = panel_mask(kEditPanel);

// Null until `build_movement` has run. `target_changed` uses both unchecked, so they are created
// before the group that calls it.
PanelObject *region_size = nullptr, *region_decay = nullptr;
/// The constraint as the two groups show it; a choice in one takes back that in the other.
int single_axis = kFreeMovement, axis_pair = 0;

// `mask` has one bit for each label, in their order: 1, 2, 4 and so on.
PanelObject* add_group(int style, int* mask, std::string_view labels, void (*callback)(int, int*), double x, double y,
                       double width, double height) {
  return new_radio(style, mask, labels, callback, kEdit, x, y, width, height);
}
PanelObject* add_slider(int flags, double* value, int* int_value, std::string_view label, void (*callback)(), double x,
                        double y, double width, double min, double max) {
  return new_slider(flags | kHorizontal, value, int_value, label, callback, kEdit, x, y, 10, width, min, max);
}
void add_label(std::string_view text, double x, double y) {
  new_label(text, kEdit, x, y, 40, 10);
}

void target_changed(int, int* moves) {
  // Whole components have no neighbours that could follow.
  region_size->enabled = region_decay->enabled = *moves == 2;
}
// The group has written `edit_settings.action` directly; this makes it the current action, or puts
// that off until the release if an edit is under way.
void operation_changed(int, int*) {
  restore_edit_action();
}
void show_changed(int, int*) {
  redisplay_view();
}

// The low five bits are the single-axis group, the bits above them the pairs. " yz" has mask 2 and
// arrives as 2 << 5 = 64, which gives `single_axis` 0 and `axis_pair` 2, so the first group shows
// no choice.
void set_constraint(int constraint) {
  edit_settings.constraint = constraint;
  single_axis = constraint & 31, axis_pair = constraint >> 5;
  show_movement_constraints();
  redisplay_view();
}
void set_single_axis_constraint(int, int* mask) {
  set_constraint(*mask);
}
void set_axis_pair_constraint(int, int* mask) {
  set_constraint(*mask << 5);
}

// The number stays and only its unit changes: with a radius of 2, an offset of 0.5 moves the
// centre by 0.5 in the first mode and by 1 in the second.
void offset_changed(int, int* mode) {
  output_textf("\n\n *** Centre of the added loop will be offset by %.3f ", edit_settings.offset);
  output_text(*mode == 2 ? "times the radius of the loop.\n" : "absolute units (independent of the radius).\n");
}

void build_movement() {
  EditSettings& s = edit_settings;
  new_label("Edit", kEdit, 4, 275, 40, 10);
  add_label("Region of", 4, 260);
  region_size = add_slider(kLinear, nullptr, &par.roisize, " roisize", nullptr, 30, 263, 126, 0, 15);
  add_label("influence", 4, 254);
  region_decay = add_slider(kExponential, &par.roidecay, nullptr, " roidecay", nullptr, 30, 251, 126, 0.05, 1);
  add_group(0, &s.moves, " move components| move beads", target_changed, 4, 234, 5, 15);
  add_group(1, &s.prohibit_unsafe, " prohibit unsafeness", nullptr, 59, 242, 7, 7);
  add_group(1, &s.join_open_ends, " join open ends", nullptr, 59, 234, 7, 7);

  // Height of one row in a group, so a group with n labels is n times as high: six give 41.142. As
  // y is the lower edge, 181.858 + 41.142 puts the top at 223, and a new label means a lower y as
  // well.
  constexpr double kBox = 6.857;
  add_label("Default operation:", 4, 223);
  add_group(0, &s.action,
            " move bead/cyl - m| del bead/cyl - d| split cyl - s| add loop - u| length/angle - a| flex bead - f",
            operation_changed, 4, 181.858, kBox, 41.142);
  // Without a mask and disabled, this group only displays its text. Its top, 154.43 + 27.428,
  // meets the bottom of the group above.
  add_group(0, nullptr, " pivot - p| crankshaft - k| swirl - i| change xing - x", nullptr, 4, 154.43, kBox, 27.428)
      ->enabled = false;
  add_label("Show:", 54.667, 223);
  add_group(1, &s.show, " help text| cylinder length| position| comp. handles| edge angle| turning angle", show_changed,
            54.667, 181.858, kBox, 41.142);
  add_label("Movement constraint:", 105.333, 223);
  add_group(0, &single_axis, " none| x| y| z| r", set_single_axis_constraint, 105.333, 188.715, kBox, 34.285);
  // Starts one row below the top of its neighbour, which places " xy" beside " x" and not beside "
  // none".
  add_group(0, &axis_pair, " xy| yz| zx", set_axis_pair_constraint, 119.047, 195.572, kBox, 20.571);
}

void build_loops() {
  EditSettings& s = edit_settings;
  static int fixed = 1;  // a loop's size follows from both numbers, so neither can be left open
  add_label("Add loop constraints:", 4, 144.83);
  add_group(1, &fixed, " fix at", nullptr, 5, 132.83, 7, 7)->enabled = false;
  // Fewer than 3 beads make no polygon, and `compute_loop_frame` divides by the sine of pi /
  // beads, which nearly vanishes for 1.
  add_slider(kExponential, nullptr, &s.loop_beads, " Nbead", nullptr, 25, 132.83, 131, 3, 22);
  add_group(1, &fixed, " fix at", nullptr, 5, 120.83, 7, 7)->enabled = false;
  add_slider(kExponential, &s.loop_edge, nullptr, " Edge len", nullptr, 25, 120.83, 131, 0.3, 5);
  add_group(0, &s.offset_mode, " abso| frac", offset_changed, 4, 105.33, 6.857, 13.714);
  add_slider(kLinear, &s.offset, nullptr, " offset", nullptr, 25, 106.83, 131, -2, 2);
}

void build_display() {
  const PackedColour colour = panel_colours.default_button;
  add_label("Display", 4, 94.83);
  auto add_button = [colour](std::string_view label, void (*run)(int), double x) {
    new_button(nullptr, run, 0, label, {}, colour, colour, kEdit, x, 82.83, 35, 10);
  };
  add_button(
      "smooth tubes", [](int) { show_smooth_tubes(); }, 4);
  add_button(
      "beads & cyls", [](int) { show_beads_and_cylinders(); }, 43);
  // Takes effect in `edit_panel_enter`, so ticking it doesn't alter the view at once.
  add_group(1, &edit_settings.change_style, " change to b & c when editing", nullptr, 84, 82.83, 7, 7);

  // Gives the scenery slider something to point to when there is no scenery. It is static because
  // the slider outlives this function.
  static double no_scenery = 1;
  struct Line {
    const char* label;
    int flags;
    double* value;
    int* int_value;
    void (*callback)();
    double min, max;
  };
  const Line lines[] = {
      {" vscale", kExponential, &par.vscale, nullptr, redisplay_if_dirty, 0.1, 2},
      {" ncur", kLinear, nullptr, &par.ncurve, tube_counts_changed, 1, 10},
      {" nseg", kLinear, nullptr, &par.nsegments, tube_counts_changed, 3, 12},
      {" cradius", kExponential, &par.cradius, nullptr, redisplay_if_dirty, 0.02, 2},
      {" bradius", kExponential, &par.bradius, nullptr, redisplay_if_dirty, 0.01, 1},
      {" scenery", kExponential, scenery_scale ? scenery_scale : &no_scenery, nullptr, redisplay_view, 0.25, 4}};
  // Six rows, 12 apart, run down from 68.83 to 8.83; a further row would end up below the panel's
  // edge at 0.
  double y = 68.83;
  for (const Line& line : lines) {
    PanelObject* slider =
        add_slider(line.flags, line.value, line.int_value, line.label, line.callback, 50, y, 106, line.min, line.max);
    // Compares addresses, not values. The integer sliders have a null `value` and so stay enabled.
    slider->enabled = line.value != &no_scenery;
    y -= 12;
  }
  // `bits` replaces the usual numbering by position with the flags of `special_items`. Its eleven
  // entries must keep the order of the eleven labels, or a box would switch another item.
  add_group(
      1, special_items, " labels| axes| grid| orientation| attitude| tholders| energy| euler| acn| rog| sphere",
      [](int, int*) { redisplay_view(); }, 4, 2.689, 30, 75.427)
      ->radio()
      ->bits = {kSpecialLabels,    kSpecialAxes,          kSpecialGrid,   kSpecialOrientation,
                kSpecialAttitude,  kSpecialTangleHolders, kSpecialEnergy, kSpecialEuler,
                kSpecialCrossings, kSpecialRog,           kSpecialSphere};
}

int mode_before = kViewing;

// The old mode is saved before `kEditing` is set; the other way round, leaving would return to
// editing. Selecting has to stop because `manipulating` is false as long as it goes on.
void edit_panel_enter() {
  if (edit_settings.change_style) show_beads_and_cylinders();
  mode_before = interaction_mode();
  set_interaction_mode(kEditing);
  stop_selecting();
  set_manipulate_callbacks(true);
  restore_edit_action();
  show_movement_constraints();
}
void edit_panel_leave() {
  set_manipulate_callbacks(false);
  // The user may have started something else meanwhile.
  if (interaction_mode() == kEditing) set_interaction_mode(mode_before);
}

}  // namespace

void register_edit_page() {
  register_panel_page({.panel = kEditPanel,
                       .build =
                           [] {
                             build_movement();
                             build_loops();
                             build_display();
                           },
                       .enter = edit_panel_enter,
                       .leave = edit_panel_leave,
                       .title = "Vortikal Edit"});
}

}  // namespace vortikal
