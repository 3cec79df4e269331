#pragma once

namespace vortikal {

class CommandWords;

// The view window shows a solution of the tangle solver in four quarters: two rows of two tangles, with texts between.
// These are the options of `tsolver` that build it.

/// new SOLUTIONS PARAMETERS LETTER LETTER
void start_solution_display(const CommandWords& line);
/// init: an empty view, for a text that tells why there is no solution.
void end_solution_display(const CommandWords& line);
/// title TEXT, annote TEXT: one line of text. Where it stands depends on the rows that are there.
void add_solution_text(const CommandWords& line);
/// eqbox TANGLE TANGLE: a row, given as expressions of the tangle calculator.
void add_equation_box(const CommandWords& line);
/// get ul, ur, ll or lr: makes the tangle in a quarter the link.
void tsolver_get(const CommandWords& line);

/// Seen from farther away, when the link reaches beyond these parts of the way from the middle of the view to its
/// edges, as the camera stands after a reset.
void zoom_out_for_link(double up, double across);

/// Until the next `new` there is nothing to get.
void forget_solution();

/// The utility sphere around a tangle that was taken.
extern int ravelix_autoset_sphere_radius;
extern double ravelix_autoset_sphere_radius_value;  ///< unless it is chosen automatically

void register_solution_display();

}  // namespace vortikal
