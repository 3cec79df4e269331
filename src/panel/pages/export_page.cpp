/*
 * Builds the export page, where buttons run the export commands with their defaults and sliders
 * set the numbers those exports share. A button passes its place in kExports to
 * run_export_command, which executes the command and then tells the user its name. The STL
 * choices, the squish factor and the tube counts are bound to the variables themselves, so they
 * count for typed commands too.
 */
#include "panel/pages/export_page.h"

#include <algorithm>

#include "app/shell/help.h"
#include "command/command.h"
#include "core/output.h"
#include "core/parameters.h"
#include "export/models/stl.h"
#include "panel/pages/main_panel.h"
#include "panel/toolkit/page_builder.h"
#include "panel/toolkit/panel_window.h"
#include "render/images/image_output.h"
#include "render/specials/special_items.h"

namespace vortikal {

namespace {

struct ExportButton {
  const char *label, *command;
  double x, y;
};
// Label and command may differ: the button `povout` runs `povray`, and the message names the
// command.
const ExportButton kExports[] = {{"psout", "psout", 4, 251},   {"imgout", "imgout", 4, 215},
                                 {"objout", "objout", 4, 179}, {"jvxout", "jvxout", 82, 179},
                                 {"povout", "povray", 4, 164}, {"stlout", "stlout", 4, 134}};

void run_export_command(int n) {
  const std::string_view command = kExports[n].command;
  output_text("\n");
  // Must exist before the command runs, since it is asked afterwards whether an error occurred.
  const ErrorWatch errors;
  execute_command(command);
  // After a failure the hint is left out, as it would claim that the command was executed.
  if (errors.failed() || command == "objout") return;  // that one explains itself
  output_textf(
      "*** Executed command `%s'. Use this command in the\nVortikal Command Window for more options (see manual).\n",
      kExports[n].command);
}
/// The wheel turns past the end of its range.
void squish_changed() {
  // The slider is unbounded, so the lower limit of 1 is kept here. The function hands out a
  // reference, and the assignment changes the stored factor.
  image_squish() = std::max(image_squish(), 1);
}
void draw_polygons() {
  execute_command("draw flat");
  output_text(
      "\n\nUse the `ncur' and `nseg' sliders to set the surface refinement.\n"
      "Polygons shown are exported as the polygonal mesh for the objout, jvxout, stlout, and pfdxf commands,\n"
      "and the polygon vertices are used as the spline mesh control points for the povout and dxf commands.\n");
}

// Moving the margin or the scale switches the display of the bounds on, so the effect can be seen.
// It sets the bit and never clears it; the box `Show StL` is there for that.
void stl_bounds_changed() {
  special_modes |= kSpecialStlBounds;
}

void build_stl_choices(const PageBuilder& page) {
  add_special_item_boxes(page, " Show StL", {kSpecialStlBounds}, 117, 134, 7);
  page.labels({{"StL", 30, 134},
               {"vertex", 61, 136},
               {"order", 61, 130},
               {"StL", 100, 136},
               {"flavour", 100, 130},
               {"space bounds", 124, 126}});
  page.choice(stl_choices.StL_vertex_ordering, " CW| CCW", nullptr, 38.5, 131, 15);
  page.choice(stl_choices.StL_flavour, " ASCII| binary| colour", nullptr, 78, 128, 18);
  page.slider(kLinear, stl_choices.StL_margin, " margin", stl_bounds_changed, 4, 116, 74, 0, 2);
  page.slider(kExponential, stl_choices.StL_scale, " scale", stl_bounds_changed, 82, 116, 74, 0.1, 10);
}

void build_export_panel() {
  const PageBuilder page{panel_mask(kExportPanel)};
  page.labels({{"Export", 4, 275},
               {"Encapsulated PostScript", 4, 263},
               {"Bitmap image", 4, 227},
               {"image squishing factor", 94, 203},
               {"Surface model", 4, 191},
               {"OBJ polygonal mesh", 30, 179},
               {"JavaView JVX", 108, 179},
               {"POV-Ray Bezier patch", 30, 164}});
  // Follows the order of kExports, because run_export_command looks the command up by this number.
  int n = 0;
  for (const auto& [label, command, x, y] : kExports) page.button(label, run_export_command, n++, x, y);
  page.button(
      "EPS examples", [] { show_help_topic("EPS examples"); }, 30, 251, 77);
  page.slider(kLinear | kUnbounded, image_squish(), " squish", squish_changed, 82, 215, 74, 1, 12);
  build_stl_choices(page);
  // These are the same two parameters that the edit page shows, but here the sliders may pass the
  // ends of their ranges.
  page.slider(kLinear | kUnbounded, par.ncurve, " ncur", tube_counts_changed, 4, 104, 74, 1, 10);
  page.slider(kLinear | kUnbounded, par.nsegments, " nseg", tube_counts_changed, 82, 104, 74, 3, 12);
  page.slider(kExponential | kUnbounded, par.sradius, " sradius", nullptr, 4, 92, 74, 0.02, 2);
  page.button("draw flat", draw_polygons, 4, 80, 48);
  page.label("<-- click here to see polygons", 56, 80);
  page.button(
      "how to set up a project folder", [] { show_help_topic("project folder"); }, 4, 50, 122, 15);
}

}  // namespace

void register_export_page() {
  register_panel_page({.panel = kExportPanel, .build = build_export_panel});
}

}  // namespace vortikal
