#include "app/modules.h"

namespace vortikal {

void register_panel_modules() {}

}  // namespace vortikal
