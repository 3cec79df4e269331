#pragma once

#include <string_view>

namespace vortikal {

// The surfaces of the scene: fourteen materials, chosen by index when drawing and by the first letter of a name in
// commands: s tubes, c or k cylinders, b beads, a arrows, m boxes, h, 4 four dimensions, C, S utility sphere, q, L and
// R the eyes of anaglyph pictures. Without windows nothing happens.

/// Makes a material current for what is drawn next. It may be called while a display list is recorded.
void use_material(int index);

/// While it is on, material R stands for that of the tubes, unless they have the colours of their components.
void use_right_eye_material(bool on);

/// Sets the diffuse colour, and a fifth of it as the ambient one. The material becomes current.
void set_material_colour(std::string_view name, double red, double green, double blue);
/// Sets one colour alone: d diffuse, a ambient, s specular, e emission.
void set_material_colour(std::string_view name, char component, double red, double green, double blue);
void set_material_hsv(std::string_view name, double hue, double saturation = 1, double value = 1);
/// The start colours of tubes, cylinders and beads.
void reset_materials();

void register_materials();

}  // namespace vortikal
