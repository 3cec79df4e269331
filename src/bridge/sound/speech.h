#pragma once

#include <string>

namespace vortikal {

/// The one that there is; all take "-v VOICE TEXT".
std::string speech_program();
/// Speaks a text by the system's speech program, whether or not the command `say` is switched on.
void say_text(const std::string& text);
void register_say_commands();

}  // namespace vortikal
