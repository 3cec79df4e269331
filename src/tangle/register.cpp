#include "app/modules.h"
#include "tangle/commands.h"
#include "tangle/holders.h"
#include "tangle/templates.h"

namespace vortikal {

void register_tangle_modules() {
  register_tangle_holders();
  register_tangle_templates();
  register_tangle_commands();
}

}  // namespace vortikal
