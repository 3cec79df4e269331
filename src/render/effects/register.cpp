#include "app/modules.h"
#include "render/effects/accumulation.h"
#include "render/effects/orbs.h"
#include "render/effects/shaders.h"
#include "render/effects/stereo.h"
#include "render/effects/textures.h"

namespace vortikal {

void register_effects_modules() {
  register_stereo();
  register_textures();
  register_shaders();
  register_orbs();
  register_accumulation();
}

}  // namespace vortikal
