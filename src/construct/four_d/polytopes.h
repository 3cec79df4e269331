#pragma once

namespace vortikal {

/// Draws the edges and corners of a regular polytope of four dimensions: 0 to 5 for 5, 8, 16, 24, 120 and 600 cells. 6
/// and 7 are for files of the user.
void load_4d_polytope(int index);

}  // namespace vortikal
