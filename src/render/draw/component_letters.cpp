#include "render/draw/component_letters.h"

#include <string>

#include "core/link.h"
#include "core/parameters.h"
#include "render/appearance/component_colours.h"
#include "render/appearance/gl_options.h"
#include "render/draw/beads.h"
#include "render/draw/draw_knot.h"
#include "render/draw/kept_geometry.h"
#include "render/draw/textures.h"
#include "render/draw/trough.h"
#include "render/draw/tube_geometry.h"
#include "render/effects/shaders.h"

namespace vortikal {

namespace {

void smooth_tube_draw(int k, const ComponentRecord& c) {
  if (c.radius != 0) par.cyl_rad = par.sradius = c.radius;
  draw_smooth_tube(k, c);
}

void draw_component_cylinders(int k, const ComponentRecord& c) {
  if (c.radius != 0) par.cradius = c.radius;
  use_component_colour(par.ccmode, kCylinderMaterial, component_colour(k, par.ccmode));
  draw_cylinder_chain(k, c, true);  // as thick as tubes, so gaps at the joints would show
}

void draw_equal_beads(const ComponentRecord& c) {
  for (int b = c.first; b <= c.last; ++b) draw_bead_at_index(b, par.bradius);
}

std::string letters_of_layers() {
  std::string letters;
  if (knot_drawing_mode & kTubeLayer) letters += 's';
  if (knot_drawing_mode & (kCylinderLayer | kMitredLayer)) letters += 'c';
  if (knot_drawing_mode & kBeadLayer) letters += 'B';
  return letters;
}

void draw_component_by_letters(int k) {
  const ComponentRecord c = shown_part(link.component[k]);
  tube_quad.component = k;
  const ComponentSettings settings(c);
  for (char letter : c.draw_letters.empty() ? letters_of_layers() : c.draw_letters) {
    if (letter == 's') smooth_tube_draw(k, c);
    if (letter == 'c') draw_component_cylinders(k, c);
    if (letter == 'B') {
      glsl_use_for(ShadedObject::Beads);
      draw_component_beads(k);
      glsl_use_for(ShadedObject::Nothing);
    }
    if (letter == 'b') draw_equal_beads(c);
    if (letter == 'x') {
      use_component_colour(par.scmode, kTubeMaterial, component_colour(k));
      draw_trough(c);
    }
  }
}

}  // namespace

void draw_scene_by_letters() {
  ensure_draw_tables();
  const TexturedSurfaces texture;
  for (int k = 0; k < link.component_count; ++k)
    if (!link.component[k].hidden()) draw_component_by_letters(k);
  draw_translucent_surfaces();
}

}  // namespace vortikal
