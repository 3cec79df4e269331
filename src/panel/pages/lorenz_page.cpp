/*
 * Puts six sliders for the start point and the parameters of the shared Lorenz system on a panel
 * page; they work on the system's own fields, and the builder then reads a start script.
 */
#include "panel/pages/lorenz_page.h"

#include "command/command.h"
#include "construct/links/lorenz.h"
#include "core/output.h"
#include "panel/toolkit/page_builder.h"
#include "panel/toolkit/panel_window.h"

namespace vortikal {

namespace {

void build_lorenz_panel() {
  const PageBuilder page{panel_mask(kLorenzPanel)};
  LorenzSystem& system = lorenz_system();
  // The three parameters have exponential sliders, whose ranges must stay above zero.
  page.sliders(5, 150,
               {{system.point.x, " x start", kLinear, -55, 55, 140},
                {system.point.y, " y start", kLinear, -55, 55, 128},
                {system.point.z, " z start", kLinear, -55, 55, 116},
                {system.sigma, " sigma", kExponential, 0.5, 20, 99},
                {system.b, " b", kExponential, 1, 5, 87},
                {system.r, " r", kExponential, 5, 55, 75}});
  output_text("add lorenz panel\n");
  read_own_script("initialize-Lorenz.vxc");
}

}  // namespace

void register_lorenz_page() {
  register_panel_page({.panel = kLorenzPanel, .build = build_lorenz_panel});
}

}  // namespace vortikal
