#pragma once

#include <string>

namespace vortikal {

/// Traces the knot once for every cycle of a tone and writes the two signals as a sound file; nothing after a message.
void sound_write(const std::string& name, double seconds);
void register_sound_commands();

}  // namespace vortikal
