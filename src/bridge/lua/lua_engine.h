#pragma once

#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "bridge/lua/lua_value.h"
#include "core/time.h"

struct lua_State;

namespace vortikal {

/// One interpreter state with the program's functions in it.
struct LuaVM {
  explicit LuaVM(std::string name);
  ~LuaVM();
  LuaVM(const LuaVM&) = delete;
  LuaVM& operator=(const LuaVM&) = delete;

  std::string name;
  lua_State* state = nullptr;
  lua_State* running = nullptr;  ///< the coroutine that called the program last: calls from outside go there
  lua_State* spare = nullptr;    ///< for what windows call while a script is being looked at by the interrupt hook
  int calls = 0;                 ///< how many calls from outside are under way
  double started = 0;            ///< when the outermost of them began
};
/// A state that is closed while it runs lives until its last call returns.
using LuaVMPointer = std::shared_ptr<LuaVM>;

/// The state "VM" of the `lua` command, of Lua line mode and of the hooks; null until its first use and after `lua
/// close`.
LuaVMPointer default_lua_vm();
/// The same, made when there is none.
LuaVMPointer lua_open_default();
void lua_close_default();
void lua_close_all();

// Running code. All answer false after a message; without a state they say so.

bool lua_run_string(const LuaVMPointer& vm, std::string_view text);
/// Finds NAME or NAME.lua in the places where files are searched, then in the folder `Lua` of the installation. Among
/// `OwnLines` the current folder is left out.
bool lua_run_file(const LuaVMPointer& vm, const std::string& name);
/// Runs a file in the state of that name, which is made at its first use and keeps its globals until the program ends.
bool lua_run_in_named_vm(const std::string& file, const std::string& vmname);
bool lua_call_in_named_vm(const std::string& vmname, const std::string& code);
std::vector<std::string> lua_vm_names();

bool lua_set_global(const LuaVMPointer& vm, const char* name, const LuaValue& value);
bool lua_is_function(const LuaVMPointer& vm, const std::string& name);
/// Calls a global function and gives the truth value of its answer; nothing after the message of a Lua error.
std::optional<bool> lua_call_global(const LuaVMPointer& vm, const std::string& name,
                                    const std::vector<LuaValue>& arguments);

// The stack that `lua push` and `lua stack` show.

void lua_push(const LuaVMPointer& vm, const LuaValue& value);
void lua_print_stack(lua_State* L);

// For functions that Lua calls.

LuaVM& lua_vm_of(lua_State* L);
/// The user has asked to stop, and the call has lasted long enough to be what was meant.
bool lua_must_stop(const LuaVM& vm);
void lua_push_value(lua_State* L, const LuaValue& value);  ///< in a protected call

struct LuaSettings {
  bool debug = false;          ///< what scripts find in the global luaDebug
  bool source_wanted = false;  ///< the next file run as `run_name` finds its path in the global luaSource
  bool stack_check = false;    ///< print the stack after every `executeVX`
  std::string run_name;        ///< the file of the `lua run` under way
  Stopwatch watch;             ///< since the last `lua run`
};
extern LuaSettings lua_settings;

}  // namespace vortikal
