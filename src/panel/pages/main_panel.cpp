/*
 * Lays out the main control panel and the buttons shared with other panels: tabs, undo, history,
 * catalogues, display styles, special items and tube sizes. Registration hands over a build
 * function, which places the objects, and a refresh function, which copies outside state into a
 * check box. A button holds an action that runs later, so its values are captured by copy or are
 * static. Check boxes and sliders work directly on shared variables such as `par`, `special_modes`
 * and `knot_drawing_mode`, with callbacks where a change has to be limited or passed on.
 */
#include "panel/pages/main_panel.h"

#include <algorithm>
#include <functional>
#include <utility>

#include "app/shell/display.h"
#include "app/shell/help.h"
#include "app/shell/windows.h"
#include "command/command.h"
#include "construct/shaping/transform.h"
#include "core/kept.h"
#include "core/link.h"
#include "core/numbers.h"
#include "core/output.h"
#include "core/program.h"
#include "knotio/collections/history.h"
#include "knotio/collections/zoo_grid.h"
#include "panel/pages/panel_pages.h"
#include "panel/toolkit/page_builder.h"
#include "panel/toolkit/panel_window.h"
#include "render/appearance/gl_options.h"
#include "render/appearance/materials.h"
#include "render/draw/breakup.h"
#include "render/draw/draw_function.h"
#include "render/specials/special_items.h"
#include "render/view/stereo.h"
#include "scenery/objects/scenery.h"

namespace vortikal {

namespace {

constexpr double kGap = 2.718281828459045;
// Nine columns and ten gaps fill the panel width of 160, which leaves about 14.76 for a column.
constexpr double kCatalogueWidth = (160 - 10 * kGap) / 9;
constexpr unsigned kMain = panel_mask(kMainPanel), kMainAndCat = kMain | panel_mask(kCatPanel);

using Action = std::function<void()>;

// The words are copied into the action, because the caller's list is gone by the time the button
// is clicked.
Action command(const CommandWords& words) {
  return [words] { run_command(words); };
}
/// The command `knot` with a word for the section of the catalogue; empty: all of it.
Action random_knot(const std::string& section) {
  return [section] {
    const Kept twists(par.aftwist, 1);
    run_command(section.empty() ? CommandWords{"knot"} : CommandWords{"knot", section});
  };
}
Action catalogue_zoo(const ZooRequest& request) {
  return [request] { zoo_grid_start_table(request); };
}
// Only the view is captured, not the text, so `way` must point to storage that outlives the
// button, as the string literals below do.
Action colouring_button(std::string_view way) {
  return [way] {
    set_breakup_mode(1);
    set_draw_function(way);
  };
}
void torus_zoo() {
  static int start = 1;
  // A repeated click moves on by 64, so the numbers run 1, 65, 129; any other click starts again
  // at 1.
  start = button_clicked_again() ? start + 64 : 1;
  output_text("\n\n\n\n\n");
  if (start == 1)
    output_text("First 64 torus knots in order of crossing number.\n");
  else
    output_textf("Torus knots #%d to #%d in order of crossing number.\n", start, start + 63);
  output_text("Click button again to get next 64 torus knots.\n");
  zoo_grid_start_built({start, 8, 0, 2});
}
void random_torus_zoo() {
  output_text("\n\n\n\n\nA random selection of torus knots and links.\n");
  zoo_grid_start_built({0, 5, 0, 2});
}
void reset() {
  run_command({"reset"});
  // The panel is read after the command, so a change made by the command counts. From the sketch,
  // tangle and edit panels this goes to the main panel and back again; for other panels the
  // command is all.
  const unsigned panel = current_panel();
  if (!(panel & (panel_mask(kSketchPanel) | panel_mask(kTanglePanel) | panel_mask(kEditPanel)))) return;
  set_panel_last_subpanel(kMain);
  set_panel_last_subpanel(int(panel));
}

void build_common_buttons() {
  const double y = build_tab_bar() - kGap - 10;
  const auto add = [y](const PageBuilder& page, std::string_view label, int from_right, Action run) {
    constexpr double kWidth = 18;
    return page.button(label, std::move(run), 160 - from_right * (kWidth + kGap), y, kWidth);
  };
  // `others` takes the complement of the panels of `ravelix`, so `forward` and `undo` can share
  // slot 4 without meeting on one panel. The 14 sets bits 1, 2 and 3.
  const PageBuilder ravelix{panel_mask(kRavelixPanel), 14}, others{~ravelix.panels, kEverySubpanel},
      all{~0u, kEverySubpanel};
  // Static, because `history_moved` still uses the two buttons after this function has returned.
  static PanelObject *back, *forward;
  back = add(ravelix, "back", 5, history_back);
  forward = add(ravelix, "forward", 4, history_forward);
  history_moved = [] {
    back->enabled = history_has_older();
    forward->enabled = history_has_newer();
    update_control_panel();
  };
  history_moved();
  add(others, "undo", 4, command({"undo"}));
  add(all, "reset", 3, reset);
  add(all, "help", 2, [] { show_cpanel_help(panel_name(bit_index(current_panel()))); });
  add(all, "exit", 1, [] { exit_program(0); });
}

void build_catalogue_buttons() {
  const PageBuilder main{kMain}, both{kMainAndCat};
  const auto add = [](const PageBuilder& page, std::string_view label, int column, double y, Action run) {
    page.button(label, std::move(run), kGap + column * (kCatalogueWidth + kGap), y, kCatalogueWidth);
  };
  main.label("Knot catalogues", 4, 275);
  add(both, "All", 0, 263, random_knot(""));
  for (const char* section : {"1", "2", "3", "4"}) add(both, section, section[0] - '0', 263, random_knot(section));
  main.button("spec coll", random_knot("s"), 90.1, 263, 32.23);
  both.label("Load link randomly", 15, 252.5, 13);

  both.label("Load link from zoo", 15, 233.32, 13);
  both.boxes(
      zoo_show_labels, " show labels ", [](int, int*) { zoo_labels_switched(); }, 62.72, 235.32, 6);
  add(both, "Rand", 0, 243.82, catalogue_zoo({0, 0, 0, 0}));
  // The start numbers are 64 apart: A starts at 1, B at 65 and F at 321.
  for (int i = 0; i < 6; ++i)
    add(both, std::string(1, "ABCDEF"[i]), i + 1, 243.82, catalogue_zoo({1 + 64 * i, 8, 0, 2}));
  add(main, "Torus", 7, 243.82, torus_zoo);
  add(main, "RTor", 8, 243.82, random_torus_zoo);
}

// An integer copy of `scenery.shown` for the check box, which works on an `int`. The callback
// writes it back, and the refresh function of the page brings in changes made elsewhere.
int scenery_box = 0;

void build_display_buttons() {
  const PageBuilder page{kMain};
  const struct {
    const char* label;
    Action run;
    double x, y, width, height = 10;
  } buttons[] = {{"preferences...", command({"www", "file", program.preferences + "/vortikalrc.vxc"}), 4, 215, 40},
                 {"beads & cyls", show_beads_and_cylinders, 35, 153, 40},
                 {"smooth tubes", show_smooth_tubes, 35, 168, 40},
                 {"twfix", [] { compute_twists(); }, 50, 183, 19.42, 12},
                 {"untran", command({"untran"}), 74.42, 183, 19.42, 12},
                 {"centre", centre_link, 98.83, 183, 19.42, 12},
                 {"norm", colouring_button("normal"), 80, 168, 16.18},
                 {"flat", colouring_button("flat"), 101.18, 168, 16.18},
                 {"spect", colouring_button("spectrum"), 80, 153, 16.18},
                 {"hflat", colouring_button("hflat"), 101.18, 153, 16.18}};
  for (const auto& [label, run, x, y, width, height] : buttons) page.button(label, run, x, y, width, height);
  page.label("Display", 2.72, 193, 15);
  page.label("show", 110, 217.28, 15);
  // Thirteen boxes share the height 89.14: the twelve special items start one box up, and scenery
  // takes the lowest place at 138.
  constexpr double kBox = 89.14 / 13;
  constexpr int kXingsBox = 1 << 4;  // no item is drawn for this bit
  add_special_item_boxes(
      page, " labels| axes| grid| orientation| xings| tholders| energy| euler| acn| rog| sphere| backdrop",
      {kSpecialLabels, kSpecialAxes, kSpecialGrid, kSpecialOrientation, kXingsBox, kSpecialTangleHolders,
       kSpecialEnergy, kSpecialEuler, kSpecialCrossings, kSpecialRog, kSpecialSphere, kSpecialBackdrop},
      125, 138 + kBox, 12 * kBox);
  page.boxes(
      scenery_box, " scenery", [](int, int* on) { scenery.shown = *on; }, 125, 138, kBox);
  page.boxes(reinterpret_cast<int&>(knot_drawing_mode),
             " smooth| cylinders| Vcylinders| lines| beads| points| forces| clusters", drawing_mode_changed, 2.72, 148,
             48);
}

void build_sliders() {
  const PageBuilder page{kMain};
  constexpr int kWheel = kExponential | kUnbounded, kLinearWheel = kLinear | kUnbounded;
  constexpr double kLeft = 2.72, kRight = 81.36, kWidth = 75.92;
  page.slider(kWheel, par.vscale, " vscale", nullptr, kLeft, 123, kWidth, 0.1, 2);
  page.slider(kWheel, par.bradius, " bradius", nullptr, kRight, 123, kWidth, 0.1, 0.9);
  page.slider(kWheel, par.sradius, " sradius", nullptr, kLeft, 111, kWidth, 0.1, 0.9);
  page.slider(kWheel, par.cradius, " cradius", nullptr, kRight, 111, kWidth, 0.1, 0.9);
  // The range is no hard limit on an unbounded slider, so the callback brings the count back to a
  // usable value.
  page.slider(kLinearWheel, par.ncurve, " ncur", tube_counts_changed, kLeft, 99, kWidth, 1, 10);
  page.slider(kLinearWheel, par.nsegments, " nseg", tube_counts_changed, kRight, 99, kWidth, 3, 12);
  page.slider(kWheel, par.fscale, " fscale", nullptr, kLeft, 87, kWidth, 1, 5000);
  page.slider(kWheel, par.ascale, " ascale", nullptr, kRight, 87, kWidth, 0.001, 0.05);
}

void build_main_panel() {
  build_common_buttons();
  build_catalogue_buttons();
  build_display_buttons();
  build_sliders();
}

}  // namespace

void tube_counts_changed() {
  par.ncurve = std::max(par.ncurve, 1);
  // `std::clamp` requires the upper limit to be at least 2. With a limit of 20, for example, 1
  // becomes 2 and 25 becomes 20.
  par.nsegments = std::clamp(par.nsegments, 2, tube_limits.nsegments);
}

// A box just switched on wins over those that were on before. With lines on and tubes newly on,
// the line bit goes and the tube bit stays. Switching a box off changes nothing else, as no layer
// is then new.
void drawing_mode_changed(int old, int* mask) {
  auto newly = [&](unsigned layer) { return !(unsigned(old) & layer) && unsigned(*mask) & layer; };
  auto clear = [&](unsigned cleared) { *mask &= ~int(cleared); };
  if (newly(kBeadLayer))
    clear(kPointLayer);
  else if (newly(kPointLayer))
    clear(kBeadLayer);
  constexpr unsigned kStrands = kTubeLayer | kCylinderLayer | kMitredLayer | kLineLayer;
  // If one change brings in several of these layers, the first in this list stays and the others
  // go.
  for (unsigned layer : {kLineLayer, kCylinderLayer, kTubeLayer, kMitredLayer})
    if (newly(layer)) return clear(kStrands & ~layer);
}

void show_beads_and_cylinders() {
  knot_drawing_mode = (knot_drawing_mode & ~(kTubeLayer | kPointLayer | kFourDLayer)) | kCylinderLayer | kBeadLayer;
  if (!anaglyph_mode()) set_material_diffuse(kCylinderMaterial, {0.2, 0.5, 1});
}
void show_smooth_tubes() {
  knot_drawing_mode = (knot_drawing_mode & ~(kCylinderLayer | kBeadLayer | kPointLayer | kFourDLayer)) | kTubeLayer;
}

void add_special_item_boxes(const PageBuilder& page, std::string_view labels, std::vector<int> bits, double x, double y,
                            double height) {
  PanelObject* group = page.boxes(reinterpret_cast<int&>(special_modes), labels, nullptr, x, y, height);
  // The bits replace the group's own numbering, so the n-th label works on the n-th entry and both
  // lists must keep the same order.
  group->radio()->bits = std::move(bits);
}

void register_main_panel() {
  register_panel_page({.panel = kMainPanel, .build = build_main_panel, .refresh = [] { scenery_box = scenery.shown; }});
}

}  // namespace vortikal
