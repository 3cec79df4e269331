#pragma once

namespace vortikal {

/// Covers a box of nx x ny x nz cubes of size 2 with cells. The bits of `faces` choose the faces x, -x, y, -y, z, -z;
/// below 1 means all. After a message the grid is as it was.
void celtic_voxel(int nx, int ny, int nz, int faces);

}  // namespace vortikal
