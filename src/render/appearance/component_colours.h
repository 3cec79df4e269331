#pragma once

namespace vortikal {

/// Gives component i the hue `hstart` + i `hincr`; without force only while the layers on show take their colours from
/// the hues.
void colour_components_by_hue(bool force = false);
/// Tubes use the radius of their component.
extern bool component_radii;

void register_component_colours();

}  // namespace vortikal
