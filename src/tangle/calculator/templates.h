#pragma once

#include <string>
#include <vector>

#include "tangle/holders/template_list.h"

namespace vortikal {

/// Chooses a family of files for the basic polyhedra: "X" makes 6stpolyX.k of 6stpoly.k.
void choose_template_files(const std::string& suffix);

/// The template of a letter; that of a basic polyhedron is read from its file at first use. Null when there is none.
TangleTemplate* find_tangle_template(char command);
/// Puts the newest tangles into the holders and joins them to the strands.
void put_tangles_in_template(const TangleTemplate& pattern);
/// The radii of the circles around them. These go into the link together with the tangles.
extern std::vector<double> placed_tangle_radii;

/// The first holder of the last template, as it was enlarged.
extern double tsolver_circle_scale;
extern Vector3 tsolver_circle_loc;

}  // namespace vortikal
