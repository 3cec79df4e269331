#include "app/modules.h"

namespace vortikal {

void register_lattice_modules() {}

}  // namespace vortikal
