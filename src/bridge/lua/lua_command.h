#pragma once

namespace vortikal {

/// The command `lua`, and the mode between `lua begin` and `lua end` in which typed lines are Lua.
void register_lua_commands();

}  // namespace vortikal
