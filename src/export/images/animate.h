#pragma once

namespace vortikal {

/// The command `animate`: a parameter runs through its values, or the view moves between key frames.
void register_animate_command();

}  // namespace vortikal
