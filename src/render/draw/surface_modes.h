#pragma once

namespace vortikal {

/// Registers the ways of `draw` that show tubes on the screen: loose pieces, colours along the strand, by place or by
/// forces, flat shading, edges, textures, arrows, and the light of the beads in front.
void register_surface_modes();

}  // namespace vortikal
