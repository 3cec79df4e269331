/*
 * Calls the registration of colours, materials, GL options, lights, camera, trackball, turning
 * commands and image output in a fixed order; it holds no state of its own and does nothing else.
 */
#include "app/modules.h"
#include "render/appearance/colour.h"
#include "render/appearance/component_colours.h"
#include "render/appearance/gl_options.h"
#include "render/appearance/lights.h"
#include "render/appearance/materials.h"
#include "render/images/image_output.h"
#include "render/view/camera.h"
#include "render/view/rotate.h"
#include "render/view/trackball.h"

namespace vortikal {

void register_view_modules() {
  register_colours();
  register_component_colours();
  register_materials();
  register_gl_options();
  register_lights();
  register_camera();
  register_trackball();
  register_rotation_commands();
  register_image_output();
}

}  // namespace vortikal
