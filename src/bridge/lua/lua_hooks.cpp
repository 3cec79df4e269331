#include "bridge/lua/lua_hooks.h"

#include <map>
#include <string>
#include <string_view>
#include <utility>

#include "app/shell/display.h"
#include "app/shell/modes.h"
#include "app/shell/windows.h"
#include "bridge/lua/lua_engine.h"
#include "command/reset.h"
#include "core/kept.h"
#include "core/output.h"
#include "core/parameters.h"
#include "core/program.h"
#include "dynamics/relax/relax.h"
#include "render/draw/draw_knot.h"

namespace vortikal {

LuaInput lua_input;

namespace {

/// The Lua function that answers an event of the program.
struct LuaHook {
  std::string function;  // empty: off
  bool running = false;  // what the function does may raise the event again
};
std::map<std::string_view, LuaHook> hooks{{"relax", {}}, {"draw", {}}, {"resize", {}}};

void call_hook(std::string_view event, const std::vector<LuaValue>& arguments) {
  LuaHook& hook = hooks.at(event);
  const LuaVMPointer vm = default_lua_vm();
  if (hook.running || hook.function.empty() || !vm || !program.running) return;  // at the end all Lua is stopped
  const std::string function = hook.function;
  const Kept running(hook.running, true);
  if (lua_call_global(vm, function, arguments)) return;
  report_message("something went wrong!");
  if (hook.function == function) hook.function.clear();
}

/// Offers an event to a global Lua function; true when the function says that it has used it up.
bool offer_event(bool wanted, const char* function, bool complain, const std::vector<LuaValue>& arguments) {
  const LuaVMPointer vm = wanted ? default_lua_vm() : nullptr;
  if (!vm) return false;
  if (lua_is_function(vm, function)) return lua_call_global(vm, function, arguments).value_or(false);
  if (complain) output_text("not found\n");
  return false;
}

// What the view window sends. Motion with a pressed button follows the press: to Lua, or past it.

bool press_went_to_lua = false;
int from_bottom(int y) {
  return windows[kViewWindow].height - y;
}

/// The left button with shift, control or alt stands for the others, as it does for the view.
int meant_button(int button) {
  static const int by_modifiers[] = {0, 2, 1, 0, 1, 0, 0, 0};
  return button == 0 ? by_modifiers[input_modifiers() & 7] : button;
}
bool take_mouse(const MouseEvent& event) {
  return press_went_to_lua = lua_mouse_func(event.x, from_bottom(event.y), meant_button(event.button), event.state);
}
bool take_motion(int x, int y) {
  if (press_went_to_lua) lua_motion_func(x, from_bottom(y));
  return press_went_to_lua;
}
bool take_key(const KeyEvent& event) {
  if (event.name) return lua_special_func(event.name, event.modifiers, event.x, event.y);
  return lua_keyboard_func(event.key, event.down, event.x, event.y);
}

void lua_reset_hook() {
  lua_input = {};
  for (auto& [event, hook] : hooks) hook.function.clear();
}

}  // namespace

void set_lua_hook(const std::string& event, const std::string& function) {
  LuaHook& hook = hooks.at(event);
  if (lua_is_function(default_lua_vm(), function)) {
    hook.function = function;
    if (par.verbose >= 2) output_textf("%s callback set to `%s'\n", event.c_str(), function.c_str());
  } else {
    report_messagef("!function `%s' does not exist", function.c_str());
    hook.function.clear();
  }
}

bool lua_mouse_func(int x, int y, int button, int state) {
  return offer_event(lua_input.mouse, "__mouseFunc", true, {double(x), double(y), double(button), state != 0});
}
bool lua_motion_func(int x, int y) {
  return offer_event(lua_input.motion && lua_input.mouse, "__mouseMotionFunc", false, {double(x), double(y)});
}
void lua_passive_motion_func(int x, int y) {
  offer_event(lua_input.passive, "__mousePassiveMotionFunc", false, {double(x), double(y)});
}
bool lua_keyboard_func(unsigned char key, bool down, int x, int y) {
  return offer_event(lua_input.keyboard, "__keyboardFunc", true,
                     {double(x), double(y), std::string(1, char(key)), down});
}
bool lua_special_func(const char* name, int modifiers, int x, int y) {
  return offer_event(lua_input.keyboard, "__keyboardFunc", true, {double(x), double(y), std::string(name), modifiers});
}

void register_lua_hooks() {
  add_reset_hook(ResetStep::Others, lua_reset_hook);

  on_relax_step(RelaxStep::Begin, [] { call_hook("relax", {0}); });
  on_relax_step(RelaxStep::End, [] { call_hook("relax", {1}); });
  component_draw_hook = [](int pass, int component) {
    const Kept dirty(par.dirty, 0), moved(par.locdirty, 0);  // a line that changes nothing asks for no further frame
    call_hook("draw", {pass, component});
  };
  reshape_hooks.add(0, [](int width, int height) {
    static std::pair<int, int> size;  // interaction modes reshape the view when they end
    if (std::exchange(size, {width, height}) != std::pair(width, height)) call_hook("resize", {width, height});
  });
  on_mouse(InputStep::Lua, take_mouse);
  on_motion(InputStep::Lua, take_motion);
  on_key(InputStep::Lua, take_key);
}

}  // namespace vortikal
