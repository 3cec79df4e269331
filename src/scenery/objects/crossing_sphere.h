#pragma once

#include "command/command.h"

namespace vortikal {

/// A sphere around the link that shows in colours how many crossings are seen from each side. Drawn when it is on.
void draw_crossing_sphere();
/// `scenery acn WORD ...`.
void crossing_sphere_option(const CommandWords& line);
void reset_crossing_sphere();

}  // namespace vortikal
