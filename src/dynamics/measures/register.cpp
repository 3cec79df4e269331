#include "app/modules.h"

namespace vortikal {

void register_measure_modules() {}

}  // namespace vortikal
