#include "dynamics/invariants/identify.h"

#include "command/command.h"
#include "dynamics/invariants/homfly.h"
#include "dynamics/measures/crossings.h"

namespace vortikal {

void register_identify_commands() {
  register_command("id,identify", [](const CommandWords&) {
    if (xing_check_link()) run_zoptab_script("VX-identify");
  });
}

}  // namespace vortikal
