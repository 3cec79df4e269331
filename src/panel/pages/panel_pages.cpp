/*
 * Finds the number of a panel page for a typed name and the name for a number, builds the tabs
 * that switch pages, and registers pages that scripts fill. The tabs go into one shared list from
 * left to right, first row before second, and the `tab` command counts positions in that list
 * through panel_tabs. So the bar must be built before a tab can be changed, and the order of the
 * list is part of what users type.
 */
#include "panel/pages/panel_pages.h"

#include <utility>

#include "app/shell/windows.h"
#include "command/command.h"
#include "command/options.h"
#include "command/reset.h"
#include "core/borrowing.h"
#include "core/output.h"
#include "core/parameters.h"
#include "core/strings.h"
#include "panel/toolkit/panel_window.h"
#include "render/specials/background_image.h"

namespace vortikal {

namespace {

/// In the order in which an abbreviation is tried.
const OptionWord<int> kNames[] = {
    {"MAIN", kMainPanel},      {"4D", k4DPanel},           {"SKETCH", kSketchPanel}, {"SURF", kSurfPanel},
    {"DISP", kDispPanel},      {"VIEW", kViewPanel},       {"LUA", kLuaPanel},       {"EDIT", kEditPanel},
    {"DEMOA", kDemoAPanel},    {"TC", kTanglePanel},       {"TANGLE", kTanglePanel}, {"TCALC", kTanglePanel},
    {"PAINT", kPaintPanel},    {"DEMOB", kDemoBPanel},     {"DYNA", kDynaPanel},     {"BENCH", kBenchPanel},
    {"TSOLVE", kRavelixPanel}, {"RAVELIX", kRavelixPanel}, {"LORENZ", kLorenzPanel}, {"CAT", kCatPanel},
    {"PCOMP", kPcompPanel},    {"bfacf", kLatticePanel},   {"CLK", kLatticePanel},   {"CONS", kConsPanel},
    {"map", kMapPanel},        {"EXPORT", kExportPanel},   {"COMP", kCompPanel},     {"CELTIC", kCelticPanel}};

// Masks of pages: those with a tab in the first row, those with one in the second, and those
// without a tab. No bit is in two of them, so the two copies of a tab are not shown on the same
// page.
constexpr unsigned kFirstRow = 0x285105, kSecondRow = 0x850a88, kWithoutTab = 0x52a442;

std::vector<PanelTab> tabs;

/// Each tab stands twice: next to the page for the pages of its own row, above the other row for the rest.
void add_panel_tab(int panel, std::string_view label, unsigned row, double x, double y, double width, double height) {
  // Pages without a tab have the first row next to them, and so count with the pages of that row
  // in both masks.
  const unsigned near = row == kFirstRow ? kFirstRow | kWithoutTab : kSecondRow;
  const unsigned far = row == kFirstRow ? kSecondRow : kFirstRow | kWithoutTab;
  const auto add = [&](unsigned panels, double bottom) {
    return new_tab_button(set_panel_last_subpanel, int(panel_mask(panel)), label, panels, x, bottom, width, height);
  };
  PanelObject *below = add(near, y), *above = add(far, y + height);
  tabs.push_back({string_to_lower(label), int(panel_mask(panel)), below, above});
}

constexpr int kBenchmarkSize = 700;  ///< of the view, so that machines can be compared
int width_before = 0, height_before = 0;

// The size is noted before the reset and the resizing, which would lose it. The first visit reads
// the script, later ones print the graphics information instead.
void enter_benchmarks() {
  end_borrowing();
  const WindowRecord& window = windows[kViewWindow];
  width_before = window.width, height_before = window.height;
  const OwnWork own;  // a look at a page keeps the history of `undo`
  run_command({"reset", "all"});
  set_window_size(kViewWindow, kBenchmarkSize, kBenchmarkSize);
  output_text("\n\n\n\n");
  static bool first = true;
  if (std::exchange(first, false))
    read_own_script("initialize-benchmarks.vxc");
  else
    run_command({"GLinfo"});
}
// The old size comes back only if the view still measures 700 by 700, so a size that the user
// chose on the page is kept.
void leave_benchmarks() {
  end_show();
  const WindowRecord& window = windows[kViewWindow];
  if (window.width == kBenchmarkSize && window.height == kBenchmarkSize)
    set_window_size(kViewWindow, width_before, height_before);
}

}  // namespace

// Digits alone are a number and are not tried as an abbreviation: 4 is page 4, not 4D. A number
// passes if it is below 32 and has at most three digits, even if no page has it; 32 and 0031 both
// end in the message.
std::optional<int> panel_number_from_name(std::string_view name) {
  if (!name.empty() && name.find_first_not_of("0123456789") == name.npos) {
    if (const int number = parse_value(name).integer; number < 32 && name.size() < 4) return number;
  } else if (const int* panel = find_option(kNames, name, match_abbrev_nocase)) {
    return *panel;
  }
  report_messagef("!Unknown control panel `%s'", std::string(name).c_str());
  return {};
}

// A page with several names gets the one that is listed first, so TCALC comes back as TC.
std::string panel_name(int panel) {
  for (const auto& [name, number] : kNames)
    if (number == panel) return std::string(name);
  return {};
}

const std::vector<PanelTab>& panel_tabs() {
  return tabs;
}

double build_tab_bar() {
  struct Tab {
    std::string_view label;
    int panel;
  };
  const Tab rows[2][7] = {{{"Main", kMainPanel},
                           {"Dyna", kDynaPanel},
                           {"Sketch", kSketchPanel},
                           {"Cons", kConsPanel},
                           {"Export", kExportPanel},
                           {"TCalc", kTanglePanel},
                           {"DemoA", kDemoAPanel}},
                          {{"Edit", kEditPanel},
                           {"Surf", kSurfPanel},
                           {"Celtic", kCelticPanel},
                           {"Cat", kCatPanel},
                           {"CLK", kLatticePanel},
                           {"Ravelix", kRavelixPanel},
                           {"DemoB", kDemoBPanel}}};
  // Seven tabs fill the width, and each is 0.4375 times as high as it is wide: on a panel 140
  // units wide they measure 20 by 8.75.
  const double width = windows[kPanelWindow].max_x / 7, height = width * 0.875 * 0.5;
  const double y = windows[kPanelWindow].max_y - 2 * height;
  for (int row = 0; row < 2; ++row)
    for (int i = 0; i < 7; ++i)
      add_panel_tab(rows[row][i].panel, rows[row][i].label, row == 0 ? kFirstRow : kSecondRow, i * width, y, width,
                    height);
  return y;
}

void register_script_pages() {
  // The parameter is read when the page is built, not here at registration.
  register_panel_page(
      {.panel = kDemoAPanel, .build = [] { read_own_script(par.HVA ? "basic-graph-demos.vxc" : "DemoA.vxc"); }});
  register_panel_page({.panel = kPaintPanel, .build = [] { read_own_script("initialize-paint-panel.vxc"); }});
  register_panel_page({.panel = kBenchPanel, .enter = enter_benchmarks, .leave = leave_benchmarks});
  register_panel_page({.panel = kDemoBPanel, .subpanels = 1, .build = [] { read_own_script("DemoB.vxc"); }});
  register_panel_page({.panel = kDemoBPanel, .subpanels = 2, .build = [] {
                         new_slider(kExponential | kHorizontal | kUnbounded, &bgimage_zoom, nullptr, " scale", nullptr,
                                    panel_mask(kDemoBPanel), 4, 102.2, 10, 155, 0.1, 10, 2);
                       }});
}

}  // namespace vortikal
