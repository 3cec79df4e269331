#pragma once

#include "core/hooks.h"
#include "render/appearance/colour.h"

namespace vortikal {

// A component's record holds its own colour. Drawing and writing ask here and store nothing.

/// The values of `scmode` and `ccmode`. Any other leaves the material that is current.
enum ColourMode { kMaterialColour = 1, kHueRamp = 2, kOwnColours = 4 };

/// The hue `hstart` + k `hincr`.
Colour hue_of_component(int k);
/// The own colour while `scmode` or the layers on show ask for it, else the hue.
Colour component_colour(int k);
/// The same for what goes by this value of `scmode` or `ccmode`.
Colour component_colour(int k, int mode);
/// Makes the hues the components' own colours; without force only while nobody has chosen others.
void colour_components_by_hue(bool force = false);
/// For a reader that is about to give components the colours of a file: what is on show takes them. Where no layer
/// with such colours is, all layers do, so that they are seen later and saved with the link. They end with that link.
void show_own_colours();
/// Whether the present link has such colours, and the user hasn't chosen others.
bool link_brought_colours();
/// Tubes use the radius of their component.
extern bool component_radii;

/// The scene of `colour show`.
extern Slot<void()> show_colour_palette;

void register_component_colours();

}  // namespace vortikal
