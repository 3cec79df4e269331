#include "app/modules.h"

namespace vortikal {

void register_shell_commands() {}

}  // namespace vortikal
