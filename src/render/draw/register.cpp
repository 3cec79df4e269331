#include "app/modules.h"

namespace vortikal {

void register_draw_modules() {}

}  // namespace vortikal
