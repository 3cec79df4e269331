/*
 * Calls the registration functions of the invariant commands one after another, so that a program
 * needs a single call to have them all.
 */
#include "dynamics/invariants/alexander.h"
#include "dynamics/invariants/homfly.h"
#include "dynamics/invariants/identify.h"
#include "dynamics/invariants/invariants.h"
#include "dynamics/invariants/metafont.h"
#include "dynamics/invariants/polyline_code.h"

namespace vortikal {

void register_invariant_modules() {
  register_alexander_commands();
  register_homfly_command();
  register_identify_commands();
  register_polyline_code_command();
  register_metafont_command();
}

}  // namespace vortikal
