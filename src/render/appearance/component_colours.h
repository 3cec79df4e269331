#pragma once

#include "core/hooks.h"
#include "render/appearance/colour.h"

namespace vortikal {

struct ComponentRecord;

// A component's record holds its own colour. Drawing and writing ask here and store nothing.

/// The values of `scmode` and `ccmode`. Any other leaves the material that is current.
enum ColourMode { kMaterialColour = 1, kHueRamp = 2, kOwnColours = 4 };

/// The user's `scmode` while an anaglyph picture has its own in its place.
extern int scmode_behind_glasses;

/// The hue `hstart` + k `hincr`.
Colour hue_of_component(int k);
/// The own colour while `scmode` or the layers on show ask for it, else the hue.
Colour component_colour(int k);
/// The same for what goes by this value of `scmode` or `ccmode`.
Colour component_colour(int k, int mode);
/// How a component's tube and its cylinders look, for pictures and models: in "mat" they have the material's colour.
Colour tube_colour(int k);
Colour cylinder_colour(int k);
/// Makes the hues the components' own colours; without force only while nobody has chosen others.
void colour_components_by_hue(bool force = false);
/// The layers that take the colours which came with a link, as bits.
enum OwnColours : unsigned { kOwnOnTubes = 1, kOwnOnCylinders = 2, kOwnOnShown = 4 };
/// For whoever is about to give components such colours. Where no layer with colours is on show, all take them, so that
/// they are seen later and saved with the link. They end with it.
void show_own_colours(unsigned layers = kOwnOnShown);
/// Ends them before the link does. Where the user has chosen others since, these stay.
void give_back_users_colours();
/// The layers that have them now, unless the user has chosen other colours since.
unsigned layers_with_own_colours();
/// Tubes and cylinders use the radius that their component has of its own.
extern bool component_radii;
/// 0 while a component has none, or they don't count: then it is drawn with the parameters' radius.
double own_radius(const ComponentRecord& c);
/// With which its cylinders are drawn.
double cylinder_radius(const ComponentRecord& c);

/// The scene of `colour show`.
extern Slot<void()> show_colour_palette;

void register_component_colours();

}  // namespace vortikal
