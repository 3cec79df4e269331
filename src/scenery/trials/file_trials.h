#pragma once

#include <string>

namespace vortikal {

// Trials that write files.

/// The link as a polygon model of lines. Slices of k components each are joined bead by bead, within a slice and from
/// slice to slice. All components need the same number of beads.
void write_cell_slices(const std::string& name, int k);
/// The triangles of a subdivided icosahedron: their corners in vert.tmp, their numbers in face.tmp.
void icos_dump(int level);
/// Tells the sizes of a number and an address, and that no picture is written.
void gradient_image_test();

}  // namespace vortikal
