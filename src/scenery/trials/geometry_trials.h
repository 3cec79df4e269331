#pragma once

#include "command/command.h"

namespace vortikal {

// Trials that measure places and directions, or give beads new places. word(0) is the word of the trial.

void segment_angle_table();  ///< the angle between each two cylinders, in degrees
void centroid_steps();       ///< from each component to the next one
void print_midpoint(const CommandWords& line);
void project_beads();    ///< prints their places in the window
void unproject_beads();  ///< takes x, y from -1 to 1 and the depth for a place in the window, and puts them there
/// Two views as two vectors each, which point right and up; then the part of the way between them, and what that is
/// divided by.
void view_interpolate_test(const CommandWords& line);
/// A copy below the strand of the first component, deeper where the beads are farther apart.
void pitch_test(double degrees);
/// The next of 22 beads gets its coordinate 0, 1 or 2 from a number between 0 and 1.
void raw_coordinate(int coordinate, double value);
void scatter_beads();
/// Every bead from the fifth on becomes the centre of the sphere through the four before it.
void sphere_chain_test();

}  // namespace vortikal
