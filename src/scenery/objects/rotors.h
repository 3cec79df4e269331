#pragma once

namespace vortikal {

/// Registers `rotor`: points that travel along copies of the link's components and pull or carry parts of the link.
void register_rotor_commands();

}  // namespace vortikal
