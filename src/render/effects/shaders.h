#pragma once

#include "render/appearance/colour.h"

namespace vortikal {

// Surfaces drawn by programs of the graphics card, which `glsl shader NAME` chooses.

enum class ShadedObject { Nothing, Tubes, Beads, Scenery };
/// What is drawn next; `Nothing` ends it. Without a program, or where the user doesn't want it, surfaces look as usual.
/// So does whatever is drawn without lighting.
void glsl_use_for(ShadedObject object);
/// Whether the program in use wants to know where on its tube a point lies, as textures do.
bool glsl_lies_along();
/// The colour of the component that is drawn next.
void glsl_component_colour(const Colour& colour);
/// Before each bead: some programs show every bead in another way.
void glsl_bead_uniforms(int bead);

void register_shader_commands();

}  // namespace vortikal
