#pragma once

#include <string>

#include "command/command.h"

namespace vortikal {

/// The older form of `lsystem`, with an L-system of its own that the constructor "lsys" draws.
void legacy_lsystem_command(const CommandWords& line);
/// Draws the lattice walk in a file.
void draw_walk_by_constructor(const std::string& path);

}  // namespace vortikal
