#pragma once

namespace vortikal {

class CommandWords;

// The view window shows the ways from a knot to the unknot as a tree; a click on an edge solves the equations of its
// two knots.

/// rpath P Q [CROSSINGS]
void tsolver_reaction_pathway(const CommandWords& line);
/// rpdata . . . N FILE: the children of the knot that was asked for last.
void tsolver_reaction_pathway_data(const CommandWords& line);

void register_reaction_tree();

}  // namespace vortikal
