/*
 * Builds the page whose buttons run measuring commands, and the choice of projection for
 * crossings. A button passes its place in kComputations to run_computation_button, which executes
 * the command stored there. The projection belongs to the crossing code: refresh copies it into a
 * bit mask for the page, and a choice by the user goes back through set_xing_projection.
 */
#include "panel/pages/computations_page.h"

#include "command/command.h"
#include "core/numbers.h"
#include "core/output.h"
#include "dynamics/measures/crossings.h"
#include "panel/toolkit/page_builder.h"
#include "panel/toolkit/panel_window.h"

namespace vortikal {

namespace {

struct Computation {
  const char *label, *command;
  double x, y, width = 22;
};
const Computation kComputations[] = {{"length", "length", 4, 253},
                                     {"angle", "angle", 30, 253},
                                     {"thickness", "thick", 56, 253},
                                     {"energy", "energy", 82, 253},
                                     {"alexander poly", "alex", 4, 229, 48},
                                     {"determinant", "alex -1", 4, 217, 48},
                                     {"HOMFLY poly", "homfly", 56, 229, 48},
                                     {"linking number", "lnknum", 108, 229, 48},
                                     {"writhe", "writhe", 4, 193},
                                     {"dowker", "dowker", 30, 193},
                                     {"acn", "acn", 56, 193},
                                     {"abn", "abn", 82, 193}};

/// Teaches the first few times what could be typed.
void run_computation_button(int n) {
  // The count is shared by the buttons, so five clicks in total bring the hint, whichever buttons
  // they hit.
  constexpr int kHints = 5;
  static int clicks = 0;
  const char* command = kComputations[n].command;
  if (clicks++ < kHints)
    output_textf("\n\n\nClicking that button is equivalent to entering `%s' into the Command Window\n\n", command);
  execute_command(command);
}

/// The bits of the group stand for the projections in their order.
int projection = 1;
void refresh() {
  // The group has no entry for Test, so it appears as Z. Z has index 2 and therefore shows as mask
  // 4.
  const XingProjection now = xing_projection();
  projection = 1 << int(now == XingProjection::Test ? XingProjection::Z : now);
}

void xing_projection_changed(int, int* mask) {
  constexpr const char* kDirections[] = {"x direction (to the yz plane)", "y direction (to the zx plane)",
                                         "z direction (to the xy plane)", "view direction (to the camera view plane)"};
  // The mask has one bit set, and its index serves both as the enum value and as the place in
  // kDirections; the three orders must agree.
  const int choice = bit_index(unsigned(*mask));
  set_xing_projection(XingProjection(choice));
  output_textf("\n\n *** crossing (xing) projection set to %s projection in the %s",
               choice == int(XingProjection::View) ? "a perspective" : "an orthogonal", kDirections[choice]);
  output_text(".\n     This is used for gauss, dowker, writhe, lnknum, and all polynomial calculations.\n");
}

void build_computations_panel() {
  const PageBuilder page{panel_mask(kCompPanel)};
  page.labels({{"Computations", 4, 275},
               {"Physical properties", 4, 263},
               {"Topological invariants", 4, 239},
               {"Other", 4, 203},
               {"Projection", 134, 217}});
  // Counts along with the table, so each button carries the index that run_computation_button
  // looks up.
  int n = 0;
  for (const auto& [label, command, x, y, width] : kComputations)
    page.button(label, run_computation_button, n++, x, y, width);
  page.choice(projection, " x| y| z| view", xing_projection_changed, 134, 189.57, 27.43);
}

}  // namespace

void register_computations_page() {
  register_panel_page({.panel = kCompPanel, .build = build_computations_panel, .refresh = refresh});
}

}  // namespace vortikal
