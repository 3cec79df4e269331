#include "app/modules.h"

namespace vortikal {

void register_models_modules() {}

}  // namespace vortikal
