/*
 * Builds the three subpages for the look of the tubes: one for the parameters that hold for all
 * components, and two with seven rows each for single components. The sliders of a row work on
 * values kept in `rows`, not on the link. label_component_rows decides which component each row
 * stands for and copies its values in; component_tube_changed copies moved values back. The link
 * may change between the two, so component numbers are checked on both ways.
 */
#include "panel/pages/surface_page.h"

#include <algorithm>
#include <array>
#include <string>

#include "command/command.h"
#include "core/link.h"
#include "core/numbers.h"
#include "core/output.h"
#include "core/parameters.h"
#include "panel/toolkit/page_builder.h"
#include "panel/toolkit/panel_window.h"
#include "render/appearance/component_colours.h"

namespace vortikal {

namespace {

constexpr unsigned kSurf = panel_mask(kSurfPanel);
// One bit for each subpage; show_surface_page gets the number of the bit, so its argument 2 shows
// kMore, which is 4.
constexpr unsigned kBasic = 1, kAdvanced = 2, kMore = 4;
constexpr int kRowsOnPage = 7;

/// One component's label and sliders. The sliders have values of their own, since components come and go.
struct Row {
  int component = 0;
  double radius = 0, twist = 0;
  int ncur = 3, nseg = 12;
  PanelObject* label = nullptr;
  std::array<PanelObject*, 4> sliders{};
};
// The sliders are bound to the values in these rows, so the array has a fixed size and its rows
// stay where they are.
std::array<Row, 2 * kRowsOnPage> rows;

void show_surface_page(int page) {
  set_panel(kSurf, 1u << page);
}

// What a component has of its own, or else the parameter: so the rows start from what is seen.
double shown_radius(const ComponentRecord& c) {
  // A stored 0 means that the component has no radius of its own; the two functions below treat
  // their counts the same way.
  return c.radius != 0 ? c.radius : par.sradius;
}
int path_points(const ComponentRecord& c) {
  return c.ncur != 0 ? c.ncur : par.ncurve;
}
int sides(const ComponentRecord& c) {
  return c.nseg != 0 ? c.nseg : par.nsegments;
}

// All sliders of the rows share this callback, which is not told what moved, so it goes through
// every row.
void component_tube_changed() {
  for (Row& row : rows) {
    // The sliders are unbounded, so a typed or dragged count may lie outside what the tubes allow.
    row.ncur = std::clamp(row.ncur, 1, tube_limits.ncurve);
    row.nseg = std::clamp(row.nseg, 2, tube_limits.nsegments);
    if (!valid_component(row.component)) continue;
    // Only what was moved becomes the component's own.
    ComponentRecord& component = link.component[row.component];
    // A value equal to the one shown is not stored, so the component keeps following the
    // parameter: with nsegments at 12 and no count of its own, a slider at 12 leaves the 0, while
    // 8 is written. A negative radius is stored as 0, which means the parameter again.
    if (row.radius != shown_radius(component)) component.radius = std::max(row.radius, 0.0);
    if (row.ncur != path_points(component)) component.ncur = row.ncur;
    if (row.nseg != sides(component)) component.nseg = row.nseg;
    // The twist has no parameter to fall back on in read_row, so it is copied without a test.
    component.twist = row.twist;
  }
}

// A row without a component is filled from a fresh record, so its values are still defined.
void read_row(Row& row) {
  const ComponentRecord component = valid_component(row.component) ? link.component[row.component] : ComponentRecord{};
  row.radius = shown_radius(component);
  row.twist = component.twist;
  row.ncur = path_points(component);
  row.nseg = sides(component);
}

/// Components with names come first, in order of their names.
void label_component_rows() {
  // The numbers are sorted, not the components. If only 1 and 2 have names, "b" and "a", the order
  // is 2, 1, 0, 3 and so on. Names that are both empty compare as equal, and the stable sort then
  // leaves those rows in the order of their numbers. Components from number 14 on have no row.
  std::array<int, 2 * kRowsOnPage> order;
  auto name = [](int i) { return valid_component(i) ? link.component[i].name : std::string(); };
  for (int i = 0; i < int(order.size()); ++i) order[i] = i;
  std::ranges::stable_sort(order, [&](int a, int b) {
    const std::string x = name(a), y = name(b);
    return x.empty() || y.empty() ? !x.empty() && y.empty() : x < y;
  });
  for (std::size_t k = 0; k < rows.size(); ++k) {
    Row& row = rows[k];
    row.component = order[k];
    read_row(row);
    const std::string named = name(row.component);
    // The label and the sliders exist only after build_component_pages, so the page must be built
    // before this runs.
    set_button_label(row.label, named.empty() ? text_printf("component #%d", row.component)
                                              : text_printf("%s   (%d)", named.c_str(), row.component));
    for (PanelObject* slider : row.sliders) slider->enabled = valid_component(row.component);
  }
}

// The sliders store their values in the components whether or not these settings are on.
void enable_component_settings() {
  par.itw = 1;
  component_resolution = component_radii = true;
  output_text("\n\n *** per-component settings enabled\n    click `reset' button to disable\n");
}
void draw_flat() {
  execute_command("draw flat");
}

void build_basic_page() {
  const PageBuilder page{kSurf, kBasic};
  page.label("Surface properties", 4, 275);
  page.label("colouring mode:", 4, 266.5);
  page.label("smooth tubes", 4, 260);
  page.label("cylinders", 45, 260);
  page.choice(par.scmode, " mat| auto| fancy", nullptr, 6, 240.5, 20.57);
  page.choice(par.ccmode, " mat| auto| fancy", nullptr, 45, 240.5, 20.57);
  page.sliders(4, 152,
               {{par.hstart, " hstart", kLinear, 0, 360, 228.5},
                {par.hincr, " hincr", kLinear, -180, 180, 216.5},
                {par.saturation, " satur", kLinear, 0, 1, 204.5},
                {par.value, " value", kLinear, 0, 1, 192.5},
                {par.sradius, " sradius", kExponential, 0.02, 2, 180.5},
                {par.cradius, " cradius", kExponential, 0.02, 2, 168.5},
                {par.broff, " broff", kLinear, -4, 6, 156.5},
                {par.vcA, " vcA", kLinear, -2, 2, 132.5},
                {par.vcphi, " vcphi", kLinear, 0, 2 * kPi, 120.5},
                {par.bezcpp, " bezcpp", kLinear, 0, 1.5, 108.5},
                {par.twist, " twist", kLinear, -300, 300, 96.5},
                {par.fscale, " fscale", kExponential, 1, 2000, 84.5},
                {par.cluster_radius, " cluster", kExponential, 0.02, 1.5, 72.5}});
  // This slider fills the gap that the table above leaves between 156.5 and 132.5.
  page.slider(kLinear, par.vcn, " vcn", nullptr, 4, 144.5, 152, 0, 14);
  page.button("--> Advanced", show_surface_page, 1, 4, 4, 42);
}

void build_component_pages() {
  for (int i = 0; i < int(rows.size()); ++i) {
    const PageBuilder page{kSurf, i < kRowsOnPage ? kAdvanced : kMore};
    // Rows are 36 units apart and start again at the top on the second page: number 9 is the third
    // row there, at 258 - 72 = 186. The last row is at 42, with sliders down to 18, which leaves
    // room for the buttons at 4.
    const double y = 258 - 36 * (i % kRowsOnPage);
    Row& row = rows[i];
    // A row stands for the component of its own number until label_component_rows sorts them.
    row.component = i;
    read_row(row);  // what a double click brings back
    row.label = page.label("", 4, y);
    row.sliders = {
        page.slider(kExponential | kUnbounded, row.radius, " cyl-rad", component_tube_changed, 4, y - 12, 74, 0.1, 0.9),
        page.slider(kLinear | kUnbounded, row.twist, " twist", component_tube_changed, 82, y - 12, 74, -55, 55),
        page.slider(kLinear | kUnbounded, row.ncur, " ncur", component_tube_changed, 4, y - 24, 74, 1, 10),
        page.slider(kLinear | kUnbounded, row.nseg, " nseg", component_tube_changed, 82, y - 24, 74, 3, 12)};
  }
  const PageBuilder advanced{kSurf, kAdvanced}, more{kSurf, kMore};
  advanced.button("--> More", show_surface_page, 2, 4, 4, 42);
  advanced.button("enable", enable_component_settings, 56, 4, 40);
  advanced.button("draw flat", draw_flat, 108, 4, 40);
  more.button("--> Basic", show_surface_page, 0, 4, 4, 42);
}

void build_surface_panel() {
  build_basic_page();
  build_component_pages();
}

}  // namespace

void register_surface_page() {
  register_panel_page({.panel = kSurfPanel,
                       .build = build_surface_panel,
                       .enter = label_component_rows,
                       .refresh = label_component_rows});
}

}  // namespace vortikal
