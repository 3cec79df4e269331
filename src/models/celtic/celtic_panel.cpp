/*
 * Lays out the Celtic page of the control panel and connects its widgets to the grid. The wheels
 * write straight into celtic_settings, or into celtic_grid for the ring step, and then call a
 * function that brings the value into range. With "auto create" on, that function also builds a
 * new grid, which replaces the design on the board. The create buttons build from the same values
 * at any time.
 */
#include "models/celtic/celtic_panel.h"

#include <algorithm>
#include <tuple>
#include <utility>

#include "command/command.h"
#include "core/program.h"
#include "models/celtic/celtic_copy.h"
#include "models/celtic/celtic_generators.h"
#include "models/celtic/celtic_grid.h"
#include "models/celtic/celtic_settings.h"
#include "models/celtic/celtic_trace.h"
#include "models/celtic/celtic_view.h"
#include "panel/toolkit/page_builder.h"
#include "panel/toolkit/panel_window.h"
#include "render/view/portals.h"

namespace vortikal {

namespace {

constexpr unsigned kCelticPage = panel_mask(kCelticPanel);
constexpr PackedColour kButton = 0xff33ff44;

int symmetry = 1;

// The argument is there only because buttons pass one. The wheels have no upper bound, so
// celtic_make_grid may refuse the size, as with 400 by 300 cells; the old grid is then still in
// place when the display is told.
void create_regular(int) {
  celtic_make_grid(celtic_settings.columns, celtic_settings.rows, CelticShape::Rectangle, 0);
  celtic_show_new_grid();
}
void create_circular(int) {
  // No ring step is passed, so celtic_make_grid takes the one that the " incrR" wheel has left in
  // celtic_grid.
  celtic_make_grid(celtic_settings.around, celtic_settings.rings, CelticShape::Circle, celtic_settings.inner_radius);
  celtic_show_new_grid();
}

// A wheel that is touched but still shows the same number leaves the design alone.

void celtic_panel_regular_slider() {
  CelticSettings& s = celtic_settings;
  // Starts from the default settings, so a first call with other numbers counts as a change.
  static std::pair<int, int> shown{CelticSettings().columns, CelticSettings().rows};
  s.columns = std::max(s.columns, 1);
  s.rows = std::max(s.rows, 1);
  const std::pair now{s.columns, s.rows};
  // The exchange has to stand first: it notes the numbers even while auto create is off. If 6
  // became 8 then, touching the wheel at 8 after switching it on doesn't replace the design.
  if (std::exchange(shown, now) != now && s.regular_auto) create_regular(0);
}
void celtic_panel_ring_step() {
  // A step of 0 would leave rings without width. No earlier value is remembered here, so with auto
  // create on each call builds the grid anew.
  celtic_grid.ring_step = std::max(celtic_grid.ring_step, 0.1);
  if (celtic_settings.circular_auto) create_circular(0);
}
void celtic_panel_circular_slider() {
  CelticSettings& s = celtic_settings;
  static std::tuple<int, int, double> shown{CelticSettings().around, CelticSettings().rings,
                                            CelticSettings().inner_radius};
  // These are the least values that celtic_make_grid takes for a circle. An inner radius of 0 is
  // allowed; the cells of the innermost ring then have two corners in one point.
  s.around = std::max(s.around, 3);
  s.rings = std::max(s.rings, 1);
  s.inner_radius = std::max(s.inner_radius, 0.0);
  const std::tuple now{s.around, s.rings, s.inner_radius};
  if (std::exchange(shown, now) != now && s.circular_auto) create_circular(0);
}

void celtic_panel_redisplay(int, int*) {
  redisplay_view();
}

void celtic_make_panel() {
  add_arena_portal("celtic", 1, kCelticPage, 80, 4, 75, 75);  // shows the link while the view shows the grid

  const PageBuilder page{kCelticPage};
  const auto button = [](std::string_view text, void (*run)(int), int argument, double x, double y, double width) {
    new_button(nullptr, run, argument, text, text, kButton, kButton, kCelticPage, x, y, width, 10);
  };
  CelticSettings& s = celtic_settings;

  page.label("Celtic knotting", 4, 275);
  page.label("Show:", 4, 263);
  // The seven labels share the height of 36.4, which is 5.2 each, and 226.6 + 36.4 = 263 is where
  // "Show:" stands. One more label needs 5.2 more height and a y lower by as much.
  page.boxes(s.show,
             " primary grid| secondary grid| tertiary grid| breaklines| knot path centreline| knot interlace"
             "| nugatory xings",
             celtic_panel_redisplay, 4, 226.6, 36.4);
  button(
      "diagram", [](int) { celtic_trace_all(); }, 0, 59, 250.6, 25);
  page.boxes(s.auto_complete, " auto", nullptr, 88, 250.6, 7);
  page.label("Clear breaklines:", 59, 240.6);
  // kClearUnused is left out, so cells that are out of use stay so.
  button("all", celtic_clear_breaklines, kClearPrimary | kClearSecondary, 59, 230.6, 13);
  button("prim", celtic_clear_breaklines, kClearPrimary, 76, 230.6, 13);
  button("sec", celtic_clear_breaklines, kClearSecondary, 93, 230.6, 13);
  page.label("Apply symmetry:", 117, 259.6);
  page.choice(symmetry, " left/right| top/bottom| C4| D4", celtic_panel_redisplay, 117, 238.8, 20.8)->enabled = false;

  // Unbounded wheels can run below what a grid allows, which is why each of them has a callback
  // that raises the value again.
  constexpr int kWheel = kLinear | kUnbounded;
  page.label("Regular grid", 4, 210.3);
  button("create", create_regular, 0, 33, 210.3, 16.18);
  page.boxes(s.regular_auto, " auto create", nullptr, 51.18, 210.3, 8);
  page.slider(kWheel, s.columns, " ncols", celtic_panel_regular_slider, 4, 198.3, 74, 1, 6);
  page.slider(kWheel, s.rows, " nrows", celtic_panel_regular_slider, 82, 198.3, 74, 1, 6);
  page.label("Circular grid", 4, 184.3);
  button("create", create_circular, 0, 33, 184.3, 16.18);
  page.boxes(s.circular_auto, " auto create", nullptr, 51.18, 184.3, 8);
  page.slider(kWheel, s.around, " ncircum", celtic_panel_circular_slider, 4, 172.3, 74, 3, 6);
  page.slider(kWheel, s.rings, " nradial", celtic_panel_circular_slider, 82, 172.3, 74, 1, 6);
  page.slider(kWheel, s.inner_radius, " innerR", celtic_panel_circular_slider, 4, 160.3, 74, 1, 2);
  // Bound to the grid itself, so the number changes at once, while the present cells keep their
  // width until a grid is created.
  page.slider(kWheel, celtic_grid.ring_step, " incrR", celtic_panel_ring_step, 82, 160.3, 74, 1, 2);

  button(
      "copy to arena", [](int) { celtic_copy_to_arena(); }, 0, 4, 64.3, 48);
  page.label("After copying to arena:", 4, 52.5);
  page.boxes(s.after_copy, " sradius = 0.3| scale 2| ago 15", nullptr, 4, 34.5, 18);
  read_own_script("CelticGridExamples.vxc");
}

}  // namespace

void register_celtic_panel() {
  register_panel_page({.panel = kCelticPanel,
                       .build = celtic_make_panel,
                       .enter = celtic_enter,
                       .leave = celtic_leave,
                       .title = "Vortikal Celtic"});
}

}  // namespace vortikal
