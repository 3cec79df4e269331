#pragma once

namespace vortikal {

/// Registers `project`: turns the beads so that a chosen direction becomes the z axis.
void register_projection();

}  // namespace vortikal
