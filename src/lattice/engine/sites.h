#pragma once

#include <array>
#include <optional>
#include <string_view>

#include "lattice/engine/engine.h"

namespace vortikal {

// The sites of the box beyond those of the knot, and what the knot can do among them. A value of 1 blocks a site, 0
// frees it. Coordinates are centred.

/// Both corners included; what reaches beyond the box is left out.
void clk_fill_box(CubicLatticeKnot& engine, std::uint8_t value, const LatticeBox& box);
/// Every site nearer than r; never the outermost layer of the box.
void bfacf_set_lattice_sphere(CubicLatticeKnot& engine, std::uint8_t value, double r, const Vector3& centre);
void invert_lattice(CubicLatticeKnot& engine);
/// What is blocked grows by one layer.
void dilate_lattice(CubicLatticeKnot& engine);
/// The sites to which corners could flip.
void fill_clear_0moves(CubicLatticeKnot& engine, std::uint8_t value);

/// Where the walls of `curb_lattice` stand: low x, y, z, then high x, y, z.
using CurbPlanes = std::array<int, 6>;
/// Puts a wall against the knot, unless it would be nearer to the middle than the margin. The word is a side, '-' or
/// '+', and an axis; a capital one cuts through the outermost vertices. Gives the number of a plane that moved, from 1,
/// or 0; nothing for another word.
std::optional<int> curb_lattice(CubicLatticeKnot& engine, std::string_view word, int margin, CurbPlanes& planes);

long bfacf_info_filled(const CubicLatticeKnot& engine);  ///< sites that hold 1
/// Vertices of the knot whose sites hold the value.
int count_lattice_value(const CubicLatticeKnot& engine, std::uint8_t value);

/// No corner can flip.
bool clk_is_tight(const CubicLatticeKnot& engine);
/// Edges by their neighbours: straight, the bottom of a U, one corner, two corners.
std::array<int, 4> clk_get_statistics(const CubicLatticeKnot& engine);
struct PossibleMoves {
  int minus2 = 0, corner = 0, plus2 = 0;
  int total() const { return minus2 + corner + plus2; }
};
PossibleMoves bfacf_number_moves(const CubicLatticeKnot& engine);

}  // namespace vortikal
