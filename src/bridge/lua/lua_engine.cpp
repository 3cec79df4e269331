/*
 * Owns the Lua states, one default state made on demand and a map of named ones, and carries the
 * program's calls into them. Running code or touching globals opens an Entry, which counts the
 * call, sets the interrupt hook and puts the stack back at the end. The Lua work itself is done
 * inside lua_protect, so that a Lua error comes back as a status, which is reported as a message
 * and turned into a false or missing answer. Shared pointers keep a state alive until the last
 * call into it is over.
 */
#include "bridge/lua/lua_engine.h"

#include <algorithm>
#include <map>
#include <optional>

#include "bridge/lua/lua_functions.h"
#include "bridge/lua/lua_protect.h"
#include "command/command.h"
#include "command/trust.h"
#include "core/files.h"
#include "core/kept.h"
#include "core/output.h"
#include "core/parameters.h"
#include "core/program.h"
#include "core/time.h"

namespace vortikal {

LuaSettings lua_settings;

namespace {

// A smaller number would notice an interrupt sooner, but would slow down every script.
constexpr int kInstructionsBetweenLooks = 10000;
/// A call that takes less is never interrupted, so that stopping a relaxation doesn't break the Lua function it calls.
constexpr double kSecondsBeforeInterrupt = 0.1;
/// What `lua push` may leave on the stack of a state.
constexpr int kMostPushed = 1000;

LuaVMPointer default_vm;
std::map<std::string, LuaVMPointer> named_vms;

/// Called by Lua every so many instructions.
void look_for_interrupt(lua_State* L, lua_Debug*) {
  LuaVM& vm = lua_vm_of(L);
  // While events are handled, calls into Lua go to the spare thread and leave the stack of the
  // halted script alone. When the hook fires on the spare thread itself no events are handled, so
  // they don't nest here.
  if (L != vm.spare) {
    const Kept running(vm.running, vm.spare);
    run_guarded("lua", [] { pump_window_events(); });
  }
  if (!lua_must_stop(vm)) return;
  // At every instruction and call from now on, so that a script can't catch the error and go on.
  lua_sethook(L, look_for_interrupt, LUA_MASKCOUNT | LUA_MASKCALL, 1);
  // Puts the place in front, as in "demo.lua:12: interrupted"; it is an empty text where no line
  // is known.
  luaL_where(L, 0);
  lua_pushstring(L, "interrupted");
  lua_concat(L, 2);
  // Doesn't return and may jump past destructors, which is why the Kept object above sits in a
  // block that has ended by now.
  lua_error(L);
}

/// A call from the program into a state.
struct Entry {
  // A copy of the shared pointer, so that a script which runs `lua close` doesn't close the state
  // under its own feet.
  const LuaVMPointer vm;
  lua_State* const L;
  const int top;

  explicit Entry(const LuaVMPointer& vm) : vm(vm), L(vm->running), top(lua_gettop(L)) {
    // Only the outermost call sets the start time. A script that calls the program, which calls
    // Lua again, is timed as a whole.
    if (vm->calls++ == 0) vm->started = elapsed_seconds();
    // Set at each entry, because an earlier interrupt may have left the hook firing at every
    // instruction.
    lua_sethook(L, look_for_interrupt, LUA_MASKCOUNT, kInstructionsBetweenLooks);
  }
  ~Entry() {
    // Takes off what the call left behind, such as an error value, but keeps what `lua push` had
    // put there before.
    lua_settop(L, top);
    --vm->calls;
  }
  Entry(const Entry&) = delete;
  Entry& operator=(const Entry&) = delete;
};

/// The error value on top of the stack as a text.
std::string error_text(lua_State* L) {
  if (lua_type(L, -1) == LUA_TSTRING) {  // taken without a call, which an interrupt would stop
    std::size_t length;
    const char* const text = lua_tolstring(L, -1, &length);
    const std::string copy(text, length);
    lua_pop(L, 1);
    return copy;
  }
  std::string text = "an error without a text";
  // luaL_tolstring may run a __tostring of the script, which can fail in turn; the text set above
  // then stays.
  lua_protect(L, 1, 0, [&](lua_State* L) {
    text = luaL_tolstring(L, 1, nullptr);
    return 0;
  });
  return text;
}
/// True for status 0; else reports the error value on top of the stack.
bool lua_report_status(lua_State* L, int status, const char* prefix = "!") {
  if (status == LUA_OK) return true;
  const std::string text = error_text(L);
  // When program.running is false the message is dropped, but the caller still gets its false.
  if (program.running) report_message(prefix + text);
  return false;
}

bool have_vm(const LuaVMPointer& vm) {
  if (!vm) report_message("!no Lua VM");
  return bool(vm);
}

// The keys start at first_key: the words a and b get the keys 0 and 1 with 0, and 1 and 2 with 1.
// The answer is the number of values left on the stack.
int push_words(lua_State* L, const LuaWords& list) {
  lua_createtable(L, int(list.words.size()), 0);
  for (std::size_t i = 0; i < list.words.size(); ++i) {
    lua_pushlstring(L, list.words[i].data(), list.words[i].size());
    lua_rawseti(L, -2, lua_Integer(i) + list.first_key);
  }
  return 1;
}

// One overload for each kind of value, picked by std::visit. Each leaves exactly one value on the
// stack; lua_call_global counts on that when it tells Lua how many arguments there are. Pushing
// can raise a memory error, so it belongs in a protected call.
struct ValuePusher {
  lua_State* L;
  void operator()(std::monostate) const { lua_pushnil(L); }
  void operator()(bool truth) const { lua_pushboolean(L, truth); }
  void operator()(long long number) const { lua_pushinteger(L, number); }
  void operator()(double number) const { lua_pushnumber(L, number); }
  void operator()(const std::string& text) const { lua_pushlstring(L, text.data(), text.size()); }
  void operator()(const LuaWords& list) const { push_words(L, list); }
  void operator()(const std::vector<LuaWords>& lines) const {
    lua_createtable(L, int(lines.size()), 0);
    for (std::size_t i = 0; i < lines.size(); ++i) {
      push_words(L, lines[i]);
      lua_rawseti(L, -2, lua_Integer(i) + 1);
    }
  }
  void operator()(const std::vector<Vector3>& points) const {
    lua_createtable(L, int(points.size()), 0);
    for (std::size_t i = 0; i < points.size(); ++i) {
      lua_createtable(L, 0, 3);
      for (int axis = 0; axis < 3; ++axis) {
        lua_pushnumber(L, points[i][axis]);
        lua_setfield(L, -2, axis == 0 ? "x" : axis == 1 ? "y" : "z");
      }
      lua_rawseti(L, -2, lua_Integer(i) + 1);
    }
  }
};

/// Where the program's own Lua files and the modules of `require` lie.
std::vector<std::string> own_lua_folders() {
  std::vector<std::string> folders = search_folders(FileUse::Own);
  folders.push_back(program.home + "/Lua");
  return folders;
}
/// In the form of `package.path`, which has no way to write a folder whose name holds one of its signs.
std::string module_path(const char* ending) {
  std::string path;
  // The folders /a and /b with the ending ".lua" give "/a/?.lua;/b/?.lua".
  for (const std::string& folder : own_lua_folders())
    if (folder.find_first_of(";?") == folder.npos) path += (path.empty() ? "" : ";") + folder + "/?" + ending;
  return path;
}

/// Without the program's own hook a script can't be interrupted; with `-secure` it starts no program and loads no
/// library in C. What a script writes shows where its `print` does, unless it has chosen a file.
constexpr char kAdapt[] = R"lua(
debug.sethook = nil
local show = io.write
function io.write (...)
  if io.output () ~= io.stdout then return io.output ():write (...) end
  show (...)
  return io.stdout
end
if ... then
  local function refuse () error ('not allowed: this line may not start programs', 2) end
  os.execute, io.popen, package.loadlib = refuse, refuse, refuse
  package.searchers[3], package.searchers[4] = nil, nil
end
)lua";

/// What every new state holds.
void prepare_state(lua_State* L, const std::string& lua_path, const std::string& library_path) {
  luaL_openlibs(L);
  // Comes after luaL_openlibs, which makes the tables io and os, and before kAdapt, which wraps
  // the io.write that is set here. In another order the wrapper would be overwritten.
  register_lua_functions(L);
  if (luaL_loadstring(L, kAdapt) != LUA_OK) lua_error(L);
  // Arrives in the Lua text above as `...`, so the refusing functions are put in place only from
  // level 1 on.
  lua_pushboolean(L, secure_level() >= 1);
  lua_call(L, 1, 0);
  lua_getglobal(L, "package");
  lua_pushstring(L, lua_path.c_str());
  lua_setfield(L, -2, "path");
  lua_pushstring(L, library_path.c_str());
  lua_setfield(L, -2, "cpath");
  lua_pushstring(L, program.home.c_str());
  lua_setglobal(L, "vxhome_path");
  lua_newtable(L);
  lua_setglobal(L, "arg");
}

/// The start-up script finds the state already in its place.
LuaVMPointer lua_create_vm(LuaVMPointer& place, const std::string& name) {
  // The local vm is a second owner: if the start-up script closes the state through `place`, it
  // still lasts until this function returns.
  const auto vm = place = std::make_shared<LuaVM>(name);
  // Among own lines the current folder isn't searched, so a file named Vortikal-init.lua lying
  // there isn't taken for the start-up script.
  const OwnLines own;
  lua_run_file(vm, "Vortikal-init");
  if (par.verbose >= 2) output_textf("created Lua VM `%s'\n", name.c_str());
  return vm;
}

}  // namespace

LuaVM::LuaVM(std::string name) : name(std::move(name)), state(luaL_newstate()) {
  if (!state) throw std::bad_alloc();
  running = state;
  *static_cast<LuaVM**>(lua_getextraspace(state)) = this;
  // Built outside the protected call, as a Lua error raised inside may jump past the destructors
  // of strings.
  const std::string lua_path = module_path(".lua"), library_path = module_path(".so");
  const int status = lua_protect(state, 0, 1, [&](lua_State* L) {
    prepare_state(L, lua_path, library_path);
    spare = lua_newthread(L);
    // Returning the new thread keeps it on the stack, where it can't be collected before the
    // registry takes hold of it.
    return 1;
  });
  // Reserves room once for all that `lua push` may leave, with some to spare for the calls made on
  // top of it.
  if (status == LUA_OK && lua_checkstack(state, kMostPushed + 2 * LUA_MINSTACK)) {
    // The registry keeps the spare thread.
    lua_protect(state, 1, 0, [](lua_State* L) { return luaL_ref(L, LUA_REGISTRYINDEX), 0; });
    return;
  }
  // No destructor runs for an object whose constructor throws, so the state has to be closed here.
  lua_close(state);
  throw std::bad_alloc();
}
LuaVM::~LuaVM() {
  lua_close(state);
}

// Lua copies the extra space of the main thread into each new coroutine, so any thread of a state
// leads to its LuaVM. The stored address is also why a LuaVM must not be copied or moved.
LuaVM& lua_vm_of(lua_State* L) {
  return **static_cast<LuaVM**>(lua_getextraspace(L));
}
// An interrupt 0.05 seconds into the outermost call has to wait, and at 0.2 seconds it stops the
// script. When program.running is false the time no longer counts.
bool lua_must_stop(const LuaVM& vm) {
  return user_interrupt_requested() && (!program.running || elapsed_seconds() - vm.started > kSecondsBeforeInterrupt);
}

void lua_close_all() {
  default_vm.reset();
  named_vms.clear();
}

LuaVMPointer default_lua_vm() {
  return default_vm;
}
LuaVMPointer lua_open_default() {
  return default_vm ? default_vm : lua_create_vm(default_vm, "VM");
}
void lua_close_default() {
  if (!default_vm) return;
  if (par.verbose >= 2) output_text("closing " + default_vm->name + "\n");
  default_vm.reset();
}

bool lua_run_string(const LuaVMPointer& vm, std::string_view text) {
  if (!have_vm(vm)) return false;
  const Entry entry(vm);
  // The code serves as its own name in error messages. The copy is needed because a string_view
  // need not end in a zero byte.
  const std::string chunk_name(text);
  const int status = lua_protect(entry.L, 0, 0, [&](lua_State* L) {
    // The mode "t" accepts only source text and refuses precompiled chunks.
    if (luaL_loadbufferx(L, text.data(), text.size(), chunk_name.c_str(), "t") != LUA_OK) return lua_error(L);
    lua_call(L, 0, 0);
    return 0;
  });
  return lua_report_status(entry.L, status, "!an error: ");
}

bool lua_run_file(const LuaVMPointer& vm, const std::string& name) {
  if (!have_vm(vm)) return false;
  const std::string file = add_extension(".lua", name);
  const FileUse use = running_own_lines() ? FileUse::Own : FileUse::Read;
  std::string path = find_file_path(file, use);
  if (path.empty()) path = find_file_path(program.home + "/Lua/" + file);
  // The quiet searches come first, so that a file in the installation's own folder isn't reported
  // as missing.
  if (path.empty()) path = find_file_or_complain(file, use);
  if (path.empty()) return false;

  const OwnLines own(running_own_lines() || is_shipped(path));
  const Entry entry(vm);
  // Compared with the name as it was asked for, before an extension is added or a folder found.
  const bool wanted = lua_settings.run_name.empty() || name == lua_settings.run_name;
  const int status = lua_protect(entry.L, 0, 0, [&](lua_State* L) {
    if (wanted) {
      lua_pushboolean(L, lua_settings.debug);
      lua_setglobal(L, "luaDebug");
    }
    if (wanted && lua_settings.source_wanted) {
      lua_pushstring(L, path.c_str());
      lua_setglobal(L, "luaSource");
      // Cleared before the file runs, so that a file it runs in turn doesn't replace luaSource.
      lua_settings.source_wanted = false;
    }
    if (luaL_loadfilex(L, path.c_str(), nullptr) != LUA_OK) return lua_error(L);
    lua_call(L, 0, 0);
    return 0;
  });
  return lua_report_status(entry.L, status);
}

bool lua_run_in_named_vm(const std::string& file, const std::string& vmname) {
  // A new name gets an empty entry, which lua_create_vm fills through the reference. If making the
  // state throws, the empty entry stays; that is why the functions below test the pointer as well
  // as the name.
  LuaVMPointer& vm = named_vms[vmname];
  return lua_run_file(vm ? vm : lua_create_vm(vm, vmname), file);
}
bool lua_call_in_named_vm(const std::string& vmname, const std::string& code) {
  const auto found = named_vms.find(vmname);
  if (found != named_vms.end() && found->second) return lua_run_string(found->second, code);
  return report_failure(text_printf("!no VM with name `%s'", vmname.c_str()));
}
std::vector<std::string> lua_vm_names() {
  std::vector<std::string> names;
  for (const auto& [name, vm] : named_vms)
    if (vm) names.push_back(name);
  return names;
}

bool lua_set_global(const LuaVMPointer& vm, const char* name, const LuaValue& value) {
  if (!have_vm(vm)) return false;
  const Entry entry(vm);
  const int status = lua_protect(entry.L, 0, 0, [&](lua_State* L) {
    lua_push_value(L, value);
    lua_setglobal(L, name);
    return 0;
  });
  return lua_report_status(entry.L, status);
}

bool lua_is_function(const LuaVMPointer& vm, const std::string& name) {
  if (!vm) return false;
  const Entry entry(vm);
  bool answer = false;
  // The comma sets the answer and then returns 0 results. Looking up a global may run a metamethod
  // and fail; the status is ignored, so that reads as false.
  lua_protect(entry.L, 0, 0, [&](lua_State* L) { return answer = lua_getglobal(L, name.c_str()) == LUA_TFUNCTION, 0; });
  return answer;
}
std::optional<bool> lua_call_global(const LuaVMPointer& vm, const std::string& name,
                                    const std::vector<LuaValue>& arguments) {
  // Entry uses the state at once, so unlike its neighbours this function must not be given a null
  // pointer.
  const Entry entry(vm);
  bool answer = false;
  const int status = lua_protect(entry.L, 0, 0, [&](lua_State* L) {
    if (lua_getglobal(L, name.c_str()) != LUA_TFUNCTION)  // a new state doesn't have what the hooks of an old one need
      return luaL_error(L, "function `%s' does not exist", name.c_str());
    for (const LuaValue& argument : arguments) lua_push_value(L, argument);
    lua_call(L, int(arguments.size()), 1);
    // One result was asked for, so a function that returns nothing leaves nil here, which counts
    // as false.
    answer = lua_toboolean(L, -1);
    return 0;
  });
  if (!lua_report_status(entry.L, status)) return {};
  return answer;
}

void lua_push_value(lua_State* L, const LuaValue& value) {
  std::visit(ValuePusher{L}, value);
}

// Opens no Entry, whose destructor would take the pushed value off again.
void lua_push(const LuaVMPointer& vm, const LuaValue& value) {
  lua_State* const L = vm->running;
  if (lua_gettop(L) >= kMostPushed) return report_message("!the Lua stack is full");
  lua_report_status(L, lua_protect(L, 0, 1, [&](lua_State* L) { return lua_push_value(L, value), 1; }));
}

void lua_print_stack(lua_State* L) {
  const int size = lua_gettop(L);
  output_textf("stack (%d entr%s):\n", size, size == 1 ? "y" : "ies");
  for (int i = 1; i <= size; ++i) {
    // The kind is looked at first because lua_tostring would turn a number on the stack into a
    // string for good.
    const int type = lua_type(L, i);
    output_textf("%d: ", i);
    if (type == LUA_TBOOLEAN)
      output_text(lua_toboolean(L, i) ? "true\n" : "false\n");
    else if (type == LUA_TNUMBER)
      output_textf("%g\n", lua_tonumber(L, i));
    else if (type == LUA_TSTRING)
      output_textf("`%s'\n", lua_tostring(L, i));
    else
      output_textf("%s\n", lua_typename(L, type));
  }
  execute_command("echo -f");
}

}  // namespace vortikal
