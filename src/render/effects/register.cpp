#include "app/modules.h"
#include "render/effects/stereo.h"
#include "render/effects/textures.h"

namespace vortikal {

void register_effects_modules() {
  register_stereo();
  register_textures();
}

}  // namespace vortikal
