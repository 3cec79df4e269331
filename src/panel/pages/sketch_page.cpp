/*
 * Lays out the page for drawing a link by hand and connects its buttons to the sketch mode and to
 * turns and reflections of the link. Entering the page starts the sketch mode and leaving it
 * finishes the sketch. The sliders and boxes write straight into the parameters and the sketch
 * settings, without a callback.
 */
#include "panel/pages/sketch_page.h"

#include <string>

#include "app/shell/help.h"
#include "construct/shaping/transform.h"
#include "core/link.h"
#include "core/parameters.h"
#include "panel/editing/sketch_mode.h"
#include "panel/pages/main_panel.h"
#include "panel/toolkit/page_builder.h"
#include "panel/toolkit/panel_window.h"

namespace vortikal {

namespace {

constexpr unsigned kSketch = panel_mask(kSketchPanel);

// The number is the index of the button: the remainder by 3 gives the axis and the half of the row
// gives the sign, so 4 turns about y by -90 degrees. The order of the labels in `turns` must match
// this.
void rotate_sketch(int n) {
  rotate_link("xyz"[n % 3], n < 3 ? 90 : -90);
  knot_moved();
}
// Number 3 passes r, for the button "random".
void reflect_sketch(int n) {
  reflect_link(std::string(1, "xyzr"[n]));
  knot_moved();
}

void open_sketching_tutorial() {
  show_help_topic("sketch");
}

void build_sketch_panel() {
  const PageBuilder page{kSketch};
  page.label("Sketch", 4, 275);
  page.button("Delete all", sketch_delete_all, 4, 261, 35);
  page.button("Delete last", sketch_delete_last_bead, 43, 261, 35);
  page.button("Finish", sketch_finish, 82, 261, 35);

  page.label("Rotate about (degrees)...", 4, 250);
  page.label("Reflect ...", 4, 228);
  const char* turns[] = {"x 90", "y 90", "z 90", "x -90", "y -90", "z -90"};
  const char* mirrors[] = {"x", "y", "z", "random"};
  // The buttons stand 26 units apart, so the fifth one, "y -90", is at 4 + 26 * 4 = 108.
  for (int i = 0; i < 6; ++i) page.button(turns[i], rotate_sketch, i, 4 + 26 * i, 239);
  for (int i = 0; i < 4; ++i) page.button(mirrors[i], reflect_sketch, i, 4 + 26 * i, 217);

  page.slider(kExponential, par.vscale, " scale", nullptr, 4, 203, 152, 0.1, 2);
  page.slider(kLinear, par.trx, " trx", nullptr, 4, 189, 152, -14, 14);
  page.slider(kLinear, par.try_, " try", nullptr, 4, 175, 152, -14, 14);
  page.slider(kExponential, par.alpha, " alpha", nullptr, 4, 161, 152, 0.3, 2);
  page.slider(kLinear, sketch_settings.threshold, " threshold", nullptr, 4, 147, 152, 4, 80);

  page.label("Complete this component as...", 4, 135);
  // The number after the callback is passed to it: 0 leaves the component open, 1 closes it.
  page.button(
      "open", [](int closed) { sketch_close_component(closed); }, 0, 4, 123);
  page.button(
      "closed", [](int closed) { sketch_close_component(closed); }, 1, 30, 123);
  page.button("hide toggle", sketch_hide_toggle, 108, 123, 40);
  page.button("smooth tubes", show_smooth_tubes, 108, 108, 40);
  page.button("beads & cyls", show_beads_and_cylinders, 108, 93, 40);

  page.label("After sketching...", 4, 111);
  page.boxes(par.clas, " centre link", nullptr, 4, 103, 7);
  page.boxes(sketch_settings.auto_split, " enable auto splitting", nullptr, 4, 94, 7);

  page.label("Tutorials", 4, 81);
  page.button("basic sketching", open_sketching_tutorial, 4, 69, 55);
}

}  // namespace

void register_sketch_page() {
  // The button "Finish" calls the same function as leaving does, so sketch_finish can also run
  // when the sketch is already finished.
  register_panel_page({.panel = kSketchPanel,
                       .subpanels = 1,
                       .build = build_sketch_panel,
                       .enter = sketch_start,
                       .leave = sketch_finish,
                       .title = "Vortikal Sketch"});
}

}  // namespace vortikal
