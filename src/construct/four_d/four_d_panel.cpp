/*
 * Lays out the control panel's page for surfaces in four dimensions and holds its callbacks. The
 * widgets are given the variables of view4d, par, latitude_band and display_bits_4d themselves;
 * the callbacks then have the view, the angles or the band worked out anew. The movie is started
 * and stopped through toggle_4d_spin alone, so view4d.movie must be looked at before a call that
 * is meant only to stop it.
 */
#include "construct/four_d/four_d_panel.h"

#include "command/command.h"
#include "command/trust.h"
#include "construct/four_d/four_d.h"
#include "construct/four_d/four_d_commands.h"
#include "construct/four_d/four_d_drawing.h"
#include "construct/four_d/spun_surface.h"
#include "core/output.h"
#include "core/parameters.h"
#include "panel/toolkit/page_builder.h"
#include "panel/toolkit/panel_window.h"

namespace vortikal {

namespace {

void spin_button(int) {
  execute_command("spin");
}
void movie_button(int) {
  toggle_4d_spin();
}
// Works in two steps: the first click zeroes the angles and applies them, a repeated click zeroes
// the increments and ends the movie.
void reset_button(int) {
  if (button_clicked_again()) {
    view4d.increments = {};
    // Without the test, this would start a movie that stands still.
    if (view4d.movie) toggle_4d_spin();
  } else {
    view4d.angle_sliders = {};
    apply_4d_angle_sliders();
    output_text("\n\n *** Click button again to reset `inc' sliders to zero.\n\n");
  }
  // The values were changed here and not by the sliders, so the panel has to be told.
  update_control_panel();
}

// Serves all the choices of the page; what was chosen is not looked at here.
void surface_choice(int, int*) {
  refresh_4d_view();
}

void build_4d_panel() {
  const PageBuilder page{panel_mask(k4DPanel)};
  page.label("4D knots", 5, 275);
  page.label("Examples:", 5, 260);
  // Lives until the end of the function, and so spans the button commands run below.
  const OwnLines own;
  // A button whose script isn't there is not made.
  for (const char* button : {"tsinit <tsinit.vxc 30 260", "tsinit2 <tsinit2.vxc -1 -1", "tsinit4 <tsinit4.vxc -1 -1",
                             "slice <4d-slice.vxc -1 -1", "120-cell <120-cell.vxc -1 -1", "tscheck tscheck 5 248"})
    execute_command(std::string("button 1 ") + button + " 20 10");
  page.slider(kLinear, par.tsn, " tsn", nullptr, 30, 248, 125, -5, 5);

  page.label("4D -> 3D mapping", 5, 229);
  page.choice(view4d.projection, " Ortho| Persp| Weird ", surface_choice, 5, 205, 20);
  // The labels follow the order of the bits 1, 2 and 4. The polytope's bit 8 has no box.
  page.boxes(display_bits_4d, " Surface| 4D cube| Axes", nullptr, 36, 205, 20);
  page.choice(view4d.hold, " Noupdate| Update  ", surface_choice, 71, 205, 20);
  page.choice(par.p4dscm, " Depth| Latitude", surface_choice, 117, 205, 20);
  page.slider(kExponential, par.p4deye, " 4D eye", refresh_4d_view, 5, 193, 150, 5, 65);

  page.button("Spin", spin_button, 0, 5, 180, 17.8, 11);
  page.button("Reset", reset_button, 0, 24.8, 180, 17.8, 11);
  // As wide as the two buttons above with the gap between them: 17.8 + 2 + 17.8 = 37.6.
  page.toggle(view4d.movie, "Stop movie", "Start movie", movie_button, 5, 167, 37.6, 11);
  // Two choices side by side name the axes of one plane of rotation; the last one stands at 56 +
  // 73.3 + 14 = 143.3.
  for (int plane = 0; plane < 3; ++plane)
    for (int axis = 0; axis < 2; ++axis)
      page.choice(view4d.planes[plane][axis], " w| z| y| x", surface_choice, 56 + 36.65 * plane + 14 * axis, 165, 25);

  const char* increments[] = {" th0 inc", " th1 inc", " th2 inc"};
  const char* angles[] = {" theta0", " theta1", " theta2"};
  for (int k = 0; k < 3; ++k) {
    // Moving an increment stops a running movie; the new value counts when the movie is started
    // again.
    page.slider(
        kLinear, view4d.increments[k], increments[k],
        [] {
          if (view4d.movie) toggle_4d_spin();
        },
        5, 150 - 12 * k, 150, -102.2, 102.2);
    page.slider(kLinear, view4d.angle_sliders[k], angles[k], apply_4d_angle_sliders, 5, 112 - 12 * k, 150, 0, 360);
  }
  page.slider(kLinear, par.p4dhue, " Hue", refresh_4d_view, 5, 74, 150, 0, 360);
  page.slider(kExponential, par.p4dhmult, " Hue Mult", refresh_4d_view, 5, 62, 150, 0.5, 5);
  page.slider(kLinear, par.p4dsat, " Saturation", refresh_4d_view, 5, 50, 150, 0, 1);
  page.slider(kLinear, latitude_band.centre, " Lat Centre", activate_spun_band, 5, 36, 150, -90, 90);
  page.slider(kLinear, latitude_band.range, " Lat Range", activate_spun_band, 5, 24, 150, 0, 180);
  page.slider(kLinear, par.p4dvdepth, " w depth", refresh_4d_view, 5, 12, 150, -10, 10);
}

}  // namespace

void register_4d_panel() {
  register_panel_page({.panel = k4DPanel, .build = build_4d_panel, .title = "Vortikal 4D Arena"});
}

}  // namespace vortikal
