#pragma once

#include "tangle/calculator/tangle.h"

namespace vortikal {

// What the operators of the tangle calculator do to the tangles on the stack. The caller has counted the tangles.

/// After a sum, the ends of the lower tangle are extended to the height of the other.
extern bool tangle_padding;

/// One more crossing at the south side; '+' puts the strand from the west below, '-' the one from the east.
void twist_bottom_strands(char sign, Tangle& tangle);
/// '@' turns by 90 degrees counter-clockwise, 'x' and 'y' negate a coordinate, 'r' mirrors in the line through the
/// north-west and south-east ends.
void tangle_unary_operation(char operation, Tangle& tangle);
/// 'z' swaps the upper and lower level of the strands, 'Z' negates the depth.
void reflect_tangle_in_z(Tangle& tangle, char operation);
/// The newest tangle joins the east side of the one before it.
void add_tangles();
/// Leads the ends around the tangle to corners outside of all its strands.
void lead_ends_to_corners(Tangle& tangle);
/// Joins the two northern and the two southern ends: the numerator.
void put_tangle_in_1star_polyhedron(Tangle& tangle);
/// Joins the six newest tangles on the faces of a cube.
void put_tangles_in_cube();

}  // namespace vortikal
