#include "app/modules.h"

namespace vortikal {

void register_dynamics_modules() {}

}  // namespace vortikal
