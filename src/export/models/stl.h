#pragma once

namespace vortikal {

/// The command `stlout`: the tubes as a model for 3D printers, and the box of its space in the scene.
void register_stl_export();

}  // namespace vortikal
