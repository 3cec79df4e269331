#include "bridge/lua_guard.h"

#include <algorithm>
#include <string>
#include <vector>

#include <lua.hpp>

#include "app/display.h"
#include "command/command.h"

namespace vortikal {

namespace {

struct Guard {
  lua_CFunction function;
  int refused_from;  // secure level
  std::string name;
};
// The originals stay on this side. A script can look into a guard with the debug library, but finds only a number.
std::vector<Guard> guards;

/// Of the running function: upvalue 1 is the original's own, upvalue 2 the guard's number.
const Guard& guard_in_use(lua_State* L) {
  const lua_Integer number = lua_tointeger(L, lua_upvalueindex(2));
  return guards[std::size_t(std::clamp<lua_Integer>(number, 0, std::ssize(guards) - 1))];
}

/// Stands for a library function.
int guarded_function(lua_State* L) {
  const Guard& guard = guard_in_use(L);
  if (secure_level() < guard.refused_from) return guard.function(L);
  if (guard.name != "searcher") return luaL_error(L, "not allowed: this line may not use `%s'", guard.name.c_str());
  lua_pushliteral(L, "no library in C may be loaded here");
  return 1;
}

int number_of_guard(lua_CFunction function, int refused_from, const char* name) {
  for (std::size_t i = 0; i < guards.size(); ++i)
    if (guards[i].function == function) return int(i);
  guards.push_back({function, refused_from, name});
  return int(guards.size()) - 1;
}

/// Puts a guard before the function on top of the stack.
void guard_top(lua_State* L, int refused_from, const char* name) {
  const int number = number_of_guard(lua_tocfunction(L, -1), refused_from, name);
  if (!lua_getupvalue(L, -1, 1)) lua_pushnil(L);
  lua_pushinteger(L, number);
  lua_pushcclosure(L, guarded_function, 2);
  lua_remove(L, -2);
}
void guard_field(lua_State* L, int table, const char* field, int refused_from) {
  table = lua_absindex(L, table);
  lua_getfield(L, table, field);
  guard_top(L, refused_from, field);
  lua_setfield(L, table, field);
}
/// Every function of the table on top of the stack that has no guard yet.
void guard_all(lua_State* L, int refused_from) {
  for (lua_pushnil(L); lua_next(L, -2); lua_pop(L, 1)) {
    if (!lua_iscfunction(L, -1) || lua_tocfunction(L, -1) == guarded_function || lua_type(L, -2) != LUA_TSTRING)
      continue;
    lua_pushvalue(L, -2);
    lua_pushvalue(L, -2);
    guard_top(L, refused_from, lua_tostring(L, -2));
    lua_rawset(L, -5);
  }
}

/// Scripts end the program in the orderly way too.
int exit_function(lua_State* L) {
  exit_program(lua_isboolean(L, 1) ? !lua_toboolean(L, 1) : int(luaL_optinteger(L, 1, 0)));
}

/// Compiled Lua could break out of the interpreter, so guarded lines load only text.
int load_function(lua_State* L) {
  const Guard& guard = guard_in_use(L);
  if (secure_level() >= guard.refused_from) {
    const bool has_environment = lua_gettop(L) >= 4;
    lua_settop(L, has_environment ? 4 : 3);
    lua_pushliteral(L, "t");
    lua_replace(L, 3);
  }
  return guard.function(L);
}

}  // namespace

void guard_lua_libraries(lua_State* L) {
  lua_getglobal(L, "os");
  guard_field(L, -1, "execute", 1);
  lua_pushcfunction(L, exit_function);
  lua_setfield(L, -2, "exit");
  guard_all(L, 2);

  lua_getglobal(L, "io");
  guard_field(L, -1, "popen", 1);
  guard_all(L, 2);
  luaL_getmetatable(L, LUA_FILEHANDLE);
  lua_getfield(L, -1, "__index");
  guard_all(L, 2);

  lua_getglobal(L, "debug");
  guard_field(L, -1, "sethook", 0);  // without the program's own hook a script can't be interrupted
  guard_all(L, 2);

  lua_getglobal(L, "package");
  guard_field(L, -1, "loadlib", 1);
  lua_getfield(L, -1, "searchers");
  for (int i = 3; i <= 4; ++i) {
    lua_geti(L, -1, i);
    guard_top(L, 1, "searcher");
    lua_seti(L, -2, i);
  }

  lua_pushglobaltable(L);
  for (const char* name : {"require", "dofile", "loadfile"}) guard_field(L, -1, name, 2);
  lua_getfield(L, -1, "load");
  lua_pushnil(L);
  lua_pushinteger(L, number_of_guard(lua_tocfunction(L, -2), 2, "load"));
  lua_pushcclosure(L, load_function, 2);
  lua_setfield(L, -3, "load");
  lua_settop(L, 0);
}

}  // namespace vortikal
