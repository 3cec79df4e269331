/*
 * Gathers the registration of the special items and their relatives in one function, which hands
 * each module's commands, hooks and drawers to the rest of the program.
 */
#include "app/modules.h"
#include "render/images/image_readers.h"
#include "render/specials/axes_and_grid.h"
#include "render/specials/backdrop.h"
#include "render/specials/background_image.h"
#include "render/specials/blink.h"
#include "render/specials/clip_plane.h"
#include "render/specials/colour_cycle.h"
#include "render/specials/coloured_beads.h"
#include "render/specials/fog.h"
#include "render/specials/labels.h"
#include "render/specials/marker_layers.h"
#include "render/specials/markers.h"
#include "render/specials/projection.h"
#include "render/specials/readouts.h"
#include "render/specials/scene_files.h"
#include "render/specials/scene_strings.h"
#include "render/specials/special_items.h"
#include "render/specials/special_options.h"
#include "render/specials/utility_sphere.h"
#include "scenery/blocks.h"

namespace vortikal {

// The order has effects: items with the same light are drawn in the order in which they were
// registered, so those of register_markers() come before those of register_marker_layers(). Call
// it once, as register_special_item() appends without looking for duplicates and a second call
// would have items drawn twice.
void register_specials_modules() {
  register_special_items();
  register_special_options();
  register_image_readers();
  register_backdrop();
  register_background_image();
  register_axes_and_grid();
  register_labels();
  register_markers();
  register_utility_sphere();
  register_readouts();
  register_clip_plane();
  register_scene_strings();
  register_projection();
  register_blinking();
  register_colour_cycle();
  register_marker_layers();
  register_coloured_beads();
  register_fog();
  register_extras_commands();
  register_blocks();
}

}  // namespace vortikal
