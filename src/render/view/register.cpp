#include "app/modules.h"

namespace vortikal {

void register_view_modules() {}

}  // namespace vortikal
