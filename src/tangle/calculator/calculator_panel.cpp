/*
 * Lays out the calculator's page: keys for the operator characters and the polyhedra, an arena
 * portal, and sliders and a choice bound to variables. A key hands its character to
 * tcalc_button_op, which shows the stack and runs the operator, while the create button pushes the
 * integer set on the N slider. The choice writes a mask in sense that its callback turns into
 * tangle_sense, and the refresh hook copies tangle_sense back. Opening and leaving the page switch
 * the view through the registered hooks.
 */
#include "tangle/calculator/calculator_panel.h"

#include <string>
#include <string_view>

#include "construct/links/conway_notation.h"
#include "core/parameters.h"
#include "panel/toolkit/page_builder.h"
#include "panel/toolkit/panel_window.h"
#include "render/view/portals.h"
#include "tangle/calculator/calculator.h"
#include "tangle/calculator/calculator_view.h"
#include "tangle/calculator/tangle.h"
#include "tangle/solver/rational.h"

namespace vortikal {

namespace {

constexpr unsigned kPage = panel_mask(kTanglePanel);
constexpr double kWidth = 13.33, kHeight = 8.24, kStep = 17.33, kLeft = 4;

// Written by the N slider, which has no callback: nothing is pushed until the create button reads
// it.
int new_integer = 0;
// The control's own copy. Refresh fills it with int(tangle_sense), so the values of TangleSense
// must agree with these bits.
int sense = 1;  ///< bit 0 math, bit 1 biology

void add_key(char c, double x, double y) {
  new_button(nullptr, tcalc_button_op, c, std::string{' ', c, ' '}, {}, panel_colours.default_button,
             panel_colours.default_button, kPage, x, y, kWidth, kHeight);
}

void add_polyhedron_buttons(double x, double y) {
  for (const BasicPolyhedron& polyhedron : basic_polyhedra()) {
    if (polyhedron.letter == 'S' || polyhedron.letter == 'c') continue;  // in the row above
    add_key(polyhedron.letter, x, y);
    // Advances after a key was added, so the skipped letters leave no gap in the row.
    x += kStep;
  }
}

void tcalc_create_button(int) {
  show_tangle_stack();
  // Comes before the push, since the beads of the integer are placed by tangle_geometry.
  tangle_load_geometry_settings();
  tangle_push_integer(new_integer);
}

void build_tcalc_panel() {
  struct Row {
    std::string_view keys;
    double x, y;
  };
  // Key i of a row stands at x + i * kStep. The lone "`" begins at column 4, which is 4 + 4 *
  // 17.33 = 73.32, right below its label "Misc" at 73.33.
  constexpr Row kRows[] = {{"123456789", kLeft, 260.11},     {"0i?", kLeft, 247.87},   {"$|", kLeft, 230.63},
                           {"r+-xyzZ@", kLeft, 213.39},      {"#*&", kLeft, 196.15},   {"o", kLeft, 178.91},
                           {"`", kLeft + 4 * kStep, 178.91}, {"!~<>e", kLeft, 161.67}, {"NDcS", kLeft, 97}};
  for (const Row& row : kRows)
    for (std::size_t i = 0; i < row.keys.size(); ++i) add_key(row.keys[i], row.x + kStep * double(i), row.y);
  add_polyhedron_buttons(kLeft, 84.76);

  add_arena_portal("tcalc", 1, kPage, 80, 4, 75, 75);  // shows the link while the view shows tangles

  const PageBuilder page{kPage};
  struct Label {
    std::string_view text;
    double x, y;
  };
  constexpr Label kLabels[] = {{"Primitive tangles", kLeft, 265.11},
                               {"Algebraic tangles", kLeft, 235.63},
                               {"Unary operators (using tangle 0)", kLeft, 218.39},
                               {"Binary operators (using tangles 1 and 0)", kLeft, 201.15},
                               {"N-ary operators (N >= 2)", kLeft, 183.91},
                               {"Misc", 73.33, 183.91},
                               {"Stack operators", kLeft, 166.67},
                               {"Tangle sense", 24, 142},
                               {"Embed in polyhedron and copy to arena", kLeft, 102}};
  new_label("Tangle Calculator", kPage, kLeft, 275, 60, 15);
  for (const Label& label : kLabels) new_label(label.text, kPage, label.x, label.y, 50, 15);

  page.button("<-- create", tcalc_create_button, 0, 125.33, 247.87, 30.67, kHeight);
  constexpr int kWheel = kHorizontal | kUnbounded;
  new_slider(kWheel | kLinear | kNarrow, nullptr, &new_integer, " N", nullptr, kPage, 56, 247.87, kHeight, 65.33, -2,
             2);
  page.slider(kWheel | kExponential, par.tgspace, " tgspace", nullptr, 4, 130, 74, 0.2, 3);
  page.slider(kWheel | kLinear, par.tg1offset, " tg1off", nullptr, 82, 130, 74, -0.5, 6);
  page.slider(kWheel | kLinear, par.tgvas, " tgvas", nullptr, 4, 118, 74, 1, 5);
  page.slider(kWheel | kLinear, par.tgfuzz, " tgfuzz ", nullptr, 82, 118, 74, -0.01, 0.2);
  page.choice(
      sense, " math| bio", [](int, int* mask) { tangle_sense = *mask & 1 ? TangleSense::Math : TangleSense::Biology; },
      4, 142, 13.71);
}

}  // namespace

void tangle_panel_radio_callback(int n) {
  // The calculator has a single sub-panel, bit 0. Any other n is a bit of the solver's mask, so 3
  // gives 1u << 3 = 8; n must not be negative or reach the width of an unsigned.
  if (n == 0)
    set_panel(panel_mask(kTanglePanel), 1);
  else
    set_panel(panel_mask(kRavelixPanel), 1u << n);
}

void register_calculator_panel() {
  register_panel_page({.panel = kTanglePanel,
                       .subpanels = 1,
                       .build = build_tcalc_panel,
                       .enter = tcalc_view_enter,
                       .leave = tcalc_view_leave,
                       .refresh = [] { sense = int(tangle_sense); },
                       .title = "Tangle Calculator Stack",
                       .chosen_again = tcalc_view_enter});  // a run or Escape has gone back to the link
}

}  // namespace vortikal
