#include "app/modules.h"

namespace vortikal {

void register_knotio_modules() {}

}  // namespace vortikal
