#pragma once

namespace vortikal {

/// Registers `wavefront` and its drawing layer: rings that spread from the beads of the link like sound waves.
void register_wavefront_commands();

}  // namespace vortikal
