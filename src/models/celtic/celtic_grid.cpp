/*
 * Builds and reshapes the one grid in celtic_grid. New cells go through celtic_set_cells, which
 * works out their derived geometry, resets the state that belonged to the old cells and drops the
 * traced knot. Changes to the whole shape go through map_corners, which swaps in a changed copy
 * once each cell has passed its check. Two neighbours both record the side they share, so
 * breaklines and side numbers have to be written in both cells. The breakline setters don't trace
 * the knot; that is left to their callers.
 */
#include "models/celtic/celtic_grid.h"

#include <algorithm>
#include <utility>

#include "core/numbers.h"
#include "core/output.h"
#include "models/celtic/celtic_settings.h"
#include "models/celtic/celtic_trace.h"

namespace vortikal {

CelticSettings celtic_settings;
CelticColours celtic_colours;
CelticGridState celtic_grid;

namespace {

constexpr double kFileRingStep = 2;  // the one that files of shaped grids mean

// Has to follow every change of corners, since middles, tertiary points and normal are stored, not
// worked out on demand. A square of size 2 gets the pick radius (2 + 2) / 10 = 0.4, and its
// counterclockwise corners give the normal (0, 0, 1).
void celtic_cell_geometry(CelticCell& cell) {
  const auto& c = cell.corner;
  cell.centre = 0.25 * (c[0] + c[1] + c[2] + c[3]);
  for (int k = 0; k < 4; ++k) {
    cell.middle[k] = vec_midpoint(c[k], c[celtic_turn(k, 1)]);
    cell.tertiary[k] = vec_midpoint(cell.centre, c[k]);
  }
  cell.pick_radius = (vec_dist(c[1], c[0]) + vec_dist(c[3], c[0])) / 10;
  cell.normal = vec_unit(vec_cross(c[2] - c[0], c[3] - c[1]));  // also when two corners meet, as in a ring of radius 0
}

/// Moves every corner. The grid stays when nothing would be left of a cell.
template <class Map>
void map_corners(Map map) {
  if (celtic_grid.cells.empty()) return report_message("!No cells.");
  std::vector<CelticCell> cells = celtic_grid.cells;
  for (CelticCell& cell : cells) {
    for (Vector3& corner : cell.corner) corner = map(corner);
    celtic_cell_geometry(cell);
    // The normal vanishes when the diagonals become parallel, as after scaling x by 0. Only the
    // copy has changed so far, so all cells keep their old corners.
    if (cell.normal == Vector3()) return report_message("!bad value for parameter");
  }
  celtic_grid.cells = std::move(cells);
}

// Row 0 is the top one and the grid is centred on the origin: with 3 columns and 2 rows, the first
// cell spans x from -3 to -1 and y from 0 to 2.
std::array<Vector3, 4> square_corners(int row, int column, int rows, int columns) {
  const double x = -columns + 2 * column, y = rows - 2 * (row + 1);
  return {{{x, y, 0}, {x + 2, y, 0}, {x + 2, y + 2, 0}, {x, y + 2, 0}}};
}
// Row 0 is the outermost ring: 2 rows with inner radius 4 and step 2 lie between radii 6 and 8,
// then 4 and 6. Side 0 faces inwards.
std::array<Vector3, 4> ring_corners(int row, int column, int rows, int columns, double inner_radius, double step) {
  // By the column, so that all rings meet in the same points.
  const double outer = inner_radius + step * (rows - row), inner = outer - step, angle = 2 * kPi / columns;
  // The modulo gives the last column exactly the end points that the first one starts from; a full
  // turn could differ by rounding.
  const auto at = [&](double radius, int n) {
    return vec_from_cylindrical(radius, -kPi / 2 - angle * (n % columns), 0);
  };
  return {at(inner, column), at(inner, column + 1), at(outer, column + 1), at(outer, column)};
}

}  // namespace

void celtic_set_cells(std::vector<CelticCell> cells, std::string_view kind) {
  for (CelticCell& cell : cells) celtic_cell_geometry(cell);
  celtic_grid.cells = std::move(cells);
  // Rows, columns and shape aren't touched here, so beside a mesh they may still describe an
  // earlier grid.
  celtic_grid.kind = kind;
  celtic_grid.saving = CelticSaving::EveryLink;
  celtic_grid.made_by_window = false;
  // The old hover may name a cell that the new grid doesn't have.
  celtic_grid.hover = {};
  ++celtic_grid.generation;
  celtic_discard_paths();
}

bool celtic_make_grid(int columns, int rows, CelticShape shape, double inner_radius, double ring_step) {
  const bool circle = shape == CelticShape::Circle;
  const double step = ring_step > 0 ? ring_step : celtic_grid.ring_step;
  // A negative inner radius is accepted as long as no ring passes the origin: from -6 with step 2,
  // three rings end at 0, but a fourth would reach 2.
  const bool turned_inside_out = circle && inner_radius < 0 && inner_radius + step * rows > 0;
  if (columns < (circle ? 3 : 1) || rows < 1 || long(columns) * rows > kMostCelticCells || turned_inside_out) {
    report_message("!bad value for parameter");
    return false;
  }
  // Nothing is written before this point, so a refused size leaves the grid and its ring step
  // alone.
  celtic_grid.ring_step = step;
  celtic_grid.columns = columns, celtic_grid.rows = rows;
  celtic_grid.shape = shape;
  celtic_grid.inner_radius = inner_radius;
  std::vector<CelticCell> cells(std::size_t(columns) * rows);
  for (int i = 0; i < rows; ++i)
    for (int j = 0; j < columns; ++j) {
      CelticCell& cell = cells[i * columns + j];
      cell.corner = circle ? ring_corners(i, j, rows, columns, inner_radius, celtic_grid.ring_step)
                           : square_corners(i, j, rows, columns);
      const auto neighbour = [&](int row, int column) {
        // Rings close on themselves: column -1 becomes the last one. The sum comes first because
        // -1 % columns would stay -1.
        if (circle) column = (column + columns) % columns;
        return row < 0 || row >= rows || column < 0 || column >= columns ? -1 : row * columns + column;
      };
      // Side 0 of a cell meets side 2 of the one in the next row, and side 1 meets side 3 of the
      // next column, so each entry points back.
      cell.across = {
          {{neighbour(i + 1, j), 2}, {neighbour(i, j + 1), 3}, {neighbour(i - 1, j), 0}, {neighbour(i, j - 1), 1}}};
    }
  // Files of shaped grids hold no ring step, so rings of any other width have to be saved cell by
  // cell.
  const bool file_knows_it = celtic_grid.ring_step == kFileRingStep;
  celtic_set_cells(std::move(cells), !circle ? kCelticRectangle : file_knows_it ? kCelticShaped : kCelticMesh);
  return true;
}

int celtic_corner_neighbour(const CelticCell& cell, int corner) {
  const CelticNeighbour one = cell.across[corner], other = cell.across[celtic_turn(corner, -1)];
  if (one.cell < 0 || other.cell < 0) return -1;
  // Goes round the corner both ways. For corner 2 of a square one way is up and then right, the
  // other right and then up. Where three cells meet, the two ways end in different cells.
  const int p = celtic_grid.cells[one.cell].across[celtic_turn(one.side, 1)].cell;
  const int q = celtic_grid.cells[other.cell].across[celtic_turn(other.side, -1)].cell;
  return p == q ? p : -1;
}

void celtic_set_primary(int cell, int side, bool on) {
  celtic_grid.cells[cell].primary[side] = on;
  const CelticNeighbour other = celtic_grid.cells[cell].across[side];
  if (other.cell >= 0) celtic_grid.cells[other.cell].primary[other.side] = on;
}
void celtic_set_secondary(int cell, int side, bool on) {
  celtic_grid.cells[cell].secondary[side] = on;
  const CelticNeighbour other = celtic_grid.cells[cell].across[side];
  if (other.cell >= 0) celtic_grid.cells[other.cell].secondary[other.side] = on;
}

void celtic_rotate_cell(int index) {
  CelticCell& cell = celtic_grid.cells[index];
  // The neighbours' numbers have to follow: what was side 1 of this cell becomes side 0, and side
  // 0 becomes side 3.
  for (const CelticNeighbour& other : cell.across)
    if (other.cell >= 0) {
      int& side = celtic_grid.cells[other.cell].across[other.side].side;
      side = celtic_turn(side, -1);
    }
  const auto rotate = [](auto& four) { std::rotate(four.begin(), four.begin() + 1, four.end()); };
  rotate(cell.corner), rotate(cell.across), rotate(cell.primary), rotate(cell.secondary);
  celtic_cell_geometry(cell);
  celtic_grid.kind = kCelticMesh;  // files of regular grids number the sides of all cells alike
  celtic_discard_paths();
}
void celtic_rotate_random_cell() {
  if (celtic_grid.cells.empty()) return report_message("!No cells.");
  const int cell = random_int_range(0, int(celtic_grid.cells.size()));
  output_textf("rotating cell #%d\n", cell);
  celtic_rotate_cell(cell);
  if (celtic_settings.auto_complete) celtic_trace_all();
}

void celtic_mirror(int axis) {
  // Mirroring reverses the order of the corners, so the normal of a flat cell turns from +z to -z.
  map_corners([&](Vector3 p) { return p[axis] = -p[axis], p; });
  if (celtic_settings.auto_complete) celtic_trace_all();
}
void celtic_rotate_grid(double degrees) {
  map_corners([&](const Vector3& p) { return vec2_rotate(p, -degrees * kDegree); });
  // Files of regular grids hold sizes but no corners, so moved corners are kept only by saving
  // cell by cell.
  celtic_grid.kind = kCelticMesh;
}
void celtic_translate_grid(double dx, double dy) {
  map_corners([&](const Vector3& p) { return p + Vector3{dx, dy, 0}; });
  celtic_grid.kind = kCelticMesh;
}
void celtic_scale_grid(const Vector3& factors) {
  map_corners([&](const Vector3& p) { return vec_mul(p, factors); });
  celtic_grid.kind = kCelticMesh;
}
void celtic_sproject_grid(double radius) {
  bool behind = false, before = false;  // where the origin lies, seen from the cells
  for (const CelticCell& cell : celtic_grid.cells) {
    // The sign tells on which side of the cell's plane the origin lies. A box around the origin
    // has the same sign throughout; a flat grid through the origin has height 0, counts as both
    // and is refused.
    const double height = vec_dot(cell.centre, cell.normal);
    const bool edge_on = negligible(height, vec_length(cell.centre));
    behind |= height > 0 || edge_on, before |= height < 0 || edge_on;
  }
  if (behind && before) return report_message("!only a grid around the origin, such as a box, fits on a sphere");
  map_corners([&](const Vector3& p) { return radius * vec_unit(p); });
  celtic_grid.kind = kCelticMesh;
}
void celtic_make_dual() {
  celtic_grid.kind = kCelticMesh;
}

}  // namespace vortikal
