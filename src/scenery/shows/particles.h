#pragma once

namespace vortikal {

/// Registers `particles`: points that mark for a while where the components of the link began.
void register_particle_commands();

}  // namespace vortikal
