#pragma once

#include <string>

namespace vortikal {

/// Which events of the view window go to Lua functions. Set by `mouseVX` and `keyboardVX`.
struct LuaInput {
  bool mouse = false, motion = false, passive = false, keyboard = false;
};
extern LuaInput lua_input;

/// The event handlers; true when the Lua function has used the event up. y is measured from the bottom of the window.
bool lua_mouse_func(int x, int y, int button, int state);
bool lua_motion_func(int x, int y);
void lua_passive_motion_func(int x, int y);
bool lua_keyboard_func(unsigned char key, bool down, int x, int y);
bool lua_special_func(const char* name, int modifiers, int x, int y);

/// A global function of the default state answers the event "relax", "draw" or "resize" from now on; nobody does, after
/// a message, when there is no such function.
void set_lua_hook(const std::string& event, const std::string& function);

void register_lua_hooks();

}  // namespace vortikal
