#include "app/modules.h"

namespace vortikal {

void register_construct_modules() {}

}  // namespace vortikal
