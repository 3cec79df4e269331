#include "app/modules.h"
#include "knotio/undo.h"

namespace vortikal {

void register_knotio_modules() {
  register_undo();
}

}  // namespace vortikal
