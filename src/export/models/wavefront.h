#pragma once

namespace vortikal {

/// The older command `objout`: a Wavefront file for each component, also of a surface in pieces.
void register_wavefront_export();

}  // namespace vortikal
