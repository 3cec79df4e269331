#pragma once

#include <string>
#include <variant>
#include <vector>

#include "core/vector.h"

struct lua_State;

namespace vortikal {

/// Words under the keys first_key, first_key + 1, ...
struct LuaWords {
  std::vector<std::string> words;
  int first_key = 1;
};

/// What passes between the program and Lua: nil, a boolean, numbers, a text, lists of words, a list of points with x,
/// y, z.
using LuaValue = std::variant<std::monostate, bool, long long, double, std::string, LuaWords, std::vector<LuaWords>,
                              std::vector<Vector3>>;

}  // namespace vortikal
