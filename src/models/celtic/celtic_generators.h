#pragma once

#include <string>

#include "core/vector.h"

namespace vortikal {

// Patterns of cells and breaklines on the present grid. All but the border and the picture trace the knot anew, when
// the settings want that after every edit.

/// To be called after every edit.
void celtic_grid_edited();

/// Takes the cells on one side of a line in or out of use: with `beyond` those that lie in the direction.
void celtic_half_plane(bool beyond, bool in_use, const Vector3& point, const Vector3& direction);
/// The cells between two circles about a point, or with `outside` all others.
void celtic_annulus(bool outside, bool in_use, double least, double most, const Vector3& centre);
/// Scatters "primary" or "secondary" breaklines (start value of the chance 0.2) or "active" cells (0.8).
void celtic_random_breaklines(const std::string& word, const double* chance);

enum CelticClearing { kClearPrimary = 1, kClearSecondary = 2, kClearUnused = 4 };
/// Removes breaklines, and with kClearUnused brings back every cell.
void celtic_clear_breaklines(int what);

/// A rectangular grid of which only a frame is in use.
void celtic_border(int columns, int rows, int width, double radius);

/// Draws the cells in use as rows of characters: "new" [columns [rows]], then for each row a word like "x..x", and
/// "draw".
void celtic_cell_picture(const std::string& word, int a, int b, int count);

}  // namespace vortikal
