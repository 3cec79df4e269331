/*
 * Covers the chosen faces of a box with square cells and hands them to the Celtic grid. The
 * request is checked and its cells are counted first; then each face is cut into cells, their
 * sides are paired, and the finished list goes to the grid. Pairing works across the edges of the
 * box because all corners have whole coordinates.
 */
#include "models/celtic/celtic_voxel.h"

#include <array>
#include <map>
#include <tuple>
#include <utility>
#include <vector>

#include "core/output.h"
#include "models/celtic/celtic_grid.h"

namespace vortikal {

namespace {

/// Corners as parts of the box: -1 or 1 along each axis, counterclockwise as seen from outside.
struct Face {
  int bit;
  std::array<std::array<int, 3>, 4> corner;
  int down, across;  ///< the axes along which it is cut into cells, from corner 3 to 0 and from 0 to 1
};
constexpr Face kFaces[] = {{16, {{{-1, -1, 1}, {1, -1, 1}, {1, 1, 1}, {-1, 1, 1}}}, 1, 0},
                           {32, {{{-1, -1, -1}, {-1, 1, -1}, {1, 1, -1}, {1, -1, -1}}}, 0, 1},
                           {1, {{{1, -1, -1}, {1, 1, -1}, {1, 1, 1}, {1, -1, 1}}}, 2, 1},
                           {2, {{{-1, -1, -1}, {-1, -1, 1}, {-1, 1, 1}, {-1, 1, -1}}}, 1, 2},
                           {4, {{{-1, 1, -1}, {-1, 1, 1}, {1, 1, 1}, {1, 1, -1}}}, 0, 2},
                           {8, {{{-1, -1, -1}, {1, -1, -1}, {1, -1, 1}, {-1, -1, 1}}}, 2, 0}};

using Point = std::tuple<int, int, int>;  // corners have whole coordinates
Point whole(const Vector3& v) {
  const IntVector3 p = ivec_from_vec(v);
  return {p.x, p.y, p.z};
}

// A side of n cells reaches from -n to n, so the steps are 2 long and the corners stay whole: 3
// cells have corners at -3, -1, 1 and 3. The corners of a cell come in the same order as those of
// the face, which match_sides relies on.
void add_face(std::vector<CelticCell>& cells, const Face& face, const std::array<int, 3>& size) {
  const auto corner = [&](int i) {
    const auto& c = face.corner[i];
    return Vector3(c[0] * size[0], c[1] * size[1], c[2] * size[2]);
  };
  const int n = size[face.down], m = size[face.across];
  const Vector3 start = corner(3), down = (corner(0) - start) / n, across = (corner(2) - start) / m;
  for (int i = 0; i < n; ++i)
    for (int j = 0; j < m; ++j) {
      const Vector3 at = start + i * down + j * across;
      CelticCell& cell = cells.emplace_back();
      cell.corner = {at + down, at + down + across, at + across, at};
    }
}

/// Cells meet where a side of one runs against a side of the other.
void match_sides(std::vector<CelticCell>& cells) {
  // All cells run counterclockwise, so a shared side is met once in each direction, and the key to
  // look up is the reversed one. A side at the rim of the chosen faces finds no partner and keeps
  // its default.
  std::map<std::pair<Point, Point>, CelticNeighbour> sides;
  for (int i = 0; i < int(cells.size()); ++i)
    for (int k = 0; k < 4; ++k) {
      const Point from = whole(cells[i].corner[k]), to = whole(cells[i].corner[celtic_turn(k, 1)]);
      if (const auto found = sides.find({to, from}); found != sides.end()) {
        const CelticNeighbour other = found->second;
        cells[i].across[k] = other;
        cells[other.cell].across[other.side] = {i, k};
      }
      sides[{from, to}] = {i, k};
    }
}

}  // namespace

void celtic_voxel(int nx, int ny, int nz, int faces) {
  if (faces < 1) faces = 63;
  const std::array<int, 3> size{nx, ny, nz};
  bool sound = faces & 63;
  for (const int n : size) sound &= n >= 1 && n <= kMostCelticCells;
  // Sizes out of range are never multiplied. A box of 2 x 3 x 4 with all faces has 2 * (6 + 12 +
  // 8) = 52 cells.
  long count = 0;
  for (const Face& face : kFaces)
    if (sound && face.bit & faces) count += long(size[face.down]) * size[face.across];
  if (!sound || count > kMostCelticCells) return report_message("!Hideous values for parameters.");
  std::vector<CelticCell> cells;
  cells.reserve(std::size_t(count));
  for (const Face& face : kFaces)
    if (face.bit & faces) add_face(cells, face, size);
  match_sides(cells);
  output_textf("number of cells is %ld\n", count);
  output_text("using new method\n");
  celtic_set_cells(std::move(cells), kCelticMesh);
}

}  // namespace vortikal
