/*
 * Puts a check before Lua's library functions that compares the secure level with a limit at each
 * call, and strips down a state for confined use. Placing a guard stores the original C function
 * in a list shared by all states and leaves a closure in the library table. A call to that closure
 * looks up the entry and either runs the original or refuses. On one state the guards must go in
 * before the confinement, which removes tables that they are put into.
 */
#include "bridge/lua/lua_guard.h"

#include <algorithm>
#include <string>
#include <string_view>
#include <vector>

#include <lua.hpp>

#include "app/shell/display.h"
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
  // A number changed from a script still gives an index inside the list, which has an entry by the
  // time a guard can run.
  return guards[std::size_t(std::clamp<lua_Integer>(number, 0, std::ssize(guards) - 1))];
}

/// Stands for a library function.
int guarded_function(lua_State* L) {
  const Guard& guard = guard_in_use(L);
  // The original runs in the guard's own frame, so it finds the script's arguments and, as upvalue
  // 1, the value it expects there.
  if (secure_level() < guard.refused_from) return guard.function(L);
  // A searcher answers with a text instead of an error: `require` adds it to its message and goes
  // on to the next searcher.
  if (guard.name != "searcher") return luaL_error(L, "not allowed: this line may not use `%s'", guard.name.c_str());
  lua_pushliteral(L, "no library in C may be loaded here");
  return 1;
}

int number_of_guard(lua_CFunction function, int refused_from, const char* name) {
  // A function met again, under another name or in another state, keeps its first number, level
  // and name, so the list does not grow with each new state.
  for (std::size_t i = 0; i < guards.size(); ++i)
    if (guards[i].function == function) return int(i);
  guards.push_back({function, refused_from, name});
  return int(guards.size()) - 1;
}

/// Puts a guard before the function on top of the stack.
void guard_top(lua_State* L, int refused_from, const char* name) {
  const int number = number_of_guard(lua_tocfunction(L, -1), refused_from, name);
  // An original without upvalues gets nil in its place, so that the number is upvalue 2 in either
  // case.
  if (!lua_getupvalue(L, -1, 1)) lua_pushnil(L);
  lua_pushinteger(L, number);
  lua_pushcclosure(L, guarded_function, 2);
  lua_remove(L, -2);
}
void guard_field(lua_State* L, int table, const char* field, int refused_from) {
  // The pushes below would shift a relative index such as -1.
  table = lua_absindex(L, table);
  lua_getfield(L, table, field);
  guard_top(L, refused_from, field);
  lua_setfield(L, table, field);
}
/// Every function of the table on top of the stack that has no guard yet.
void guard_all(lua_State* L, int refused_from) {
  for (lua_pushnil(L); lua_next(L, -2); lua_pop(L, 1)) {
    // Functions with a limit of their own must be guarded before this loop, which then passes over
    // them. Keys that are not strings are skipped because lua_tostring would convert them in place
    // and confuse lua_next.
    if (!lua_iscfunction(L, -1) || lua_tocfunction(L, -1) == guarded_function || lua_type(L, -2) != LUA_TSTRING)
      continue;
    lua_pushvalue(L, -2);
    lua_pushvalue(L, -2);
    guard_top(L, refused_from, lua_tostring(L, -2));
    // The stack is table, key, value, key, guard, so the table is at -5. Assigning to an existing
    // key is allowed during lua_next.
    lua_rawset(L, -5);
  }
}

/// Scripts end the program in the orderly way too.
int exit_function(lua_State* L) {
  // `os.exit(true)` gives status 0, `os.exit(false)` 1, and a call without an argument 0.
  exit_program(lua_isboolean(L, 1) ? !lua_toboolean(L, 1) : int(luaL_optinteger(L, 1, 0)));
}

/// Compiled Lua could break out of the interpreter, so guarded lines load only text.
int load_function(lua_State* L) {
  const Guard& guard = guard_in_use(L);
  if (secure_level() >= guard.refused_from) {
    const bool has_environment = lua_gettop(L) >= 4;
    // `load` takes even a nil fourth argument as the environment, so one is kept only if the
    // script passed it. With fewer arguments the stack is filled up to 3, which makes room for the
    // mode.
    lua_settop(L, has_environment ? 4 : 3);
    lua_pushliteral(L, "t");
    lua_replace(L, 3);
  }
  return guard.function(L);
}

/// Lua calls no hook in finalizers, in library functions, and after an error of the hook until something catches it.
constexpr std::string_view kConfinement = R"lua(
io, os, debug, package, require, dofile, loadfile, dirVX = nil

local error, pcall, rawget, select, tostring, type = error, pcall, rawget, select, tostring, type
local gsub, rep, max = string.gsub, string.rep, math.max

-- An object gets its finalizer when it gets its metatable.
local set_metatable = setmetatable
function setmetatable (object, meta)
  if type (meta) == 'table' and rawget (meta, '__gc') ~= nil then
    error ("not allowed: this line may not use `__gc'", 2)
  end
  return set_metatable (object, meta)
end

-- Errors are caught before a handler or the closing of a coroutine runs.
local function handled (handler, good, ...)
  if good then return true, ... end
  return false, (select (2, pcall (handler, (...))))
end
function xpcall (body, handler, ...) return handled (handler, pcall (body, ...)) end
local function passed (good, ...)
  if good then return ... end
  error ((...), 0)
end
for _, name in ipairs {'create', 'wrap'} do
  local original = coroutine[name]
  coroutine[name] = function (body) return original (function (...) return passed (pcall (body, ...)) end) end
end

-- Loops whose length the script chooses run in Lua.
local function move (from, first, last, place, to)
  to = to or from
  local start, stop, step = first, last, 1
  if place > first then start, stop, step = last, first, -1 end
  for i = start, stop, step do to[place + i - first] = from[i] end
  return to
end
table.move = move
function table.insert (list, ...)
  local size, place, value = #list, ...
  if select ('#', ...) == 1 then place, value = size + 1, place end
  if place < 1 or place > size + 1 then error ('position out of bounds', 2) end
  move (list, place, size, place + 1)[place] = value
end
function table.remove (list, place)
  local size = #list
  place = place or size
  if place ~= size and (place < 1 or place > size + 1) then error ('position out of bounds', 2) end
  local value = list[place]
  move (list, place + 1, size, place)[max (place, size)] = nil
  return value
end
local sort = table.sort
function table.sort (list, before)
  sort (list, function (a, b) if before then return before (a, b) end return a < b end)
end
function string.rep (text, count, between)
  return rep (text, text == '' and (between or '') == '' and 0 or count, between)
end

-- A pattern is refused when its worst case is too long: each repetition may end anywhere in the text.
for _, name in ipairs {'find', 'match', 'gmatch', 'gsub'} do
  local original = string[name]
  string[name] = function (text, pattern, ...)
    local length, signs = #tostring (text), tostring (pattern)
    local steps = (#signs + 1.0) * 2.0 ^ select (2, gsub (signs, '%?', ''))
    for k = 1, 1 + select (2, gsub (signs, '[*+-]', '')) + select (2, gsub (signs, '%%[b%d]', '')) do
      steps = steps * (length + k) / k
    end
    if steps > 1e10 then error ('the pattern could take too long', 2) end
    return original (text, pattern, ...)
  end
end
)lua";

}  // namespace

void confine_lua_state(lua_State* L) {
  // A failed load leaves its message on top, and lua_error passes it on to the protected call.
  if (luaL_loadbufferx(L, kConfinement.data(), kConfinement.size(), "=guard", "t") != LUA_OK) lua_error(L);
  lua_call(L, 0, 0);
  // The registry's table of loaded modules has references of its own to the libraries, which
  // clearing the globals does not touch.
  lua_pushnil(L);
  lua_setfield(L, LUA_REGISTRYINDEX, LUA_LOADED_TABLE);
}

// Run this once for each state: a second pass would enter guarded_function itself as an original,
// and that guard would call itself without end.
void guard_lua_libraries(lua_State* L) {
  lua_getglobal(L, "os");
  guard_field(L, -1, "execute", 1);
  lua_pushcfunction(L, exit_function);
  lua_setfield(L, -2, "exit");
  // This also covers the new `exit`, which is therefore refused from level 2 on, while `execute`
  // keeps its limit of 1.
  guard_all(L, 2);

  lua_getglobal(L, "io");
  guard_field(L, -1, "popen", 1);
  guard_all(L, 2);
  // Methods of open files are in a table apart from `io`, so a file opened at a lower level
  // refuses them at level 2 too.
  luaL_getmetatable(L, LUA_FILEHANDLE);
  lua_getfield(L, -1, "__index");
  guard_all(L, 2);

  lua_getglobal(L, "debug");
  // Level 0 is not below a limit of 0, so this is refused even there.
  guard_field(L, -1, "sethook", 0);  // without the program's own hook a script can't be interrupted
  guard_all(L, 2);

  lua_getglobal(L, "package");
  guard_field(L, -1, "loadlib", 1);
  lua_getfield(L, -1, "searchers");
  for (int i = 2; i <= 4; ++i) {  // for Lua files, then for libraries in C
    lua_geti(L, -1, i);
    // The name selects the kind of refusal: the searcher for Lua files raises an error, those for
    // C libraries return a text.
    i == 2 ? guard_top(L, 2, "require") : guard_top(L, 1, "searcher");
    lua_seti(L, -2, i);
  }

  lua_pushglobaltable(L);
  for (const char* name : {"require", "dofile", "loadfile"}) guard_field(L, -1, name, 2);
  lua_getfield(L, -1, "load");
  // Upvalue 1 is only a placeholder here; guard_in_use expects the number as upvalue 2.
  lua_pushnil(L);
  lua_pushinteger(L, number_of_guard(lua_tocfunction(L, -2), 2, "load"));
  lua_pushcclosure(L, load_function, 2);
  lua_setfield(L, -3, "load");
  lua_settop(L, 0);
}

}  // namespace vortikal
