#pragma once

namespace vortikal {

/// The command `sound`, which makes a sound file of a knot.
void register_sound_commands();

}  // namespace vortikal
