/*
 * Builds the edit page and switches the program into editing while the page is shown. The controls
 * write into edit_settings and par, and callbacks pass on what other code must hear about: the
 * chosen operation, the constraint, the tube counts. Entering saves the interaction mode, then
 * installs the mouse callbacks and pauses selecting; leaving undoes this, so the two functions
 * must stay a matching pair.
 */
#include "panel/pages/edit_page.h"

#include "app/shell/modes.h"
#include "core/borrowing.h"
#include "core/output.h"
#include "core/parameters.h"
#include "panel/editing/edit_mode.h"
#include "panel/editing/edit_movement.h"
#include "panel/editing/edit_settings.h"
#include "panel/editing/select_command.h"
#include "panel/pages/main_panel.h"
#include "panel/toolkit/page_builder.h"
#include "panel/toolkit/panel_window.h"
#include "render/specials/special_items.h"
#include "scenery/objects/scenery.h"

namespace vortikal {

namespace {

constexpr PageBuilder page{panel_mask(kEditPanel)};

// Both are null until build_movement has run; target_changed relies on them.
PanelObject *region_size = nullptr, *region_decay = nullptr;
/// The constraint as the two groups show it; a choice in one takes back that in the other.
int single_axis = kFreeMovement, axis_pair = 0;

// The choices are bits, so 2 is the second entry, `move beads`.
void target_changed(int, int* moves) {
  // Whole components have no neighbours that could follow.
  region_size->enabled = region_decay->enabled = *moves == 2;
}
// The choice is bound to the action in edit_settings, so the callback needs neither argument.
// Entering the page makes the same call.
void operation_changed(int, int*) {
  restore_edit_action();
}

// The lower five bits belong to none, x, y, z and r, the bits above to xy, yz and zx. Choosing z
// gives 8, which leaves the pair group at 0. Choosing yz gives 2 << 5 = 64, which leaves the
// single group at 0 and the pair group at 2.
void set_constraint(int constraint) {
  edit_settings.constraint = constraint;
  single_axis = constraint & 31, axis_pair = constraint >> 5;
  show_movement_constraints();
}
void set_single_axis_constraint(int, int* mask) {
  set_constraint(*mask);
}
void set_axis_pair_constraint(int, int* mask) {
  set_constraint(*mask << 5);
}

// The mode 2 is the second entry, `frac`. The message quotes the offset as it is now; moving the
// slider later prints nothing.
void offset_changed(int, int* mode) {
  output_textf("\n\n *** Centre of the added loop will be offset by %.3f ", edit_settings.offset);
  output_text(*mode == 2 ? "times the radius of the loop.\n" : "absolute units (independent of the radius).\n");
}

void build_movement() {
  EditSettings& s = edit_settings;
  page.label("Edit", 4, 275);
  page.label("Region of", 4, 260);
  region_size = page.slider(kLinear, par.roisize, " roisize", nullptr, 30, 263, 126, 0, 15);
  page.label("influence", 4, 254);
  region_decay = page.slider(kExponential, par.roidecay, " roidecay", nullptr, 30, 251, 126, 0.05, 1);
  page.choice(s.moves, " move components| move beads", target_changed, 4, 234, 15);
  page.boxes(s.prohibit_unsafe, " prohibit unsafeness", nullptr, 59, 242, 7);
  page.boxes(s.join_open_ends, " join open ends", nullptr, 59, 234, 7);

  // Stays 0 so that no entry is marked; the group is disabled and serves as a display.
  static int not_built = 0;
  page.label("Default operation:", 4, 223);
  page.choice(s.action,
              " move bead/cyl - m| del bead/cyl - d| split cyl - s| add loop - u| length/angle - a| flex bead - f",
              operation_changed, 4, 181.858, 41.142);
  page.choice(not_built, " pivot - p| crankshaft - k| swirl - i| change xing - x", nullptr, 4, 154.43, 27.428)
      ->enabled = false;
  page.label("Show:", 54.667, 223);
  page.boxes(s.show, " help text| cylinder length| position| comp. handles| edge angle| turning angle", nullptr, 54.667,
             181.858, 41.142);
  page.label("Movement constraint:", 105.333, 223);
  page.choice(single_axis, " none| x| y| z| r", set_single_axis_constraint, 105.333, 188.715, 34.285);
  page.choice(axis_pair, " xy| yz| zx", set_axis_pair_constraint, 119.047, 195.572, 20.571);
}

void build_loops() {
  EditSettings& s = edit_settings;
  static int fixed = 1;  // a loop's size follows from both numbers, so neither can be left open
  page.label("Add loop constraints:", 4, 144.83);
  page.boxes(fixed, " fix at", nullptr, 5, 132.83, 7)->enabled = false;
  page.slider(kExponential, s.loop_beads, " Nbead", nullptr, 25, 132.83, 131, 3, 22)->bound_count(3, 1000);
  page.boxes(fixed, " fix at", nullptr, 5, 120.83, 7)->enabled = false;
  page.slider(kExponential, s.loop_edge, " Edge len", nullptr, 25, 120.83, 131, 0.3, 5);
  page.choice(s.offset_mode, " abso| frac", offset_changed, 4, 105.33, 13.714);
  page.slider(kLinear, s.offset, " offset", nullptr, 25, 106.83, 131, -2, 2);
}

void build_display() {
  page.label("Display", 4, 94.83);
  page.button("smooth tubes", show_smooth_tubes, 4, 82.83, 35);
  page.button("beads & cyls", show_beads_and_cylinders, 43, 82.83, 35);
  // Read when the page is entered: ticking it while the page is already open doesn't change the
  // style until the next visit.
  page.boxes(edit_settings.change_style, " change to b & c when editing", nullptr, 84, 82.83, 7);

  page.slider(kExponential, par.vscale, " vscale", nullptr, 50, 68.83, 106, 0.1, 2);
  // Both counts go through tube_counts_changed, while the radii and scales below are plain numbers
  // without a callback.
  page.slider(kLinear, par.ncurve, " ncur", tube_counts_changed, 50, 56.83, 106, 1, 10);
  page.slider(kLinear, par.nsegments, " nseg", tube_counts_changed, 50, 44.83, 106, 3, 12);
  page.slider(kExponential, par.cradius, " cradius", nullptr, 50, 32.83, 106, 0.02, 2);
  page.slider(kExponential, par.bradius, " bradius", nullptr, 50, 20.83, 106, 0.01, 1);
  page.slider(kExponential, scenery.display_scale, " scenery", nullptr, 50, 8.83, 106, 0.25, 4);

  add_special_item_boxes(
      page, " labels| axes| grid| orientation| attitude| tholders| energy| euler| acn| rog| sphere",
      {kSpecialLabels, kSpecialAxes, kSpecialGrid, kSpecialOrientation, kSpecialAttitude, kSpecialTangleHolders,
       kSpecialEnergy, kSpecialEuler, kSpecialCrossings, kSpecialRog, kSpecialSphere},
      4, 2.689, 75.427);
}

int mode_before = kViewing;

// The current mode must be read before kEditing is set, or leaving would restore editing itself.
// The operation and the constraint display are brought back last, once the mouse callbacks are in
// place.
void edit_panel_enter() {
  end_borrowing();
  if (edit_settings.change_style) show_beads_and_cylinders();
  // A relaxation only pauses. Every other mode has given up what it showed.
  const int mode = interaction_mode();
  mode_before = mode == kRelaxing || mode == kPacedRelaxing ? mode : kViewing;
  set_interaction_mode(kEditing);
  pause_selecting(true);
  set_manipulate_callbacks(true);
  restore_edit_action();
  show_movement_constraints();
}
// The callbacks and the pause of selecting are undone whatever the mode is by now; the mode itself
// is put back under a condition.
void edit_panel_leave() {
  set_manipulate_callbacks(false);
  // The user may have started something else meanwhile.
  if (interaction_mode() == kEditing) set_interaction_mode(mode_before);
  pause_selecting(false);
}

}  // namespace

void register_edit_page() {
  register_panel_page({.panel = kEditPanel,
                       .build =
                           [] {
                             // The three parts fill the page from top to bottom, and their fixed
                             // heights must not overlap.
                             build_movement();
                             build_loops();
                             build_display();
                           },
                       .enter = edit_panel_enter,
                       .leave = edit_panel_leave,
                       .title = "Vortikal Edit"});
}

}  // namespace vortikal
