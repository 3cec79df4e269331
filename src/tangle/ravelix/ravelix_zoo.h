#pragma once

namespace vortikal {

/// What a grid of knots in the view window is for.
enum RavelixZoo { kFirstKnotZoo = 0, kSecondKnotZoo = 1, kFirstTangleZoo = 2, kSecondTangleZoo = 3, kNeighbourZoo = 4 };

/// Settings of the zoos, which the page of the panel shows.
struct RavelixZooSettings {
  int size = 5;                     ///< cells in a row and in a column
  double scale = 0.35, tube = 0.4;  ///< zoom and radius of a knot that was chosen
  bool neighbours_shown = false;    ///< "prev" and "next" step through the knots one crossing change away
};
extern RavelixZooSettings ravelix_zoo;

void tsolver_load_zoo(int kind);
/// The lists of knots begin with their first cells again.
void tsolver_rewind_knot_zoos();
/// 0 shows the earlier cells, 1 the next ones.
void tsolver_zoo_nav(int direction);
/// Takes the next (1) or previous (-1) knot of the last list of neighbours as N(Z/V) and solves.
void tsolver_dist1_prev_next(int step);

void register_ravelix_zoo();

}  // namespace vortikal
