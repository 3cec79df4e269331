#pragma once

#include <string>

namespace vortikal {

/// Writes BEADS-b.sdl and STICKS-s.sdl, scene descriptions for a renderer that knows the objects VXbead and VXstick.
void write_bead_stick_sdl(const std::string& beads, const std::string& sticks);

/// Registers `bssdl` and `ar`.
void register_extras_commands();

}  // namespace vortikal
