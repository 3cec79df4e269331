#pragma once

#include "command/command.h"

namespace vortikal {

// What stands for a base in fancy drawings: coloured solids, the atoms, at places that a small file or the link tells.

/// `dna atom ...`: the atoms and their solids.
void bptriad_atom_command(const CommandWords& line);
/// `dna base ...`: shapes made of atoms.
void bptriad_base_command(const CommandWords& line);
/// In the colours of its atoms; false for a shape that has not been made.
bool draw_base_shape(int label);
/// Takes the gloss off: a flat side that faces the eye would be white all over.
void gl_matte();
/// The shapes are drawn anew, since their atoms have other solids or colours.
void atoms_changed();
/// New atoms are spheres again.
void reset_atom_solid();

}  // namespace vortikal
