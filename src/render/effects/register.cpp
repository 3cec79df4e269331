/*
 * Calls the registration function of one effect after another, in a fixed order, so that a single
 * call sets up the whole group. A further effect joins it once its own call stands in this list.
 */
#include "app/modules.h"
#include "render/effects/accumulation.h"
#include "render/effects/camera_panel.h"
#include "render/effects/flight.h"
#include "render/effects/orbs.h"
#include "render/effects/portals.h"
#include "render/effects/shaders.h"
#include "render/effects/small_commands.h"
#include "render/effects/star_catalogue.h"
#include "render/effects/stereo.h"
#include "render/effects/textures.h"
#include "render/effects/viewport_objects.h"

namespace vortikal {

void register_effects_modules() {
  register_stereo();
  register_textures();
  register_shaders();
  register_orbs();
  register_accumulation();
  register_flight();
  register_camera_panel();
  register_portals();
  register_viewport_objects();
  register_star_catalogue();
  register_small_commands();
}

}  // namespace vortikal
