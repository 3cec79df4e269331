/*
 * Builds the panel page for the cubic lattice simulation and keeps its controls in step with the
 * program. Sliders and choices are bound to the shared `lattice` settings, so a control changes
 * the setting first, and a callback, where there is one, passes it on to the engine or runs a
 * command. The boxes under "Show:" share one set of bits, which each refresh builds from the state
 * of the view and each click turns back into changes of it. A refresh needs the widgets that
 * building the page stores, so the page must be built first.
 */
#include "lattice/commands/lattice_panel.h"

#include <algorithm>
#include <utility>

#include "app/shell/timers.h"
#include "command/command.h"
#include "command/reset.h"
#include "dynamics/watch/plot.h"
#include "lattice/commands/clk_chances.h"
#include "lattice/commands/clk_running.h"
#include "lattice/commands/settings.h"
#include "lattice/commands/shown_knot.h"
#include "panel/toolkit/page_builder.h"
#include "panel/toolkit/panel_window.h"
#include "render/appearance/gl_options.h"
#include "render/specials/readouts.h"
#include "render/specials/special_items.h"

namespace vortikal {

namespace {

constexpr unsigned kPanel = panel_mask(kLatticePanel);
// One bit for each subpanel, so that a control can be put on several at once.
constexpr unsigned kBasic = 1, kFancy = 2, kDemos = 4, kLoad = 8, kNew = 16;
constexpr unsigned kWithControls = kBasic | kFancy | kDemos;

/// The boxes under "Show:" besides those of the sites.
constexpr int kKnotBox = 1;
// Bits follow the order of the labels: length is the fourth box and so has 8. The knot has 1,
// which leaves 2 and 4 for the two kinds of sites.
constexpr std::pair<int, SpecialItem> kReadoutBoxes[] = {
    {8, kSpecialLength}, {16, kSpecialRog}, {32, kSpecialCrossings}};

PanelObject *fine_slider = nullptr, *over_critical = nullptr;
int show_ticks = 0;

void bfacf_set_subpanel(int subpanel) {
  set_panel(kPanel, unsigned(subpanel));
}
/// The button has changed the setting already.
void run_or_stop(int) {
  execute_command(lattice.running ? "bfacf run" : "bfacf stop");
}
void bfacf_set_energy(int, int*) {
  if (main_engine) main_engine->energy_filtering = lattice.energy_filtering;
}
void refresh_page() {
  // A box has a tick while the view shows its item, whoever switched it on.
  show_ticks = (special_modes & kSpecialLatticeSites ? lattice.show : 0) | (knot_drawing_mode ? kKnotBox : 0);
  for (const auto& [box, item] : kReadoutBoxes)
    if (special_modes & item) show_ticks |= box;
  // The fine slider ends at the critical value. Above it the slider is switched off and the label
  // is shown to say why.
  fine_slider->enabled = over_critical->hidden = lattice.z <= kCriticalFugacity;
}
void show_switched(int before, int* now) {
  // Bits that differ are the boxes just clicked: 9 before and 13 now give 4, so only that box is
  // acted on.
  const int switched = before ^ *now, sites = *now & (kShowOccupied | kShowEmpty);
  if (switched & (kShowOccupied | kShowEmpty)) {
    special_modes = sites ? special_modes | kSpecialLatticeSites : special_modes & ~kSpecialLatticeSites;
    // Not stored when both are off, so the last choice of sites stays in the settings.
    if (sites) lattice.show = sites;
  }
  for (const auto& [box, item] : kReadoutBoxes)
    if (switched & box) special_modes ^= item;
  // Done whichever box was clicked; a drawing mode that already suits the lattice is left as it
  // is.
  if (*now & kKnotBox)
    show_lattice_style();
  else
    knot_drawing_mode = 0;
}

void bfacf_panel_set_values() {
  lattice.z = std::max(lattice.z, 0.0);  // a typed number may be below the slider's range
  bfacf_init_values();
  if (main_engine && lattice.method == kBfacfQ) init_probabilities_q(*main_engine, false, lattice.z, lattice_q);
}
void bfacf_panel_set_values2() {
  apply_chances();
}

void clk_build_panels() {
  const PageBuilder page{kPanel, kWithControls};
  constexpr double kWide = 152;
  for (const auto& [subpanel, name] :
       {std::pair{kBasic, "Basic"}, {kFancy, "Fancy"}, {kDemos, "Demos"}, {kLoad, "Load"}})
    PageBuilder{kPanel, subpanel}.label(std::string("Cubic Lattice Knots ") + name, 4, 275, 15);

  page.slider(kLinear, lattice.z, " z", bfacf_panel_set_values, 4, 18, kWide, 0, 1);
  // Bound to the same value as the slider above, but its whole width covers only 0 to the critical
  // value, which allows finer steps.
  fine_slider = page.slider(kLinear, lattice.z, " z", bfacf_panel_set_values, 4, 30, kWide, 0, kCriticalFugacity);
  over_critical = page.label("over critical value", 24, 27.7, 15);
  page.slider(kLinear, lattice.plus2, " p(+2)", bfacf_panel_set_values2, 4, 42, kWide, 0, 1);
  page.slider(kLinear, lattice.zero, " p(0)", bfacf_panel_set_values2, 4, 54, kWide, 0, 1);
  page.slider(kLinear, lattice.minus2, " p(-2)", bfacf_panel_set_values2, 4, 66, kWide, 0, 1);
  page.label("set probs: ", 4, 75.7, 15);
  // The button keeps just the pointer, so the text must live as long as the panel, as string
  // literals do.
  const auto runs = [](const char* line) { return [line] { execute_command(line); }; };
  page.button("from z", bfacf_panel_set_values, 28, 78, 25, 8);
  page.button("0 only", runs("bfacf prob 0 1 0"), 57, 78, 25, 8);
  page.button("reduce", runs("bfacf prob 1 1 0"), 86, 78, 25, 8);
  page.boxes(lattice.energy_filtering, " energy", bfacf_set_energy, 115, 78, 7);
  page.slider(kLinear, lattice.nap, " nap", nullptr, 4, 90, kWide, -0.1, 1.5);
  page.slider(kExponential, lattice.step_size, " step size", nullptr, 4, 102, kWide, 1, 1e6)->bound_count(1, 1'000'000);
  page.button("step", runs("bfacf step 0"), 4, 114, 25, 8);
  page.toggle(lattice.running, "stop", "run", run_or_stop, 33, 114, 25, 8);

  page.label("Show:", 4, 161, 20);
  page.boxes(show_ticks, " knot| occupied| empty| length | R of G| ACN / space writhe", show_switched, 4, 126.715,
             41.142);
  page.label("Simulation method:", 58, 161, 20);
  page.choice(
      lattice.method, " BFACF | KJC | move 0", [](int, int*) { bfacf_set_method(); }, 58, 147.296, 20.571);
  page.label("Plot:", 112, 161, 20);
  page.choice(
      lattice.plot, " nothing| length| R of G| ACN| swrithe| entropy| stos| vtos", [](int, int*) { bfacf_set_plot(); },
      112, 113.001, 54.856);

  // Buttons are 34 wide and 38 apart, so they start at 4, 42, 80 and 118. They are on every
  // subpanel, or there would be no way back from one.
  double x = 4;
  for (const auto& [subpanel, name] :
       {std::pair{kBasic, "CLK Basic"}, {kFancy, "CLK Fancy"}, {kDemos, "CLK Demos"}, {kNew, "CLK NEW!!"}}) {
    PageBuilder{kPanel, kEverySubpanel}.button(name, bfacf_set_subpanel, int(subpanel), x, 4, 34, 10);
    x += 38;
  }
  bfacf_init_values();
  // The delays are staggered so that the scripts come due one after another, once the page is
  // built.
  schedule_own_script("bfacf/init-boxes.vxc", 0.1);
  schedule_own_script("bfacf/init-basic.vxc", 0.2);
  schedule_own_script("bfacf/init-demos.vxc", 0.3);
  schedule_own_script("bfacf/init-load.vxc", 0.5);
}

}  // namespace

void show_lattice_style() {
  // Changes the mode only when nothing or a tube is drawn; other styles the user has chosen stay.
  if (knot_drawing_mode == 0 || knot_drawing_mode & kTubeLayer) knot_drawing_mode = kCylinderLayer | kBeadLayer;
}

void reset_lattice_view() {
  for (const auto& [box, item] : kReadoutBoxes) special_modes &= ~item;
  show_lattice_style();
  // With no curve chosen here the plot is left alone, as it may show something else.
  if (lattice.plot == kPlotNothing) return;
  execute_command("plot off");
  plot_clear();
}

void register_lattice_panel() {
  register_panel_page({.panel = kLatticePanel, .build = clk_build_panels, .refresh = refresh_page});
  add_reset_hook(ResetStep::Collections, [] { lattice.plot = kPlotNothing; });  // as the curve goes
}

}  // namespace vortikal
