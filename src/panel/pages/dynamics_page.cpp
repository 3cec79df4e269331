/*
 * Puts the switches and strengths of the forces on the dynamics page, and the controls of the
 * running relaxation there and on the main and catalogue pages. Most controls are bound directly
 * to the parameters, so moving them acts without further code. State that is no plain number, such
 * as whether the relaxation runs, is copied into display variables by panel_predraw, while clicks
 * change the real state. The callbacks add checks or set several things together.
 */
#include "panel/pages/dynamics_page.h"

#include "core/link.h"
#include "core/output.h"
#include "core/parameters.h"
#include "dynamics/relax/collision.h"
#include "dynamics/relax/force_commands.h"
#include "dynamics/relax/forces.h"
#include "dynamics/relax/integrators.h"
#include "dynamics/relax/relax.h"
#include "dynamics/relax/safety.h"
#include "panel/toolkit/page_builder.h"
#include "panel/toolkit/panel_window.h"
#include "render/appearance/gl_options.h"

namespace vortikal {

namespace {

// Stands for running without an end in sight, and still fits into an int of 32 bits.
constexpr int kManySteps = 2'000'000'000;

// What the switches show.
int running = 0, anchors_shown = 0;
// These copies flow one way: writing to them changes neither the relaxation nor the drawing.
// Anchors count as shown when their force is on and their layer is drawn.
void panel_predraw() {
  running = relax_state.running;
  anchors_shown = par.anchor && (knot_drawing_mode & kAnchorLayer);
}

void go(int) {
  // The flag is flipped first, so relax_resume_idle meets the new state, also when the click stops
  // the run.
  relax_state.running = !relax_state.running;
  relax_resume_idle(kManySteps);
}
/// Beads follow the forces at once and strands stay apart.
void choose_overdamped() {
  set_force_type(kOverdamped);
  set_collision_mode("fast");
}
void choose_undamped() {
  set_force_type(kVelocityDynamics);
  set_collision_mode("allow");
  // Clears motion left from the earlier dynamics, so that the undamped run starts at rest.
  zero_bead_motion();
}
void show_anchors(int) {
  // Without the anchor force the switch does nothing, in step with panel_predraw, which then shows
  // the anchors as hidden.
  if (par.anchor) knot_drawing_mode ^= kAnchorLayer;
}

// Speaks up when the relation between the two numbers changes and not at every move of a slider.
// With close at 0.5, the warning comes once max-dr passes 0.4975, and the all-clear once it is
// back. While collisions are allowed nothing is compared and the remembered state stays.
void max_dr_changed() {
  static bool warned = false;
  if (collision_mode != kAllowCollisions) {
    const bool too_far = par.max_dr > 0.995 * par.close;
    if (too_far && !warned) report_message("!Vortikal cannot maintain knot type during relaxation if max-dr >= close");
    if (!too_far && warned) output_text("\n *** relationship between max-dr and close is now satisfactory\n");
    warned = too_far;
  }
}

void integrator_changed(int, int* type) {
  // The hint is for undamped dynamics without the velocity force; any other choice passes
  // silently.
  if (*type != kVelocityDynamics || par.velforce) return;
  output_text(
      "*** NOTE ***\nUndamped dynamics is intended for use when the velocity\n"
      "dependent force is turned on. Go to the Dyna panel and check\n"
      "the `velfo' box or type the following into the Command Window:\n  velforce = on\n");
}

/// The same controls stand on several pages, so much higher or lower.
void build_relaxation_controls(unsigned panels, double up) {
  // With `up` at 43 the go switch stands at height 107, with -16 at 48. A control moved here moves
  // on every page that has these.
  const PageBuilder page{panels};
  page.toggle(running, "go 0", "go", go, 4, up + 64, 22.65, 14);
  page.choice(force_type, " Undamped| Damped | Other", integrator_changed, 34, up + 61, 20);
  page.choice(collision_mode, " Collide| Other | No Collide", nullptr, 74, up + 61, 20);
  page.button("A", choose_overdamped, 117.8, up + 73, 16.18);
  page.button("B", choose_undamped, 117.8, up + 58, 16.18);
  page.button("Init", reset_forces, 140.8, up + 73, 16.18);
  page.button("zero", zero_bead_motion, 140.8, up + 58, 16.18);
  page.slider(kPower, par.dstep, " dstep", nullptr, 4, up + 46, 152, 1, 102);
  page.button("dbeads", delete_downto_help, 4, up + 34, 20);
  page.slider(kLinear, par.stusplit, " stusplit", nullptr, 29, up + 34, 127, 0, 60);
  page.slider(kLinear, par.dbmin, " dbmin", nullptr, 4, up + 22, 74, 3, 8);
  page.slider(kLinear, par.dbfail, " dbfail", nullptr, 82, up + 22, 74, 10, 102);
}

void build_dynamics_panel() {
  constexpr unsigned kDyna = panel_mask(kDynaPanel);
  const PageBuilder page{kDyna};
  page.label("Dynamics", 4, 275);
  // Holds a reference, so a box made from the table changes the parameter itself and not a copy.
  struct Switch {
    int& value;
    const char* label;
    double y;
  };
  const Switch switches[] = {
      {par.elecforce, " elec", 263},     {par.mechforce, " mech", 239}, {par.amechforce, " amech", 227},
      {par.velforce, " velfo", 203},     {par.gravity, " grav", 191},   {par.anchor, " anch", 179},
      {par.thermalforce, " therm", 155}, {par.tanforce, " tanf", 143},  {par.drag, " drag", 131}};
  for (const auto& [value, label, y] : switches) page.boxes(value, label, nullptr, 4, y + 1);

  page.sliders(29, 127,
               {{par.charge, " charge", kExponential, 0.13, 30, 263},
                {par.power, " power", kLinear, 1, 6, 251},
                {par.hooke, " hooke", kExponential, 0.066, 30, 239},
                {par.spring_length, " spring", kLinear, 0, 4, 227},
                {par.amfpower, " amfpower", kLinear, 0.4, 5, 215},
                {par.velmag, " velmag", kLinear, 0, 0.8, 203},
                {par.grastrength, " grastr", kExponential, 0.005, 1, 191},
                {par.ancmag, " ancmag", kExponential, 0.01, 3, 167},
                {par.thfstrength, " thfstr", kExponential, 0.005, 1, 155},
                {par.tanmag, " tanmag", kExponential, 0.005, 9, 143},
                {par.dragmag, " dragmag", kExponential, 0.2, 15, 131}});
  page.button("anch", anchors_clear, 40, 179, 16.18);
  page.label("set anchors", 60, 179);
  page.toggle(anchors_shown, "Hide", "Show", show_anchors, 104, 179, 16.18);
  page.boxes(par.ancauto, " ancauto", nullptr, 125, 180);

  build_relaxation_controls(kDyna, 43);
  // Both sliders share the callback, because either one can break or restore the relation it
  // checks.
  page.slider(kExponential | kUnbounded, par.max_dr, " max-dr", max_dr_changed, 4, 53, 74, 0.01, 2);
  page.slider(kExponential | kUnbounded, par.close, " close", max_dr_changed, 82, 53, 74, 0.01, 2);
  page.slider(kExponential, par.tinc, " tinc", nullptr, 4, 41, 152, 0.13, 30);
}

void build_main_controls() {
  // One set of controls carries the bits of both pages, so it is built once and seen on either.
  constexpr unsigned kMainAndCat = panel_mask(kMainPanel) | panel_mask(kCatPanel);
  PageBuilder{kMainAndCat}.label("Dynamics", 4, 72);
  build_relaxation_controls(kMainAndCat, -16);
}

}  // namespace

void register_dynamics_page() {
  register_panel_page({.panel = kMainPanel, .build = build_main_controls, .refresh = panel_predraw});
  // Has no build function, since build_main_controls already placed this page's controls; it still
  // needs the refresh to keep them current.
  register_panel_page({.panel = kCatPanel, .refresh = panel_predraw});
  register_panel_page({.panel = kDynaPanel, .build = build_dynamics_panel, .refresh = panel_predraw});
}

}  // namespace vortikal
