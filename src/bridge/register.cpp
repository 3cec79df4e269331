#include "app/modules.h"

namespace vortikal {

void register_bridge_modules() {}

}  // namespace vortikal
