#include "dynamics/invariants/alexander.h"
#include "dynamics/invariants/homfly.h"
#include "dynamics/invariants/identify.h"
#include "dynamics/invariants/invariants.h"

namespace vortikal {

void register_invariant_modules() {
  register_alexander_commands();
  register_homfly_command();
  register_identify_commands();
}

}  // namespace vortikal
