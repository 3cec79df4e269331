#pragma once

#include <string>

struct lua_State;

namespace vortikal {

/// Makes the functions `executeVX`, `captureVX` and so on globals of a new state. To be called in a protected call.
void register_lua_functions(lua_State* L);

/// Runs a command line and gives back the first line that it printed, trimmed; empty when there was none.
std::string capture_command_output(const std::string& command);

}  // namespace vortikal
