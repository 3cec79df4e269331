/*
 * Turns the words after `lua` into calls on the interpreter states of the engine. Most of them are
 * looked up in a table of options once the default state is open; `close` and `run` come before
 * that, because they decide whether an old state survives. In line mode typed lines go to
 * lua_interactive_line until `lua end` is typed. The names of the last file run and of the file to
 * rerun are kept between commands.
 */
#include "bridge/lua/lua_command.h"

#include <string>
#include <vector>

#include "app/shell/changes.h"
#include "app/shell/display.h"
#include "app/shell/windows.h"
#include "bridge/lua/lua_engine.h"
#include "bridge/lua/lua_hooks.h"
#include "bridge/lua/lua_protect.h"
#include "command/command.h"
#include "command/language.h"
#include "command/options.h"
#include "command/parameters.h"
#include "core/kept.h"
#include "core/output.h"
#include "core/strings.h"

namespace vortikal {

namespace {

std::string last_run_file;  // in the present state
// Outlives `lua close`, which clears only last_run_file, so `lua rerun` still works afterwards.
std::string rerun;

void do_file(const CommandWords& line) {
  LuaWords arguments;
  // Word 0 is `lua` itself and count() is the number of the last word: in `lua run f a b` it is 4,
  // so words 3 and 4, a and b, become the arguments.
  for (int i = 3; i <= line.count(); ++i) arguments.words.push_back(line.word(i));
  const LuaVMPointer vm = lua_open_default();
  lua_set_global(vm, "arg", arguments);
  lua_run_file(vm, line.word(2));
}
void run_file(const CommandWords& line) {
  const std::string& file = line.word(2);
  if (line.count() < 2) return output_text("usage: lua run LUA_FILE [optional arguments]\n");
  // Another file starts in a fresh state, as do_file opens a new one; the same file run again
  // finds the globals it left.
  if (file != last_run_file) lua_close_default();
  lua_settings.watch.restart();
  // While run_name is set, lua_run_file gives luaDebug and luaSource only to the file of that
  // name. Otherwise the start-up script of a new state would use up source_wanted first.
  const Kept name(lua_settings.run_name, file);
  const Kept source(lua_settings.source_wanted, true);
  // Noted before the run, so that a script which fails can be rerun too.
  rerun = last_run_file = file;
  do_file(line);
}
// Only the file name is passed on, so the arguments of the earlier run are gone and the script
// finds an empty table in arg.
void rerun_file(const CommandWords&) {
  if (rerun.empty()) return output_text("nothing to rerun\n");
  lua_set_global(lua_open_default(), "demo", {});
  run_file({"lua", "run", rerun});
}

void demonstrate(const CommandWords&) {
  static const char* const script =
      "--[[ Shows the scene at another zoom for three seconds. The present zoom and rotation\n"
      "     come back through ARG1 and ARG2. ]]\n"
      "executeVX (paramVX ('vscale'), captureVX ('rotate euler'), [[\n"
      "show ~grid\n"
      "vscale = 0.45\n"
      "untran\n"
      "tfunction 3 \"vscale = ARG1;rotate ARG2;show ~grid\"\n"
      "]])\n";
  output_text("\nVX: lua test\n");
  output_textf("the code is:\n%s\n", script);
  lua_run_string(default_lua_vm(), script);
}

void begin_line_mode(const CommandWords&) {
  lua_line_mode = true;
  set_prompt("Lua> ");
}
void end_line_mode(const CommandWords&) {
  lua_line_mode = false;
  set_prompt("Vortikal> ");
}
void lua_interactive_line(std::string_view line) {
  const std::vector<std::string> words = string_split(string_trim(line), " ", false);
  // Has to be caught before the line reaches Lua, or the mode could not be left by typing.
  if (words.size() >= 2 && words.front() == "lua" && words.back() == "end") return end_line_mode({});
  const LuaVMPointer vm = default_lua_vm();
  if (!vm) return;
  lua_run_string(vm, line);
  note_possible_change();
}

void debug_option(const CommandWords& line) {
  if (line.count() >= 2)
    lua_settings.debug = line.integer(2) != 0;
  else
    output_textf("lua debug is %s\n", lua_settings.debug ? "on" : "off");
}
void stack_check_option(const CommandWords&) {
  lua_settings.stack_check = !lua_settings.stack_check;
  output_textf("luaStackCheck is %s\n", lua_settings.stack_check ? "on" : "off");
}

void run_in_named_vm(const CommandWords& line) {
  // The command names the state first and the file second; the engine's function takes them the
  // other way round.
  if (line.count() != 3) return report_message("!usage: lua dovm VMname LUA_FILE");
  lua_run_in_named_vm(line.word(3), line.word(2));
}
void call_in_named_vm(const CommandWords& line) {
  if (line.count() < 3) return report_message("!usage: lua .vm VMname COMMAND");
  lua_call_in_named_vm(line.word(2), line.text_from(3));
}
void list_vms(const CommandWords&) {
  for (const std::string& name : lua_vm_names()) output_text(name + "\n");
}

void execute_through_lua(const CommandWords& line) {
  if (line.count() < 2) return output_text("usage: lua exec VORTIKAL_COMMAND\n");
  const LuaVMPointer vm = default_lua_vm();
  if (!lua_is_function(vm, "executeVX")) return report_message("!something went wrong");
  // Tests whether there is an answer, not whether it is true: executeVX returns nothing, which
  // counts as false although the call went well.
  if (!lua_call_global(vm, "executeVX", {line.word(2)})) report_message("!on no!");
}

void push_option(const CommandWords& line) {
  const LuaVMPointer vm = default_lua_vm();
  if (line.kind(2) == kReal) lua_push(vm, line.real(2));
  if (line.kind(2) == kInteger) lua_push(vm, line.integer(2));
  if (line.kind(2) == kWord) lua_push(vm, line.word(2));
}
void stack_option(const CommandWords& line) {
  const LuaVMPointer vm = default_lua_vm();
  if (line.word(2) == "-n") return output_textf("%d\n", lua_gettop(vm->running));
  output_text(vm->name + " ");
  lua_print_stack(vm->running);
}

void hook_option(const CommandWords& line) {
  // The option word is itself the name of the hook, so one function serves `relax`, `draw` and
  // `resize`.
  set_lua_hook(line.word(1), line.word(2));
}

void show_parameter(const CommandWords& line) {
  if (const ParameterRecord* parameter = find_parameter(line.word(2)))
    output_textf(">>%s<<\n", param_text(*parameter).c_str());
  else
    report_messagef("!unknown parameter: `%s'", line.word(2).c_str());
}

const OptionWord<> kOptions[] = {
    {"test", demonstrate},
    {".", [](const CommandWords& line) { lua_run_string(default_lua_vm(), line.text_from(2)); }},
    {"do",
     [](const CommandWords& line) {
       if (line.count() < 2)
         output_text("usage: lua do LUA_FILE [optional arguments]\n");
       else
         do_file(line);
     }},
    {"rerun", rerun_file},
    {"dovm", run_in_named_vm},
    {".vm", call_in_named_vm},
    {"begin", begin_line_mode},
    {"end", end_line_mode},
    {"debug", debug_option},
    {"tm",
     [](const CommandWords& line) {
       lua_mouse_func(line.integer(2), line.integer(3), line.integer(4), line.integer(5));
     }},
    {"exec", execute_through_lua},
    {"stack", stack_option},
    {"check", stack_check_option},
    {"version",
     [](const CommandWords&) { output_textf("Vortikal Lua Engine (VTX) Version %d using %s\n", 19, LUA_RELEASE); }},
    {"push", push_option},
    {"p", show_parameter},
    {"list", list_vms},
    {"relax", hook_option},
    {"draw", hook_option},
    {"resize", hook_option},
};

void lua_command(const CommandWords& line) {
  const std::string& word = line.word(1);
  if (word == "close") {
    // Handled before lua_open_default below, which would otherwise make a state and run its
    // start-up script only to close it.
    lua_close_default();
    last_run_file.clear();
    return;
  }
  if (word == "run") return run_file(line);
  // Opened before the option runs, so that the functions above which ask for default_lua_vm() find
  // a state.
  const LuaVMPointer vm = lua_open_default();
  if (!run_option(kOptions, line, match_whole)) report_messagef("!unknown option `%s'", word.c_str());
}

}  // namespace

void register_lua_commands() {
  register_command("lua", lua_command);
  run_lua_line = lua_interactive_line;
  on_exit(lua_close_all);
}

}  // namespace vortikal
