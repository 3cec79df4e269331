/*
 * Builds the main page of the control panel, with the row of buttons that other pages share, and
 * sets which drawing layers may be shown together. A click on a button made by add_button goes
 * through run_action, which finds function and argument in one table, runs them, then refreshes
 * the panel and redraws what has become dirty. Check boxes and sliders bypass that path, so their
 * callbacks ask for the redraw themselves. The zoo slots and pointers are tested while the page is
 * being built, so whoever fills them has to do so before build_main_panel runs.
 */
#include "panel/main_panel.h"

#include <algorithm>

#include "app/display.h"
#include "app/help.h"
#include "app/windows.h"
#include "command/command.h"
#include "construct/transform.h"
#include "core/link.h"
#include "core/output.h"
#include "core/program.h"
#include "dynamics/relax/relax.h"
#include "knotio/history.h"
#include "panel/panel_pages.h"
#include "panel/panel_window.h"
#include "render/appearance/gl_options.h"
#include "render/appearance/materials.h"
#include "render/draw/draw_function.h"

namespace vortikal {

Slot<void(const ZooRequest&)> zoo_grid_start_table;
Slot<void(const ZooRequest&)> zoo_grid_start_built;
int* zoo_show_labels = nullptr;
int* special_items = nullptr;

namespace {

constexpr double kGap = 2.718281828459045;
// Nine columns and ten gaps fill the width of 160: (160 - 27.18) / 9 is about 14.76, and the last
// column ends one gap before the edge.
constexpr double kCatalogueWidth = (160 - 10 * kGap) / 9;
constexpr unsigned kMain = panel_mask(kMainPanel), kMainAndCat = kMain | panel_mask(kCatPanel);

int torus_zoo_start = 1;
void (*last_action)(int) = nullptr;  // a second click in a row may go on
void (*action_now)(int) = nullptr;

// What the buttons do. The argument is free for each.

void random_knot(int section) {
  // The command runs with aftwist at 1, and the user's value comes back afterwards. Section 0
  // gives no argument, 5 gives "s", and the others give their own number.
  const int twists = std::exchange(par.aftwist, 1);
  run_command(section == 0 ? CommandWords{"knot"} : CommandWords{"knot", section == 5 ? "s" : std::to_string(section)});
  par.aftwist = twists;
}
// The page buttons pass 1 + 64 * i, thus 1, 65, 129 and so on up to 321. Zero belongs to the Rand
// button and sends a request of zeros.
void catalogue_zoo(int first) {
  zoo_grid_start_table(first ? ZooRequest{first, 8, 0, 2} : ZooRequest{0, 0, 0, 0});
}
void torus_zoo(int random) {
  if (random) {
    output_text("\n\n\n\n\nA random selection of torus knots and links.\n");
    return zoo_grid_start_built({0, 5, 0, 2});
  }
  // While this runs, last_action still holds the click before, because run_action updates it only
  // afterwards. A first click thus shows 1 to 64 and a second in a row 65 to 128; an action with
  // another function in between leads back to 1.
  torus_zoo_start = last_action == torus_zoo ? torus_zoo_start + 64 : 1;
  output_text("\n\n\n\n\n");
  if (torus_zoo_start == 1)
    output_text("First 64 torus knots in order of crossing number.\n");
  else
    output_textf("Torus knots #%d to #%d in order of crossing number.\n", torus_zoo_start, torus_zoo_start + 63);
  output_text("Click button again to get next 64 torus knots.\n");
  zoo_grid_start_built({torus_zoo_start, 8, 0, 2});
}
void undo(int) {
  run_command({"undo"});
}
void reset(int) {
  run_command({"reset"});
  // On the sketch, tangle and edit pages the panel goes to the main page and straight back, so
  // that the page is entered afresh. On other pages the command is all there is to do.
  const unsigned panel = current_panel();
  if (!(panel & (panel_mask(kSketchPanel) | panel_mask(kTanglePanel) | panel_mask(kEditPanel)))) return;
  set_panel_last_subpanel(kMain);
  set_panel_last_subpanel(int(panel));
}
void help(int) {
  show_help_topic("panel");
}
void leave(int) {
  exit_program(0);
}
void preferences(int) {
  run_command({"www", "file", program.preferences + "/vortikalrc.vxc"});
}
void beads_and_cylinders(int) {
  show_beads_and_cylinders();
}
void smooth_tubes(int) {
  show_smooth_tubes();
}
void fix_twists(int) {
  compute_twists();
}
void untranslate(int) {
  run_command({"untran"});
}
void centre(int) {
  centre_link();
}
void colouring(int way) {
  // The argument of the button is the index into this table, unchecked, so the order here and the
  // numbers in build_display_buttons must change together.
  constexpr std::string_view kWays[] = {"normal", "spectrum", "flat", "hflat"};
  set_draw_function(kWays[way]);
  par.dirty = 1;
}

// The mask already holds the click, while old is the state before it; comparing the two shows
// which layer was added. The scene is marked dirty first, as redisplay_if_dirty would otherwise
// have no reason from here to draw.
void layers_clicked(int old, int* mask) {
  drawing_mode_changed(old, mask);
  par.dirty = 1;
  redisplay_if_dirty();
}
void special_items_clicked(int, int*) {
  redisplay_view();
}

/// Buttons of this file: the action runs, then the scene is looked at for changes.
struct Action {
  void (*run)(int);
  int argument;
};
// The place of an entry is the id that its button hands to run_action. Entries are only appended;
// removing or reordering them would make existing buttons run the wrong action.
std::vector<Action> actions;
void run_action(int id) {
  // A copy, not a reference: an action that adds buttons may make the vector move its entries.
  const Action action = actions[id];
  action_now = action.run;
  action.run(action.argument);
  last_action = action_now;
  update_control_panel();
  redisplay_if_dirty();
}

PanelObject* add_button(std::string_view label, void (*run)(int), int argument, double x, double y, double width,
                        double height = 10, unsigned panels = kMain, unsigned subpanels = 1) {
  // The entry has to go in before the button is made, since the id is taken from the new size less
  // one.
  actions.push_back({run, argument});
  const PackedColour colour = panel_colours.default_button;
  return new_button(nullptr, run_action, int(actions.size()) - 1, label, {}, colour, colour, panels, x, y, width,
                    height, subpanels);
}
// Sets the state once, when the page is built. Callers also pass pointers and slots as the
// condition, where unset counts as not usable.
void grey_unless(bool usable, std::initializer_list<PanelObject*> objects) {
  for (PanelObject* object : objects) object->enabled = usable;
}

// Columns are counted from the right edge: x(1) is 160 - 20.72 = 139.28, so that "exit" ends one
// gap before 160. The row lies a gap and a button's height below the value that build_tab_bar
// returns.
void build_common_buttons() {
  constexpr double kWidth = 18;
  const double y = build_tab_bar() - kGap - 10;
  auto x = [](int from_right) { return 160 - from_right * (kWidth + kGap); };
  constexpr unsigned kRavelix = panel_mask(kRavelixPanel), kAll = ~0u;
  // Static, because the handler below is called long after this function has returned and reaches
  // both buttons without a capture.
  static PanelObject *back, *forward;
  back = add_button(
      "back", [](int) { history_back(); }, 0, x(5), y, kWidth, 10, kRavelix, 14);
  forward = add_button(
      "forward", [](int) { history_forward(); }, 0, x(4), y, kWidth, 10, kRavelix, 14);
  history_moved = [] {
    back->enabled = history_has_older();
    forward->enabled = history_has_newer();
    update_control_panel();
  };
  // Called once by hand, so that both buttons start in the right state before the history first
  // moves.
  history_moved();
  // Shares column 4 with "forward". The two masks exclude each other, so they don't appear on the
  // same page.
  add_button("undo", undo, 0, x(4), y, kWidth, 10, kAll & ~kRavelix, kEverySubpanel);
  add_button("reset", reset, 0, x(3), y, kWidth, 10, kAll, kEverySubpanel);
  add_button("help", help, 0, x(2), y, kWidth, 10, kAll, kEverySubpanel);
  add_button("exit", leave, 0, x(1), y, kWidth, 10, kAll, kEverySubpanel);
}

void build_catalogue_buttons() {
  auto x = [](int column) { return kGap + column * (kCatalogueWidth + kGap); };
  const bool catalogue = is_command("knot");
  new_label("Knot catalogues", kMain, 4, 275, 40, 10);
  const char* sections[] = {"All", "1", "2", "3", "4"};
  for (int i = 0; i < 5; ++i)
    grey_unless(catalogue, {add_button(sections[i], random_knot, i, x(i), 263, kCatalogueWidth, 10, kMainAndCat)});
  // As wide as two columns and the gap between them: 2 * 14.76 + 2.72 = 32.23. Unlike the sections
  // before it, it is on the main page alone.
  grey_unless(catalogue, {add_button("spec coll", random_knot, 5, x(5), 263, 32.23)});
  new_label("Load link randomly", kMainAndCat, 15, 252.5, 70, 13);

  new_label("Load link from zoo", kMainAndCat, 15, 233.32, 70, 13);
  grey_unless(zoo_show_labels,
              {new_radio(1, zoo_show_labels, " show labels ", nullptr, kMainAndCat, 62.72, 235.32, 6, 6)});
  const bool table = bool(zoo_grid_start_table), built = bool(zoo_grid_start_built);
  grey_unless(table, {add_button("Rand", catalogue_zoo, 0, x(0), 243.82, kCatalogueWidth, 10, kMainAndCat)});
  const char* pages[] = {"A", "B", "C", "D", "E", "F"};
  for (int i = 0; i < 6; ++i)
    grey_unless(table,
                {add_button(pages[i], catalogue_zoo, 1 + 64 * i, x(i + 1), 243.82, kCatalogueWidth, 10, kMainAndCat)});
  // Both buttons run torus_zoo and differ in the argument: 0 goes through the list in order, 1
  // asks for a random selection.
  grey_unless(built, {add_button("Torus", torus_zoo, 0, x(7), 243.82, kCatalogueWidth),
                      add_button("RTor", torus_zoo, 1, x(8), 243.82, kCatalogueWidth)});
}

void build_display_buttons() {
  add_button("preferences...", preferences, 0, 4, 215, 40);
  new_label("Display", kMain, 2.72, 193, 60, 15);
  new_label("show", kMain, 110, 217.28, 20, 15);
  grey_unless(
      special_items,
      {new_radio(
          1, special_items,
          " labels| axes| grid| orientation| xings| tholders| energy| euler| acn| rog| sphere| backdrop| attitude",
          special_items_clicked, kMain, 125, 138, 30, 89.14)});
  // The boxes write straight into knot_drawing_mode. Styles that exclude each other are sorted out
  // afterwards in layers_clicked, before the redraw.
  new_radio(1, reinterpret_cast<int*>(&knot_drawing_mode),
            " smooth| cylinders| Vcylinders| lines| beads| points| forces| clusters", layers_clicked, kMain, 2.72, 148,
            30, 48);
  add_button("beads & cyls", beads_and_cylinders, 0, 35, 153, 40);
  add_button("smooth tubes", smooth_tubes, 0, 35, 168, 40);
  add_button("twfix", fix_twists, 0, 50, 183, 19.42, 12);
  add_button("untran", untranslate, 0, 74.42, 183, 19.42, 12);
  add_button("centre", centre, 0, 98.83, 183, 19.42, 12);
  add_button("norm", colouring, 0, 80, 168, 16.18);
  add_button("flat", colouring, 2, 101.18, 168, 16.18);
  add_button("spect", colouring, 1, 80, 153, 16.18);
  add_button("hflat", colouring, 3, 101.18, 153, 16.18);
}

void build_sliders() {
  // A line fills either value or int_value and leaves the other null, depending on whether the
  // parameter is a double or a count.
  struct Line {
    const char* label;
    int flags;
    double* value;
    int* int_value;
    void (*callback)();
    double min, max;
  };
  const Line lines[] = {{" vscale", kExponential, &par.vscale, nullptr, redisplay_view, 0.1, 2},
                        {" bradius", kExponential, &par.bradius, nullptr, redisplay_if_dirty, 0.1, 0.9},
                        {" sradius", kExponential, &par.sradius, nullptr, redisplay_if_dirty, 0.1, 0.9},
                        {" cradius", kExponential, &par.cradius, nullptr, redisplay_if_dirty, 0.1, 0.9},
                        {" ncur", kLinear, nullptr, &par.ncurve, tube_counts_changed, 1, 10},
                        {" nseg", kLinear, nullptr, &par.nsegments, tube_counts_changed, 3, 12},
                        {" fscale", kExponential, &par.fscale, nullptr, redisplay_view, 1, 5000},
                        {" ascale", kExponential, &par.ascale, nullptr, redisplay_view, 0.001, 0.05}};
  for (int i = 0; i < 8; ++i) {
    const Line& line = lines[i];
    new_slider(line.flags | kHorizontal | kUnbounded, line.value, line.int_value, line.label, line.callback, kMain,
               i % 2 ? 81.36 : 2.72, 123 - 12 * (i / 2), 10, 75.92, line.min, line.max);
  }
}

void build_main_panel() {
  build_common_buttons();
  build_catalogue_buttons();
  build_display_buttons();
  build_sliders();
}

}  // namespace

void tube_counts_changed() {
  // The limits are applied here and not left to the range of a slider, and before the redraw,
  // which then sees usable counts. The path points have no upper limit here; the sides stop at
  // kMostSegments.
  par.ncurve = std::max(par.ncurve, 1);
  par.nsegments = std::clamp(par.nsegments, 2, kMostSegments);
  redisplay_if_dirty();
}

void drawing_mode_changed(int old, int* mask) {
  // True for a layer that was off before the click and is on now. Switching a layer off therefore
  // clears nothing else.
  auto newly = [&](unsigned layer) { return !(unsigned(old) & layer) && unsigned(*mask) & layer; };
  auto clear = [&](unsigned cleared) { *mask &= ~int(cleared); };
  if (newly(kBeadLayer))
    clear(kPointLayer);
  else if (newly(kPointLayer))
    clear(kBeadLayer);
  constexpr unsigned kStrands = kTubeLayer | kCylinderLayer | kMitredLayer | kLineLayer;
  // The first new style found stays and the other three go. With cylinders shown, a click on tubes
  // finds kTubeLayer new and clears lines, cylinders and mitred ones; beads and points aren't
  // touched by this step.
  for (unsigned layer : {kLineLayer, kCylinderLayer, kTubeLayer, kMitredLayer})
    if (newly(layer)) return clear(kStrands & ~layer);
}

void show_beads_and_cylinders() {
  // Written directly and not by a check box, so drawing_mode_changed has no part in it: the layers
  // that would hide the new ones are cleared here, and the panel is refreshed to make its boxes
  // follow.
  knot_drawing_mode = (knot_drawing_mode & ~(kTubeLayer | kPointLayer)) | kCylinderLayer | kBeadLayer;
  update_control_panel();
  redisplay_view();
}
void show_smooth_tubes() {
  knot_drawing_mode = (knot_drawing_mode & ~(kCylinderLayer | kBeadLayer | kPointLayer)) | kTubeLayer;
  update_control_panel();
  redisplay_view();
}

void register_main_panel() {
  register_panel_page({.panel = kMainPanel, .build = build_main_panel});
}

}  // namespace vortikal
