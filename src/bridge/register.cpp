#include "app/modules.h"
#include "bridge/lua_hooks.h"

namespace vortikal {

void register_bridge_modules() {
  register_lua_commands();
}

}  // namespace vortikal
