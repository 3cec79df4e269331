#pragma once

struct lua_State;

namespace vortikal {

/// Binds Lua's own libraries to the secure level of the line that runs: from level 1 on nothing starts programs or
/// loads libraries, at level 2 `os`, `io`, `debug` and all loading of files refuse. To be called in a protected call.
void guard_lua_libraries(lua_State* L);

}  // namespace vortikal
