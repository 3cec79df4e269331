#pragma once

namespace vortikal {

/// Covers a box of nx x ny x nz cubes of size 2 with cells. The bits of `faces` choose the faces x, -x, y, -y, z, -z;
/// below 1 means all. False after a message, and the grid is as it was.
bool celtic_voxel(int nx, int ny, int nz, int faces);

}  // namespace vortikal
