#include "app/modules.h"
#include "render/specials/axes_and_grid.h"
#include "render/specials/backdrop.h"
#include "render/specials/labels.h"
#include "render/specials/markers.h"
#include "render/specials/readouts.h"
#include "render/specials/special_items.h"
#include "render/specials/special_options.h"
#include "render/specials/utility_sphere.h"

namespace vortikal {

void register_specials_modules() {
  register_special_items();
  register_special_options();
  register_axes_and_grid();
  register_labels();
  register_markers();
  register_utility_sphere();
  register_readouts();
  register_backdrop();
}

}  // namespace vortikal
