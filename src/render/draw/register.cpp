/*
 * Calls the registration functions of the drawing modules one after the other. Each call hands
 * over what its module offers: register_surface_modes, for example, adds named ways of drawing and
 * the `cmask` command, and register_radius_functions adds the `surface` command, its bead colours
 * and a reset hook.
 */
#include "app/modules.h"
#include "render/draw/beads.h"
#include "render/draw/breakup.h"
#include "render/draw/component_letters.h"
#include "render/draw/cross_sections.h"
#include "render/draw/display_functions.h"
#include "render/draw/draw_function.h"
#include "render/draw/draw_knot.h"
#include "render/draw/draw_params.h"
#include "render/draw/kept_geometry.h"
#include "render/draw/radius_functions.h"
#include "render/draw/surface_modes.h"
#include "render/draw/trough.h"
#include "render/draw/tube_mesh.h"

namespace vortikal {

void register_draw_modules() {
  register_draw_functions();
  register_surface_modes();
  register_breakup();
  register_radius_functions();
  register_draw_knot();
  register_translucent_surfaces();
  register_beads();
  register_draw_params();
  register_display_functions();
  register_component_letters();
  register_trough();
  register_cross_sections();
  register_tube_mesh();
}

}  // namespace vortikal
