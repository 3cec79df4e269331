#pragma once

#include <string>

#include "command/command.h"

namespace vortikal {

// Small demonstrations with texts and numbers. word(0) is the word of the trial.

void explode_test(const CommandWords& line);  ///< splits a text at the characters of the first word, or some examples
void time_test();                             ///< the clocks of the program and of GLUT
void trillium_sum();                          ///< the sum of the numbers up to 10^12
void angle_table();
void format_test();
void mdspan_test();  ///< twelve numbers as two slices of three rows
/// A counter on the screen of the money that each call wastes; "reset", "clear", "nbills N", "value N".
void waste_test(const CommandWords& line);
/// The volume between the Sun and Mercury, Venus and Mars, whose places the file `loc` tells.
void tetra_test();
/// Lists all entries of a folder.
void print_directory(const std::string& folder);

/// 1,234,567
std::string group_thousands(double number);
/// Hours or degrees, minutes and seconds as one number; the sign of the first, even of -0, holds for all.
double dms_to_decimal(double whole, double minutes, double seconds);

}  // namespace vortikal
