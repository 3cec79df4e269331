#pragma once

#include <string>

namespace vortikal {

/// Speaks a text by the system's speech program, whether or not the command `say` is switched on.
void say_text(const std::string& text);
void register_say_commands();

}  // namespace vortikal
