#pragma once

namespace vortikal {

/// Registers `light` and `glop`: the lights of the scene and switches of GL.
void register_lighting_commands();

}  // namespace vortikal
