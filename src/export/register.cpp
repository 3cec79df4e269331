#include "app/modules.h"

namespace vortikal {

void register_export_modules() {}

}  // namespace vortikal
