/*
 * Provides the command `id`, which runs the script "VX-identify" through run_zoptab_script, but
 * only when xing_check_link accepts the link.
 */
#include "dynamics/invariants/identify.h"

#include "command/command.h"
#include "dynamics/invariants/homfly.h"
#include "dynamics/measures/crossings.h"

namespace vortikal {

namespace {

void identify_command(const CommandWords&) {
  if (xing_check_link()) run_zoptab_script("VX-identify");
}

}  // namespace

void register_identify_commands() {
  register_command("id,identify", identify_command);
}

}  // namespace vortikal
