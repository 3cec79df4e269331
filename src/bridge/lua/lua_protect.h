#pragma once

#include <exception>

#include <lua.hpp>

namespace vortikal {

// A Lua error jumps over C++ frames without running destructors, and a C++ exception must not pass through Lua. So code
// that uses the Lua API runs here: it holds no C++ objects of its own, but writes into those of its caller.

/// Calls function(L), which works on a fresh stack with the topmost `arguments` values of the caller's and returns how
/// many results it leaves. Gives LUA_OK and the results, or another status with the error value on top. A C++ exception
/// of the function comes out as it was thrown.
template <class Function>
int lua_protect(lua_State* L, int arguments, int results, const Function& function) {
  struct Call {
    const Function& function;
    std::exception_ptr thrown;
  } call{function, nullptr};
  const lua_CFunction run = [](lua_State* L) {
    Call& call = *static_cast<Call*>(lua_touserdata(L, 1));
    lua_remove(L, 1);
    try {
      return int(call.function(L));
    } catch (...) {
      call.thrown = std::current_exception();
    }
    lua_pushnil(L);
    return lua_error(L);
  };
  lua_pushcfunction(L, run);
  lua_pushlightuserdata(L, &call);
  lua_rotate(L, -(arguments + 2), 2);
  const int status = lua_pcall(L, arguments + 1, results, 0);
  if (call.thrown) {
    lua_pop(L, 1);
    std::rethrow_exception(call.thrown);
  }
  return status;
}

}  // namespace vortikal
