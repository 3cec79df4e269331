/*
 * Builds a control page whose widgets act on the shared `proximity_map`. Sliders write straight
 * into its fields and call `map_redisplay`, while the mode, the heat map and the untran button go
 * through the text of `map` commands and so get the same checks and messages as typed ones. Since
 * a scheme is a number and the choice needs a mask, the refresh step turns the one into the other.
 */
#include "dynamics/watch/map_panel.h"

#include <bit>

#include "command/command.h"
#include "dynamics/watch/map_window.h"
#include "dynamics/watch/proximity_map.h"
#include "panel/toolkit/page_builder.h"
#include "panel/toolkit/panel_window.h"
#include "render/appearance/gl_options.h"

namespace vortikal {

namespace {

// One bit for each scheme, as the choice works on masks: scheme 3 is shown as 8, and `countr_zero`
// turns a chosen 8 back into 3.
int scheme_mask;

/// Each frame is painted over the ones before, or no longer.
void paint(bool on) {
  execute_command("clrfun zf");
  execute_command("disp t");
  if (on) execute_command("clrfun n");
}
void toggle_drawing_mode() {
  // Anything other than exactly the tubes goes to tubes, so a mixed set of layers isn't found
  // again by toggling twice.
  knot_drawing_mode = knot_drawing_mode == kTubeLayer ? kCylinderLayer | kBeadLayer : kTubeLayer;
}

void build() {
  const PageBuilder page{panel_mask(kMapPanel)};
  ProximityMap& map = proximity_map;
  page.label("Proximity Map", 4, 275);
  page.slider(kLinear | kUnbounded, map.xoff, " xoff", map_redisplay, 4, 255, 74, -10.8, 10.8);
  page.slider(kLinear | kUnbounded, map.yoff, " yoff", map_redisplay, 82, 255, 74, -10.8, 10.8);
  page.button(
      "untran", [] { execute_command("map untran"); }, 4, 216.6, 40);
  page.slider(kExponential, map.steps, " steps", map_redisplay, 4, 144.6, 152, 2, 22);
  // `value` is a reference, so each slider moves the field of the map itself and not a copy in
  // this table.
  const struct {
    double& value;
    const char* label;
    int mapping;
    double min, max, y;
  } sliders[] = {
      {map.scale, " scale", kExponential, 0.2, 10, 243},      {map.angle, " angle", kLinear, 0, 360, 231},
      {map.hstart, " hstart", kLinear, 0, 360, 192.6},        {map.hrange, " hrange", kLinear, 0, 360, 180.6},
      {map.cldist, " cldist", kExponential, 0.5, 108, 168.6}, {map.M, " M", kExponential, 0.05, 108, 156.6},
      {map.D, " D", kExponential, 0.5, 108, 132.6},           {map.W, " W", kExponential, 0.1, 54, 120.6}};
  for (const auto& [value, label, mapping, min, max, y] : sliders)
    page.slider(mapping, value, label, map_redisplay, 4, y, 152, min, max);

  page.label("mode:", 4, 106.2, 20);
  page.choice(
      map.mode, " edges| beads| lattice| angle", [](int, int* mode) { execute_commandf("map mode %d", *mode); }, 4,
      85.629, 27.428);
  page.label("heatmap:", 58, 106.2, 20);
  page.choice(
      scheme_mask, " 0| 1| 2| 3| 4",
      [](int, int* mask) { execute_commandf("map heatmap %d", std::countr_zero(unsigned(*mask))); }, 58, 78.772,
      34.285);
  page.button(
      "paint", [] { paint(true); }, 4, 58.2, 40);
  page.button(
      "no paint", [] { paint(false); }, 48, 58.2, 40);
  page.button("toggle drawing mode", toggle_drawing_mode, 4, 28.2, 84);
}

}  // namespace

void register_map_panel() {
  register_panel_page({.panel = kMapPanel, .build = build, .refresh = [] { scheme_mask = 1 << proximity_map.scheme; }});
}

}  // namespace vortikal
