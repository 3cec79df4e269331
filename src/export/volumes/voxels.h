#pragma once

#include <cstdint>
#include <vector>

namespace vortikal {

/// A cube of bytes, x first, then y, then z.
struct VoxelGrid {
  int size = 0;  ///< of a side
  std::vector<std::uint8_t> voxels;

  std::uint8_t& at(int x, int y, int z) { return voxels[x + std::size_t(size) * (y + std::size_t(size) * z)]; }
};
inline constexpr int kMostVoxels = 1290;  ///< of a side; 2 gigabytes
/// False when there is no memory for it.
bool make_voxel_grid(VoxelGrid& grid, int size, std::uint8_t fill);

/// Marks a cube of 2 * half_width + 1 voxels a side at `steps` places along every edge. The origin lies in the middle
/// of the grid, and one unit of the link is `scale` voxels long. What lies outside is put at the walls, and a
/// message tells so.
/// Gives the number of cubes that were marked.
std::size_t voxel_scan_knot(VoxelGrid& grid, int steps, int half_width, std::uint8_t mark, double scale);

void register_voxel_commands();

}  // namespace vortikal
