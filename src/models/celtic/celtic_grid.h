#pragma once

#include <array>
#include <string_view>
#include <vector>

#include "core/vector.h"

namespace vortikal {

/// What lies across a side of a cell: another cell, and which of its sides is the shared one.
struct CelticNeighbour {
  int cell = -1;  ///< -1: none
  int side = 0;
  bool operator==(const CelticNeighbour&) const = default;
};

/// Side k runs from corner k to corner k + 1; all numbers of sides and corners count modulo 4. Strands of the knot run
/// between tertiary points, which lie halfway from the centre to a corner, and cross each other in the middle of sides.
struct CelticCell {
  std::array<Vector3, 4> corner;
  std::array<CelticNeighbour, 4> across;  ///< points back in the neighbour
  std::array<bool, 4> primary{};          ///< breaklines along the sides; the neighbour has the same
  std::array<bool, 4> secondary{};        ///< breaklines from the centre to the middle of a side; likewise
  bool in_use = true;

  // Derived from the corners.
  Vector3 centre, normal;
  std::array<Vector3, 4> middle, tertiary;
  double pick_radius = 0;  ///< how near the mouse has to come to a line
  bool operator==(const CelticCell&) const = default;
};
inline int celtic_turn(int number, int by) {
  return (number + by) & 3;
}

/// The kinds as files name them: a rectangular grid, one with a shape, one with an affine map, and any cells at all.
inline constexpr std::string_view kCelticRectangle = "grid", kCelticShaped = "Grid", kCelticAffine = "AGrd",
                                  kCelticMesh = "Mesh";
enum class CelticShape : unsigned { Rectangle = 0x52454354, Circle = 0x43495243 };  ///< "RECT", "CIRC"

/// The links whose files hold the design.
enum class CelticSaving { NoLink, PresentLink, EveryLink };

/// What the mouse is on in the Celtic window.
struct CelticHover {
  int cell = -1, side = 0;
  bool primary = false, secondary = false;
  bool operator==(const CelticHover&) const = default;
};

struct CelticGridState {
  std::vector<CelticCell> cells;
  std::string_view kind = kCelticShaped;
  CelticShape shape = CelticShape::Rectangle;
  int rows = 0, columns = 0;  ///< of a circular grid: rings and cells around
  double inner_radius = 0, ring_step = 2;
  std::array<float, 6> affine{1, 0, 0, 0, 1, 0};  ///< kept for files
  CelticSaving saving = CelticSaving::NoLink;
  bool made_by_window = false;  ///< for the user who had none, and hasn't used it yet
  int generation = 0;           ///< grows with every new grid
  CelticHover hover;
};
extern CelticGridState celtic_grid;
inline constexpr int kMostCelticCells = 100'000;

/// Replaces the grid; its knot goes too.
void celtic_set_cells(std::vector<CelticCell> cells, std::string_view kind);
/// Squares of size 2, or rings around the origin. A ring step above 0 is kept for later grids too. False after a
/// message, and the grid is as it was.
bool celtic_make_grid(int columns, int rows, CelticShape shape, double inner_radius = 4, double ring_step = 0);
/// The cell that only shares this corner; none where other than four cells meet.
int celtic_corner_neighbour(const CelticCell& cell, int corner);

/// Sets or clears a breakline in both cells that share the side.
void celtic_set_primary(int cell, int side, bool on);
void celtic_set_secondary(int cell, int side, bool on);

/// Numbers the corners of a cell anew, one step on.
void celtic_rotate_cell(int cell);
void celtic_rotate_random_cell();
/// Turns the x (0) or y (1) coordinates around.
void celtic_mirror(int axis);
void celtic_rotate_grid(double degrees);  ///< clockwise
void celtic_translate_grid(double dx, double dy);
void celtic_scale_grid(const Vector3& factors);
/// Onto a sphere about the origin.
void celtic_sproject_grid(double radius);
/// From now on the grid is saved cell by cell.
void celtic_make_dual();

}  // namespace vortikal
