/*
 * Draws components by their own letters and tells how thick a strand appears at a bead.
 * draw_knot_by_letters is handed the routine for one component, which puts that component's
 * settings in force and goes through its letters from left to right. The radius is worked out from
 * the same letters, or from the layers of the mode, so a change to how a letter is drawn has to be
 * matched in drawn_radius.
 */
#include "render/draw/component_letters.h"

#include <algorithm>
#include <cmath>

#include "core/kept.h"
#include "core/link.h"
#include "core/numbers.h"
#include "core/parameters.h"
#include "render/appearance/component_colours.h"
#include "render/appearance/gl_options.h"
#include "render/draw/beads.h"
#include "render/draw/display_functions.h"
#include "render/draw/draw_knot.h"
#include "render/draw/swept_tube.h"
#include "render/draw/trough.h"
#include "render/draw/tube_geometry.h"

namespace vortikal {

namespace {

void draw_component_cylinders(int k, const ComponentRecord& c) {
  const Kept radius(par.cradius, par.sradius);  // as thick as tubes, so gaps at the joints would show
  use_component_colour(par.ccmode, kCylinderMaterial, component_colour(k, par.ccmode));
  draw_cylinder_chain(k, c, true);
}

void draw_component_by_letters(int k) {
  const ComponentRecord c = shown_part(link.component[k]);
  tube_quad.component = k;
  const ComponentSettings settings(c);
  for (char letter : c.draw_letters) {
    if (letter == 's') draw_smooth_tube(k, c);
    if (letter == 'c') draw_component_cylinders(k, c);
    if (letter == 'B' || letter == 'b') draw_component_beads(k);
    if (letter == 'x') {
      use_component_colour(par.scmode, kTubeMaterial, component_colour(k));
      draw_trough(c);
    }
  }
}

}  // namespace

void draw_scene_by_letters() {
  draw_knot_by_letters(draw_component_by_letters);
}

double drawn_radius(const ComponentRecord& c, int bead) {
  const bool by_letters = scene_goes_by_letters() && !c.draw_letters.empty();
  const auto shows = [&](const char* letters, DrawLayers layers) {
    return by_letters ? c.draw_letters.find_first_of(letters) != std::string::npos : (knot_drawing_mode & layers) != 0;
  };
  const bool tube = shows("sx", kTubeLayer | kTubeMeshLayer | kPathTubeLayer),
             cylinders = shows("c", kCylinderLayer | kMitredLayer);
  const ComponentSettings settings(c, ComponentSettings::kCylinders);
  // The angle at the middle of the bead's edge: bead 0 of 100 gives 2 pi * 0.005. It is set before
  // swept_tube_radius is asked.
  par.HVB = 2 * kPi * (bead - c.first + 0.5) / c.beads();
  // Cylinders drawn by letters are as thick as par.sradius, because draw_component_cylinders swaps
  // the radii. With neither tube nor cylinders, as for beads alone, par.cradius is the answer.
  // With both, the thicker one counts.
  return std::max(tube ? std::fabs(swept_tube_radius()) : 0, by_letters && cylinders ? par.sradius
                                                             : cylinders || !tube    ? par.cradius
                                                                                     : 0);
}

}  // namespace vortikal
