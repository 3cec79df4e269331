#include "app/modules.h"
#include "construct/circles.h"
#include "construct/torus.h"
#include "construct/transform.h"

namespace vortikal {

void register_construct_modules() {
  register_torus_commands();
  register_circle_commands();
  register_transform_commands();
}

}  // namespace vortikal
