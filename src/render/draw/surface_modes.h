#pragma once

#include "render/appearance/colour.h"
#include "render/draw/primitives.h"

namespace vortikal {

/// Degrees of hue that a rainbow runs through along an open component; `3dop ochmax` sets it.
extern double open_hue_span;
inline constexpr double kOpenHueSpan = 254;

/// Whether open tubes get their flat ends: not where only edges are drawn, nor where a way takes quads alone, nor where
/// `breakup` has taken the tube away.
bool way_shows_end_caps();

/// Colours the quads that follow, until the next material; they stay as translucent as they are.
void colour_surface(const Colour& colour);

/// Hooks of the screen that lay a picture around and along each component, as often as it says.
const PrimitiveTable& textured_primitives();

/// Registers the ways of `draw` that show tubes on the screen: loose pieces, colours along the strand, by place or by
/// forces, flat shading, edges, textures, arrows, and the light of the beads in front.
void register_surface_modes();

}  // namespace vortikal
