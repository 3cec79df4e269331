#pragma once

struct lua_State;

namespace vortikal {

/// Binds Lua's own libraries to the secure level of the line that runs: from level 1 on nothing starts programs or
/// loads libraries, at level 2 `os`, `io`, `debug` and all loading of files refuse. To be called in a protected call.
void guard_lua_libraries(lua_State* L);
/// Makes a new state fit for a stranger's code: these libraries are gone, there are no finalizers, and nothing runs for
/// long out of the reach of the interrupt hook. To be called in a protected call.
void confine_lua_state(lua_State* L);

}  // namespace vortikal
